#include "nodes/scale/DownScale.h"

#include "foundation/HighPerfTimer.h"
#include "nodes/scale/FailureLog.h"
#include "nodes/scale/ImageWindow.h"
#include "nodes/scale/kernels/DownScale3to2.h"
#include "nodes/scale/multiphase/DownscaleReference.h"

namespace Kova
{

const std::vector<DownScale::Preset>& DownScale::presets()
{
    static const std::vector<Preset> table{
        {"1_00", {1, 1}, {1, 1}},
        {"1_25", {5, 4}, {5, 2}},
        {"1_28", {41, 32}, {41, 16}},
        {"1_33", {4, 3}, {8, 3}},
        {"1_37", {41, 30}, {41, 15}},
        {"1_40", {45, 32}, {135, 74}},
        {"1_41", {45, 32}, {135, 74}},
        {"1_44", {160, 111}, {15, 8}},
        {"1_50", {3, 2}, {72, 37}},
        {"1_60", {8, 5}},
        {"1_66", {5, 3}},
        {"1_71", {41, 24}},
        {"1_75", {7, 4}},
        {"1_78", {16, 9}},
        {"1_80", {9, 5}},
        {"1_82", {135, 74}},
        {"1_88", {15, 8}},
        {"1_95", {72, 37}},
        {"2_00", {2, 1}},
        {"2_50", {5, 2}},
        {"2_56", {41, 16}},
        {"2_67", {8, 3}},
        {"2_73", {41, 15}},
        {"3_00", {3, 1}},
        {"3_75", {15, 4}},
        {"2K_new", {7, 5}},
        {"0_63", {5, 8}, {5, 4}},
        {"0_64", {41, 64}, {41, 32}},
        {"0_67", {2, 3}, {4, 3}},
        {"0_68", {41, 60}, {41, 30}},
        {"0_70", {45, 64}, {135, 148}},
        {"0_72", {80, 111}, {15, 16}},
        {"0_75", {3, 4}, {36, 37}},
        {"0_77", {10, 13}},
        {"0_83", {5, 6}},
        {"0_85", {41, 48}},
        {"0_89", {8, 9}},
        {"0_91", {135, 148}},
        {"0_94", {15, 16}},
        {"0_97", {36, 37}},
        {"off", {0, 0}},
    };
    return table;
}

int DownScale::presetNamed(const std::string& text)
{
    for (std::size_t i = 0; i < presets().size(); ++i)
        if (text == presets()[i].text)
            return static_cast<int>(i);
    throw ErrorValue("invalid down-scaling setting '%s'", text);
}

const ParameterTable<DownScale>& DownScale::parameters()
{
    static const ParameterTable<DownScale> table = [] {
        using Strategy = ResamplingPass::Work;
        const auto choice = [](const char* text, auto value) { return Choices::Entry{text, static_cast<int>(value)}; };
        Choices presetTexts{{}, "invalid down-scaling setting '%s'"};
        for (std::size_t i = 0; i < presets().size(); ++i)
            presetTexts.entries.push_back(choice(presets()[i].text, i));
        return ParameterTable<DownScale>{
            {"method", "setMethod", &DownScale::m_method, "0"},
            {"sharpness", "setSharpness", &DownScale::m_sharpness, "100"},
            {"workflow",
             "setWorkflow",
             &DownScale::m_workflow,
             {{choice("full", Workflow::Full), choice("2K", Workflow::TwoK), choice("HD", Workflow::Hd)},
              "invalid workflow '%s'"},
             "full"},
            {"aspect",
             "setAspect",
             &DownScale::m_aspect,
             {{choice("1_31", Aspect::Ratio131), choice("1_33", Aspect::Ratio133), choice("1_78", Aspect::Ratio178),
               choice("1_85", Aspect::Ratio185), choice("2_39", Aspect::Ratio239)},
              "invalid aspect '%s'"},
             "1_33"},
            {"cropmode",
             "setCropmode",
             &DownScale::m_cropMode,
             {{choice("none", CropMode::None), choice("crop", CropMode::Crop), choice("box", CropMode::Box)},
              "invalid crop mode '%s'"},
             "none"},
            {"anamorph",
             "setAnamorph",
             &DownScale::m_anamorph,
             {{choice("none", Anamorph::None), choice("compress", Anamorph::Compress), choice("hawk", Anamorph::Hawk)},
              "invalid anamorphic setting '%s'"},
             "none"},
            {"downscale", "setDownScale", &DownScale::m_preset, presetTexts, "1_50"},
            {"direction",
             "setDirection",
             &DownScale::m_direction,
             {{choice("Both", Direction::Both), choice("Horizontal", Direction::Horizontal),
               choice("Vertical", Direction::Vertical)},
              "invalid down-scaling direction '%s'"},
             "Both"},
            {"filterSize",
             "setFilterSize",
             &DownScale::m_filterSize,
             {{choice("7", 7), choice("9", 9), choice("15", 15)}, "invalid down-scaling filter size '%s'"},
             "7"},
            {"sharpnessLimit", "setSharpnessLimit", &DownScale::m_sharpnessLimit, "200"},
            {"filterMaxIterations", "setFilterOptMaxIterations", &DownScale::m_filterMaxIterations, "100"},
            {"horizontalCut", "setHorizontalCut", &DownScale::m_horizontalCut, "0"},
            {"verticalCut", "setVerticalCut", &DownScale::m_verticalCut, "0"},
            {"horizontalOffset", "setHorizontalOffset", &DownScale::m_horizontalOffset, "0"},
            {"verticalOffset", "setVerticalOffset", &DownScale::m_verticalOffset, "0"},
            {"useTabulatedFilter", "setUseTabulatedFilter", &DownScale::m_useTabulatedFilter, "false"},
            {"setComputingMethod",
             "setComputingMethod",
             &DownScale::m_computingMethod,
             {{choice("default", ComputingMethod::Default), choice("reference", ComputingMethod::Reference)},
              "invalid computing method '%s'"},
             "default"},
            {"setFilterVariant", &DownScale::m_filterVariant, "0"},
            {"setThreadingStrategy",
             "setThreadingStrategy",
             &DownScale::m_threadingStrategy,
             {{choice("planes", Strategy::Planes), choice("stripes", Strategy::Stripes)},
              "invalid parallization strategy %s"},
             "planes"},
        }
            .marking(&DownScale::m_isStale);
    }();
    return table;
}

const DownScale::Preset& DownScale::effectivePreset() const
{
    switch (m_workflow) {
    case Workflow::TwoK:
        return presets()[static_cast<std::size_t>(presetNamed(m_aspect == Aspect::Ratio239 ? "1_25" : "1_40"))];
    case Workflow::Hd:
        return presets()[static_cast<std::size_t>(presetNamed("1_50"))];
    default:
        return storedPreset();
    }
}

bool DownScale::isTwoPassAnamorphic() const
{
    const Preset& preset = storedPreset();
    return m_anamorph == Anamorph::Hawk
               ? !preset.keepsSize()
               : m_anamorph == Anamorph::Compress && m_useTabulatedFilter && preset.undoesSqueezeBy2();
}

bool DownScale::isIdentity() const
{
    return storedPreset().isOff();
}

void DownScale::prepare(Frame& frame, const ImageShape& input)
{
    frame.node.logDebug("\n\r>>>>>>>>>>>>> Downscale Version Feb 28 2014 14:32:10 <<<<<<<<<<<<<");
    frame.node.logDebug("Downscaling with method %i", m_method);
    if (isIdentity())
        return;
    m_isStale |= input.rows != m_plannedFor.rows || input.cols != m_plannedFor.cols;
    if (m_computingMethod == ComputingMethod::Reference) {
        if (m_isStale)
            m_reference = referenceFilterSet();
        loggingFailure(frame.node, [&] { referenceShape(input, m_reference); });
    } else {
        loggingFailure(frame.node, [&] {
            if (asResult([&] { frame.parallel.parts(); }).isError())
                throw ErrorValue("Number of threads for downsampling is to low!");
            if (m_isStale)
                onPath([&] { planPasses(input); });
        });
    }
    m_plannedFor = input;
    m_isStale = false;
}

ImageShape DownScale::outputShape(const ImageShape& input) const
{
    if (isIdentity())
        return input;
    if (m_computingMethod == ComputingMethod::Reference)
        return referenceShape(input, m_reference);
    return {input.planes, m_frame.dy, m_frame.dx};
}

const DownSampleXtoY& DownScale::downsampler(Ratio ratio, int sharpness, int filterSize, bool useTabulatedFilter)
{
    DownSampleXtoY& downsampler = m_downsamplers.try_emplace(ratio, ratio).first->second;
    downsampler.setFilterParameters(sharpness, filterSize, useTabulatedFilter, m_filterMaxIterations);
    return downsampler;
}

bool DownScale::takes3to2Path() const
{
    const bool hasCuts = m_horizontalCut || m_verticalCut || m_horizontalOffset || m_verticalOffset;
    return effectivePreset().ratio == Ratio{3, 2} && (m_method == 1 || m_method == 11) && !hasCuts &&
           m_anamorph == Anamorph::None;
}

void DownScale::onPath(const std::function<void()>& step) const
{
    if (takes3to2Path())
        withContext(step, "DownSample3to2 failed.");
    else
        step();
}

void DownScale::planPasses(const ImageShape& input)
{
    m_passes.clear();
    planMainPass(input.rows, input.cols);
    planExtraPass(m_passes.back().rows(), m_passes.back().cols());
    planFrame(m_passes.back().rows(), m_passes.back().cols());
    requirePixels(input, m_frame.dy, m_frame.dx);
}

void DownScale::planMainPass(int rows, int cols)
{
    if (takes3to2Path()) {
        const FilterSet kernels = DownScale3to2::filterSet(m_sharpness);
        m_passes.emplace_back(rows, cols, LineSettings{&kernels, DownScale3to2::outputLength(cols)},
                              LineSettings{&kernels, DownScale3to2::outputLength(rows)});
        return;
    }
    const Preset& preset = effectivePreset();
    const bool undoesSqueeze = isTwoPassAnamorphic() && preset.vertical.x > 0;
    const auto lines = [&](Ratio ratio, int length, int cut, int offset) {
        return downsampler(ratio, m_sharpness, m_filterSize, m_useTabulatedFilter)
            .lines(length, cut, offset, m_sharpnessLimit);
    };
    LineSettings horizontal;
    LineSettings vertical;
    if (undoesSqueeze || m_direction != Direction::Vertical)
        horizontal = lines(preset.ratio, cols, m_horizontalCut, m_horizontalOffset);
    if (undoesSqueeze || m_direction != Direction::Horizontal)
        vertical = lines(undoesSqueeze ? preset.vertical : preset.ratio, rows, m_verticalCut, m_verticalOffset);
    m_passes.emplace_back(rows, cols, horizontal, vertical);
}

/// Squeezes that the main pass can't undo are undone afterwards.
void DownScale::planExtraPass(int rows, int cols)
{
    constexpr int sharpness = 100;
    constexpr int sharpnessLimit = 200;
    const bool keepsSize = storedPreset().keepsSize();
    if (m_anamorph == Anamorph::Compress && !isTwoPassAnamorphic()) {
        const DownSampleXtoY& half = downsampler({2, 1}, sharpness, keepsSize ? 9 : m_filterSize, false);
        m_passes.emplace_back(rows, cols, LineSettings{}, half.lines(rows, 0, 0, sharpnessLimit));
    } else if (m_anamorph == Anamorph::Hawk && keepsSize) {
        const DownSampleXtoY& wider = downsampler({10, 13}, sharpness, 9, true);
        m_passes.emplace_back(rows, cols, wider.lines(cols, 0, 0, sharpnessLimit), LineSettings{});
    }
}

MultiphaseFilterSet DownScale::referenceFilterSet()
{
    MultiphaseFilterSet filterSet;
    const Ratio ratio = effectivePreset().ratio;
    if (ratio == Ratio{3, 2} && m_method == 1)
        filterSet.setup3to2(DownScale3to2::selectKernel(m_sharpness), DownScale3to2::kernelScale);
    else
        filterSet.setupFromFilterKernel(
            ratio, downsampler(ratio, m_sharpness, m_filterSize, m_useTabulatedFilter).getFilterSet());
    return filterSet;
}

void DownScale::planFrame(int rows, int cols)
{
    m_frame = m_visible = {0, rows, 0, cols};
    const bool isHd = m_workflow == Workflow::Hd;
    CropMode mode = isHd ? CropMode::Box : m_cropMode;
    if (mode == CropMode::None || rows < 1 || cols < 1)
        return;
    const auto centred = [&](int width, int height) {
        return Tobrik::AOI{(m_frame.dy - height) / 2, height, (m_frame.dx - width) / 2, width};
    };
    const auto cutTo = [&](const Tobrik::AOI& window) {
        m_visible = {-window.y, m_frame.dy, -window.x, m_frame.dx};
        m_frame = {m_frame.y + window.y, window.dy, m_frame.x + window.x, window.dx};
    };
    if (isHd)
        cutTo(centred(1920, 1080));

    int width = m_frame.dx;
    int height = m_frame.dy;
    switch (m_aspect) {
    case Aspect::Ratio131:
        height = width * 1556 / 2048;
        if (m_workflow != Workflow::Full)
            mode = CropMode::Crop;
        break;
    case Aspect::Ratio133:
        if (isHd && mode == CropMode::Box)
            width = height * 4 / 3;
        height = width * 3 / 4;
        break;
    case Aspect::Ratio178:
        height = width * 9 / 16;
        break;
    case Aspect::Ratio185:
        height = width * 100 / 185;
        break;
    case Aspect::Ratio239:
        if (m_workflow == Workflow::TwoK)
            width = 2048;
        height = width * 100 / 239;
        if (m_anamorph == Anamorph::None && mode == CropMode::Crop)
            height *= 2;
        break;
    }
    if (mode == CropMode::Box)
        m_visible = centred(width, height);
    else
        cutTo(centred(width, height));
}

void DownScale::downscale(const Image& input, Image& output, const Frame& frame) const
{
    const ResamplingPass& last = m_passes.back();
    const bool isCut = !(m_frame == Tobrik::AOI{0, last.rows(), 0, last.cols()});
    Image picture = input;
    for (const ResamplingPass& pass : m_passes) {
        Image next = &pass == &last && !isCut
                         ? output
                         : Image(input.planeCount(), pass.rows(), pass.cols(), frame.alignment, frame.allocator);
        pass.run(picture, next, frame.parallel, m_threadingStrategy);
        picture = next;
    }
    if (isCut)
        copyWindow(picture, output, m_frame);
    blankOutsideWindow(output, m_visible);
}

void DownScale::compute(const Image& input, Image& output, Frame& frame) const
{
    if (output.isEmpty())
        return;
    HighPerfTimer timer;
    timer.start();
    loggingFailure(frame.node, [&] {
        if (m_computingMethod == ComputingMethod::Reference)
            downscaleReference(output, input, m_reference);
        else
            onPath([&] { downscale(input, output, frame); });
    });
    frame.node.logDebug("process: BENCH Downscale (computing method %d) %.2f ms", m_computingMethod,
                        timer.lapMilliseconds());
}

}
