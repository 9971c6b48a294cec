#include "foundation/ErrorValue.h"

namespace Kova
{

const char* errorClassName(int errorClass)
{
    static constexpr const char* names[] = {"NoErr",    "SysErr",   "DataErr",   "MathErr",
                                            "ParamErr", "StateErr", "InternErr", "ApplicErr"};
    if (errorClass >= 8)
        return "UserErr";
    return errorClass < 0 ? "UnknErr" : names[errorClass];
}

void ErrorValue::setReport(int errorClass, const std::string& text)
{
    if (errorClass == static_cast<int>(ErrorClass::ApplicErr))
        setError(errorClass, "Error: %s", text);
    else if (errorClass < 8)
        setError(errorClass, "Failed: <%s>  %s", errorClassName(errorClass), text);
    else
        setError(errorClass, "Failed: error(%d) %s", errorClass, text);
}

ErrorValue& ErrorValue::set(int code, std::string text)
{
    m_isError = true;
    m_code = code;
    m_message = std::move(text);
    return *this;
}

ErrorValue& ErrorValue::prepend(const std::string& text)
{
    m_message = text.empty() || m_message.empty() ? text + m_message : text + "\n  - " + m_message;
    return *this;
}

ErrorValue caughtError() noexcept
{
    try {
        try {
            throw;
        } catch (const ErrorValue& error) {
            return error;
        } catch (const std::exception& exception) {
            return ErrorValue("%s", exception.what());
        } catch (...) {
            return ErrorValue("unknown exception");
        }
    } catch (...) {
        // A string keeps a text as short as this inside of itself.
        ErrorValue error;
        error.setError(std::string("out of memory"));
        return error;
    }
}

}
