#pragma once

#include "io/readers/header/ImageSourceType.h"

#include <string>
#include <vector>

namespace Kova::Strak
{

/// Takes one type's options out of a text such as "DPX(element:1)CIN(alpha)"; they are empty where it has none. The
/// answer is -1 where their parenthesis is not closed, else 0.
int extractLoaderOptions(ImageSourceType type, std::string& options, const std::string& allOptions);

/// The pieces between the separators, without the empty ones.
std::vector<std::string> splitOptionList(const std::string& separator, const std::string& text);

}
