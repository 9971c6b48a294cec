#include "io/readers/ImgReadOpPict.h"

#include "ReaderTest.h"

namespace Kova::test
{
namespace
{

using Pict = ReaderTest<ImgReadOpPict>;

FileBytes pict(int width, int height, const std::vector<std::uint32_t>& packetsAndData)
{
    return FileBytes(104)
        .put(0, 4, 0x5380F634)
        .put(92, 2, width)
        .put(94, 2, height)
        .put(100, 2, 3)
        .add(1, packetsAndData);
}

}

TEST_F(Pict, SkipsAlphaBetweenTheRows)
{
    const Planes expected = {{256, 1024}, {512, 1280}, {768, 65280}};
    EXPECT_EQ(read(pict(1, 2, {1, 8, 0, 0xE0, 0, 8, 0, 0x10, 1, 2, 3, 9, 4, 5, 255, 9})), expected);
    EXPECT_EQ(read(pict(1, 2, {1, 8, 0, 0xE0, 0, 8, 2, 0x10, 1, 2, 3, 0, 9, 4, 5, 255, 0, 9})
                       .putText(8, std::string(84, 'c'))),
              expected);
    EXPECT_EQ(printed("comment"), std::string(80, 'c'));
}

TEST_F(Pict, ExpandsTheThreeKindsOfRuns)
{
    std::vector<int> red = {256, 512, 768, 768};
    red.resize(304, 1024);
    EXPECT_EQ(read(pict(304, 1, {0, 8, 2, 0xE0, 1, 1, 0, 0, 2, 0, 0, 129, 3, 0, 0, 128, 1, 0x2C, 4, 0, 0}))[0], red);
}

TEST_F(Pict, RefusesDamagedRuns)
{
    expectRefused(
        {{pict(2, 1, {0, 8, 2, 0xE0, 130, 1, 2, 3}), "passes the end of its row"},
         {pict(2, 1, {0, 8, 2, 0xE0, 1, 1, 2, 3}), "failed to read PICT image\n  - error reading image data"}});
}

TEST_F(Pict, RefusesWhatItCannotReadBeforeAllocating)
{
    expectRefusedBeforeAllocating(
        {{pict(1, 1, {1, 8, 0, 0xE0}), "readHeader failed.\n  - error reading info packet for alpha channels"},
         {pict(1, 1, {0, 8, 0, 0xE0, 1, 2, 3}).put(100, 2, 1), "unsupported image fields (1)"},
         {pict(1, 1, {0, 8, 1, 0xE0, 1, 2, 3}), "unsupported file compression"},
         {pict(1, 1, {0, 16, 0, 0xE0, 1, 2, 3, 4, 5, 6}), "unsupported image channel format"},
         {pict(1, 1, {1, 8, 0, 0xE0, 0, 16, 0, 0x10}), "unsupported alpha format"},
         {pict(1, 1, {1, 8, 0, 0xE0, 0, 8, 1, 0x10}), "unsupported alpha channel compression"},
         {pict(9000, 9000, {0, 8, 2, 0xE0, 1, 2, 3}), "error reading image data"}});
}

}
