/*
 * Keeps what a host has chosen for decoding, with no engine behind it: the settings, the render
 * mode and the thread count. Derived decoders call these methods to store a choice and then act on
 * it. Settings are stored even if they fail validation, so getSetup() returns them with the same
 * verdict that setup() gave.
 */
#include "KovaRaw/KovaRawDecoder.h"

#include "KovaRaw/KovaRawVersion.h"
#include "foundation/Text.h"

namespace KovaRaw
{

KovaRawDecoder::KovaRawDecoder() = default;
KovaRawDecoder::KovaRawDecoder(const KovaRawDecoder&) = default;
KovaRawDecoder& KovaRawDecoder::operator=(const KovaRawDecoder&) = default;
KovaRawDecoder::~KovaRawDecoder() = default;

ErrorValue KovaRawDecoder::setup(const KovaRawDecoderSettings& settings)
{
    m_settings = settings;
    return m_settings.validate();
}

ErrorValue KovaRawDecoder::getSetup(KovaRawDecoderSettings& settings) const
{
    settings = m_settings;
    return m_settings.validate();
}

void KovaRawDecoder::setRenderMode(RenderMode mode)
{
    m_renderMode = mode;
}

KovaRawDecoder::RenderMode KovaRawDecoder::getRenderMode() const
{
    return m_renderMode;
}

void KovaRawDecoder::setNumCpus(int count)
{
    // Zero or a negative count leaves the earlier number in place.
    if (count > 0)
        m_numCpus = count;
}

int KovaRawDecoder::getNumCpus() const
{
    return m_numCpus;
}

ErrorValue KovaRawDecoder::setAllocator(const KovaRawMemoryAllocator&)
{
    return {};
}

void KovaRawDecoder::printSettings(std::FILE* out) const
{
    if (!out)
        out = stdout;
    // With another value of the mode only the line about the undefined state is printed, without
    // the settings.
    const bool isConfigured = m_renderMode == KOVARAW_RENDER_CPU || m_renderMode == KOVARAW_RENDER_GPU;
    // The pointer from asText() leads into the temporary version, which lives until this statement
    // ends.
    std::string text = Kova::formatString("This is KOVARAW SDK %s, ", asText(getKovaRawSDKVersion()));
    text += isConfigured ? Kova::formatString("configured to run on %s with %d CPU threads\nProcessing settings:\n",
                                              m_renderMode == KOVARAW_RENDER_GPU ? "GPU" : "CPU", m_numCpus)
                         : "In an undefined configuration state!";
    std::fputs(text.c_str(), out);
    if (isConfigured)
        m_settings.printSettings(out);
}

}
