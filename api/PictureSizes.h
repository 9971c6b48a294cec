#pragma once

#include "api/ScalingParameters.h"

namespace KovaRawPrivate
{

/// The size of the picture that the decode graph of these settings makes of a frame.
PictureSize decodedSize(const ProcessingGraphSettings& settings, PictureSize recorded);

/// The same for a host that asks before it has frames. Throws where the downscale mode isn't made for such frames.
PictureSize finalDimensions(const KovaRaw::KovaRawDecoderSettings& settings, PictureSize recorded);

}
