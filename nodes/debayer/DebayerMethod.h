#pragma once

#include "foundation/ErrorObject.h"
#include "nodes/debayer/DebayerTask.h"

#include <string>
#include <vector>

namespace Kova
{

/// A row of the table of methods.
struct DebayerMethod
{
    /// What "ImageBitDepth" means to a method.
    enum class Range
    {
        Scaled,   ///< samples are brought from 12, 14 or 16 bits to 16
        Declared, ///< samples and results keep the depth
        Ignored   ///< whatever comes counts as 16 bits
    };
    enum class Result
    {
        Picture,
        PictureAndDirections, ///< on request with a fourth plane, which is black so far
        HalfSize,
        TwoThirds
    };

    /// Throws where there is no such method.
    static const DebayerMethod& named(const std::string& name);
    /// What hosts are offered. Two of the names are no methods.
    static std::vector<std::string> offeredNames();

    /// Throws where the CPU can't run the method with these settings on a mosaic of this size.
    void checkFrame(const DebayerSettings& settings, int rows, int cols, const ErrorObject& node) const;

    const char* name;
    int number = -1;                                       ///< negative: only offered
    StripeJob (*start)(const DebayerTask& task) = nullptr; ///< null: there is no CPU form
    Range range = Range::Scaled;
    Result result = Result::Picture;
    void (*check)(const DebayerSettings& settings, const ErrorObject& node) = nullptr;
    QenSettings DebayerSettings::*qen = nullptr;
};

}
