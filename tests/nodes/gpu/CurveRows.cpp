/*
 * Lists the cases for nodes that work by curves and tables. All rows but one ask for the number 0
 * after their input; the exception is "Matrix", where a real matrix mixes the noise and the number
 * is 2. The last row does without a twin and computes its expected picture from the input, with
 * the help of a pattern made for it.
 */
#include "nodes/gpu/TwinRow.h"
#include "support/ColorReference.h"

namespace Kova::test
{
namespace
{

/// A quarter of each sample has the fraction 0.75.
Image quartersEndingIn75(int rows, int cols)
{
    // The two lowest bits are always set: plane 1, row 0, column 2 gives 4 * 15 + 3 = 63, and 63 /
    // 4 is 15.75. Samples fit 16 bits only while 400 * y + 7 * x + plane is at most 16383, which
    // holds for the first 40 rows only if they are not too wide.
    return makeImage(3, rows, cols, [](int plane, int y, int x) { return 4 * (400 * y + 7 * x + plane) + 3; });
}

}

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

        // Not even its rounding tells of a matrix that is so near the identity.
        TwinRow("OrvelLuMaLu",
                {text("inputLut", "ToneMapCurveV3"),
                 text("outputLut", "GammaCurveV3"),
                 {"set01", 1e-12},
                 {"dataOffset", 256}},
                allCodes(), 0, text("inputLut", "None"))
            .opaque()
            .named("Tables"),
        TwinRow("OrvelLuMaLu", referenceMatrix({text("inputLut", "ToneMapCurveV3"), {"dataOffset", 4000}}), noise(), 2,
                {"underscan", 3})
            .opaque()
            .named("Matrix"),
        TwinRow("OrvelLuMaLu",
                {{"set00", 0.25},
                 {"set11", 0.25},
                 {"set22", 0.25},
                 text("setQuantizationLevelsOutputLut", "1,1,1,1,1,1,1")},
                TwinInput{quartersEndingIn75}, 0, text("outputLut", "qLut 16->12 bit"))
            .expects([](const Image& input, bool hasOutputLut) {
                // The matrix quarters each sample, so 63 becomes 15.75. Without an output table
                // this is rounded to 16, which is the integer quotient 15 plus 1. With the table,
                // which the change brings in, the fraction is cut and 15 remains.
                return makeImage(3, input.rows(), input.cols(), [&](int plane, int y, int x) {
                    return input.plane(plane).rowAddress(y)[x] / 4 + (hasOutputLut ? 0 : 1);
                });
            })
            .named("CutsBeforeItsOutputTable"),
    };
}

}
