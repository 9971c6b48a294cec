#pragma once

#include "api/chain/ScalingParameters.h"

namespace KovaRawPrivate
{

/// The size of the picture that these settings make of a frame, for a host that asks before it has frames. Throws where
/// the downscale mode isn't made for such frames.
PictureSize finalDimensions(const KovaRaw::KovaRawDecoderSettings& settings, PictureSize recorded);

}
