#include "nodes/gpu/TwinRow.h"

namespace Kova::test
{

TwinRows curveRows()
{
    const auto text = [](const char* name, const char* value) { return NodeMessage{name, std::string(value)}; };
    const NodeMessage free = text("preset", "free");
    return {
        TwinRow("Nolic", {}, allCodes(), 0, text("preset", "Zarn1")).opaque(),
        TwinRow("Nolicv3", {}, allCodes(), 0, {"Asa", 1600.0}),
        TwinRow("InvertedNolicv3", {}, allCodes(), 0, {"Asa", 400.0}),
        TwinRow("ToneMapCurve", {free}, allCodes(), 0, {"gamma", 2.2}).opaque(),
        TwinRow("ToneMapCurveV3", {}, allCodes(), 0, text("toneMapping", "LCC")).opaque(),
        TwinRow("GammaCurveV3", {}, allCodes(), 0, text("colorSpace", "P3")).opaque(),
        TwinRow("GammaCurveV3", {}, allCodes(1), 0, {"maxValue", 4095}).named("OnePlane"),
        TwinRow("Camera2VideoCurve", {}, allCodes(), 0, {"lutBitDepth", 14}).opaque(),
        TwinRow("Camera2VideoCurveV3", {free}, allCodes(3), 0, {"knee", 1.5}).withoutStrictMessages(),
        TwinRow("DebayerLuts", {}, allCodes(), 0, text("lutDirection", "PQX-Out")),
        TwinRow("QLut16to12", {}, allCodes(), 0, text("setQuantizationPoints", "2047,65535")).opaque(),
        TwinRow("QLut12to16", {}, allCodes(), 0, text("setQuantizationLevels", "1,1,1,1,1,1,1")).opaque(),
    };
}

}
