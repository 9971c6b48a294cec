#pragma once

#include "graph/output/RenderOutput.h"
#include "io/sequence/ImageDefinition.h"

namespace Kova
{

/// Stores the outputs of a frame, for example in files. Call it from the output handler of the render manager.
class OutputGenerator
{
public:
    OutputGenerator() = default;
    OutputGenerator(const OutputGenerator&) = delete;
    OutputGenerator& operator=(const OutputGenerator&) = delete;
    virtual ~OutputGenerator() = default;

    virtual ErrorValue generate(const RenderOutputSet& outputs, const ImageDefinition& definition) = 0;
};

}
