#pragma once

#include "foundation/metadata/FileHeader.h"

namespace Kova::Strak
{

/// The frame header in the user data of a DPX file: directly behind their identifier, or in the last of their chunks
/// that has one. Null where there is none.
SharedFileHeader findFrameHeaderInUserData(ByteView userData);

/// Shorter user data say nothing.
constexpr std::uint32_t userDataIdSize = 32;

}
