#pragma once

/// The one header that a host includes.
#include "KovaRaw/ErrorValue.h"
#include "KovaRaw/Export.h"
