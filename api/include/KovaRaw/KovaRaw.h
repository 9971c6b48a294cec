#pragma once

/// The one header that a host includes.
#include "KovaRaw/Export.h"
