#pragma once

#include "KovaRaw/RgbImageData.h"
#include "Portabel/CordalIP/img.h"
#include "graph/workers/ParallelProcessor.h"

namespace KovaRawPrivate
{

/// Copies a decoded picture into the host's container, which gets planar memory where it is empty. Colours that the
/// picture lacks are 0 in that memory, and stay as they are in the host's own planes. T is unsigned short or half.
template <class T>
KovaRaw::ErrorValue copyImageData(const Kova::ParallelProcessor& parallel, const Tobrik::img<T>& image,
                                  KovaRaw::RgbImageDataTpl<T>& container);

}
