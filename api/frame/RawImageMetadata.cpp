/*
 * Keeps a frame's header together with a copy of its look LUT, and answers questions about both.
 * The header can be changed directly through the non-const accessor, so hasLook() works out its
 * answer from the current fields at each call.
 */
#include "KovaRaw/RawImageMetadata.h"

#include <cstring>
#include <string_view>

namespace KovaRaw
{

RawImageMetadata::RawImageMetadata() : m_header() {}
RawImageMetadata::RawImageMetadata(const RawImageMetadata&) = default;
RawImageMetadata& RawImageMetadata::operator=(const RawImageMetadata&) = default;
RawImageMetadata::~RawImageMetadata() = default;

bool RawImageMetadata::operator==(const RawImageMetadata& other) const
{
    // The header is compared byte by byte, so fields that nothing else reads count too.
    return std::memcmp(&m_header, &other.m_header, sizeof m_header) == 0 && m_lookLut == other.m_lookLut;
}

bool RawImageMetadata::operator!=(const RawImageMetadata& other) const
{
    return !(*this == other);
}

bool RawImageMetadata::compareByContentInformation(const RawImageMetadata& other) const
{
    const KovaRawMeta::ImageContentInfo& content = m_header.imageContentInfo;
    return std::memcmp(&content, &other.m_header.imageContentInfo, sizeof content) == 0;
}

const KovaRawMeta::KovaFileHeaderV3& RawImageMetadata::kovaFileHeader() const
{
    return m_header;
}

KovaRawMeta::KovaFileHeaderV3& RawImageMetadata::kovaFileHeader()
{
    return m_header;
}

bool RawImageMetadata::hasLook() const
{
    const std::uint16_t sensor = m_header.cameraInfo.SensorFlags;
    // An unset field is ruled out first, so that its bits aren't read as flags. Monochrome footage
    // has no look, whatever the look fields say.
    if (sensor != KovaRawMeta::unsetShortField && (sensor & KovaRawMeta::monochromeSensor))
        return false;
    const KovaRawMeta::LookInfo& look = m_header.imageContentInfo.Look;
    // A mode that is set decides alone; the name counts only without one.
    if (look.Mode != KovaRawMeta::unsetField)
        return look.Mode != 0;
    // The name may fill its field without a terminating zero, hence the bounded length.
    const std::string_view name(look.Name, strnlen(look.Name, sizeof look.Name));
    return !name.empty() && name.front() != '\xFF' && name != "None";
}

const char* RawImageMetadata::lookLut() const
{
    // Null stands for "no LUT"; findSamples() relies on it when it adds up the required size.
    return m_lookLut.empty() ? nullptr : m_lookLut.data();
}

int RawImageMetadata::lookLutSize() const
{
    return static_cast<int>(m_lookLut.size());
}

// Null data or a size below 1 removes the LUT.
void RawImageMetadata::setLookLut(const char* data, int size)
{
    // The bytes may be this object's own.
    m_lookLut = data && size > 0 ? std::vector<char>(data, data + size) : std::vector<char>();
}

}
