/*
 * Lists the cases that compare colour and look nodes on the GPU with their twins. Each row names a
 * node type, its first parameters, an input and one message that changes the node later. Rows for
 * nodes that work on metadata carry a frame with a look and compare what is left of it through
 * expectSameLook().
 */
#include "nodes/gpu/TwinRow.h"

#include "foundation/lut/LookLutCodec.h"
#include "foundation/metadata/FileHeader.h"

#include <gtest/gtest.h>

namespace Kova::test
{
namespace
{

using namespace std::string_literals;

MetaDataMap frameWithLook()
{
    const auto header = std::make_shared<KovaFileHeaderV3>();
    // The defaults come first, since filling them in later could overwrite the look set below.
    // Slope, offset and power all differ from the identity, so applying the look is visible in the
    // pixels.
    initFileHeaderV3(*header);
    KovaRawMeta::LookInfo& look = header->imageContentInfo.Look;
    look.LutPresent = 1;
    std::fill_n(look.Slope, 3, 1.25F);
    std::fill_n(look.Offset, 3, -0.1F);
    std::fill_n(look.Power, 3, 0.8F);
    MetaDataMap metaData;
    metaData.set(fileHeaderEntry, header);
    metaData.set(lookLutEntry, PackedLookLut(packedLookLutSize));
    return metaData;
}

void expectSameLook(const MetaDataMap& gpu, const MetaDataMap& twin)
{
    EXPECT_EQ(gpu.get<PackedLookLut>(lookLutEntry), twin.get<PackedLookLut>(lookLutEntry));
    // Ends the check before the next line would dereference a null header.
    ASSERT_TRUE(findFileHeader(gpu));
    EXPECT_EQ(findFileHeader(gpu)->imageContentInfo.Look.LutPresent,
              findFileHeader(twin)->imageContentInfo.Look.LutPresent);
}

}

TwinRows lookRows()
{
    // In the rows that use offset, the twin gets a globalOffset of 0 while the node gets 256, and
    // the pictures still have to agree.
    const NodeMessage saturates{"applySaturation", true};
    const NodeMessage offset{"globalOffset", 256};
    const NodeMessage noOffset{"globalOffset", 0};
    // The first row sets saturationParameter without applySaturation, the next two set both, and
    // the second OKR row sends applySaturation only as its change. Types that occur more than once
    // give their further rows names to tell them apart.
    return {
        TwinRow("ColorDecisionList", {{"redSlope", 1.3}, {"greenOffset", -0.1}, {"saturationParameter", 0.0}, offset},
                allCodes(), 0, {"bluePower", 2.2})
            .twinGets({noOffset})
            .opaque(),
        TwinRow("ColorDecisionList", {saturates, {"saturationParameter", 1.7}, {"redPower", 0.8}}, noise(), 1,
                {"redSaturation", 0.5})
            .opaque()
            .named("Saturation"),
        TwinRow("ColorDecisionList", {saturates, {"saturationParameter", 0.0}}, noise(1), 0, {"redSlope", 1.3})
            .named("OnePlane"),
        TwinRow("ColorDecisionList", {}, noise(3), 0, {"sourceMode", "Header"s})
            .withMetaData(frameWithLook())
            .named("FromHeader"),
        TwinRow("ColorDecisionListOKR", {{"setRgbSlope", "3 0.9 1"s}, offset}, allCodes(), 0,
                {"setRgbPower", "4 0.7 1.1"s})
            .twinGets({noOffset})
            .opaque(),
        TwinRow("ColorDecisionListOKR", {{"saturationParameter", 0.3}}, noise(3), 1, saturates).named("Saturation"),
        TwinRow("PrinterLights", {{"setPrinterPointsTriplet", "0.5 -0.01 9"s}}, allCodes(), 0,
                {"scaling", "PrinterLights"s}),
        TwinRow("OrvelLookToneMapLut", {}, allCodes(), 0, {"Asa", 200}).opaque(),
        TwinRow("KovaLookModifier", {}, noise(), 0, {"mode", "remove"s})
            .changesNoPixel()
            .withMetaData(frameWithLook())
            .comparesMetaData(expectSameLook),
        TwinRow("KovaLookLutDecoder", {}, noise(), 0, {"displayLut", true})
            .changesNoPixel()
            .withMetaData(frameWithLook())
            .comparesMetaData(expectSameLook),
    };
}

}
