/*
 * Empties the record of a device allocation and reports an error if it held a pointer.
 */
#include "ostra/CudaMemory.h"

#include <cstdio>
#include <utility>

namespace ostra
{

CudaStorage::~CudaStorage()
{
    if (const Kova::ErrorValue result = release(); result.isError()) {
        std::fputs((result.message() + "\n").c_str(), stderr);
        std::fflush(stderr);
    }
}

Kova::ErrorValue CudaStorage::release()
{
    // Once cleared, a second release succeeds.
    if (!std::exchange(devicePointer, nullptr))
        return {};
    rowBytes = rows = 0;
    return CudaMemory::missingStep("ostra/CudaMemory.cpp", __LINE__);
}

}
