/*
 * Looks in the user data of a DPX file for a frame header and returns a copy of it, or null. The
 * data either hold it directly behind their name or are a list of chunks, which is walked in
 * big-endian order on a local copy of the view.
 */
#include "io/readers/dpx/DpxUserData.h"

namespace Kova::Strak
{
namespace
{

constexpr const char* frameHeaderName = "KOVAMETADATAV3";
/// The length of the chunk's data, four spare bytes, a name.
constexpr std::uint64_t chunkHeadSize = 8 + userDataIdSize;

SharedFileHeader frameHeaderAt(const ByteView& bytes, std::uint64_t offset)
{
    if (!bytes.contains(offset, sizeof(KovaFileHeaderV3)))
        return nullptr;
    auto header = std::make_shared<KovaFileHeaderV3>();
    // Copied out, so the result does not depend on the file's bytes or their alignment.
    std::memcpy(header.get(), bytes.data() + offset, sizeof *header);
    return header;
}

}

SharedFileHeader findFrameHeaderInUserData(ByteView userData)
{
    const std::string userDataId = userData.text(0, userDataIdSize);
    if (userDataId == frameHeaderName)
        return frameHeaderAt(userData, userDataIdSize);
    if (userDataId != "MULTICHUNK USER DATA V1")
        return nullptr;

    // Whatever the order of the file.
    userData.setOrder(ByteView::Order::Big);
    SharedFileHeader found;
    for (std::uint64_t offset = userDataIdSize; userData.contains(offset, chunkHeadSize);) {
        const std::uint32_t length = userData.read<std::uint32_t>(offset);
        if (length == 0)
            break;
        if (userData.text(offset + 8, userDataIdSize) == frameHeaderName) {
            SharedFileHeader header = frameHeaderAt(userData, offset + chunkHeadSize);
            // A header cut off by the end of the data stops the search but keeps one found
            // earlier.
            if (!header)
                break;
            // The search goes on, so the last matching chunk wins.
            found = std::move(header);
        }
        offset += chunkHeadSize + length;
    }
    return found;
}

}
