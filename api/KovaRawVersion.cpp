/*
 * Answers from constants which SDK this is and what it supports, with a text such as "4.5.0b3 CPU
 * build" and further details.
 */
#include "KovaRaw/KovaRawVersion.h"

#include "foundation/Text.h"

namespace KovaRaw
{

KovaRawVersion getKovaRawSDKVersion()
{
    KovaRawVersion version{4, 5, 0, 3, {}};
    const std::string text =
        Kova::formatString("%d.%d.%db%d %s build %s.%s %s %s", version.major, version.minor, version.patch,
                           version.build, "CPU", "57550", "26054", "local", "(BETA)");
    // copy() adds no zero at the end. The array starts zeroed and its last byte is left alone, so
    // even a text that is cut short stays terminated.
    text.copy(version.text, sizeof version.text - 1);
    return version;
}

const char* asText(const KovaRawVersion& version)
{
    // Points into the argument and is valid only as long as that exists.
    return version.text;
}

bool is4Ksupported()
{
    return true;
}

bool isGpuVersion()
{
    return false;
}

}
