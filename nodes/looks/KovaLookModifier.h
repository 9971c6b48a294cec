#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "foundation/lut/LookLutCodec.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/looks/OrvelLookFile.h"

namespace Kova
{

/// Replaces the look that a frame carries in its metadata by that of a look file, or removes it. The picture stays.
class KovaLookModifier : public ImageOperation
{
public:
    static const ParameterTable<KovaLookModifier>& parameters();

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::Propagate; }
    bool isIdentity() const override { return true; }
    void prepare(Frame& frame, const ImageShape& input) override;
    GpuPasses gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const { return {}; }

private:
    enum class Mode
    {
        Overwrite,
        Remove
    };

    void loadLook();
    void writeLook(MetaDataMap& metaData) const;

    Mode m_mode = Mode::Overwrite;
    std::string m_lookFileName;
    bool m_lookIsStale = false;
    OrvelLookFile m_look;
    PackedLookLut m_packedLut;
};

}
