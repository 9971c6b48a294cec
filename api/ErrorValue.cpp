/*
 * Implements an error value made of a message in a fixed buffer, a code and a flag. The flag alone
 * decides whether it is an error, so a code of 0 may still accompany one. Constructors and setters
 * share one formatting helper.
 */
#include "KovaRaw/ErrorValue.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <new>

#include <locale.h>

namespace KovaRaw
{

ErrorValue::ErrorValue() = default;
ErrorValue::ErrorValue(const ErrorValue&) = default;
ErrorValue& ErrorValue::operator=(const ErrorValue&) = default;
ErrorValue::~ErrorValue() = default;

ErrorValue::ErrorValue(const char* format, ...) : m_isError(true)
{
    std::va_list arguments;
    va_start(arguments, format);
    fmtString(m_message, format, arguments);
    va_end(arguments);
}

ErrorValue::ErrorValue(int code, const char* format, ...) : m_code(code), m_isError(true)
{
    std::va_list arguments;
    va_start(arguments, format);
    fmtString(m_message, format, arguments);
    va_end(arguments);
}

// Reports a lack of memory by throwing a string literal, so a handler for std::bad_alloc does not
// catch it.
void* ErrorValue::operator new(std::size_t size)
{
    void* memory = ::operator new(size, std::nothrow);
    if (!memory)
        throw "ErrorValue allocation error";
    return memory;
}

void ErrorValue::operator delete(void* memory)
{
    ::operator delete(memory);
}

// The old code is reset, so it cannot survive beside the new message. The caller gets a copy of
// the updated value.
ErrorValue ErrorValue::setError(const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    fmtString(m_message, format, arguments);
    va_end(arguments);
    m_code = 0;
    m_isError = true;
    return *this;
}

ErrorValue ErrorValue::setError(int code, const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    fmtString(m_message, format, arguments);
    va_end(arguments);
    m_code = code;
    m_isError = true;
    return *this;
}

void ErrorValue::clearError()
{
    *this = ErrorValue();
}

bool ErrorValue::isError() const
{
    return m_isError;
}

int ErrorValue::getErrorCode() const
{
    return m_code;
}

const char* ErrorValue::getMsg() const
{
    return m_message;
}

// Text that is too long is cut to messageSize - 1 characters plus the terminator, and a null
// format gives an empty message.
void ErrorValue::fmtString(char (&destination)[messageSize], const char* format, std::va_list arguments)
{
    // An argument may be this value's own message, so the text is complete before it replaces the old one.
    char text[messageSize] = {};
    if (format) {
        // In the host's locale 1.5 might be printed as "1,5". The switch affects the calling
        // thread alone and is undone right after formatting; the plain locale is created once and
        // kept.
        static const locale_t plainLocale = newlocale(LC_ALL_MASK, "C", nullptr);
        const locale_t hostLocale = uselocale(plainLocale);
        std::vsnprintf(text, sizeof text, format, arguments);
        uselocale(hostLocale);
    }
    std::copy(std::begin(text), std::end(text), destination);
}

}
