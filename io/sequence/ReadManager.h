#pragma once

#include "foundation/ErrorValue.h"

namespace Kova
{

/// What the input manager needs of the reader that feeds a parameter.
class ReadManager
{
public:
    virtual ~ReadManager() = default;
    virtual ErrorValue stop() = 0;
};

}
