/*
 * Cuts loader options out of text. extractLoaderOptions looks for the type's name with an opening
 * parenthesis and takes what stands before the next closing one; splitOptionList breaks a list at
 * its separators.
 */
#include "io/readers/header/LoaderOptions.h"

#include "foundation/BasicLogger.h"

#include <algorithm>

namespace Kova::Strak
{

int extractLoaderOptions(ImageSourceType type, std::string& options, const std::string& allOptions)
{
    constexpr std::size_t missing = std::string::npos;
    options.clear();
    const char* const name = imageSourceTypeName(type);
    if (!name)
        return 0;
    logDbg("ZZZ : fullopts = %s", allOptions);
    logDbg("ZZZ : imgID = '%s'", name);

    const std::string key = std::string(name) + '(';
    const std::size_t found = allOptions.find(key);
    const std::size_t start = found == missing ? missing : found + key.size();
    // A search from npos finds nothing, so a type without options lacks the closing parenthesis
    // too. The result below therefore depends on whether the key was found.
    const std::size_t closing = allOptions.find(')', start);
    logDbg("ZZZ optstart = %d", start == missing ? -1 : static_cast<int>(start));
    logDbg("ZZZ optend   = %d", closing == missing ? -1 : static_cast<int>(closing) - 1);
    if (closing == missing)
        return found == missing ? 0 : -1;
    options = allOptions.substr(start, closing - start);
    return 0;
}

std::vector<std::string> splitOptionList(const std::string& separator, const std::string& text)
{
    std::vector<std::string> pieces;
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find(separator, start), text.size());
        if (end > start)
            pieces.push_back(text.substr(start, end - start));
        // An empty separator is found at start itself; without the step of at least 1 the loop
        // would not end.
        start = end + std::max<std::size_t>(separator.size(), 1);
    }
    return pieces;
}

}
