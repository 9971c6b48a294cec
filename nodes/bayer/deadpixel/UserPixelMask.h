#pragma once

#include <cstdint>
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

    void add(int y, int x) { sites.push_back({x, y}); }
    /// All bits are set where the index lies past the end.
    std::uint32_t getX(std::size_t index) const { return static_cast<std::uint32_t>(siteOrNone(index).x); }
    std::uint32_t getY(std::size_t index) const { return static_cast<std::uint32_t>(siteOrNone(index).y); }

    std::optional<int> serial; ///< of the camera
    std::vector<Site> sites;

private:
    Site siteOrNone(std::size_t index) const { return index < sites.size() ? sites[index] : Site{-1, -1}; }
};

}
