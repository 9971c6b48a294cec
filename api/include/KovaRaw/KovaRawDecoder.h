#pragma once

#include "KovaRaw/ErrorValue.h"
#include "KovaRaw/Export.h"
#include "KovaRaw/KovaRawDecoderSettings.h"
#include "KovaRaw/KovaRawMemoryAllocator.h"

#include <cstdio>

namespace KovaRaw
{

/// What all decoders have: settings, a render mode and a number of threads. A decoder is used by one thread at a time.
class KOVARAW_API KovaRawDecoder
{
public:
    enum RenderMode : int
    {
        KOVARAW_RENDER_CPU = 0,
        KOVARAW_RENDER_GPU = 1 ///< refused by setup() in this build
    };

    KovaRawDecoder();
    KovaRawDecoder(const KovaRawDecoder&);
    KovaRawDecoder& operator=(const KovaRawDecoder&);
    virtual ~KovaRawDecoder();

    /// Keeps the settings, even where it answers that they don't go together.
    virtual ErrorValue setup(const KovaRawDecoderSettings& settings);
    /// The settings of the last setup(), and whether they go together.
    virtual ErrorValue getSetup(KovaRawDecoderSettings& settings) const;
    /// Takes effect with the next setup().
    virtual void setRenderMode(RenderMode mode);
    virtual RenderMode getRenderMode() const;
    /// Numbers below 1 are ignored.
    virtual void setNumCpus(int count);
    virtual int getNumCpus() const;
    virtual ErrorValue setAllocator(const KovaRawMemoryAllocator& allocator);

    /// Writes to the standard output when no stream is given.
    void printSettings(std::FILE* out = nullptr) const;

protected:
    KovaRawDecoderSettings m_settings;

private:
    RenderMode m_renderMode = KOVARAW_RENDER_CPU;
    int m_numCpus = 1;
};

}
