/*
 * Holds the table of debayer methods and the checks that decide whether one can run. A method is
 * looked up by name, after which checkFrame judges bit depth, size and settings for the CPU, and
 * checkGpu judges the render mode. Both report by throwing, so a normal return means that the
 * method may go ahead. The rows are constants, and references to them stay valid for the whole
 * run.
 */
#include "nodes/debayer/DebayerMethod.h"

#include "nodes/debayer/highspeed/HighSpeed.h"
#include "nodes/debayer/pqx/Pqx.h"
#include "nodes/debayer/qen/Qen.h"
#include "nodes/debayer/simple/Cells.h"
#include "nodes/debayer/simple/GreenGuided.h"
#include "nodes/debayer/simple/Linear.h"

namespace Kova
{
namespace
{

using Gpu = DebayerMethod::Gpu;
using Range = DebayerMethod::Range;
using Result = DebayerMethod::Result;

// These member pointers tell which set of QEN settings a method reads, so that callers need not
// compare names.
constexpr auto qen3Family = &DebayerSettings::qen3;
constexpr auto qenHwFamily = &DebayerSettings::qenHw;

constexpr const char* notWithOpenGl = "selected debayer method is not implemented with OpenGL";
constexpr Gpu cpuOnly = DebayerMethod::cpuOnly;
constexpr Gpu cudaLinear{Gpu::Cuda, "Error rendering CudaDeBayerLinear."};
constexpr Gpu cudaQen3{Gpu::Cuda, "Error rendering CudaDeBayerQen3-SW."};
constexpr Gpu cudaQenHw{Gpu::Cuda, "Error rendering CudaDeBayerQen3-HW."};

// Works on a copy of the row. needsThreads is the last member, and setting it here spares a row
// from spelling out the defaults before it.
constexpr DebayerMethod alsoWithoutThreads(DebayerMethod method)
{
    method.needsThreads = false;
    return method;
}

// Members left out take the defaults of the struct: "PQX-KOVA-mix-1A" is for the CPU only, scaled,
// and gives a plain picture. Rows without a number are offered to hosts but can't be selected. The
// "-SM" forms of QEN and Linear share the functions of their plain forms and differ in name and
// number.
constexpr DebayerMethod methods[] = {
    {"default"},
    {"Zarn1",
     0,
     zarn1,
     {Gpu::OpenGlOrCuda, "Error rendering CudaDeBayerZarn1."},
     Range::Scaled,
     Result::PictureAndDirections},
    {"Zarn1-SM", 22, nullptr, {Gpu::Refused, notWithOpenGl}, Range::Scaled, Result::PictureAndDirections},
    {"NearestRel",
     1,
     nearestRel,
     {Gpu::Refused, "DebayerNearestRelCuda not yet implemented"},
     Range::Scaled,
     Result::PictureAndDirections},
    {"NearestRelFast", 2, nearestRelFast, cpuOnly, Range::Scaled, Result::PictureAndDirections},
    {"NearestRel-12bit-orig", 3, nearestRel12Bit, cpuOnly, Range::Scaled, Result::PictureAndDirections},
    {"Bilinear",
     4,
     bilinear,
     {Gpu::CudaInAnyMode, "Error rendering CudaDeBayerBilinear."},
     Range::Scaled,
     Result::HalfSize},
    {"Separate", 5, separate, cpuOnly, Range::Scaled, Result::HalfSize, checkSeparate},
    {"Split"},
    alsoWithoutThreads({"HighSpeedA", 19, highSpeed, cpuOnly, Range::Scaled, Result::TwoThirds}),
    alsoWithoutThreads({"PQX-KOVA-1A", 6, pqx1A, cpuOnly, Range::Ignored}),
    alsoWithoutThreads({"PQX-KOVA-1B", 7, pqx1B, cpuOnly, Range::Ignored}),
    {"PQX-KOVA-mix-1A", 8, pqxMix1A},
    {"PQX-KOVA-mix-1B", 9, pqxMix1B, {Gpu::Cuda, "Error rendering CudaDeBayerPqx."}},
    {"PQX-KOVA-mix-1C", 10, pqxMix1C},
    alsoWithoutThreads({"PQX-KOVA-sharp", 11, pqxSharp, cpuOnly, Range::Ignored}),
    alsoWithoutThreads({"PQX-KOVA-hw", 12, pqxHw, cpuOnly, Range::Ignored}),
    alsoWithoutThreads(
        {"QEN-3-SREF", 17, qen3Reference, cpuOnly, Range::Declared, Result::Picture, checkQen3Reference, qen3Family}),
    alsoWithoutThreads({"QEN-HW-SREF", 18, qenHwReference, cpuOnly, Range::Declared, Result::Picture,
                        checkQenHwReference, qenHwFamily}),
    {"QEN-3", 13, qen3, cudaQen3, Range::Declared, Result::Picture, checkQen3, qen3Family},
    {"QEN-HW", 14, qenHw, cudaQenHw, Range::Declared, Result::Picture, checkQenHw, qenHwFamily},
    {"QEN-3-SM", 15, qen3, cudaQen3, Range::Declared, Result::Picture, checkQen3, qen3Family},
    {"QEN-HW-SM", 16, qenHw, cudaQenHw, Range::Declared, Result::Picture, checkQenHw, qenHwFamily},
    {"VerySimple", 20, verySimple},
    {"Linear", 21, linear, cudaLinear},
    {"Linear-SM", 23, linear, cudaLinear},
};

}

const DebayerMethod& DebayerMethod::named(const std::string& name)
{
    // The comparison is exact, including case. "default" and "Split" have number -1 and end in the
    // error like an unknown name.
    for (const DebayerMethod& method : methods)
        if (method.number >= 0 && name == method.name)
            return method;
    throw ErrorValue("invalid debayer method '%s'", name);
}

std::vector<std::string> DebayerMethod::offeredNames()
{
    std::vector<std::string> names;
    for (const DebayerMethod& method : methods)
        names.emplace_back(method.name);
    return names;
}

// The method's own check runs last, when depth and size are already known to be acceptable.
void DebayerMethod::checkFrame(const DebayerSettings& settings, int rows, int cols, const ErrorObject& node) const
{
    const int bitDepth = settings.bitDepth;
    // Only scaled methods are held to these depths, because their samples are shifted up by 16 -
    // bitDepth.
    if (range == Range::Scaled && bitDepth != 12 && bitDepth != 14 && bitDepth != 16)
        throw ErrorValue("unsupported bit depth %d. Must be 12,14 or 16", bitDepth);
    // A row such as "Zarn1-SM" can be selected by name but has no CPU function, and calling the
    // null pointer must be ruled out here.
    if (!start) {
        const ErrorValue error("internal error: invalid value %d of debayer method", number);
        node.logDebug("NodeImgProcDeBayering::ParallelProcessor::processStripe got error: %s", error.message());
        throw error;
    }
    // Half-size methods need a single 2x2 cell and accept odd sizes, so 5x7 passes. The others
    // need at least 8 rows and 6 columns, both even, so 9 rows are refused. The message names
    // columns first.
    if (result == Result::HalfSize ? rows < 2 || cols < 2 : rows < 8 || cols < 6 || rows % 2 != 0 || cols % 2 != 0)
        throw ErrorValue("debayer method '%s' can't work on an image of size %dx%d", name, cols, rows);
    if (check)
        check(settings, node);
}

// The one normal return is for OpenGL with a method that has it; every other path throws, and the
// order decides the text. In mode "OpenGL", "Linear" is reported as not implemented with OpenGL,
// while "Bilinear" passes that test and fails for want of CUDA.
void DebayerMethod::checkGpu(const std::string& renderMode) const
{
    if (gpu.kind == Gpu::OpenGlOrCuda && renderMode == "OpenGL")
        return;
    if (gpu.kind == Gpu::Refused)
        throw ErrorValue("%s", gpu.error);
    if (gpu.kind != Gpu::CudaInAnyMode && renderMode != "CUDA")
        throw ErrorValue("%s", notWithOpenGl);
    throw ErrorValue("CUDA support disabled.").addContext("%s", gpu.error);
}

}
