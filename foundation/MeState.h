#pragma once

#include "foundation/ErrorObject.h"
#include "foundation/ErrorValue.h"

#include <mutex>

#include <boost/signals2/signal.hpp>

namespace Kova
{

/// Keeps the last error of the render engine and announces each new one.
class MeState : public ErrorObject
{
public:
    MeState() : ErrorObject("MeState") {}

    /// Values without an error are ignored.
    void setError(const ErrorValue& error);
    bool hasError() const { return getLastError().isError(); }
    ErrorValue getLastError() const;

    boost::signals2::signal<void(ErrorValue)> signalError;

private:
    mutable std::mutex m_mutex;
    ErrorValue m_lastError;
};

}
