#pragma once

#include "foundation/metadata/Keycode.h"
#include "foundation/metadata/Timecode.h"

#include <cstdint>
#include <string>

namespace Kova
{

/// Under this name the record travels in a metadata map, as a shared pointer.
constexpr const char* imageMetaDataEntry = "ImageMetaData";

/// Film and television metadata of one image.
struct ImageMetaData
{
    ImageMetaData() = default;
    ImageMetaData(std::string nodeType, std::string nodeName, std::string port, std::string input);

    /// Forgets what the file said.
    void reset();

    // Where the image entered the graph.
    std::string rootNodeIdA; ///< the type of the source node
    std::string rootNodeIdB; ///< its name
    std::string outPortName;
    std::string inputName;

    // What its file says.
    std::string projectName;
    std::string shortTextA;
    std::string shortTextB;
    std::string shortTextC;
    std::string longText;
    std::string creatorName;
    std::string fileName;
    timecode timeCode;
    float frameRate = 0.0F;
    std::uint32_t timeCodeBcd = 0; ///< as stored in the file
    std::uint32_t userBits = 0;
    keycode keyCode;
};

}
