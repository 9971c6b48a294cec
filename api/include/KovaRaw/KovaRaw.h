#pragma once

/// The one header that a host includes.
#include "KovaRaw/Enumerations.h"
#include "KovaRaw/ErrorValue.h"
#include "KovaRaw/Export.h"
#include "KovaRaw/KovaFileHeaderV3.h"
#include "KovaRaw/KovaRawDecoder.h"
#include "KovaRaw/KovaRawDecoderSettings.h"
#include "KovaRaw/KovaRawImageDecoder.h"
#include "KovaRaw/KovaRawImageReader.h"
#include "KovaRaw/KovaRawMemoryAllocator.h"
#include "KovaRaw/KovaRawUtils.h"
#include "KovaRaw/KovaRawVersion.h"
#include "KovaRaw/Logging.h"
#include "KovaRaw/RawImageMetadata.h"
#include "KovaRaw/RgbImageData.h"
