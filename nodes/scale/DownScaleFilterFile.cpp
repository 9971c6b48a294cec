/*
 * Reads a ready-made filter set from the named file for the multiphase operation to use.
 */
#include "nodes/scale/DownScaleFilterFile.h"

namespace Kova
{

const ParameterTable<DownScaleFilterFile>& DownScaleFilterFile::parameters()
{
    using Self = DownScaleFilterFile;
    static const ParameterTable<Self> table{
        Parameter<Self>("setFilterFile", &Self::m_filterFile, "").marks(&Self::m_filterChanged),
    };
    return table;
}

void DownScaleFilterFile::updateFilter(MultiphaseFilterSet& set)
{
    // Emptied first, so that a failed read doesn't leave the previous file's filters.
    set.clear();
    withContext([&] { set = MultiphaseFilterSet::readFile(m_filterFile); }, "failed to read filter set from '%s'",
                m_filterFile);
}

}
