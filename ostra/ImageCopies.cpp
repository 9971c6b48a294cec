/*
 * Copies samples between planar images and interleaved texels through the texture's mapped memory.
 * Each public function first checks the pixel type, the channel counts and the sizes, and maps the
 * texture only once they all fit. The two planar copies pick a loop instantiated for their plane
 * and component counts, while the RGBA copy moves one block. Failed checks throw inside
 * Kova::asResult, which hands them to the caller as an ErrorValue.
 */
#include "ostra/ImageCopies.h"

#include <algorithm>
#include <mutex>

namespace ostra
{
namespace
{

using Tobrik::img;

// Stands outside the templates so that all their instantiations share one lock. A static inside
// withTexels would give each sample type and each kind of work its own.
std::mutex textureCopyMutex;

template <class Sample>
struct SampleTraits;

template <>
struct SampleTraits<std::uint16_t>
{
    static constexpr gl::Enum type = gl::unsignedShort;
    static constexpr const char* wrongUpload =
        "Invalid texture type %s for copying U16 image into texture, requires GL_UNSIGNED_SHORT";
    static constexpr const char* wrongReadBack =
        "Invalid texture type %s for copying texture into U16 image, requires GL_UNSIGNED_SHORT";
    // The largest U16 sample, which plays the part that 1.0 has for half.
    static std::uint16_t opaque() { return 65535; }
};

template <>
struct SampleTraits<half>
{
    static constexpr gl::Enum type = gl::halfFloat;
    static constexpr const char* wrongUpload =
        "Invalid texture type %s for copying half image into texture, requires GL_HALF_FLOAT";
    static constexpr const char* wrongReadBack =
        "Invalid texture type %s for copying texture into half image, requires GL_HALF_FLOAT";
    static half opaque() { return half(1.0f); }
};

template <class Sample>
void checkPixelType(const Texture& texture, MapMode mode)
{
    using Traits = SampleTraits<Sample>;
    // The mode only chooses the message; both directions need the same type.
    if (texture.externalFormat().type() != Traits::type)
        throw ErrorValue(mode == MapMode::Write ? Traits::wrongUpload : Traits::wrongReadBack,
                         texture.externalFormat().typeName());
}

template <class Sample>
void checkSize(const img<Sample>& image, const Texture& texture)
{
    // A larger image is accepted. The copy then covers only its first texture.width() columns and
    // texture.height() rows, and a read-back leaves the other samples as they were.
    if (image.cols() < texture.width() || image.rows() < texture.height())
        throw ErrorValue("Image of %d x %d is smaller than the texture of %d x %d", image.cols(), image.rows(),
                         texture.width(), texture.height());
}

/// The samples of a texel in mapped memory; 0, which no copy accepts, where they aren't the texture's planes.
int componentsOf(const Texture& texture)
{
    return texture.externalFormat().components() == texture.planes() ? texture.planes() : 0;
}

template <class Sample, class Work>
void withTexels(const Texture& texture, MapMode mode, const Work& work)
{
    // Held until the texture is unmapped again, so no second copy can map in between.
    const std::lock_guard lock(textureCopyMutex);
    void* memory = nullptr;
    texture.map(mode, memory).throwIfError();
    work(static_cast<Sample*>(memory));
    texture.unmap(mode).throwIfError();
}

/// Calls the work for each row with its number and its texels.
template <class Sample, class Work>
void withTexelRows(const Texture& texture, MapMode mode, const Work& work)
{
    withTexels<Sample>(texture, mode, [&](Sample* texels) {
        // Counted in samples, with no padding between rows: at a width of 1920 and 4 planes a row
        // has 7680, and row 2 starts at 15360. The wide type keeps y * rowLength from being
        // computed in int.
        const std::ptrdiff_t rowLength = std::ptrdiff_t(texture.width()) * texture.planes();
        for (int y = 0; y < texture.height(); ++y)
            work(y, texels + y * rowLength);
    });
}

/// Writes each texel whole and in order: mapped memory may be uncached.
template <int planes, int components, class Sample>
void interleave(const img<Sample>& image, const Texture& texture)
{
    const int width = texture.width();
    const Sample opaque = SampleTraits<Sample>::opaque();
    withTexelRows<Sample>(texture, MapMode::Write, [&](int y, Sample* __restrict texels) {
        // Looked up once for each row, because the planes are separate and the inner loop should
        // only index.
        const Sample* rows[planes];
        for (int plane = 0; plane < planes; ++plane)
            rows[plane] = image.plane(plane).rowAddress(y);
        for (int x = 0; x < width; ++x, texels += components) {
            for (int plane = 0; plane < planes; ++plane)
                texels[plane] = rows[plane][x];
            // Only the instantiation for 3 planes and 4 components gets this line, which fills
            // texels[3].
            if constexpr (planes < components)
                texels[planes] = opaque;
        }
    });
}

template <int planes, int components, class Sample>
void separate(const Texture& texture, img<Sample>& image)
{
    const int width = texture.width();
    withTexelRows<Sample>(texture, MapMode::Read, [&](int y, const Sample* __restrict texels) {
        // Goes plane by plane, so each image row is written in one run. With 4 components, plane 2
        // of texel 5 comes from index 22. Components beyond the last plane are skipped.
        for (int plane = 0; plane < planes; ++plane) {
            Sample* __restrict row = image.plane(plane).rowAddress(y);
            for (int x = 0; x < width; ++x)
                row[x] = texels[x * components + plane];
        }
    });
}

// The plane and component counts aren't part of the function's type, so every branch returns the
// same pointer type.
template <class Sample>
auto uploadFor(int planes, const Texture& texture)
{
    const int components = componentsOf(texture);
    // Accepts any plane count, as interleave<1, 1> reads plane 0 alone.
    if (components == 1)
        return &interleave<1, 1, Sample>;
    if (components == 3 && planes == 3)
        return &interleave<3, 3, Sample>;
    // Planes after the fourth are ignored.
    if (components == 4 && planes >= 3)
        return planes == 3 ? &interleave<3, 4, Sample> : &interleave<4, 4, Sample>;
    throw ErrorValue("unsupported transition of cpu image with %d color channels to gpu texture with %d color channels",
                     planes, texture.planes());
}

template <class Sample>
auto readBackFor(int planes, const Texture& texture)
{
    const int components = componentsOf(texture);
    // From four components a single plane gets the first one.
    if (planes == 1 && (components == 1 || components == 4))
        return components == 1 ? &separate<1, 1, Sample> : &separate<1, 4, Sample>;
    if (planes == 3 && components >= 3)
        return components == 3 ? &separate<3, 3, Sample> : &separate<3, 4, Sample>;
    // An image with more than four planes gets its first four filled; the others stay untouched.
    if (planes >= 4 && components == 4)
        return &separate<4, 4, Sample>;
    throw ErrorValue("Unsupported number of color channels %ld", planes);
}

}

template <class Sample>
ErrorValue imageToTexture(const img<Sample>& image, Texture& texture)
{
    return Kova::asResult([&] {
        // Has to come before uploadFor, which doesn't look at the plane count when the texture has
        // one component.
        if (image.isEmpty())
            throw ErrorValue("Image has zero color channels");
        checkPixelType<Sample>(texture, MapMode::Write);
        // Chosen before anything is mapped, so that an unsupported combination throws with no
        // mapping left open.
        const auto upload = uploadFor<Sample>(image.planeCount(), texture);
        checkSize(image, texture);
        upload(image, texture);
    });
}

template <class Sample>
ErrorValue textureToImage(const Texture& texture, img<Sample>& image)
{
    return Kova::asResult([&] {
        checkPixelType<Sample>(texture, MapMode::Read);
        // Also turns away an image without planes, so no separate check is needed here.
        const auto readBack = readBackFor<Sample>(image.planeCount(), texture);
        checkSize(image, texture);
        readBack(texture, image);
    });
}

template <class Sample>
ErrorValue textureToRGBAImage(const Texture& texture, img<Sample>& image)
{
    return Kova::asResult([&] {
        checkPixelType<Sample>(texture, MapMode::Read);
        // Computed in 64 bits, as 4 * 32768 * 32768 wouldn't fit an int. Only the total has to
        // agree: a texture of 1920 x 1080 needs 8294400 samples, whether in 7680 columns and 1080
        // rows or in another shape.
        const std::int64_t samples = std::int64_t(4) * texture.width() * texture.height();
        if (std::int64_t(image.rows()) * image.cols() != samples)
            throw ErrorValue("textureToRGBAImage: cannot copy a texture of size %dx%d into an image of size %dx%d",
                             texture.width(), texture.height(), image.cols(), image.rows());
        if (image.planeCount() != 1 || componentsOf(texture) != 4)
            throw ErrorValue("textureToRGBAImage: Unsupported number of color channels %d -> %ld", texture.planes(),
                             image.planeCount());
        Tobrik::matrix<Sample>& plane = image.plane(0);
        // The stride is in bytes. For 7680 columns of 2 bytes a stride of 15360 gives 0, while
        // 15424 gives 64 and is refused, because the single copy below runs straight across the
        // row ends.
        if (const int padding = plane.stride() - plane.cols() * int(sizeof(Sample)); padding != 0)
            throw ErrorValue("textureToRGBAImage: Unsupported image offset %d", padding);
        // One block instead of rows, since the image's rows may be of another length than the
        // texture's.
        withTexels<Sample>(texture, MapMode::Read,
                           [&](const Sample* texels) { std::copy_n(texels, samples, plane.rowAddress(0)); });
    });
}

// The header only declares the templates, so other sources can link to just these two sample
// types.
template ErrorValue imageToTexture(const img<std::uint16_t>&, Texture&);
template ErrorValue imageToTexture(const img<half>&, Texture&);
template ErrorValue textureToImage(const Texture&, img<std::uint16_t>&);
template ErrorValue textureToImage(const Texture&, img<half>&);
template ErrorValue textureToRGBAImage(const Texture&, img<std::uint16_t>&);
template ErrorValue textureToRGBAImage(const Texture&, img<half>&);

}
