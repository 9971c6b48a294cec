/*
 * Decodes one raw frame twice through the decoder's image handler, first with the whole graph on
 * the CPU and then with only the render target drawing, and compares the two pictures sample by
 * sample. The second result has to be copied back from a texture. A last decode asks for half
 * floats, which a texture of integers must refuse with an error.
 */
#include "api/KovaInternalImageHandler.h"

#include "support/EglContextManager.h"
#include "support/EnvironmentVariable.h"
#include "support/RawFrames.h"

#include <gtest/gtest.h>

namespace Kova::test
{
namespace
{

// Not with the other tests of the decoder, whose program must load no OpenGL.
TEST(DecoderReadBack, CopiesTheTextureOfTheRenderTarget)
{
    // Both variables are set before the handler exists and outlive it.
    const EnvironmentVariable type("KOVARAW_SPECIAL_RENDERTARGET_TYPE", "Nolicv3");
    const EnvironmentVariable name("KOVARAW_SPECIAL_RENDERTARGET_NAME", "Nolicv3");
    RecordedFrame frame(2880, 16);
    const KovaRawPrivate::RawFrame samples{reinterpret_cast<const unsigned char*>(frame.samples()), 2880, 16, false};
    TestGpu gpu;
    KovaRawPrivate::KovaInternalImageHandler handler;
    RenderManager& engine = handler.renderManager();
    engine.setGpu(&gpu.gpu);
    engine.setGpuEnabled(true);
    handler.applyRenderMode(KovaRaw::KovaRawDecoder::KOVARAW_RENDER_CPU);
    handler.setNumThreads(1);
    ASSERT_STREQ(handler.parameterize({}).getMsg(), "");
    KovaRaw::RgbImageDataTpl<unsigned short> computed, drawn;
    ASSERT_STREQ(handler.decode(samples, computed).getMsg(), "");

    const ElementIdHashedString target("Nolicv3", "Nolicv3");
    engine.parameterStore().set(target, {"rendermode", std::string("gpu")});
    ASSERT_STREQ(handler.decode(samples, drawn).getMsg(), "");
    // Without this check a node that stayed on the CPU would pass, as the comparison would then
    // hold computed against computed.
    ASSERT_TRUE(engine.findNode(target)->usesGpu());
    ASSERT_EQ(std::pair(drawn.width(), drawn.height()), std::pair(2880, 16));
    int difference = 0;
    for (int channel = 0; channel < 3; ++channel)
        for (int y = 0; y < drawn.height(); ++y)
            for (int x = 0; x < drawn.width(); ++x)
                difference = std::max(difference, std::abs(drawn.pix(channel, y, x) - computed.pix(channel, y, x)));
    EXPECT_LE(difference, 1);

    KovaRaw::RgbImageDataTpl<half> otherSamples;
    try {
        handler.decode(samples, otherSamples);
        ADD_FAILURE() << "a texture of integers was read as half floats";
    } catch (const KovaRaw::ErrorValue& error) {
        EXPECT_EQ(error.getErrorCode(), 3800) << error.getMsg();
    }
}

}
}
