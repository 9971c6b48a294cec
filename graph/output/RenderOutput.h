#pragma once

#include "graph/gpu/CudaImage.h"
#include "graph/node/NodePort.h"
#include "graph/output/GraphStatistics.h"
#include "graph/output/ValueTable.h"

#include <optional>
#include <variant>

#include <boost/signals2/signal.hpp>

namespace Kova
{

/// What a render target held after a frame: a copy that no later frame changes. Only a texture is shared with its node,
/// which draws the next frame into it; let go of it while its context is current.
struct RenderOutput
{
    using Value = std::variant<Image, Tobrik::img<half>, ostra::Texture, CudaImage, bool, double, std::vector<double>,
                               std::vector<std::pair<double, double>>, VariantValueTableData>;

    ElementIdHashedString nodeId;
    std::string portName;
    DataType dataType;
    MetaDataMap metaData;
    Value value;

    /// Copies the port's data. Nothing for kinds of data that Value can't hold; throws for DataType::Cuda.
    static std::optional<RenderOutput> create(NodePortOut& port);
};

/// All outputs of one frame.
struct RenderOutputSet
{
    int frameNumber = 0;
    ErrorValue status;
    GraphStatistics info;
    std::vector<RenderOutput> outputs;

    /// The first output of that port; null where there is none.
    const RenderOutput* find(const ElementIdHashedString& nodeId, const std::string& portName) const;
};

using RenderOutputSignal = boost::signals2::signal<void(const RenderOutputSet&)>;

}
