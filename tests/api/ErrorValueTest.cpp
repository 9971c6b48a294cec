/*
 * Checks how the public error value formats, replaces and clears its text, and how
 * asPublicResult() turns what an operation throws or returns into such a value.
 */
#include "api/PublicError.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

namespace KovaRaw
{

TEST(PublicErrorValue, HoldsCodeTextAndFlag)
{
    ErrorValue error;
    EXPECT_FALSE(error.isError());
    EXPECT_STREQ(error.getMsg(), "");

    error = ErrorValue("%s at %.1f", "x", 1.5);
    EXPECT_TRUE(error.isError());
    EXPECT_EQ(error.getErrorCode(), 0);
    EXPECT_STREQ(error.getMsg(), "x at 1.5");

    // The argument is the error's own text, so it has to be formatted before the old text is
    // overwritten.
    EXPECT_STREQ(error.setError(3100, "again: %s", error.getMsg()).getMsg(), "again: x at 1.5");
    EXPECT_EQ(error.getErrorCode(), 3100);
    // Long texts are cut, here from 5000 characters to 2047.
    EXPECT_EQ(std::string(ErrorValue("%5000d", 1).getMsg()).size(), 2047u);

    const char* noFormat = nullptr;
    EXPECT_TRUE(error.setError(noFormat, 1).isError());
    EXPECT_STREQ(error.getMsg(), "");

    error.clearError();
    EXPECT_FALSE(error.isError());
    EXPECT_EQ(error.getErrorCode(), 0);
}

TEST(PublicErrorValue, ComesFromWhateverAnOperationThrows)
{
    using KovaRawPrivate::asPublicResult;
    const auto result = [](auto work) {
        const ErrorValue error = asPublicResult(2900, work);
        return std::to_string(error.getErrorCode()) + (error.isError() ? " " : " no error") + error.getMsg();
    };
    EXPECT_EQ(result([] {}), "0 no error");
    // The text of a caught error must not serve as a format again, or its %n would be interpreted.
    EXPECT_EQ(result([] { throw Kova::ErrorValue("%s", "100%n"); }), "2900 100%n");
    // The 2900 passed in is for thrown errors without a code of their own; a returned error keeps
    // its 0.
    EXPECT_EQ(result([] { throw Kova::ErrorValue(3700, "a"); }), "3700 a");
    EXPECT_EQ(result([] { throw ErrorValue("b"); }), "2900 b");
    EXPECT_EQ(result([] { throw std::runtime_error("c"); }), "2900 c");
    EXPECT_EQ(result([] { return ErrorValue("returned"); }), "0 returned");
}

}
