#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "nodes/bayer/BayerXtcLuts.h"

namespace Kova
{

/// A pass whose text may call `float corrected(ivec2 at)` for a site of the input without its cross-talk. The text
/// itself defines `float linearAt(ivec2 at)`, the site as it is.
GpuPass xtcPass(const std::string& text, const BayerXtcLuts& luts, XtcIndexTable& index, bool isTetrahedral);

}
