#pragma once

#include "io/sequence/ImageDefinition.h"
#include "io/sequence/output/OutImageSequence.h"

#include <functional>
#include <vector>

namespace Kova::test
{

/// An image sequence that saves by the test's function.
class ScriptedSequence : public OutImageSequence
{
public:
    explicit ScriptedSequence(ElementIdHashedString nodeId = {"Type", "node"})
        : OutImageSequence(std::move(nodeId), "out", {"", "frame", ".raw", 3})
    {
        writtenSignal().connect([this](const std::string& name) { written.push_back(name); });
    }

    ErrorValue setImage(const ImageVariant& newImage, const MetaDataMap& newMetaData) override
    {
        m_image = newImage;
        metaData = newMetaData;
        return refusal;
    }
    std::string getFileName(int imageNumber) const override { return m_fileName.nameOf(imageNumber); }
    template <class Sample = std::uint16_t>
    const Tobrik::img<Sample>& image() const
    {
        return std::get<Tobrik::img<Sample>>(m_image);
    }

    std::function<ErrorValue(int imageNumber)> save = [](int) { return ErrorValue(); };
    ErrorValue refusal; ///< what setImage answers
    MetaDataMap metaData;
    std::string text;
    std::vector<std::string> written;

private:
    ErrorValue saveImage(int imageNumber, const std::string& newText, bool) override
    {
        text = newText;
        return save(imageNumber);
    }
};

inline ImageDefinition frameNumbered(int number)
{
    ImageDefinition definition("take", "", 0);
    definition.imageNumber = number;
    return definition;
}

}
