#pragma once

#include "Portabel/CordalIP/img.h"
#include "foundation/ElementIdHashedString.h"
#include "foundation/metadata/MetaDataMap.h"
#include "io/sequence/output/OutImageFileName.h"

#include <variant>

#include <boost/signals2/signal.hpp>

namespace Kova
{

/// Saves what one out port delivers, frame by frame; a subclass knows the format. With a save thread, all its virtual
/// functions and the handlers of its signal run on that thread.
class OutImageSequence
{
public:
    using ImageVariant = std::variant<Image, Tobrik::img<half>>;
    using WrittenSignal = boost::signals2::signal<void(const std::string& fileName)>;

    OutImageSequence(ElementIdHashedString nodeId, std::string portName, OutImageFileName fileName = {});
    virtual ~OutImageSequence() = default;

    /// The image for the next writeImage. Other sequences may have the same pixels: they are only to be read.
    virtual ErrorValue setImage(const ImageVariant& image, const MetaDataMap& metaData) = 0;
    /// Saves it and announces the file.
    virtual ErrorValue writeImage(int imageNumber, const std::string& text);
    virtual std::string getFileName(int imageNumber) const = 0;

    const ElementIdHashedString& getNodeId() const { return m_nodeId; }
    const std::string& getPortName() const { return m_portName; }
    WrittenSignal& writtenSignal() { return m_written; }

protected:
    /// The flag is the subclass's own; writeImage gives false.
    virtual ErrorValue saveImage(int imageNumber, const std::string& text, bool flag) = 0;

    OutImageFileName m_fileName;
    ImageVariant m_image;

private:
    const ElementIdHashedString m_nodeId;
    const std::string m_portName;
    WrittenSignal m_written;
};

}
