#pragma once

#include "Portabel/CordalIP/Alignment.h"
#include "foundation/ErrorValue.h"
#include "foundation/memory/MemDescriptor.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include <Imath/half.h>

namespace Tobrik
{

/// A caller's buffer that a matrix can be laid over.
struct ExternalBuffer
{
    void* data = nullptr;
    std::size_t size = 0;
    std::size_t rowPadding = 0; ///< bytes between two rows
};

/// A two-dimensional array of elements: one colour plane, a filter table, a colour matrix. It is a view: copies and
/// sub-areas share the memory, which lives as long as the last of them. T is unsigned short, half, float or double.
template <class T>
class matrix
{
public:
    matrix() = default;
    /// Empty where rows or cols is below 1.
    matrix(int rows, int cols, const Alignment& alignment = {},
           const Kova::Memory::MemAllocator& allocator = Kova::Memory::StandardMemAllocator());
    matrix(const matrix& source, const AOI& aoi) { map(source, aoi); }

    int rows() const { return m_rows; }
    int cols() const { return m_cols; }
    /// Bytes from one row to the next.
    int stride() const { return m_stride; }
    bool isEmpty() const { return m_rows == 0; }
    /// Size of the memory block behind this view, 0 over a caller's buffer.
    std::size_t blockSize() const { return m_memory ? m_memory->size() : 0; }

    T* rowAddress(int row)
    {
        return reinterpret_cast<T*>(reinterpret_cast<std::byte*>(m_first) + std::ptrdiff_t(row) * m_stride);
    }
    const T* rowAddress(int row) const { return const_cast<matrix*>(this)->rowAddress(row); }
    std::vector<T*> rowPointers();
    matrix subMatrix(int y, int dy, int x, int dx) const { return {*this, AOI{y, dy, x, dx}}; }

    void release();
    void alloc(int rows, int cols, const Alignment& alignment, const Kova::Memory::MemAllocator& allocator);
    /// Keeps memory and layout where the size stays the same. A size below 1 releases the matrix.
    Kova::ErrorValue resize(int rows, int cols, const Alignment& alignment,
                            const Kova::Memory::MemAllocator& allocator);
    /// The same, but it throws.
    void resizeChecked(int rows, int cols, const Alignment& alignment, const Kova::Memory::MemAllocator& allocator);

    /// Makes this a view of an area of the source; throws, and is empty, where the area does not lie inside.
    void map(const matrix& source, const AOI& aoi);
    /// Makes this a view of a buffer that the caller keeps alive.
    void map(int rows, int cols, const ExternalBuffer& buffer);

    void fill(T value);
    void zero() { fill(T(0)); }

    /// Whether both views show the same memory in the same layout.
    bool sharesPixelsWith(const matrix& other) const { return m_first == other.m_first && m_stride == other.m_stride; }

private:
    T* m_first = nullptr;
    int m_rows = 0;
    int m_cols = 0;
    int m_stride = 0;
    std::shared_ptr<Kova::Memory::MemDescriptor> m_memory;
};

/// Copies the elements; both matrices must have the same size.
template <class T>
void matcopy(matrix<T>& destination, const matrix<T>& source);
void matcopy(matrix<half>& destination, const matrix<double>& source);

/// Copies the source 4 rows down and 4 columns to the right, as far as it fits, and leaves the rest untouched.
void copyWithBorder(matrix<std::uint16_t>& destination, const matrix<std::uint16_t>& source);

/// Multiplies every element and keeps the low 16 bits.
void scale(matrix<std::uint16_t>& elements, std::uint16_t factor);

/// Nearest-neighbour reduction to the size of the destination.
Kova::ErrorValue downsampleNN(matrix<std::uint16_t>& destination, const matrix<std::uint16_t>& source);

extern template class matrix<std::uint16_t>;
extern template class matrix<half>;
extern template class matrix<float>;
extern template class matrix<double>;

}
