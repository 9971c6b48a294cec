#pragma once

#include <string>
#include <vector>

namespace Kova
{

/// Figures of one run of the graph.
struct GraphStatistics
{
    struct NodeTiming
    {
        std::string node;
        double seconds = 0.0;
        int threads = 0;
    };

    int processedNodes = 0;
    int cleanNodes = 0; ///< out ports whose data was still good
    double totalSeconds = 0.0;
    double outputMilliseconds = 0.0;
    std::vector<NodeTiming> nodeTimings; ///< in the order of the calls
};

}
