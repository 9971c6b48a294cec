#pragma once

#include "graph/node/ParameterTable.h"
#include "nodes/scale/multiphase/MultiphaseOperation.h"

namespace Kova
{

/// Resamples with the filter set of a file. Once read, the file isn't read again until its name changes.
class DownScaleFilterFile : public MultiphaseOperation
{
public:
    static const ParameterTable<DownScaleFilterFile>& parameters();

private:
    void updateFilter(MultiphaseFilterSet& set) override;

    std::string m_filterFile;
};

}
