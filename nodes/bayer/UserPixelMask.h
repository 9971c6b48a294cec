#pragma once

#include <optional>
#include <string>
#include <vector>

namespace Kova
{

/// Sensor sites that a user wants treated as defective.
struct UserPixelMask
{
    struct Site
    {
        int x = 0;
        int y = 0;

        bool operator==(const Site& other) const { return x == other.x && y == other.y; }
    };

    /// These throw where the document is no mask.
    static UserPixelMask readFromXml(const std::string& text);
    static UserPixelMask readFromFile(const std::string& path);

    /// The sensor site of an image's first sample. Both coordinates are even, so that colours agree.
    static Site sensorOffset(int cols, int rows);

    std::optional<int> serial; ///< of the camera
    std::vector<Site> sites;
};

}
