#pragma once

#include "Portabel/CordalIP/img.h"
#include "ostra/CudaMemory.h"
#include "ostra/Texture.h"

namespace Kova
{

enum class CudaLayout
{
    Interleaved,
    Planar ///< the planes lie one below the other
};

/// A 16-bit image in CUDA memory. Without CUDA nothing can be allocated, so it stays empty and planar; the operations
/// throw for anything else.
class CudaImage : public ostra::CudaMemory
{
public:
    using CudaMemory::CudaMemory;

    CudaLayout layout() const { return m_layout; }
    int channels() const { return m_channels; }
    int width() const;
    int height() const;

    void adjust(int channels, int height, int width, CudaLayout layout);
    void copyFromImage(const Image& image, CudaLayout layout);
    void copyToImage(Image& image) const;
    void copyFromTexture(const ostra::Texture& texture, CudaLayout layout);
    void copyToTexture(ostra::Texture& texture) const;

private:
    CudaLayout m_layout = CudaLayout::Planar;
    int m_channels = 0;
};

}
