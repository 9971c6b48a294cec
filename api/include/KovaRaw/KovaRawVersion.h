#pragma once

#include "KovaRaw/Export.h"

namespace KovaRaw
{

struct KovaRawVersion
{
    int major;
    int minor;
    int patch;
    int build;
    char text[256];
};

KOVARAW_API KovaRawVersion getKovaRawSDKVersion();
KOVARAW_API const char* asText(const KovaRawVersion& version);
/// Always true.
KOVARAW_API bool is4Ksupported();
/// Always false: this build decodes on the CPU only.
KOVARAW_API bool isGpuVersion();

}
