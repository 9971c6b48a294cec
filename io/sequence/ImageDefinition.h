#pragma once

#include <string>

namespace Kova
{

/// The work item of one frame. The engine reads the image number and the preflight flag; the rest travels along to
/// whoever takes the frame's outputs.
struct ImageDefinition
{
    static constexpr std::size_t maxTextLength = 1023;

    ImageDefinition() = default;
    /// Both identifiers are 0; longer texts are cut.
    ImageDefinition(const std::string& frameName, const std::string& secondText, int number)
        : id(0), imageNumber(0), name(frameName, 0, maxTextLength), text(secondText, 0, maxTextLength), count(number)
    {}

    int id = -1;
    int imageNumber = -1;
    int value = 0;
    std::string name;
    std::string text;
    int count = 0;
    /// The frame is run for the sizes of its results, and nothing is saved.
    bool isPreflight = false;
};

}
