#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// The settings of the types "resample" and "ResampleByScale", and the rules that hold on the CPU and the GPU alike.
class ResizeNodeBase : public ImageOperation
{
protected:
    enum Method
    {
        Bilinear,
        NearestNeighbour,
        Bicubic, ///< the others up to the last are those of GenericResampler
        LastMethod = 10
    };

    ResizeNodeBase(bool hasFixedOutputSize, int outputWidth, int outputHeight)
        : m_hasFixedOutputSize(hasFixedOutputSize), m_outputWidth(outputWidth), m_outputHeight(outputHeight)
    {}

    template <class Owner>
    static std::vector<Parameter<Owner>> sharedParameters()
    {
        using Self = ResizeNodeBase;
        return {
            {"width", "setOutputImgWidth", &Self::m_outputWidth, "0"},
            {"height", "setOutputImgHeight", &Self::m_outputHeight, "0"},
            {"scaleFractionNumerator", "setScaleFractionNumerator", &Self::m_scaleNumerator, "0"},
            {"scaleFractionDenominator", "setScaleFractionDenominator", &Self::m_scaleDenominator, "1"},
            {"scaleAnamorph", "setScaleAnamorph", &Self::m_scaleAnamorph, "false"},
            {"anamorphFactor", "setAnamorphFactor", &Self::m_anamorphFactor, "1.0"},
            {"setInputOffsetX", &Self::m_inputOffsetX, "0"},
            {"setInputOffsetY", &Self::m_inputOffsetY, "0"},
            {"setXCut", &Self::m_xCut, "0"},
            {"setYCut", &Self::m_yCut, "0"},
            Parameter<Owner>("method", "setMethod", &Self::m_method).logs(&Self::logMethodChange),
            Parameter<Owner>("methodByName", "setMethodByName", &Self::m_method,
                             {{{"NN", NearestNeighbour}, {"bilinear", Bilinear}, {"bicubic", Bicubic}},
                              "unknown resampling method '%s'"},
                             "bilinear")
                .logs(&Self::logMethodChange),
            Parameter<Owner>::undeclared("setInputWidth", &Self::m_inputWidth),
            Parameter<Owner>::undeclared("setInputHeight", &Self::m_inputHeight),
        };
    }

    /// What the cuts leave of the input. Throws for an input that can't be resized.
    ImageShape lessCuts(const ImageShape& input) const;
    /// The size that the fraction makes of that.
    ImageShape scaledSize(const ImageShape& remainder) const;
    static int toLength(double length);
    /// Throws for an empty picture, and for a side above the limit.
    static void requireSize(const ImageShape& picture, int limit = std::numeric_limits<int>::max());

    const bool m_hasFixedOutputSize;
    // One of these two may be 0 and follows from the other; both: the size stays.
    int m_outputWidth;
    int m_outputHeight;
    int m_scaleNumerator = 0;
    int m_scaleDenominator = 1;
    int m_inputOffsetX = 0;
    int m_inputOffsetY = 0;
    int m_xCut = 0; ///< columns left out in all; 0 where the offset is left out on both sides
    int m_yCut = 0;
    int m_inputWidth = 0;
    int m_inputHeight = 0;
    bool m_scaleAnamorph = false;
    double m_anamorphFactor = 1.0;
    int m_method = Bilinear;

private:
    void logMethodChange(const ErrorObject& node) const;

    mutable int m_loggedMethod = Bilinear;
};

}
