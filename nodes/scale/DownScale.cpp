/*
 * Shrinks pictures in up to two resampling passes, followed by an optional cut and blanked
 * borders. prepare plans m_passes, m_frame and m_visible, or a reference filter set for the other
 * computing method, and outputShape and compute then only read them. So prepare has to run first,
 * with the same input size. The plan is kept until it is marked stale or the rows or columns
 * change.
 */
#include "nodes/scale/DownScale.h"

#include "foundation/HighPerfTimer.h"
#include "nodes/scale/FailureLog.h"
#include "nodes/scale/ImageWindow.h"
#include "nodes/scale/OutputSize.h"
#include "nodes/scale/kernels/DownScale3to2.h"
#include "nodes/scale/multiphase/DownscaleReference.h"

namespace Kova
{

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
        // Called only for the failure that it may raise; the shape itself is computed again in
        // outputShape.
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

// The special 3:2 kernels know neither cuts, offsets nor anamorphic settings, so any of these
// leads to the general path.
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
    // The order matters: the extra pass starts from the size that the main pass yields, and the
    // frame from the size after the last pass.
    m_passes.clear();
    planMainPass(input.rows, input.cols);
    planExtraPass(m_passes.back().rows(), m_passes.back().cols());
    planFrame(m_passes.back().rows(), m_passes.back().cols());
    requireOutputSize(input, m_frame.dy, m_frame.dx);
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
    const bool undoesSqueeze = usesVerticalRatio();
    const auto lines = [&](Ratio ratio, int length, int cut, int offset) {
        return downsampler(ratio, m_sharpness, m_filterSize, m_useTabulatedFilter)
            .lines(length, cut, offset, m_sharpnessLimit);
    };
    // Settings left empty belong to a direction that is not resampled. Undoing a squeeze needs
    // both directions, whatever m_direction says.
    LineSettings horizontal;
    LineSettings vertical;
    if (undoesSqueeze || m_direction != Direction::Vertical)
        horizontal = lines(preset.ratio, cols, m_horizontalCut, m_horizontalOffset);
    if (undoesSqueeze || m_direction != Direction::Horizontal)
        vertical = lines(undoesSqueeze ? preset.vertical : preset.ratio, rows, m_verticalCut, m_verticalOffset);
    m_passes.emplace_back(rows, cols, horizontal, vertical);
}

void DownScale::planExtraPass(int rows, int cols)
{
    constexpr int sharpness = 100;
    constexpr int sharpnessLimit = 200;
    // At most one extra pass is added, and it changes one direction only: the height by 2 to 1, or
    // else the width by 10 to 13, so that 1000 columns become about 1300.
    if (halvesHeight()) {
        const DownSampleXtoY& half =
            downsampler({2, 1}, sharpness, storedPreset().keepsSize() ? 9 : m_filterSize, false);
        m_passes.emplace_back(rows, cols, LineSettings{}, half.lines(rows, 0, 0, sharpnessLimit));
    } else if (widens()) {
        const DownSampleXtoY& wider = downsampler({10, 13}, sharpness, 9, true);
        m_passes.emplace_back(rows, cols, wider.lines(cols, 0, 0, sharpnessLimit), LineSettings{});
    }
}

void DownScale::planFrame(int rows, int cols)
{
    // m_frame is the output rectangle within the result of the last pass. m_visible is the part
    // that is not blanked, measured from the corner of m_frame.
    m_frame = m_visible = {0, rows, 0, cols};
    const bool isHd = m_workflow == Workflow::Hd;
    CropMode mode = isHd ? CropMode::Box : m_cropMode;
    if (mode == CropMode::None || rows < 1 || cols < 1)
        return;
    const auto centred = [&](int width, int height) {
        // The offsets turn negative where the window is larger than the frame: 1080 rows in 1000
        // start at -40.
        return Tobrik::AOI{(m_frame.dy - height) / 2, height, (m_frame.dx - width) / 2, width};
    };
    const auto cutTo = [&](const Tobrik::AOI& window) {
        // Needs the old m_frame, so it comes before the next line. If 1000 rows are cut to 1080, y
        // is -40 and the old picture appears at row 40, which leaves 40 rows to blank above and
        // below it.
        m_visible = {-window.y, m_frame.dy, -window.x, m_frame.dx};
        m_frame = {m_frame.y + window.y, window.dy, m_frame.x + window.x, window.dx};
    };
    if (isHd)
        cutTo(centred(1920, 1080));

    // Multiplies in 64 bits before dividing and drops the fraction: 1920 * 100 / 239 gives 803.
    const auto fraction = [](std::int64_t length, int numerator, int denominator) {
        return static_cast<int>(length * numerator / denominator);
    };
    // An aspect that no case handles keeps the full frame, so nothing more is cut or blanked.
    int width = m_frame.dx;
    int height = m_frame.dy;
    switch (m_aspect) {
    case Aspect::Ratio131:
        height = fraction(width, 1556, 2048);
        if (m_workflow != Workflow::Full)
            mode = CropMode::Crop;
        break;
    case Aspect::Ratio133:
        // In an HD box the height sets the width: 1080 rows give 1440 columns, from which the next
        // line gets 1080 again.
        if (isHd && mode == CropMode::Box)
            width = fraction(height, 4, 3);
        height = fraction(width, 3, 4);
        break;
    case Aspect::Ratio178:
        height = fraction(width, 9, 16);
        break;
    case Aspect::Ratio185:
        height = fraction(width, 100, 185);
        break;
    case Aspect::Ratio239:
        // A width of 2048 gives 856 rows, or 1712 when cropping without an anamorphic setting.
        if (m_workflow == Workflow::TwoK)
            width = 2048;
        height = fraction(width, 100, 239);
        if (m_anamorph == Anamorph::None && mode == CropMode::Crop)
            height *= 2;
        break;
    }
    // A box keeps the output size and blanks what lies outside the ratio; a crop makes the output
    // itself smaller.
    if (mode == CropMode::Box)
        m_visible = centred(width, height);
    else
        cutTo(centred(width, height));
}

void DownScale::downscale(const Image& input, Image& output, const Frame& frame) const
{
    const ResamplingPass& last = m_passes.back();
    // Without a cut, the last pass writes straight into the output. Otherwise its full result goes
    // to a temporary image, as it differs from the output in size or position.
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
    // Has to follow the passes and the copy, which would otherwise write over the blanked borders.
    blankOutsideWindow(output, m_visible);
}

void DownScale::compute(const Image& input, Image& output, Frame& frame) const
{
    if (output.isEmpty())
        return;
    HighPerfTimer timer;
    timer.start();
    loggingFailure(frame.node, [&] {
        // The reference method uses neither the passes nor the frame, so it does no cutting or
        // blanking here.
        if (m_computingMethod == ComputingMethod::Reference)
            downscaleReference(output, input, m_reference);
        else
            onPath([&] { downscale(input, output, frame); });
    });
    frame.node.logDebug("process: BENCH Downscale (computing method %d) %.2f ms", m_computingMethod,
                        timer.lapMilliseconds());
}

}
