#pragma once

#include "foundation/ErrorValue.h"

#include <string>

namespace ostra
{

class ostraThread;

struct DeviceInfo
{
    std::string vendor;
};

/// The host's keeper of OpenGL contexts. The thread object only tells it who asks.
class ContextManager
{
public:
    virtual ~ContextManager() = default;

    virtual Kova::ErrorValue requestContext(ostraThread& thread) = 0;
    /// Makes the context of that thread object current on the calling thread.
    virtual Kova::ErrorValue useContext(ostraThread& thread) = 0;
    virtual Kova::ErrorValue releaseContext(ostraThread& thread) = 0;
    virtual const DeviceInfo* deviceInfo(int index) = 0;
};

}
