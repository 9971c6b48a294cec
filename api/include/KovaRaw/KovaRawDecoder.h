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

    /// Stores the settings, valid or not, and answers what their validate() says.
    virtual ErrorValue setup(const KovaRawDecoderSettings& settings);
    /// Gives the stored settings, and answers what their validate() says. They are those of the last setup(), unless a
    /// read() has taken over the values of a frame since.
    virtual ErrorValue getSetup(KovaRawDecoderSettings& settings) const;
    /// Takes effect with the next setup().
    virtual void setRenderMode(RenderMode mode);
    virtual RenderMode getRenderMode() const;
    /// How many threads work on a frame; 1 at first. Numbers below 1 are ignored. The picture doesn't depend on it.
    virtual void setNumCpus(int count);
    virtual int getNumCpus() const;
    /// Does nothing in this class; see KovaRawImageDecoder.
    virtual ErrorValue setAllocator(const KovaRawMemoryAllocator& allocator);

    /// Writes version, render mode, number of threads and settings; to the standard output when no stream is given.
    void printSettings(std::FILE* out = nullptr) const;

protected:
    KovaRawDecoderSettings m_settings;

private:
    RenderMode m_renderMode = KOVARAW_RENDER_CPU;
    int m_numCpus = 1;
};

}
