#pragma once

namespace Kova
{

/// What the file output manager needs of the thread that writes frames. Its destructor waits for the thread to end.
class SaveThread
{
public:
    virtual ~SaveThread() = default;
    virtual void clearQueue() = 0;
};

}
