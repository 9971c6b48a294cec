#pragma once

#include <string>
#include <vector>

namespace Kova
{

/// Counts and times of one frame. The graph runs once for each render target, and these are the sums.
struct GraphStatistics
{
    struct NodeTiming
    {
        std::string node;
        double seconds = 0.0;
        int threads = 0;
    };

    int processedNodes = 0;
    int cleanNodes = 0;        ///< out ports whose data was up to date and wasn't computed again
    double setupSeconds = 0.0; ///< to find the order of the nodes
    double totalSeconds = 0.0;
    double outputMilliseconds = 0.0;
    std::vector<NodeTiming> nodeTimings; ///< in the order of the calls

    GraphStatistics& operator+=(const GraphStatistics& run)
    {
        processedNodes += run.processedNodes;
        cleanNodes += run.cleanNodes;
        setupSeconds += run.setupSeconds;
        totalSeconds += run.totalSeconds;
        outputMilliseconds += run.outputMilliseconds;
        nodeTimings.insert(nodeTimings.end(), run.nodeTimings.begin(), run.nodeTimings.end());
        return *this;
    }
};

}
