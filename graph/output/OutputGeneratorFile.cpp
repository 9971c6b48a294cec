#include "graph/output/OutputGeneratorFile.h"

#include "ostra/ImageCopies.h"

#include <algorithm>

namespace Kova
{
namespace
{

template <class Sample>
Tobrik::img<Sample> readBack(const ostra::Texture& texture)
{
    Tobrik::img<Sample> image(std::min(texture.planes(), 3), texture.height(), texture.width(), {},
                              Memory::StandardMemAllocator());
    ostra::textureToImage(texture, image).addContext("Error in transition from GPU to CPU").throwIfError();
    return image;
}

OutImageSequence::ImageVariant imageOf(const ostra::Texture& texture)
{
    const ostra::ostraTextureExternalFormat& format = texture.externalFormat();
    if (format.type() == ostra::gl::unsignedShort)
        return readBack<std::uint16_t>(texture);
    if (format.type() == ostra::gl::halfFloat)
        return readBack<half>(texture);
    throw ErrorValue("Unsupported texture format %s for writing to file", format.typeName());
}

/// An output's image is a copy already, which no later frame writes into: a view of it can wait in the queue.
OutImageSequence::ImageVariant imageOf(const RenderOutput& output)
{
    if (const auto* image = std::get_if<Image>(&output.value))
        return *image;
    if (const auto* image = std::get_if<Tobrik::img<half>>(&output.value))
        return *image;
    if (const auto* texture = std::get_if<ostra::Texture>(&output.value))
        return imageOf(*texture);
    throw ErrorValue("Unsupported data type '%s' for writing to file", output.dataType.toString());
}

}

ErrorValue OutputGeneratorFile::generate(const RenderOutputSet& outputs, const ImageDefinition& definition)
{
    if (!m_manager)
        return ErrorValue("FileOutputManager is NULL");
    for (const std::shared_ptr<OutImageSequence>& sequence : m_sequences) {
        const RenderOutput* output = outputs.find(sequence->getNodeId(), sequence->getPortName());
        if (ErrorValue result = writeOutput(*m_manager, output, sequence, definition); result.isError())
            return result;
    }
    return {};
}

ErrorValue OutputGeneratorFile::writeOutput(FileOutputManager& manager, const RenderOutput* output,
                                            const std::shared_ptr<OutImageSequence>& sequence,
                                            const ImageDefinition& definition)
{
    if (!output)
        return ErrorValue("Output is NULL");
    return asResult([&] {
        if (SaveThread* saveThread = manager.saveThread())
            return saveThread->save({imageOf(*output), output->metaData}, sequence, definition);
        sequence->setImage(imageOf(*output), output->metaData).throwIfError();
        return sequence->writeImage(definition.imageNumber, definition.name);
    });
}

}
