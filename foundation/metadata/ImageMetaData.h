#pragma once

#include "foundation/metadata/Keycode.h"
#include "foundation/metadata/Timecode.h"

#include <cstdint>
#include <string>

namespace Kova
{

/// Film and television metadata of one image. It travels in the metadata map under "ImageMetaData", as a shared
/// pointer.
struct ImageMetaData
{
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
