#include "io/files/FtpUrl.h"

#include "foundation/ErrorValue.h"
#include "foundation/Path.h"

#include <algorithm>
#include <string_view>

namespace Kova
{
namespace
{

constexpr std::string_view scheme = "ftp://";
constexpr std::size_t none = std::string::npos;

/// What follows `start`, up to and with the last at sign, is left out.
std::string withoutTextToLastAt(const std::string& text, std::size_t start)
{
    const std::size_t at = text.rfind('@');
    return at == none || at < start ? text : text.substr(0, start) + text.substr(at + 1);
}

ErrorValue notAnFtpUrl(const std::string& url)
{
    const std::size_t slashes = withSlashes(url).find("//");
    // Slashes with an at sign or a second colon before them are not the scheme's.
    const bool afterScheme = slashes != none && url.find_first_of(":@") + 1 >= slashes;
    return ErrorValue("URL '%s' is not an ftp URL!", withoutTextToLastAt(url, afterScheme ? slashes + 2 : 0));
}

bool isNumber(const std::string& text)
{
    return !text.empty() && text.find_first_not_of("0123456789") == none;
}

}

bool hasFtpScheme(const std::string& text)
{
    return text.compare(0, scheme.size(), scheme) == 0;
}

FtpUrl parseFtpUrl(const std::string& url)
{
    refuseControlCharacters(url);
    if (!hasFtpScheme(url))
        throw notAnFtpUrl(url);
    const std::size_t slash = std::min(url.find('/', scheme.size()), url.size());
    const std::string server = url.substr(scheme.size(), slash - scheme.size());
    const std::size_t at = server.rfind('@');
    const std::size_t colon = server.find(':');

    FtpUrl parts;
    parts.path = url.substr(slash);
    parts.hostMayBePassword = colon != none && parts.path.find('@') != none;
    if (at == none) {
        if (colon != none && !isNumber(server.substr(colon + 1)))
            throw notAnFtpUrl(url);
        parts.host = server;
        return parts;
    }
    parts.user = server.substr(0, std::min(colon, at));
    if (colon < at)
        parts.password = server.substr(colon + 1, at - colon - 1);
    parts.host = server.substr(at + 1);
    return parts;
}

std::string withoutFtpServer(const std::string& text)
{
    const std::string path = withSlashes(text);
    if (!hasFtpScheme(path))
        return path;
    // A backslash in the password separates nothing.
    const std::size_t at = hasFtpScheme(text) ? text.rfind('@', text.find('/', scheme.size())) : none;
    const std::size_t slash = path.find('/', at == none ? scheme.size() + 1 : at);
    if (slash == none)
        throw ErrorValue("An error occured while parsing the directory specification (out of range).");
    // Refuses a URL whose first slash stands in the password, the rest of which would become a path.
    if (at == none)
        parseFtpUrl(path);
    return path.substr(slash);
}

std::string withoutUserInformation(const std::string& text)
{
    const std::size_t schemeEnd = withSlashes(text).find("://");
    return schemeEnd == none ? text : withoutTextToLastAt(text, schemeEnd + 3);
}

bool isUrlWithUserInformation(const std::string& text)
{
    const std::string path = withSlashes(text);
    const std::size_t schemeEnd = path.find("://");
    if (schemeEnd == none || path.find('/') < schemeEnd || isAbsolutePath(path))
        return false;
    const std::string rest = path.substr(schemeEnd + 3);
    const std::size_t at = rest.rfind('@');
    // Slashes may stand in a user's name or password, so an at sign behind a colon counts wherever it is.
    return at != none && (rest.find('@') < rest.find('/') || rest.find(':') < at);
}

void refuseControlCharacters(const std::string& text)
{
    if (std::any_of(text.begin(), text.end(), [](unsigned char c) { return c < 0x20 || c == 0x7f; }))
        throw ErrorValue("Control characters are not allowed in an ftp URL or name.");
}

}
