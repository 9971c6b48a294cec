/*
 * Copies the header fields of a DPX file from fixed offsets into DpxHeader. The ByteView must
 * already have the file's byte order, which dpxByteOrder finds from the first four bytes. The
 * generic and the industry part are read by separate calls with their own length checks, so a file
 * that ends after the generic part can still be used. Values are stored as the file states them,
 * apart from the orientation and the end padding.
 */
#include "io/readers/dpx/DpxHeader.h"

namespace Kova::Strak
{
namespace
{

std::string wholeField(const ByteView& bytes, std::uint64_t offset, std::uint64_t length)
{
    // Both ends are given, so a zero byte does not end the text as it would in a C string.
    const unsigned char* const field = bytes.part(offset, length).data();
    return {field, field + length};
}

DpxElement readElement(const ByteView& record)
{
    DpxElement element;
    element.dataSign = record.read<std::uint32_t>(0);
    element.lowCode = record.read<std::uint32_t>(4);
    element.lowQuantity = record.read<float>(8);
    element.highCode = record.read<std::uint32_t>(12);
    element.highQuantity = record.read<float>(16);
    element.descriptor = record.read<std::uint8_t>(20);
    element.transfer = record.read<std::uint8_t>(21);
    element.colorimetric = record.read<std::uint8_t>(22);
    element.bits = record.read<std::uint8_t>(23);
    element.packing = record.read<std::uint16_t>(24);
    element.encoding = record.read<std::uint16_t>(26);
    element.dataOffset = record.read<std::uint32_t>(28);
    element.linePadding = record.read<std::uint32_t>(32);
    const auto endPadding = record.read<std::uint32_t>(36);
    // judgeRoom adds this number to byte counts, where the mark for an unset field would count as
    // 4 GB of padding.
    element.endPadding = endPadding == DpxHeader::undefined ? 0 : endPadding;
    return element;
}

}

FilmEdgeCode::FilmEdgeCode(const ByteView& filmHeader)
    : manufacturerId(wholeField(filmHeader, 0, 2)), filmType(wholeField(filmHeader, 2, 2)),
      perforationOffset(wholeField(filmHeader, 4, 2)), prefix(wholeField(filmHeader, 6, 6)),
      count(wholeField(filmHeader, 12, 4))
{}

void DpxHeader::readGeneric(const ByteView& file)
{
    // One check covers all reads below: the last element record ends at 780 + 8 * 72 = 1356.
    if (file.size() < genericSize)
        throw ErrorValue("Error reading second part of the header.");
    imageOffset = file.read<std::uint32_t>(4);
    version = file.text(8, 8);
    totalSize = file.read<std::uint32_t>(16);
    userDataSize = file.read<std::uint32_t>(32);
    fileName = wholeField(file, 36, 100);
    creationTime = wholeField(file, 136, 24);
    creator = wholeField(file, 160, 100);
    project = wholeField(file, 260, 100);

    // Keeps the low byte only: 0x0102 becomes 2.
    orientation = file.read<std::uint16_t>(768) & 0xFF;
    // Stored unchecked and possibly larger than maxElements. All eight records are read whatever
    // it says, so code that loops up to it must limit it.
    elementCount = file.read<std::uint16_t>(770);
    width = file.read<std::uint32_t>(772);
    height = file.read<std::uint32_t>(776);
    for (int index = 0; index < maxElements; ++index)
        elements[index] = readElement(file.part(780 + 72 * index, 72));
}

void DpxHeader::readIndustry(const ByteView& file)
{
    if (file.size() < fullSize)
        throw ErrorValue("Error reading indutry specific header.");
    edgeCode = FilmEdgeCode(file.part(1664, 16));
    timeCode = file.read<std::uint32_t>(1920);
    userBits = file.read<std::uint32_t>(1924);
    frameRate = file.read<float>(1940);
}

ByteView::Order dpxByteOrder(const ByteView& file)
{
    return file.text(0, 4) == "SDPX" ? ByteView::Order::Big : ByteView::Order::Little;
}

float undefinedDpxFloat()
{
    // All bits set make a NaN, which is not equal even to itself, so a comparison has to look at
    // the bits. The byte order makes no difference here.
    return ByteView(&DpxHeader::undefined, sizeof DpxHeader::undefined).read<float>(0);
}

}
