#include "nodes/gpu/TwinRow.h"

namespace Kova::test
{

TwinRows debayerRows()
{
    using namespace std::string_literals;
    // The twin knows one pattern only; GpuDebayeringTest has the others.
    return {
        TwinRow("debayering", {{"setGPURenderMode", "OpenGL"s}, {"ImageBitDepth", 16}}, mosaicNoise(), 1,
                {"threshold", 100})
            .twinGets({{"DebayerMethod", "Linear"s}})
            .inside(1)
            .changesNoPixel(),
    };
}

}
