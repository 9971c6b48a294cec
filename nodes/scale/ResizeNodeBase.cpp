/*
 * Turns the shared settings into sizes: lessCuts checks the input and takes off the cuts, and
 * scaledSize applies the fraction to what remains. requireSize then rejects what can't be a
 * picture.
 */
#include "nodes/scale/ResizeNodeBase.h"

#include "Portabel/CordalIP/Resampler.h"

#include <utility>

namespace Kova
{

ImageShape ResizeNodeBase::lessCuts(const ImageShape& input) const
{
    if (input.planes < 3 || input.planes > 5)
        throw ErrorValue("invalid number of colors");
    if (input.rows < 1 || input.cols < 1)
        throw ErrorValue("invalid image dimensions");
    // A cut of 0 takes the offset off both sides: 1920 columns with offset 10 leave 1900, but a
    // cut of 30 leaves 1890. The 2.0 keeps the sum out of int, where it could overflow.
    const int cols = toLength(input.cols - (m_xCut ? m_xCut : 2.0 * m_inputOffsetX));
    const int rows = toLength(input.rows - (m_yCut ? m_yCut : 2.0 * m_inputOffsetY));
    if (cols < 1 || rows < 1)
        throw ErrorValue("the cuts leave nothing of an image of %d x %d pixels", input.cols, input.rows);
    return {input.planes, rows, cols};
}

ImageShape ResizeNodeBase::scaledSize(const ImageShape& remainder) const
{
    if (m_scaleDenominator == 0)
        throw ErrorValue("the scale %d/0 has no meaning", m_scaleNumerator);
    const auto scaled = [&](std::int64_t length) {
        // Multiplies before the whole-number division, so 1000 * 1 / 3 gives 333 and not 0.
        return toLength(static_cast<double>(length * m_scaleNumerator / m_scaleDenominator));
    };
    const int height = scaled(remainder.rows);
    // A factor of 1 or less counts as unset and halves the height.
    const double squeeze = m_anamorphFactor > 1.0 ? m_anamorphFactor : 2.0;
    return {0, m_scaleAnamorph ? static_cast<int>(height / squeeze) : height, scaled(remainder.cols)};
}

int ResizeNodeBase::toLength(double length)
{
    // Casting a double beyond the range of int is undefined, hence the clamp.
    return static_cast<int>(std::clamp(length, -1e9, 1e9));
}

void ResizeNodeBase::requireSize(const ImageShape& picture, int limit)
{
    if (std::min(picture.cols, picture.rows) < 1 || std::max(picture.cols, picture.rows) > limit)
        throw ErrorValue("can't resize to %d x %d pixels", picture.cols, picture.rows);
}

void ResizeNodeBase::logMethodChange(const ErrorObject& node) const
{
    // exchange stores the new method and returns the old one, so setting the same method again
    // logs nothing.
    if (std::exchange(m_loggedMethod, m_method) != m_method)
        node.logDebug("desired method changed to %s", Tobrik::resampleMethodName(m_method));
}

}
