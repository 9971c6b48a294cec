#include "foundation/MeState.h"

namespace Kova
{

void MeState::setError(const ErrorValue& error)
{
    if (!error.isError())
        return;
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        m_lastError = error;
    }
    signalError(error);
}

ErrorValue MeState::getLastError() const
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    return m_lastError;
}

}
