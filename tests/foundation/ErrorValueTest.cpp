/*
 * Checks the formatter, the number parsers and ErrorValue, which builds its messages with such
 * formats. An ErrorValue can be returned or thrown; withContext adds a line in front of what
 * passes through it, and asResult turns the outcome of a call into a value.
 */
#include "foundation/ErrorValue.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <stdexcept>

namespace Kova
{

TEST(FormatString, ConvertsByTheArgumentsOwnType)
{
    EXPECT_EQ(formatString("%ldx%ld %s", 1920, std::int64_t{1} << 40, "half"), "1920x1099511627776 half");
    // The argument's type decides over the letter: the unsigned value stays large under %d, and -5
    // keeps its sign under %u.
    EXPECT_EQ(formatString("%d %u %zd", std::uint64_t(-1), -5, std::size_t{7}), "18446744073709551615 -5 7");
    EXPECT_EQ(formatString("%c%c%c", 'a', 98u, std::uint8_t{99}), "abc");
    // The width of a negative number in hexadecimal follows its type: eight digits for int,
    // sixteen for 64 bits.
    EXPECT_EQ(formatString("%x %#X %lx", -2, 171, std::int64_t{-2}), "fffffffe 0XAB fffffffffffffffe");
    EXPECT_EQ(formatString("%f|%.2f|%g|%d", 1.0, -2.345, 0.5, 1.5), "1.000000|-2.35|0.5|1.500000");
    EXPECT_EQ(formatString("%e %.1E %G %F", 0.5, -0.5, 1e-9, HUGE_VAL), "5.000000e-01 -5.0E-01 1E-09 INF");
    EXPECT_EQ(formatString("[%5d][%-5d][%05d][%04d]", 42, 42, -42, 2020), "[   42][42   ][-0042][2020]");
    EXPECT_EQ(formatString("%08x %X %c%%", 0xbeef, 255, 'c'), "0000beef FF c%");
    // Inserted text is not scanned again, and a placeholder without an argument stays as it is.
    EXPECT_EQ(formatString("%s %s", std::string("%n%s")), "%n%s %s");
    EXPECT_EQ(formatString("%s", static_cast<const char*>(nullptr)), "(null)");
    EXPECT_EQ(formatString("%s", std::string(5000, 'a')).size(), 5000u);
}

TEST(Numbers, ReadAndWriteWithoutTheLocale)
{
    EXPECT_EQ(parseDouble(" 1.25\n"), 1.25);
    EXPECT_EQ(parseDouble("+3e2"), 300.0);
    EXPECT_FALSE(parseDouble("1,25"));
    EXPECT_FALSE(parseDouble(""));
    EXPECT_EQ(parseInteger("-12"), -12);
    EXPECT_FALSE(parseInteger("12a"));
    EXPECT_EQ(leadingInteger(" 12abc"), 12);
    EXPECT_EQ(leadingInteger("abc"), 0);
    // Too large a number ends at the limit of int instead of wrapping.
    EXPECT_EQ(leadingInteger("99999999999"), std::numeric_limits<int>::max());
    EXPECT_EQ(leadingDouble("0.45x"), 0.45);
    EXPECT_EQ(shortestText(0.1), "0.1");
}

TEST(ErrorValue, KeepsCodeAndPutsContextInFront)
{
    ErrorValue error;
    // Without an error there is nothing to give context to, so the value stays free of error.
    EXPECT_FALSE(error.addContext("B").isError());
    EXPECT_EQ(error.message(), "");

    error.setError(7, "A %d", 1);
    EXPECT_EQ(error.addContext("B").message(), "B\n  - A 1");
    EXPECT_EQ(error.code(), 7);
    // An empty context adds no line, yet its code still replaces the old one.
    EXPECT_EQ(error.addContext(9, "").message(), "B\n  - A 1");
    EXPECT_EQ(error.code(), 9);
    EXPECT_EQ(ErrorValue("").addContext("B").message(), "B");
    EXPECT_EQ(ErrorValue("%s", std::string(3000, 'x')).message().size(), 2047u);
}

TEST(ErrorValue, ReportsItsClass)
{
    EXPECT_EQ(ErrorValue(ErrorClass::DataErr, "x%d", 1).message(), "Failed: <DataErr>  x1");
    EXPECT_EQ(ErrorValue(ErrorClass::DataErr, "x").code(), 2);
    EXPECT_EQ(ErrorValue(ErrorClass::ApplicErr, "x").message(), "Error: x");
    // A class without a name shows its number, but -1 is reported as unknown.
    EXPECT_EQ(ErrorValue(ErrorClass(12), "x").message(), "Failed: error(12) x");
    EXPECT_EQ(ErrorValue(ErrorClass(-1), "x").message(), "Failed: <UnknErr>  x");
}

TEST(ErrorValue, TurnsWhateverIsThrownIntoAResult)
{
    EXPECT_FALSE(asResult([] {}).isError());
    EXPECT_EQ(asResult([] { return ErrorValue(3, "a"); }).code(), 3);
    // The text of a foreign exception must not be taken as a format.
    EXPECT_EQ(asResult([] { throw std::runtime_error("%s"); }).message(), "%s");
    EXPECT_TRUE(asResult([] { throw 1; }).isError());
    EXPECT_EQ(asResult([] { withContext([] { throw ErrorValue(3, "a"); }, "in %s", "b"); }).message(), "in b\n  - a");
    EXPECT_EQ(asResult([] { withContext([] { throw std::runtime_error("a"); }, "in b"); }).message(), "in b\n  - a");
}

}
