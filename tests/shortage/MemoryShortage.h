#pragma once

#include <functional>

namespace Kova::test
{

struct MemoryShortage
{
    long first;     ///< how many allocations still succeed
    bool isLasting; ///< whether all later ones fail too
};

/// Runs the work while `new` fails, on all threads. False where it was done before the shortage began.
bool runDuring(MemoryShortage shortage, const std::function<void()>& work);

}
