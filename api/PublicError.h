#pragma once

#include "KovaRaw/ErrorValue.h"
#include "foundation/ErrorValue.h"

namespace KovaRawPrivate
{

/// Makes a public error with Kova::formatString, which unlike printf takes arguments of any type, such as std::string.
template <class... Arguments>
KovaRaw::ErrorValue publicError(int code, const char* format, const Arguments&... arguments)
{
    return KovaRaw::ErrorValue(code, "%s", Kova::formatString(format, arguments...).c_str());
}

/// The answer of calls that need a GPU.
inline KovaRaw::ErrorValue notInThisBuild()
{
    return KovaRaw::ErrorValue(KovaRaw::ErrorCodes::NotInThisBuild,
                               "Not supported by the CPU only version of the KovaRawSDK.");
}

/// Converts an internal result into a public one. An error with the code 0 gets `defaultCode`.
inline KovaRaw::ErrorValue toPublic(const Kova::ErrorValue& error, int defaultCode = 0)
{
    if (!error.isError())
        return {};
    return KovaRaw::ErrorValue(error.code() ? error.code() : defaultCode, "%s", error.message().c_str());
}

/// Runs the work. A std::exception from it is thrown on as a KovaRaw::ErrorValue with the code Internal, and with the
/// exception's text in the "%s" of the format.
template <class Work>
decltype(auto) withInternalError(const char* format, Work&& work)
{
    try {
        return std::forward<Work>(work)();
    } catch (const std::exception& exception) {
        throw publicError(KovaRaw::ErrorCodes::Internal, format, exception.what());
    }
}

/// Runs one operation of the public interface and turns whatever it throws into its result. The work returns nothing
/// or a KovaRaw::ErrorValue, which passes unchanged.
template <class Work>
KovaRaw::ErrorValue asPublicResult(int defaultCode, Work&& work) noexcept
{
    try {
        if constexpr (std::is_void_v<std::invoke_result_t<Work>>) {
            std::forward<Work>(work)();
            return {};
        } else {
            return std::forward<Work>(work)();
        }
    } catch (const KovaRaw::ErrorValue& error) {
        return error.getErrorCode() ? error : KovaRaw::ErrorValue(defaultCode, "%s", error.getMsg());
    } catch (...) {
        return toPublic(Kova::caughtError(), defaultCode);
    }
}

}
