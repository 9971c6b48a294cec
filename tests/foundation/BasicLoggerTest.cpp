/*
 * Checks the text of log lines, that nothing is formatted for a level that is off, and how MeState
 * stores and announces errors. For each fixture test a Capture is added to the one logger that the
 * process shares; it collects what is written, and take() hands it out without the leading time.
 * Since levels and outputs outlive a test, the fixture turns the levels on before and after and
 * removes its output again.
 */
#include "foundation/ErrorObject.h"

#include "foundation/MeState.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <iostream>

namespace Kova
{
namespace
{

class Capture : public BasicLoggerOutput
{
public:
    Capture() : BasicLoggerOutput("capture") {}
    void write(const char* text) override { m_text += text; }

    /// What was written since the last call, without the time in front.
    std::string take()
    {
        // The exchange empties the buffer, so each check sees only new text. A text no longer than
        // the time is returned as it is, which keeps "" as "" when nothing was logged.
        const std::string text = std::exchange(m_text, {});
        return text.size() > timeLength ? text.substr(timeLength) : text;
    }

private:
    // sizeof counts the closing zero too: 20 - 1 leaves the 19 characters of the time.
    static constexpr std::size_t timeLength = sizeof "2020.01.02 03:04:05" - 1;
    std::string m_text;
};

class BasicLoggerTest : public testing::Test
{
protected:
    void SetUp() override
    {
        setAllLevels(true);
        logger.addOutput(output);
    }
    void TearDown() override
    {
        logger.removeOutput(output);
        setAllLevels(true);
    }
    void setAllLevels(bool enabled)
    {
        for (int level = 0; level < logLevelCount; ++level)
            logger.setEnabled(static_cast<LogLevel>(level), enabled);
    }

    BasicLogger& logger = BasicLogger::instance();
    std::shared_ptr<Capture> output = std::make_shared<Capture>();
};

/// Fails the test when its text is built.
struct NeverFormatted
{
    // Runs only when the argument is converted for formatting, so a logger that converts before it
    // looks at the level fails the test.
    operator FormatArgument() const
    {
        ADD_FAILURE() << "text built while the level is off";
        return 0;
    }
};

}

TEST_F(BasicLoggerTest, NamesLevelAndObject)
{
    ErrorObject("Graph", ErrorObject::Origin::Device).logError("x=%d", 5);
    EXPECT_EQ(output->take(), " ERR: DEVICE::Graph::x=5\n");
    // The object's name must not be used as a format: its "%s" has to come out unchanged.
    ErrorObject("100%s").logWarning("x");
    EXPECT_EQ(output->take(), " WAR: 100%s::x\n");
    ErrorObject("Graph", ErrorObject::Origin::Unknown).logMessage("x");
    EXPECT_EQ(output->take(), " MSG: UNKNOWN::Graph::x\n");
    logErrorString("50%");
    EXPECT_EQ(output->take(), " ERR: ::50%\n");
}

TEST_F(BasicLoggerTest, NumbersTheLinesOfFreeFunctions)
{
    EXPECT_FALSE(logErr("a"));
    const std::string first = output->take();
    // Earlier log calls may have advanced the counter, so the number is read from the first line
    // and the next line must carry one more.
    const int number = leadingInteger(first.substr(first.find('[') + 1));
    EXPECT_EQ(first, formatString(" ERR: [%d] ERR: a\n", number));
    logDbg("%s", "b");
    EXPECT_EQ(output->take(), formatString(" DBG: [%d] DBG: b\n", number + 1));
}

TEST_F(BasicLoggerTest, BuildsNoTextWhileALevelIsOff)
{
    output->setEnabled(LogLevel::Debug, false);
    logDbg("a");
    EXPECT_EQ(output->take(), "");

    logger.disableAll();
    logErr("%d", NeverFormatted());
    ErrorObject("a").logError("%d", NeverFormatted());
    logErrorString("a");
    EXPECT_EQ(output->take(), "");

    logger.setEnabled(LogLevel::Error, true);
    logErr("a");
    logWar("a");
    EXPECT_NE(output->take().find("ERR: a\n"), std::string::npos);
}

// Uses no fixture, since its logger member would touch the instance before the variable is set.
TEST(BasicLoggerDeathTest, CutsLinesAtTheLengthFromTheEnvironment)
{
    // In this style the child process starts the test program anew instead of going on from a
    // forked copy, so no logger already in use is inherited.
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    EXPECT_EXIT(
        {
            setenv("KOVA_LOGGER_LINELEN", "20", 1);
            const auto output = std::make_shared<Capture>();
            BasicLogger::instance().addOutput(output);
            logErrorString(std::string(100, 'x'));
            std::cerr << output->take();
            std::exit(0);
        },
        testing::ExitedWithCode(0), "^ ERR: ::x{17}\n$");
}

TEST(MeState, KeepsAndAnnouncesErrors)
{
    MeState state;
    std::string announced;
    // Sets a second error from inside the announcement of the first. The check for code 2 ends the
    // recursion.
    state.signalError.connect([&](const ErrorValue& error) {
        announced += error.message();
        if (error.code() != 2)
            state.setError(ErrorValue(2, "b"));
    });
    // An empty error must not be announced: the slot would answer it with error 2.
    state.setError({});
    EXPECT_FALSE(state.hasError());
    state.setError(ErrorValue(1, "a"));
    EXPECT_EQ(announced, "ab");
    // The nested error stays the last one, so an error has to be stored before it is announced;
    // the other way round, 1 would overwrite 2.
    EXPECT_EQ(state.getLastError().code(), 2);
}

}
