/*
 * Manages images as lists of planes that either own fresh memory or are views of pixels held
 * elsewhere. `create` makes memory and notes its layout in `m_ownLayout`; the `map` overloads
 * build a list of views and pass through `become`, which clears that note. `adjust` relies on the
 * note to tell whether the present memory can be used again, and `duplicate` is `adjust` followed
 * by `copy`. New planes are gathered in a local list and moved into the image once they are
 * complete, so a failed `create` or `map` leaves it empty.
 */
#include "Portabel/CordalIP/img.h"

#include "foundation/BasicLogger.h"

#include <new>

namespace Tobrik
{
using Kova::ErrorValue;

namespace
{

/// Every failure of an image is logged where a line of context is added to it.
template <class Work, class... Arguments>
void withLoggedContext(Work&& work, const char* format, const Arguments&... arguments)
{
    // Calls nest, so one failure can be logged several times: `duplicate` wraps `adjust`, which
    // wraps `create`, and the message grows by a line at each level.
    try {
        Kova::withContext(work, format, arguments...);
    } catch (const ErrorValue& error) {
        Kova::logErrorString(error.message());
        throw;
    }
}

template <class T>
bool haveSameSize(const matrix<T>& a, const matrix<T>& b)
{
    return a.rows() == b.rows() && a.cols() == b.cols();
}

/// Planes are handed out to be changed, so one of them may have another size by now.
template <class T>
std::vector<matrix<T>> viewsOf(const img<T>& source, int first, int count)
{
    std::vector<matrix<T>> views;
    views.reserve(static_cast<std::size_t>(count));
    for (int index = first; index < first + count; ++index) {
        if (!haveSameSize(source.plane(index), source.plane(0)))
            throw ErrorValue("img<T>::map(img) : inconsistent image sizes");
        views.push_back(source.plane(index));
    }
    return views;
}

}

template <class T>
std::string img<T>::sizeText() const
{
    return Kova::formatString("[%d][%d][%d]", planeCount(), cols(), rows());
}

template <class T>
matrix<T>& img<T>::checkedPlane(int index)
{
    if (index >= planeCount())
        throw ErrorValue("color %d does not exist", index);
    return plane(index);
}

template <class T>
void img<T>::reset()
{
    m_planes.clear();
    m_ownLayout.reset();
    m_aoi = {};
}

template <class T>
void img<T>::create(int planes, int rows, int cols, const Alignment& alignment, const MemAllocator& allocator)
{
    // Runs before the sizes are looked at, so a size below 1 gives an empty image without an
    // error, and old planes are let go before new ones are requested.
    reset();
    if (planes < 1 || rows < 1 || cols < 1)
        return;
    std::vector<matrix<T>> created;
    withLoggedContext(
        [&] {
            alignment.checked();
            // Memory failure becomes an ErrorValue here, because `withLoggedContext` catches no
            // other type and would let it pass unlogged.
            try {
                created.resize(static_cast<std::size_t>(planes));
                for (matrix<T>& plane : created)
                    plane.resizeChecked(rows, cols, alignment, allocator);
            } catch (const std::bad_alloc& exception) {
                throw ErrorValue("bad alloc: %s", exception.what());
            }
        },
        "Failed to initialize %ldx%ldx%ldx image", cols, rows, planes);
    m_planes = std::move(created);
    m_ownLayout = alignment;
    m_aoi = {0, rows, 0, cols};
}

template <class T>
void img<T>::adjust(int planes, int rows, int cols, const Alignment& alignment, const MemAllocator& allocator)
{
    // A view has no `m_ownLayout`, so the comparison fails even at equal size and the image gets
    // its own memory instead of writing into pixels it merely looks at. When memory is kept, its
    // old pixels stay, and so does the AOI. The allocator isn't compared: another allocator alone
    // brings no new memory.
    if (planeCount() == planes && this->rows() == rows && this->cols() == cols && m_ownLayout == alignment)
        return;
    withLoggedContext([&] { create(planes, rows, cols, alignment, allocator); },
                      "Failed to adjust image to %ldx%ldx%ld (alignment=%s allocator=%s)", cols, rows, planes,
                      alignment.toString(), allocator.name());
}

/// The source of the views may be this image.
template <class T>
template <class Views, class Context>
void img<T>::become(const Views& views, std::optional<AOI> aoi, const Context& context)
{
    // The views are built before this image changes, since clearing it first would destroy a
    // source that is this same image.
    std::vector<matrix<T>> planes;
    if (ErrorValue result = Kova::asResult([&] { planes = views(); }); result.isError()) {
        // Must come before `reset`, because the context prints the size of the source, which would
        // read [0][0][0] if that is this image.
        context(result);
        Kova::logErrorString(result.message());
        reset();
        throw result;
    }
    m_planes = std::move(planes);
    m_ownLayout.reset();
    // Without an AOI the whole image counts; `rows()` and `cols()` read the new planes, so these
    // must be in place already.
    m_aoi = aoi.value_or(AOI{0, rows(), 0, cols()});
}

template <class T>
void img<T>::map(const img& source)
{
    become(
        [&] { return viewsOf(source, 0, source.planeCount()); }, source.m_aoi,
        [&](ErrorValue& error) { error.addContext("Failed to map img on  img of dimensions %s", source.sizeText()); });
}

template <class T>
void img<T>::map(const img& source, const AOI& aoi)
{
    // `viewsOf` returns copies, so narrowing them to the AOI leaves the planes of the source as
    // they were.
    const auto views = [&] {
        std::vector<matrix<T>> planes = viewsOf(source, 0, source.planeCount());
        for (matrix<T>& plane : planes)
            plane.map(plane, aoi);
        return planes;
    };
    // The pair in brackets is the last place inside the AOI: x = 10 and dx = 5 give 14. The sum is
    // made in 64 bits so that extreme values can't overflow.
    become(views, aoi, [&](ErrorValue& error) {
        error.addContext("Failed to map AOI %s (%ld,%ld) on img %s", aoi.toString(), std::int64_t{aoi.x} + aoi.dx - 1,
                         std::int64_t{aoi.y} + aoi.dy - 1, source.sizeText());
    });
}

template <class T>
void img<T>::map(const img& source, const COI& range)
{
    if (range.count < 1)
        return reset();
    const auto views = [&] {
        // Subtracting avoids the overflow that `first + count` could have. With 4 planes, a first
        // of 2 and a count of 3 fail, as 3 > 4 - 2.
        if (range.first < 0 || range.count > source.planeCount() - range.first)
            throw ErrorValue("can't create COI(%ld,%ld) of image with only %ld color channels", range.first,
                             range.count, source.planeCount());
        return viewsOf(source, range.first, range.count);
    };
    become(views, source.m_aoi, [&](ErrorValue& error) {
        error.addContext("Failed to map img on COI %s of img %s", range.toString(), source.sizeText());
    });
}

template <class T>
void img<T>::map(const matrix<T>* planes, int count)
{
    // Null or a count below 1 leaves the list empty, which makes an empty image and no error.
    std::vector<const matrix<T>*> pointers;
    for (int index = 0; planes && index < count; ++index)
        pointers.push_back(planes + index);
    map(pointers);
}

template <class T>
void img<T>::map(const std::vector<const matrix<T>*>& planes)
{
    const auto views = [&] {
        std::vector<matrix<T>> result;
        for (const matrix<T>* plane : planes) {
            if (!plane)
                throw ErrorValue("matrix %ld is NULL", result.size());
            // `front()` can be dereferenced here, since a null first entry has thrown in the round
            // before or in this one.
            if (!haveSameSize(*plane, *planes.front()))
                throw ErrorValue("matrices differ in size");
            result.push_back(*plane);
        }
        return result;
    };
    become(views, {}, [](ErrorValue& error) {
        error.addContext("img<T>::map(matrix<T>**): failed to map img on array of matrices");
    });
}

template <class T>
void img<T>::duplicate(const img& source, const Alignment& alignment, const MemAllocator& allocator)
{
    withLoggedContext(
        [&] {
            adjust(source.planeCount(), source.rows(), source.cols(), alignment, allocator);
            copy(*this, source);
        },
        "Failed to duplicate image to %ldx%ldx%ld (alignment=%s allocator=%s)", source.cols(), source.rows(),
        source.planeCount(), alignment.toString(), allocator.name());
}

template <class T>
void copy(img<T>& destination, const img<T>& source)
{
    if (destination.cols() != source.cols() || destination.rows() != source.rows() ||
        destination.planeCount() != source.planeCount())
        throw ErrorValue("%s: images differ in size: [%ld][%ld][%ld] != [%ld][%ld][%ld]", "img<T>::copy(img)",
                         destination.planeCount(), destination.rows(), destination.cols(), source.planeCount(),
                         source.rows(), source.cols());
    for (int plane = 0; plane < source.planeCount(); ++plane)
        matcopy(destination.plane(plane), source.plane(plane));
}

ErrorValue downsampleRGB_NN(img<std::uint16_t>& destination, const img<std::uint16_t>& source)
{
    if (destination.planeCount() < 3 || source.planeCount() < 3)
        return ErrorValue("downsampleRGB_NN needs images with a least 3 color channels");
    // Further planes are ignored. The loop ends at the first failure, keeping its code, and the
    // planes before that have been written.
    for (int plane = 0; plane < 3; ++plane) {
        const ErrorValue result = downsampleNN(destination.plane(plane), source.plane(plane));
        if (result.isError())
            return ErrorValue(result.code(), "%s\n  (called by %s:%d)", result.message(), "img.cpp", __LINE__);
    }
    return {};
}

// The template bodies are in this file, so another sample type needs its own line here. The free
// `copy` isn't covered by instantiating the class and has lines of its own.
template class img<std::uint16_t>;
template class img<half>;
template void copy(img<std::uint16_t>&, const img<std::uint16_t>&);
template void copy(img<half>&, const img<half>&);

}
