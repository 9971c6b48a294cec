#pragma once

#include "KovaRaw/Export.h"

#include <cstdarg>
#include <cstddef>

#if defined(__GNUC__)
#define KOVARAW_PRINTF(text, first) __attribute__((format(printf, text, first)))
#else
#define KOVARAW_PRINTF(text, first)
#endif

namespace KovaRaw
{

/// Success, or an error with a code and a text. Test isError(): a few errors carry the code 0. Where memory runs
/// out, constructors, assignments and the setters that copy data throw instead.
class KOVARAW_API ErrorValue
{
public:
    /// No error.
    ErrorValue();
    /// An error, with a printf format; the text is cut to 2047 characters.
    explicit ErrorValue(const char* format, ...) KOVARAW_PRINTF(2, 3);
    ErrorValue(int code, const char* format, ...) KOVARAW_PRINTF(3, 4);
    ErrorValue(const ErrorValue&);
    ErrorValue& operator=(const ErrorValue&);
    virtual ~ErrorValue();

    static void* operator new(std::size_t size);
    static void operator delete(void* memory);

    ErrorValue setError(const char* format, ...) KOVARAW_PRINTF(2, 3);
    ErrorValue setError(int code, const char* format, ...) KOVARAW_PRINTF(3, 4);
    void clearError();

    bool isError() const;
    int getErrorCode() const;
    /// Empty without an error. The text lives as long as this object.
    const char* getMsg() const;

protected:
    static constexpr std::size_t messageSize = 2048;
    static void fmtString(char (&destination)[messageSize], const char* format, std::va_list arguments);

private:
    int m_code = 0;
    bool m_isError = false;
    char m_message[messageSize] = {};
};

/// The codes of ErrorValue.
class KOVARAW_API ErrorCodes
{
public:
    enum Code : int
    {
        RenderTarget = 1100,
        FileAccess = 1200,
        ResultCopy = 1300,
        GpuNotAvailable = 1400,
        Setup = 1500,
        PluginRegistration = 1600,
        RenderEngineStart = 1700,
        Internal = 1900,
        InputTooSmall = 2100,
        HeaderVersion = 2200,
        Allocation = 2300,
        AllocateCallback = 2400,
        DeallocateCallback = 2500,
        IncompleteAllocator = 2600,
        BufferSize = 2700,
        Parameterization = 2800,
        Processing = 2900,
        InputImage = 3000,
        IllegalSetting = 3100,
        ErroneousMetadata = 3200,
        LookFile = 3300,
        MissingLookLut = 3400,
        OutputNotAvailable = 3500,
        UnsupportedCombination = 3600,
        OutOfRange = 3700,
        GpuReadBack = 3800,
        Unpacking = 3900,
        NotInThisBuild = 4000
    };
};

}
