#pragma once

#include <string>

namespace Kova
{

/// The work item of one frame.
struct ImageDefinition
{
    int imageNumber = -1;
    std::string name;
};

}
