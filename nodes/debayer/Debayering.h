#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/debayer/DebayerMethod.h"
#include "nodes/debayer/highspeed/HighSpeedFilters.h"
#include "nodes/debayer/pqx/PqxDomains.h"
#include "nodes/debayer/stored/BayerMatrix.h"
#include "nodes/debayer/stored/DeBayerLUT.h"

#include <memory>

namespace Kova
{

/// Makes a colour picture from a sensor mosaic, by one of many methods.
class Debayering : public ImageOperation
{
public:
    static const ParameterTable<Debayering>& parameters();

    /// The resolution in bits of the current method's directional weight. Throws unless that is a QEN method.
    int getQenWeightMatrixSize() const;

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    int minimumPlanes() const override { return 1; }
    int computedPlanes() const override { return 4; }
    bool needsThreads() const override { return m_method->needsThreads; }
    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override;
    void compute(const Image& input, Image& output, Frame& frame) const override;

protected:
    const DebayerMethod& method() const { return *m_method; }

private:
    /// Parameters that hosts send and no method looks at.
    struct Stored
    {
        bool saturationCorrection = true;
        int deSaturationGain = 64;
        int deSaturationOffset = 0;
        bool xTalkCorrect = false;
        bool highSpeedIgnoreDeadPix = false;
        int stripeOverlap = 4;
        int pqxInputDomain = PqxDomains::linear;
        int pqxInternalDomain = PqxDomains::logarithmic;
        int pqxOutputDomain = PqxDomains::linear;
        DeBayerLUT lut;
        BayerMatrix preLutMatrix;
        BayerMatrix postLutMatrix;
    };

    static Parameter<Debayering> lutFileRow();
    static Parameter<Debayering> matrixRow(const char* name, BayerMatrix Stored::*matrix, const char* logFormat);
    bool setMethod(const std::string& name);
    void logLoadError(const ErrorObject& node) const;

    const DebayerMethod* m_method = &DebayerMethod::named("Zarn1");
    DebayerSettings m_settings;
    Stored m_stored;
    ErrorValue m_loadError; ///< of the latest message with a LUT file or a matrix; it is only logged
    std::shared_ptr<const HighSpeedFilters> m_filters;
    bool m_areFiltersStale = true;
};

}
