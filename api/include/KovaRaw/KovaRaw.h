#pragma once

/// The one header that a host includes.
#include "KovaRaw/Enumerations.h"
#include "KovaRaw/ErrorValue.h"
#include "KovaRaw/Export.h"
#include "KovaRaw/KovaRawDecoderSettings.h"
#include "KovaRaw/KovaRawUtils.h"
#include "KovaRaw/KovaRawVersion.h"
