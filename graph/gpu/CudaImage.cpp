/*
 * Derives the shape of a 16-bit CUDA image from its storage and checks it before each transfer.
 * Width and height aren't stored but computed from row bytes, rows, layout and channel count, so
 * these must stay consistent.
 */
#include "graph/gpu/CudaImage.h"

#include <algorithm>

namespace Kova
{
namespace
{

constexpr const char* thisFile = "graph/gpu/CudaImage.cpp";

}

int CudaImage::width() const
{
    // An interleaved row holds the samples of all channels: 1200 bytes are 600 samples, which
    // makes 200 pixels with 3 channels. The lower bound of 1 avoids a division by zero while there
    // are no channels.
    const int samples = static_cast<int>(storage().rowBytes / sizeof(std::uint16_t));
    return m_layout == CudaLayout::Interleaved ? samples / std::max(m_channels, 1) : samples;
}

int CudaImage::height() const
{
    const int rows = static_cast<int>(storage().rows);
    return m_layout == CudaLayout::Planar ? rows / std::max(m_channels, 1) : rows;
}

void CudaImage::adjust(int channels, int height, int width, CudaLayout layout)
{
    // Nothing is reallocated here: a request for the present shape returns, and a different one
    // throws, with the storage's own error going first.
    if (layout == m_layout && channels == m_channels && height == this->height() && width == this->width())
        return;
    storageOp().throwIfError();
    throw unsupported();
}

void CudaImage::copyFromImage(const Image& image, CudaLayout layout)
{
    withContext([&] { adjust(image.planeCount(), image.rows(), image.cols(), layout); },
                "Copying from CPU Image to CUDA image failed");
}

void CudaImage::copyToImage(Image& image) const
{
    if (image.planeCount() != m_channels || image.rows() != height() || image.cols() != width())
        throw ErrorValue("images differ in size: (CUDA image, CPU image) [%ld][%ld][%ld] != [%ld][%ld][%ld]",
                         m_channels, height(), width(), image.planeCount(), image.rows(), image.cols())
            .addContext("Copying from CUDA image to CPU image failed");
}

void CudaImage::copyFromTexture(const ostra::Texture& texture, CudaLayout layout)
{
    withContext(
        [&] {
            adjust(texture.planes(), texture.height(), texture.width(), layout);
            throw missingStep(thisFile, __LINE__);
        },
        "Copying from OpenGL texture to CUDA image failed");
}

void CudaImage::copyToTexture(ostra::Texture& texture) const
{
    // Three channels also fit a texture with four planes, the shape that TransitionNode creates
    // for colour.
    const bool planesFit = texture.planes() == m_channels || (m_channels >= 3 && texture.planes() == 4);
    ErrorValue error = missingStep(thisFile, __LINE__);
    if (!planesFit || texture.height() != height() || texture.width() != width())
        error.setError("images differ in size (CUDA image, Texture): [%ld][%ld][%ld] != [%d][%d][%d]", m_channels,
                       height(), width(), texture.planes(), texture.height(), texture.width());
    throw error.addContext("Copying CUDA image to OpenGL texture failed");
}

}
