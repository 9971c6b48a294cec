#pragma once

#include "KovaRaw/RgbImageData.h"
#include "Portabel/CordalIP/img.h"
#include "graph/workers/ParallelProcessor.h"

namespace KovaRawPrivate
{

/// Copies a decoded picture into the host's container, which gets planar memory where it is empty. T is unsigned short
/// or half.
template <class T>
KovaRaw::ErrorValue copyImageData(const Kova::ParallelProcessor& parallel, const Tobrik::img<T>& image,
                                  KovaRaw::RgbImageDataTpl<T>& container);

}
