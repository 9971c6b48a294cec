/*
 * Allocates, views, copies and reduces two-dimensional arrays whose rows lie a fixed number of
 * bytes apart. layoutOf works out stride and block size, alloc takes the block and moves the first
 * element to an aligned address, and map lays a view over another matrix or a caller's buffer
 * without copying. Work goes row by row through rowAddress, because the bytes between rows may
 * belong to a wider matrix. Views share one block through m_memory, so what one writes shows in
 * the others.
 */
#include "Portabel/CordalIP/CordalMatrix.h"

#include "foundation/BasicLogger.h"

#include <algorithm>
#include <cstring>
#include <limits>

namespace Tobrik
{
using Kova::ErrorValue;

namespace
{

struct Layout
{
    int stride;
    std::size_t blockSize;
};

/// All sizes are formed in 64 bits before any memory is taken.
Layout layoutOf(int rows, int cols, std::int64_t elementSize, const Alignment& alignment)
{
    if (rows < 1 || cols < 1)
        throw ErrorValue("called with invalid image size %ldx%ld", cols, rows);
    const std::int64_t multiple = alignment.scanlinestart;
    const std::int64_t rowBytes = cols * elementSize;
    // A negative padding counts as 0, and the rest is raised to whole elements: 5 bytes become 8
    // between rows of floats.
    const std::int64_t padding =
        (std::max<std::int64_t>(alignment.padding, 0) + elementSize - 1) / elementSize * elementSize;
    // The remainder is added before the rounding, so the gap can exceed what alignment alone
    // needs: 102 columns of 2 bytes make 204, plus 12 and 15 gives 231, cut to 224 for a multiple
    // of 16. The mask -multiple only works for powers of two.
    const std::int64_t stride = (rowBytes + std::max(rowBytes % multiple, padding) + multiple - 1) & -multiple;
    if (stride % elementSize != 0)
        throw ErrorValue("bps is not a multiple of pixel size (bps=%ld, sizeof(T)=%zd", stride, elementSize);
    const std::int64_t rowMultiple = std::max(alignment.rowMultiple, 1);
    // A multiple that is already full still gets another one: with the default alignment, both 96
    // and 100 rows lead to 105.
    const std::int64_t allocatedRows =
        rows - rows % rowMultiple + rowMultiple + std::max<std::int64_t>(alignment.extraRows, 0);
    // The stride has to fit the int of m_stride, and dividing the limit by it tests the product
    // without forming it.
    if (stride > std::numeric_limits<int>::max() ||
        allocatedRows > std::numeric_limits<std::int64_t>::max() / stride - 1)
        throw ErrorValue("allocating matrix of size %ldx%ld failed", cols, rows);
    return {static_cast<int>(stride), static_cast<std::size_t>(allocatedRows * stride + alignment.imagestart - 1)};
}

template <class Destination, class Source>
void requireSameSize(const matrix<Destination>& destination, const matrix<Source>& source)
{
    if (destination.rows() != source.rows() || destination.cols() != source.cols())
        throw ErrorValue("%s: matrices differ in size: [%ld][%ld] != [%ld][%ld]", "matcopy", destination.rows(),
                         destination.cols(), source.rows(), source.cols());
}

}

template <class T>
matrix<T>::matrix(int rows, int cols, const Alignment& alignment, const Kova::Memory::MemAllocator& allocator)
{
    if (rows >= 1 && cols >= 1)
        alloc(rows, cols, alignment, allocator);
}

template <class T>
void matrix<T>::release()
{
    *this = matrix();
}

template <class T>
void matrix<T>::alloc(int rows, int cols, const Alignment& alignment, const Kova::Memory::MemAllocator& allocator)
{
    // Released first, so that a failure below leaves an empty matrix, and old memory is not held
    // next to the new unless another view shares it.
    release();
    try {
        const Layout layout = layoutOf(rows, cols, sizeof(T), alignment.checked());
        m_memory = std::make_shared<Kova::Memory::MemDescriptor>(layout.blockSize, allocator);
        const std::uintptr_t start = static_cast<std::uintptr_t>(alignment.imagestart);
        const std::uintptr_t address = reinterpret_cast<std::uintptr_t>(m_memory->data());
        // Rounds up to the next multiple of imagestart, for example from address 1000 to 1024 for
        // 64. layoutOf has added the imagestart - 1 bytes that this can use up.
        m_first = reinterpret_cast<T*>((address + start - 1) / start * start);
        m_rows = rows;
        m_cols = cols;
        m_stride = layout.stride;
    } catch (ErrorValue& error) {
        error.addContext("Failed to initialize matrix of size %ldx%ld (alignment=%s,allocator=%s)", cols, rows,
                         alignment.toString(), allocator.name());
        Kova::logErr("CordalIP::matrix<T>::initialize() : %s", error.message());
        throw;
    }
}

template <class T>
ErrorValue matrix<T>::resize(int rows, int cols, const Alignment& alignment,
                             const Kova::Memory::MemAllocator& allocator)
{
    // Only the size decides: another alignment or allocator alone changes nothing, and other views
    // stay connected.
    if (rows == m_rows && cols == m_cols)
        return {};
    release();
    if (rows < 1 || cols < 1)
        return {};
    try {
        alloc(rows, cols, alignment, allocator);
        return {};
    } catch (const ErrorValue& error) {
        return error;
    }
}

template <class T>
void matrix<T>::resizeChecked(int rows, int cols, const Alignment& alignment,
                              const Kova::Memory::MemAllocator& allocator)
{
    resize(rows, cols, alignment, allocator).addContext("called by %s:%d", "CordalMatrix.cpp", __LINE__).throwIfError();
}

template <class T>
std::vector<T*> matrix<T>::rowPointers()
{
    std::vector<T*> pointers;
    for (int y = 0; y < m_rows; ++y)
        pointers.push_back(rowAddress(y));
    return pointers;
}

template <class T>
void matrix<T>::map(const matrix& source, const AOI& aoi)
{
    // The source may be this matrix itself; the copy keeps its sizes and its block alive across
    // release.
    const matrix whole = source;
    release();
    // Subtracting dx and dy, both at least 1 by then, avoids the overflow that x + dx could have.
    if (aoi.dx < 1 || aoi.dy < 1 || aoi.x < 0 || aoi.y < 0 || aoi.x > whole.m_cols - aoi.dx ||
        aoi.y > whole.m_rows - aoi.dy)
        throw ErrorValue("map: AOI %s is empty or outside of matrix of size %ldx%ld", aoi.toString(), whole.m_cols,
                         whole.m_rows);
    *this = whole;
    // Over a null buffer there are only sizes.
    if (m_first)
        m_first = rowAddress(aoi.y) + aoi.x;
    m_rows = aoi.dy;
    m_cols = aoi.dx;
}

template <class T>
void matrix<T>::map(int rows, int cols, const ExternalBuffer& buffer)
{
    release();
    constexpr std::uint64_t maxStride = std::numeric_limits<int>::max();
    // Clamping the padding keeps the sum from wrapping around; needed can wrap only where the
    // stride is already above maxStride and gets refused. For 100 columns of 2 bytes, 8 bytes of
    // padding and 50 rows, stride is 208 and needed is 10400.
    const std::uint64_t stride = std::min<std::uint64_t>(buffer.rowPadding, maxStride) +
                                 static_cast<std::uint64_t>(std::max(cols, 0)) * sizeof(T);
    const std::uint64_t needed = stride * static_cast<std::uint64_t>(std::max(rows, 0));
    if (needed > buffer.size || stride > maxStride)
        throw ErrorValue("Tobrik::matrix<T>::map : failed, since buffer is to small (imgsize=%zd,bufsize=%zd)", needed,
                         buffer.size);
    if (rows < 1 || cols < 1)
        return;
    m_first = static_cast<T*>(buffer.data);
    m_rows = rows;
    m_cols = cols;
    m_stride = static_cast<int>(stride);
}

template <class T>
void matrix<T>::fill(T value)
{
    for (int y = 0; y < m_rows; ++y)
        std::fill_n(rowAddress(y), m_cols, value);
}

template <class T>
void matcopy(matrix<T>& destination, const matrix<T>& source)
{
    requireSameSize(destination, source);
    // Views of the same pixels need no copy, and memcpy must not get overlapping ranges.
    if (destination.sharesPixelsWith(source) || source.isEmpty())
        return;
    const std::size_t rowBytes = static_cast<std::size_t>(source.cols()) * sizeof(T);
    // Without gaps in either matrix one copy does; otherwise it would overwrite the bytes between
    // the destination's rows.
    if (destination.stride() == source.stride() && static_cast<std::size_t>(source.stride()) == rowBytes) {
        std::memcpy(static_cast<void*>(destination.rowAddress(0)), source.rowAddress(0),
                    rowBytes * static_cast<std::size_t>(source.rows()));
        return;
    }
    for (int y = 0; y < source.rows(); ++y)
        std::memcpy(static_cast<void*>(destination.rowAddress(y)), source.rowAddress(y), rowBytes);
}

void matcopy(matrix<half>& destination, const matrix<double>& source)
{
    requireSameSize(destination, source);
    for (int y = 0; y < source.rows(); ++y)
        std::transform(source.rowAddress(y), source.rowAddress(y) + source.cols(), destination.rowAddress(y),
                       [](double value) { return half(static_cast<float>(value)); });
}

void copyWithBorder(matrix<std::uint16_t>& destination, const matrix<std::uint16_t>& source)
{
    constexpr int border = 4;
    // A destination of 10 columns takes 6 from a source of 8. One narrower than the border gives a
    // negative count, which the loop condition stops.
    const int cols = std::min(source.cols() + border, destination.cols()) - border;
    const int rows = std::min(source.rows() + border, destination.rows()) - border;
    for (int y = 0; cols > 0 && y < rows; ++y)
        std::copy_n(source.rowAddress(y), cols, destination.rowAddress(y + border) + border);
}

void scale(matrix<std::uint16_t>& elements, std::uint16_t factor)
{
    // In plain int, 65535 * 65535 would overflow; the unsigned product is well defined, and 40000
    // * 2 leaves 14464.
    for (int y = 0; y < elements.rows(); ++y)
        for (std::uint16_t *x = elements.rowAddress(y), *end = x + elements.cols(); x != end; ++x)
            *x = static_cast<std::uint16_t>(std::uint32_t{*x} * factor);
}

ErrorValue downsampleNN(matrix<std::uint16_t>& destination, const matrix<std::uint16_t>& source)
{
    if (destination.cols() > source.cols() || destination.rows() > source.rows())
        return ErrorValue(
            Kova::ErrorClass::DataErr,
            "can't downsample since output image size [%ld][%ld] is larger than input image size [%ld][%ld]",
            destination.rows(), destination.cols(), source.rows(), source.cols());
    const auto scaleFor = [](int from, int to) {
        // Maps the first element to the first and the last to the last; a single result takes
        // element 0, which avoids a division by zero. From 8 to 3 elements the factor is 3.5, and
        // cutting the fraction picks 0, 3 and 7.
        return to > 1 ? static_cast<float>(from - 1) / static_cast<float>(to - 1) : 0.0F;
    };
    const float scaleX = scaleFor(source.cols(), destination.cols());
    const float scaleY = scaleFor(source.rows(), destination.rows());
    // In a line of millions, floats may round beyond the end.
    const auto nearest = [](int index, float scale, int length) {
        return static_cast<int>(std::min<double>(static_cast<float>(index) * scale, length - 1));
    };
    for (int y = 0; y < destination.rows(); ++y) {
        const std::uint16_t* from = source.rowAddress(nearest(y, scaleY, source.rows()));
        std::uint16_t* to = destination.rowAddress(y);
        for (int x = 0; x < destination.cols(); ++x)
            to[x] = from[nearest(x, scaleX, source.cols())];
    }
    return {};
}

// The header declares these class instances extern, so their member code comes from here; a
// further element type needs a line in both places.
template class matrix<std::uint16_t>;
template class matrix<half>;
template class matrix<float>;
template class matrix<double>;
template void matcopy(matrix<std::uint16_t>&, const matrix<std::uint16_t>&);
template void matcopy(matrix<half>&, const matrix<half>&);
template void matcopy(matrix<double>&, const matrix<double>&);

}
