#pragma once

#include "Portabel/CordalIP/CordalMatrix.h"

#include <optional>
#include <vector>

namespace Tobrik
{

/// The working image of every CPU node: colour planes of one size. Copies are views of the same pixels; only `copy` and
/// `duplicate` move them. T is unsigned short or half.
template <class T>
class img
{
public:
    using MemAllocator = Kova::Memory::MemAllocator;

    img() = default;
    img(const img& source) { map(source); }
    img(img&&) noexcept = default;
    img& operator=(const img& source) { return *this = img(source); }
    img& operator=(img&&) noexcept = default;
    ~img() = default;
    img(int planes, int rows, int cols, const Alignment& alignment, const MemAllocator& allocator)
    {
        create(planes, rows, cols, alignment, allocator);
    }
    img(const img& source, const AOI& aoi) { map(source, aoi); }
    img(const img& source, const COI& range) { map(source, range); }
    explicit img(const matrix<T>& plane) { map(&plane, 1); }

    int cols() const { return m_planes.empty() ? 0 : m_planes.front().cols(); }
    int rows() const { return m_planes.empty() ? 0 : m_planes.front().rows(); }
    int planeCount() const { return static_cast<int>(m_planes.size()); }
    bool isEmpty() const { return m_planes.empty(); }
    /// That of the memory which was made for this image; a plain one for views.
    Alignment alignment() const { return m_ownLayout.value_or(Alignment{1, 1, 0, 1, 0}); }
    AOI aoi() const { return m_aoi; }
    /// "[planes][columns][rows]".
    std::string sizeText() const;

    matrix<T>& plane(int index) { return m_planes[static_cast<std::size_t>(index)]; }
    const matrix<T>& plane(int index) const { return m_planes[static_cast<std::size_t>(index)]; }
    /// These throw where the plane does not exist.
    matrix<T>& color0() { return checkedPlane(0); }
    matrix<T>& color1() { return checkedPlane(1); }
    matrix<T>& color2() { return checkedPlane(2); }

    void reset();
    /// New memory for this size; empty where one of the sizes is below 1.
    void create(int planes, int rows, int cols, const Alignment& alignment, const MemAllocator& allocator);
    /// Creates the image anew only where its size or layout differs, or where it is a view.
    void adjust(int planes, int rows, int cols, const Alignment& alignment, const MemAllocator& allocator);

    /// These make the image a view. They throw, and leave it empty, where the planes differ in size.
    void map(const img& source);
    void map(const img& source, const AOI& aoi);
    void map(const img& source, const COI& range);
    void map(const matrix<T>* planes, int count);
    void map(const std::vector<const matrix<T>*>& planes);

    /// Makes this an image with memory of its own and the source's pixels.
    void duplicate(const img& source, const Alignment& alignment, const MemAllocator& allocator);

private:
    matrix<T>& checkedPlane(int index);
    template <class Views, class Context>
    void become(const Views& views, std::optional<AOI> aoi, const Context& context);

    std::vector<matrix<T>> m_planes;
    std::optional<Alignment> m_ownLayout;
    AOI m_aoi;
};

/// Copies the pixels between images of the same size and plane count.
template <class T>
void copy(img<T>& destination, const img<T>& source);

/// Nearest-neighbour reduction of the first three planes.
Kova::ErrorValue downsampleRGB_NN(img<std::uint16_t>& destination, const img<std::uint16_t>& source);

extern template class img<std::uint16_t>;
extern template class img<half>;

}

namespace Kova
{
/// The image that runs through the decode chain.
using Image = Tobrik::img<std::uint16_t>;
}
