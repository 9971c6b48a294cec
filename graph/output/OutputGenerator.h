#pragma once

#include "graph/output/RenderOutput.h"
#include "io/sequence/ImageDefinition.h"

namespace Kova
{

/// Makes something lasting of a frame's outputs. An output handler of the render manager calls it.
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
