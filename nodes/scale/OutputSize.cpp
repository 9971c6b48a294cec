/*
 * Lets an output size pass only if it has pixels and no more than maxImagePixels; an empty input
 * is exempt.
 */
#include "nodes/scale/OutputSize.h"

#include "Portabel/CordalIP/ImageLimits.h"

namespace Kova
{

void requireOutputSize(const ImageShape& input, std::int64_t rows, std::int64_t cols)
{
    if (input.rows < 1 || input.cols < 1)
        return;
    if (rows < 1 || cols < 1)
        throw ErrorValue("can't scale %d x %d pixels to %d x %d", input.cols, input.rows, cols, rows);
    // Dividing avoids rows * cols, which could overflow; cols is at least 1 here.
    if (rows > maxImagePixels / cols)
        throw ErrorValue("can't scale %d x %d pixels to %d x %d, the limit is %d pixels", input.cols, input.rows, cols,
                         rows, maxImagePixels);
}

}
