#pragma once

#include "foundation/ErrorObject.h"
#include "foundation/ErrorValue.h"

namespace Kova
{

/// Runs a step of a frame. What it throws is also written to the node's log.
template <class Work>
void loggingFailure(const ErrorObject& node, Work&& work)
{
    const ErrorValue result = asResult(std::forward<Work>(work));
    if (result.isError())
        node.logError("process failed: %s", result.message());
    result.throwIfError();
}

}
