#pragma once

#include "foundation/Text.h"

#include <exception>
#include <string>
#include <type_traits>
#include <utility>

namespace Kova
{

enum class ErrorClass
{
    NoErr,
    SysErr,
    DataErr,
    MathErr,
    ParamErr,
    StateErr,
    InternErr,
    ApplicErr
};

const char* errorClassName(int errorClass);

/// The one internal error: returned by value (an empty one means success) or thrown. Formats are literals of the
/// library; any text that comes from elsewhere is an argument.
class ErrorValue
{
public:
    /// Longer messages are cut.
    static constexpr std::size_t maxMessageLength = 2047;

    ErrorValue() = default;
    ErrorValue(const ErrorValue&) = default;
    ErrorValue(ErrorValue&&) = default;
    ErrorValue& operator=(const ErrorValue&) = default;
    ErrorValue& operator=(ErrorValue&&) = default;
    virtual ~ErrorValue() = default;

    template <class... Arguments>
    explicit ErrorValue(const char* format, const Arguments&... arguments)
    {
        setError(0, format, arguments...);
    }
    template <class... Arguments>
    ErrorValue(int code, const char* format, const Arguments&... arguments)
    {
        setError(code, format, arguments...);
    }
    /// A report that names the class: "Failed: <DataErr>  ...".
    template <class... Arguments>
    ErrorValue(ErrorClass errorClass, const char* format, const Arguments&... arguments)
    {
        setReport(static_cast<int>(errorClass), formatMessage(format, arguments...));
    }

    bool isError() const { return m_isError; }
    const std::string& message() const { return m_message; }
    int code() const { return m_code; }

    template <class... Arguments>
    ErrorValue& setError(int code, const char* format, const Arguments&... arguments)
    {
        return set(code, formatMessage(format, arguments...));
    }
    template <class... Arguments>
    ErrorValue& setError(const char* format, const Arguments&... arguments)
    {
        return set(0, formatMessage(format, arguments...));
    }
    ErrorValue& setError(std::string text) { return set(0, std::move(text)); }

    /// Puts a line in front that tells what failed further out. A value without an error stays as it is.
    template <class... Arguments>
    ErrorValue& addContext(const char* format, const Arguments&... arguments)
    {
        return m_isError ? prepend(formatMessage(format, arguments...)) : *this;
    }
    template <class... Arguments>
    ErrorValue& addContext(int code, const char* format, const Arguments&... arguments)
    {
        if (m_isError)
            m_code = code;
        return addContext(format, arguments...);
    }

    /// Throws a copy when this is an error.
    void throwIfError() const
    {
        if (m_isError)
            throw *this;
    }

    void setReport(int errorClass, const std::string& text);

private:
    template <class... Arguments>
    static std::string formatMessage(const char* format, const Arguments&... arguments)
    {
        std::string text = formatString(format, arguments...);
        if (text.size() > maxMessageLength)
            text.resize(maxMessageLength);
        return text;
    }
    ErrorValue& set(int code, std::string text);
    ErrorValue& prepend(const std::string& text);

    std::string m_message;
    int m_code = 0;
    bool m_isError = false;
};

/// The exception that is being handled, as an error. Where there is no memory left for its text, that is the error.
ErrorValue caughtError() noexcept;

/// Runs the work and turns whatever it throws into a returned error.
template <class Work>
ErrorValue asResult(Work&& work) noexcept
{
    try {
        if constexpr (std::is_void_v<std::invoke_result_t<Work>>) {
            std::forward<Work>(work)();
            return {};
        } else {
            return std::forward<Work>(work)();
        }
    } catch (...) {
        return caughtError();
    }
}

/// Runs the work; its errors and standard exceptions leave as an ErrorValue with this line of context. Anything else
/// has no text to put a line in front of, and passes.
template <class Work, class... Arguments>
decltype(auto) withContext(Work&& work, const char* format, const Arguments&... arguments)
{
    try {
        return std::forward<Work>(work)();
    } catch (const ErrorValue& error) {
        throw ErrorValue(error).addContext(format, arguments...);
    } catch (const std::exception& exception) {
        throw ErrorValue("%s", exception.what()).addContext(format, arguments...);
    }
}

}
