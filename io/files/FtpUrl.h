#pragma once

#include <string>

namespace Kova
{

/// ftp://[user[:password]@]host[:port][/path]
struct FtpUrl
{
    std::string user;
    std::string password;
    /// With its port.
    std::string host;
    /// From its first slash on; empty where the URL has none.
    std::string path;
    /// A password with a slash in it could give the same text: then `host` is a piece of it, and not to be shown.
    bool hostMayBePassword = false;
};

/// Whether the text starts with "ftp://".
bool hasFtpScheme(const std::string& text);

/// Throws where the text is no such URL.
FtpUrl parseFtpUrl(const std::string& url);

/// The path of a text that starts with "ftp://", which must have one; any other text whole. With forward slashes.
std::string withoutFtpServer(const std::string& text);

/// The form for messages and logs: a URL loses everything from its "//" to the last at sign, a plain path stays.
std::string withoutUserInformation(const std::string& text);

/// Whether the text starts as a URL of any scheme does, and may hold a user or a password. A drive is no scheme.
bool isUrlWithUserInformation(const std::string& text);

/// On the control connection, a line feed in a name would start another command. Throws, without showing the text.
void refuseControlCharacters(const std::string& text);

}
