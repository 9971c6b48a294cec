#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "nodes/bayer/BayerXtcLuts.h"

namespace Kova
{

/// Shader text that defines `float corrected(ivec2 at)`, a site of the input without its cross-talk. The text behind it
/// defines `float linearAt(ivec2 at)`, the site as it is.
std::string xtcShaderText();
/// What a pass with that text needs.
void addXtcTables(GpuPass& pass, const BayerXtcLuts& luts, XtcIndexTable& index, bool isTetrahedral);

}
