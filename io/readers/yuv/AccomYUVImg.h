#pragma once

#include "io/readers/SKImage.h"

#include <string>

namespace Kova::Strak
{

/// The image of an Accom YUV file. No such file can be opened.
struct AccomYUVImg : SKImage
{
    AccomYUVImg() { sourceType = ImageSourceType::AccomYuv; }

    ErrorValue open(const std::string& /*fileName*/)
    {
        width = height = 0;
        return ErrorValue("Not yet implemented. TODO Use FileSystem")
            .addContext("AccomYUVImg::openWithoutAlloc failed.");
    }
};

}
