#pragma once

#include "graph/node/ImageOperation.h"
#include "nodes/scale/multiphase/MultiphaseFilterSet.h"

namespace Kova
{

/// What a filter set makes of an image. Throws where the set fails its check, where a side would be above 65535, and
/// for what requireOutputSize refuses: a file can ask for any size.
ImageShape referenceShape(const ImageShape& input, const MultiphaseFilterSet& filterSet);

/// Applies a filter set in the plainest way, with rounding after each direction: what the fast passes are checked
/// against. Gives the output its size; what referenceShape refuses leaves it untouched.
void downscaleReference(Image& output, const Image& input, const MultiphaseFilterSet& filterSet);

/// The same for one plane, which is black after a failure.
void downscaleReferenceImplemenation(Tobrik::matrix<std::uint16_t>& output, const Tobrik::matrix<std::uint16_t>& input,
                                     const MultiphaseFilterSet& filterSet);

}
