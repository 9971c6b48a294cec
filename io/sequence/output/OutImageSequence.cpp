/*
 * Saves an image through the subclass and announces its file name only if that gave no error; the
 * caller gets the result either way.
 */
#include "io/sequence/output/OutImageSequence.h"

namespace Kova
{

OutImageSequence::OutImageSequence(ElementIdHashedString nodeId, std::string portName, OutImageFileName fileName)
    : m_fileName(std::move(fileName)), m_nodeId(std::move(nodeId)), m_portName(std::move(portName))
{}

ErrorValue OutImageSequence::writeImage(int imageNumber, const std::string& text)
{
    const ErrorValue result = saveImage(imageNumber, text, false);
    if (!result.isError())
        m_written(getFileName(imageNumber));
    return result;
}

}
