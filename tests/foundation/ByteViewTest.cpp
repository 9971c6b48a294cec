/*
 * Checks numbers and texts read at offsets in either byte order.
 */
#include "foundation/ByteView.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(ByteView, ReadsInItsByteOrderAndNeverBeyondAField)
{
    const ByteView bytes("\x3f\x80\0\0abc", 7, ByteView::Order::Big);
    EXPECT_EQ(bytes.read<float>(0), 1.0F);
    EXPECT_EQ(bytes.part(4, 2).read<std::uint16_t>(0), 0x6162);
    EXPECT_EQ(ByteView(bytes.data(), 7).read<std::uint16_t>(4), 0x6261);
    EXPECT_EQ(bytes.text(0, 7), "\x3f\x80");
    EXPECT_EQ(bytes.text(4, 2), "ab");
    EXPECT_THROW(bytes.text(4, 4), ErrorValue);
    // The offset 2^64 - 2 plus 4 bytes wraps to 2, which would pass a plain comparison with the
    // size.
    EXPECT_THROW(bytes.read<std::uint32_t>(std::uint64_t(-2)), ErrorValue);
}

}
