/*
 * Fills the graph origin of an image record and resets everything else.
 */
#include "foundation/metadata/ImageMetaData.h"

namespace Kova
{

ImageMetaData::ImageMetaData(std::string nodeType, std::string nodeName, std::string port, std::string input)
    : rootNodeIdA(std::move(nodeType)), rootNodeIdB(std::move(nodeName)), outPortName(std::move(port)),
      inputName(std::move(input))
{}

void ImageMetaData::reset()
{
    ImageMetaData fresh(rootNodeIdA, rootNodeIdB, outPortName, inputName);
    fresh.keyCode = keyCode;
    // Clearing a copy of the old key code, rather than using a new one, keeps its perforation
    // counts.
    fresh.keyCode.clear();
    *this = std::move(fresh);
}

}
