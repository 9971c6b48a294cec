/*
 * Chooses how YUV is converted, from words in an environment variable, and widens lines of 4:2:2
 * samples to three samples per pixel. The text is split into words, each is looked up first among
 * the ranges and then among the algorithms, and the outcome is checked as a whole. The settings
 * are read once per process and shared from then on. Widening a line doesn't depend on them.
 */
#include "io/readers/yuv/YuvConversion.h"

#include "foundation/Text.h"
#include "io/readers/header/LoaderOptions.h"

#include <algorithm>
#include <cstdlib>

namespace Kova::Strak
{
namespace
{

using Settings = YuvConversionSettings;

// Case is ignored on both sides, as the tables hold capitals too. Without a match the value stays
// as it was, which keeps the defaults of the parser.
template <class Value, std::size_t Count>
bool takeWord(const std::string& word, const std::pair<const char*, Value> (&words)[Count], Value& value)
{
    for (const auto& [name, meaning] : words)
        if (lowerCase(word) == lowerCase(name)) {
            value = meaning;
            return true;
        }
    return false;
}

std::vector<std::string> wordsOf(std::string text)
{
    std::replace(text.begin(), text.end(), ',', ' ');
    std::replace(text.begin(), text.end(), ';', ' ');
    return splitOptionList(" ", text);
}

}

YuvConversionSettings parseYuvConversionSettings(const std::string& text)
{
    static constexpr std::pair<const char*, Settings::Range> ranges[] = {{"videosafe", Settings::VideoSafe},
                                                                         {"fullrange", Settings::FullRange}};
    static constexpr std::pair<const char*, Settings::Algorithm> algorithms[] = {{"old", Settings::Old},
                                                                                 {"YUV", Settings::Yuv},
                                                                                 {"quorin", Settings::Quorin},
                                                                                 {"reference", Settings::Reference},
                                                                                 {"reffast", Settings::FastReference},
                                                                                 {"vessa444d", Settings::Vessa444d},
                                                                                 {"vessa444i", Settings::Vessa444i},
                                                                                 {"vessa422d", Settings::Vessa422d},
                                                                                 {"vessa422i", Settings::Vessa422i}};

    // What holds for a part the text doesn't name: "quorin" alone means full range.
    Settings settings{Settings::FastReference, Settings::FullRange, {}};
    std::string errors;
    std::size_t rangeCount = 0;
    std::size_t algorithmCount = 0;
    const std::vector<std::string> words = wordsOf(text);
    for (const std::string& word : words) {
        if (takeWord(word, ranges, settings.range))
            ++rangeCount;
        else if (takeWord(word, algorithms, settings.algorithm))
            ++algorithmCount;
        else
            errors += "invalid value " + word + ' ';
    }
    // Waits until all words are read, since they may come in any order. "old" alone fails here
    // because the range is still the default; "old,videosafe" passes.
    if (settings.algorithm == Settings::Old && settings.range != Settings::VideoSafe)
        errors += "old algorithm can only work with videosafe range ";
    if (algorithmCount > 1)
        errors += "YUV conversion algorithm specified more than once";
    if (rangeCount > 1)
        errors += "YUV conversion range specified more than once";
    // The counts fall short just when a word was unknown, so this adds the whole text to the
    // complaint about that word.
    if (words.size() != rangeCount + algorithmCount)
        errors += "invalid entries in " + text + ' ';
    // One error discards everything, even the words that were understood.
    return errors.empty() ? settings : Settings{Settings::NoAlgorithm, Settings::NoRange, errors};
}

YuvConversionSettings readYuvConversionSettings()
{
    const char* const text = std::getenv("SK_YUV_CONVERSION");
    // An unset variable doesn't reach the parser, so its defaults don't apply here.
    return text ? parseYuvConversionSettings(text) : Settings();
}

const YuvConversionSettings& yuvConversionSettings()
{
    // Initialised on the first call, even with several threads; later changes to the environment
    // have no effect.
    static const Settings settings = readYuvConversionSettings();
    return settings;
}

// Needs 2 * pixels samples in the source and room for 3 * pixels in the destination. The two must
// not overlap, as writing runs ahead of reading.
void expandYuv422Line(const std::uint16_t* source, std::uint16_t* destination, std::size_t pixels)
{
    // Two pixels share a group of four samples, so an odd count is refused and the destination
    // stays untouched.
    if (!source || !destination || pixels % 2 != 0)
        return;
    // Samples 0 and 2 go to both pixels, 1 and 3 to one each: 10, 20, 30, 40 becomes 20, 10, 30,
    // 40, 10, 30.
    for (std::size_t pair = 0; pair < pixels / 2; ++pair, source += 4)
        for (const int sample : {1, 0, 2, 3, 0, 2})
            *destination++ = source[sample];
}

}
