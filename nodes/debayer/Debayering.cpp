/*
 * Connects the debayer methods to the parameters, shapes and threads of a node. The parameter
 * table writes into the settings, the stored values and the chosen method. prepare then checks
 * that method against the frame and builds filters where needed, and compute relies on both having
 * happened. The method's row decides the output shape, how bit depth is treated and which job
 * computes the stripes.
 */
#include "nodes/debayer/Debayering.h"

#include "nodes/shared/BayerPattern.h"

#include <utility>

namespace Kova
{
namespace
{

using Row = Parameter<Debayering>;
using Range = DebayerMethod::Range;
using Result = DebayerMethod::Result;

/// Taken with any value, which only the GPU looks at.
Row ignored(const char* name, const char* defaultText, std::vector<std::string> values)
{
    // Returning false reports that nothing has changed, as the loaders below do for a name they
    // already have.
    const auto changesNothing = [](Debayering&, const boost::any&) { return false; };
    return Row(name, changesNothing, defaultText).type(ValueType::String).allowed(std::move(values));
}

// The same accessor serves to set the field and to log it, so it has to work on a const node too.
template <class Access>
Row logged(const char* name, Access field, const char* defaultText, const char* logFormat)
{
    return Row(name, field, defaultText).logs(logFormat, field);
}

template <class Access>
Row domain(const char* name, Access field, const char* defaultText, const char* errorFormat)
{
    return {name, name, field,
            Choices{{{"lin16", PqxDomains::linear}, {"log12", PqxDomains::logarithmic}}, errorFormat}, defaultText};
}

}

Row Debayering::lutFileRow()
{
    const auto load = [](Debayering& d, const std::string& name) {
        // A name already in use is not read again. A failed load doesn't throw here; the error is
        // kept in m_loadError for the log function.
        const bool isNew = name != d.m_stored.lut.getFileName();
        d.m_loadError = isNew ? asResult([&] { d.m_stored.lut.LoadLUTFile(name); }) : ErrorValue();
        return isNew;
    };
    return Row("LUTFile", load, "").logs([](const Debayering& d, const ErrorObject& node) {
        node.logDebug("*** LUTFileName %s", d.m_stored.lut.getFileName());
        d.logLoadError(node);
    });
}

// Works like the row for the LUT file, except that SetMatrix returns its error. These rows share
// m_loadError, which holds the outcome of the latest one set, so an error has to be logged before
// another of them is set.
Row Debayering::matrixRow(const char* name, BayerMatrix Stored::*field, const char* logFormat)
{
    // The member pointer is captured by value because the function lives on in the table after
    // matrixRow has returned.
    const auto load = [field](Debayering& d, const std::string& text) {
        BayerMatrix& matrix = d.m_stored.*field;
        const bool isNew = text != matrix.getDefinition();
        d.m_loadError = isNew ? matrix.SetMatrix(text) : ErrorValue();
        return isNew;
    };
    return Row(name, load, "").logs([=](const Debayering& d, const ErrorObject& node) {
        d.logLoadError(node);
        const BayerMatrix& matrix = d.m_stored.*field;
        // The test of the log level avoids formatting the matrix for nothing. An identity matrix
        // isn't worth a line.
        if (!matrix.isIdentity() && BasicLogger::instance().isEnabled(LogLevel::Debug))
            node.logDebug(logFormat, matrix.getDefinition(), matrix.toString());
    });
}

const ParameterTable<Debayering>& Debayering::parameters()
{
    // decltype(auto) yields a reference to the field, const when the node is const, so one
    // accessor can both write and log. The field is captured by value, since the static table
    // outlives these local helpers.
    const auto setting = [](auto DebayerSettings::*field) {
        return [field](auto& d) -> decltype(auto) { return d.m_settings.*field; };
    };
    const auto stored = [](auto Stored::*field) {
        return [field](auto& d) -> decltype(auto) { return d.m_stored.*field; };
    };
    // Gives a writable reference only and takes no const node, so these rows can't go through
    // logged as they stand.
    const auto qen3 = [](int QenSettings::*field) {
        return [field](Debayering& d) -> int& { return d.m_settings.qen3.*field; };
    };
    const auto qenHw = [](int QenSettings::*field) {
        return [field](Debayering& d) -> int& { return d.m_settings.qenHw.*field; };
    };
    // Changing one of these values marks the filters as stale, and prepare uses that mark to build
    // them anew. A further parameter that the filters depend on needs the same mark.
    const auto filter = [&](const char* name, auto DebayerSettings::*field, const char* defaultText) -> Row {
        return Row(name, setting(field), defaultText).marks(&Debayering::m_areFiltersStale);
    };
    static const ParameterTable<Debayering> table{
        ignored("pattern", "grbg", BayerPattern::names()),
        logged("threshold", setting(&DebayerSettings::threshold), "2048",
               "*** Directional Reconstruction Threshold %i"),
        logged("SaturationCorrection", stored(&Stored::saturationCorrection), "true", "*** SaturationCorrection %i"),
        logged("DeSaturationGain", stored(&Stored::deSaturationGain), "64", "*** DeSaturationGain %i"),
        logged("DeSaturationOffset", stored(&Stored::deSaturationOffset), "0", "*** DeSaturationOffset %i"),
        logged("borderhandling", setting(&DebayerSettings::mirrorsBorder), "false", "*** BorderHandling %i"),
        Row("DebayerMethod", &Debayering::setMethod, "Zarn1").allowed(DebayerMethod::offeredNames()),
        logged("XTalkCorrect", stored(&Stored::xTalkCorrect), "false", "*** XTalkCorrect %i"),
        {"ImageBitDepth", setting(&DebayerSettings::bitDepth), "12"},
        lutFileRow(),
        matrixRow("PreLUTMatrix", &Stored::preLutMatrix, "*** PreLUTMatrix \n[%s] %s"),
        matrixRow("PostLUTMatrix", &Stored::postLutMatrix, "*** PostLUTMatrix \n[%s] %s"),
        {"setDirDec", setting(&DebayerSettings::wantsDirections), "false"},
        {"setColorBalanceRed", setting(&DebayerSettings::redGain), "1.0"},
        {"setColorBalanceGreen", setting(&DebayerSettings::greenGain), "1.0"},
        {"setColorBalanceBlue", setting(&DebayerSettings::blueGain), "1.0"},
        {"setImageDataOffsetValue", setting(&DebayerSettings::blackLevel), "0"},
        {"setWeightRedGreen", setting(&DebayerSettings::redRowWeight), "1.0"},
        {"setAlternatingWeightRedGreen", setting(&DebayerSettings::alternatesWeight), "false"},
        domain("setPqxInputDomain", stored(&Stored::pqxInputDomain), "lin16",
               "invalid PQX input domain %s , must be lin16 or log12"),
        domain("setPqxInternalDomain", stored(&Stored::pqxInternalDomain), "log12",
               "invalid PQX internal domain %s , must be lin16 or log12"),
        domain("setPqxOutputDomain", stored(&Stored::pqxOutputDomain), "lin16",
               "invalid PQX output domain %s , must be lin16 or log12"),
        {"setQen3WeightMatrixSize", qen3(&QenSettings::resolution), "0"},
        {"setQen3DarkAreaThresholdRBBit", qen3(&QenSettings::darkAreaRedBlueBits), "10"},
        {"setQen3DarkAreaThresholdGBit", qen3(&QenSettings::darkAreaGreenBits), "10"},
        {"setQen3HighPassShift_RB_G_RG", qen3(&QenSettings::highPassGreenShift), "3"},
        {"setQen3HighPassShift_G_RB_G", qen3(&QenSettings::highPassAtGreenShift), "1"},
        {"setQen3HighPassShift_G_R_B", qen3(&QenSettings::highPassRedAtBlueShift), "2"},
        {"setQen3HighPassShift_G_B_R", qen3(&QenSettings::highPassBlueAtRedShift), "2"},
        {"setQenHwWeightMatrixSize", qenHw(&QenSettings::resolution), "0"},
        {"setQenHwDarkAreaThresholdGBit", qenHw(&QenSettings::darkAreaGreenBits), "10"},
        {"setQenHwHighPassShift_RB_G_RG", qenHw(&QenSettings::highPassGreenShift), "3"},
        {"setQenHwHighPassShift_G_RB_G", qenHw(&QenSettings::highPassAtGreenShift), "2"},
        {"setQenHwHighPassShift_G_RB_RB", qenHw(&QenSettings::highPassRedAtBlueShift), "3"},
        filter("setDebayerHighSpeedTabs", &DebayerSettings::highSpeedTaps, "8"),
        filter("setDebayerHighSpeedSharpnessG", &DebayerSettings::greenSharpness, "1.0"),
        filter("setDebayerHighSpeedSharpnessRB", &DebayerSettings::redBlueSharpness, "1.0"),
        {"setDebayerHighSpeedIgnoreDeadPix", stored(&Stored::highSpeedIgnoreDeadPix), "false"},
        {"setStripeOverlap", stored(&Stored::stripeOverlap), "4"},
        ignored("setGPURenderMode", "CUDA", {"CUDA", "OpenGL"}),
    };
    return table;
}

// named throws before m_method is touched, so an unknown name leaves the earlier method in place.
// Comparing pointers is enough because a name leads to the same row of the constant table each
// time. Going from "QEN-3" to "QEN-3-SM" counts as a change, although both run the same function.
bool Debayering::setMethod(const std::string& name)
{
    const DebayerMethod* method = &DebayerMethod::named(name);
    return std::exchange(m_method, method) != method;
}

void Debayering::logLoadError(const ErrorObject& node) const
{
    if (m_loadError.isError())
        node.logError("%s", m_loadError.message());
}

// The method's member pointer picks the QEN-3 or the QEN-HW settings. A negative size is replaced
// by the fallback of that set: with the defaults, -1 gives 0 for QEN-3 and 5 for QEN-HW.
int Debayering::getQenWeightMatrixSize() const
{
    if (!m_method->qen)
        throw ErrorValue("DebayerNodeBase::getQenWeightMatrixSize : debayer method %d is not an QEN debayer",
                         m_method->number);
    return (m_settings.*m_method->qen).usedResolution();
}

void Debayering::prepare(Frame& frame, const ImageShape& input)
{
    // Comes first because it throws for a method without a CPU function, and compute calls that
    // function without a test of its own.
    m_method->checkFrame(m_settings, input.rows, input.cols, frame.node);
    if (m_method->result == Result::PictureAndDirections && m_settings.mirrorsBorder)
        frame.node.logDebug("process: Using special border handling.");
    // Other methods leave the mark alone, so filter values changed meanwhile still take effect
    // once a two-thirds method is chosen.
    if (m_method->result == Result::TwoThirds && m_areFiltersStale) {
        // A new object takes the place of the old one, which is not modified; whoever still shares
        // the old filters keeps them intact.
        m_filters = std::make_shared<HighSpeedFilters>(m_settings.highSpeedTaps, m_settings.greenSharpness,
                                                       m_settings.redBlueSharpness);
        // Cleared after the construction, so that filters that could not be built are tried again.
        m_areFiltersStale = false;
    }
}

ImageShape Debayering::outputShape(const ImageShape& input) const
{
    if (m_method->result == Result::HalfSize)
        return {3, input.rows / 2, input.cols / 2};
    // Multiplying before dividing loses less: 1004 rows give 2008 / 3 = 669, whereas 1004 / 3 * 2
    // would give 668.
    if (m_method->result == Result::TwoThirds)
        return {3, 2 * input.rows / 3, 2 * input.cols / 3};
    // The fourth plane needs both the request and a method that can carry it; for others the
    // request has no effect.
    const bool hasDirections = m_settings.wantsDirections && m_method->result == Result::PictureAndDirections;
    return {hasDirections ? 4 : 3, input.rows, input.cols};
}

void Debayering::compute(const Image& input, Image& output, Frame& frame) const
{
    // Ignored depth counts as 16 bits, so the maximum is 65535 and no sample is clipped. Scaled
    // samples of 12 bits are shifted by 4 and those of 14 by 2. With a declared depth the shift is
    // 0 and the samples keep their range.
    const int bitDepth = m_method->range == Range::Ignored ? 16 : m_settings.bitDepth;
    const int shift = m_method->range == Range::Scaled ? 16 - bitDepth : 0;
    // The task is a temporary that ends with this statement, so a start function must copy it into
    // the job and not keep a reference. What the task refers to stays alive until compute returns.
    const StripeJob job =
        m_method->start({input.plane(0), m_settings, bitDepth, shift, output, &frame.allocator, m_filters.get()});
    // The job receives no promise about this plane; it is cleared here, ahead of the stripes.
    if (output.planeCount() > 3)
        output.plane(3).zero();
    // Without worker threads the calling thread computes the whole height as one stripe. Otherwise
    // stripes begin at multiples of 8 rows, so that no cell or block of a method is divided
    // between two of them.
    if (frame.parallel.numThreads() < 1)
        job({0, output.rows()});
    else
        frame.parallel.stripes(output.rows(), job, stripeMultiple);
}

}
