/*
 * Tests a ring of frame buffers in its three modes, its behaviour when memory runs short, and the
 * memory of a single element. A frame goes in by asking for the next element, filling it and then
 * advancing; the tests write the frame's number into the width, so the contents show afterwards
 * where each frame ended up. An element never filled shows 0.
 */
#include "io/sequence/input/Buffer.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace Kova
{
namespace
{

/// Marks each element that it fills with the frame's number, and answers the positions.
std::vector<int> fill(Buffer& buffer, int frames)
{
    std::vector<int> positions;
    for (int frame = 1; frame <= frames; ++frame) {
        // The position names the element filled last, so the next element lies one behind it. A
        // null element means that the buffer takes no more frames, and the list then stays shorter
        // than asked.
        const Buffer::Element element = buffer.nextElement();
        if (!element)
            break;
        element->width = static_cast<std::uint32_t>(frame);
        buffer.advance();
        positions.push_back(buffer.getPosition());
    }
    return positions;
}

/// Has so many blocks for itself and its clones.
struct ScarceAllocator : Memory::StandardMemAllocator
{
    explicit ScarceAllocator(int& blocks) : left(blocks) {}
    ErrorValue allocate(void*& memory, std::size_t size) override
    {
        if (left == 0)
            return ErrorValue("none left");
        --left;
        return StandardMemAllocator::allocate(memory, size);
    }
    ErrorValue deallocate(void*& memory, std::size_t size) override
    {
        ++left;
        return StandardMemAllocator::deallocate(memory, size);
    }
    std::unique_ptr<MemAllocator> clone() const override { return std::make_unique<ScarceAllocator>(left); }

    int& left;
};

}

TEST(Buffer, GoesThroughItsWindowAsItsModeSays)
{
    using Mode = Buffer::Mode;
    const struct
    {
        const char* name;
        Mode mode;
        int start, end, position;
        std::vector<int> positions;
        std::vector<std::uint32_t> frames;
    } cases[] = {
        {"rolling", Mode::Rolling, -1, -1, -1, {0, 1, 2, 3, 4, 4, 4}, {3, 4, 5, 6, 7}},
        {"rolling in a window", Mode::Rolling, 1, 3, -1, {1, 2, 3, 3, 3, 3, 3}, {0, 5, 6, 7, 0}},
        {"one pass", Mode::OnePass, 2, 4, 1, {2, 3, 4}, {0, 0, 1, 2, 3}},
        {"numbers out of range", Mode::OnePass, 3, 10, -5, {3, 4}, {0, 0, 0, 1, 2}},
        {"loop", Mode::Loop, 1, 3, -1, {1, 2, 3, 1, 2, 3, 1}, {0, 7, 5, 6, 0}},
        {"loop from behind the ring", Mode::Loop, 2, 2, 9, {2, 2, 2, 2, 2, 2, 2}, {0, 0, 7, 0, 0}},
        {"start beyond end", Mode::Rolling, 3, 1, -1, {}, {0, 0, 0, 0, 0}},
    };
    for (const auto& tested : cases) {
        SCOPED_TRACE(tested.name);
        Buffer buffer(tested.mode);
        // The elements have to exist before the window is set, as the ring's size limits it.
        ASSERT_EQ(buffer.createElements(16), 5);
        buffer.setStart(tested.start);
        buffer.setEnd(tested.end);
        buffer.setPosition(tested.position);
        EXPECT_EQ(fill(buffer, 7), tested.positions);
        std::vector<std::uint32_t> frames;
        for (int i = 0; i < 5; ++i)
            frames.push_back(buffer.getElement(i)->width);
        EXPECT_EQ(frames, tested.frames);
    }
}

TEST(Buffer, KeepsTheElementsThatThereIsMemoryFor)
{
    int blocks = 4;
    Buffer buffer(Buffer::Mode::Loop);
    // Running out of memory is no total failure: the elements that could be made are kept and
    // their number is returned.
    EXPECT_EQ(buffer.createElements(16, std::make_unique<ScarceAllocator>(blocks)), 3);
    buffer.setEnd(2);
    buffer.release();
    // Release gives every block back, and from then on there is no next element, although an end
    // was set.
    EXPECT_EQ(blocks, 4);
    EXPECT_EQ(buffer.nextElement(), nullptr);

    blocks = 2;
    EXPECT_EQ(buffer.createElements(16, std::make_unique<ScarceAllocator>(blocks)), 2);
    EXPECT_EQ(buffer.creationError().message(), "none left");
    // The end of 2 from before the release does not reach past the two new elements, so the third
    // frame goes back to 0.
    EXPECT_EQ(fill(buffer, 3), (std::vector<int>{0, 1, 0}));
}

TEST(BufferElement, IsZerosFromTheStartOfAPage)
{
    // 5000 bytes are more than a common page of 4096, so the zeros are also checked beyond the
    // first page.
    const BufferElement element(5000);
    const auto* bytes = static_cast<const char*>(element.data());
    EXPECT_EQ(reinterpret_cast<std::intptr_t>(bytes) % BufferElement::systemPageSize(), 0);
    EXPECT_EQ(std::count(bytes, bytes + 5000, 0), 5000);
    EXPECT_EQ(asResult([] { BufferElement(16, 0); }).message(),
              "Failed retrieving of Windows system page size or not even (0).");
}

}
