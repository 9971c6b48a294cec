#include "nodes/gpu/TwinRow.h"

namespace Kova::test
{

TwinRows colorRows()
{
    return {
        TwinRow("Gain", {{"gain", 0.7}, {"setImageDataOffsetValue", 256}}, noise(), 1, {"gain", -1.2}).opaque(),
        TwinRow("Gain", {{"gain", 0.7}}, noise(1), 1, {"setImageDataOffsetValue", 9000}).named("OnePlane"),
        TwinRow("GainRGB", {{"gainR", 1.0}, {"gainB", -0.4}, {"setImageDataOffsetValue", 256}}, noise(), 1,
                {"gainG", 0.3})
            .opaque(),
        TwinRow("ColorBalance", {{"red", 1.9}, {"blue", 0.6}, {"setImageDataOffsetValue", 4000}}, noise(3), 1,
                {"green", 1.1}),
    };
}

}
