#pragma once

#include "Portabel/CordalIP/img.h"
#include "ostra/Texture.h"

/// Copies between planar images and interleaved textures, one at a time in the process. The texture's size governs:
/// nothing is resized, and no sample is converted. Sample is unsigned short or half, as the texture's pixel type is.
namespace ostra
{

/// A one-plane texture takes the first plane. A fourth component that the image lacks is opaque.
template <class Sample>
ErrorValue imageToTexture(const Tobrik::img<Sample>& image, Texture& texture);

/// A four-plane texture also goes into an image of one or three planes.
template <class Sample>
ErrorValue textureToImage(const Texture& texture, Tobrik::img<Sample>& image);

/// Leaves the texels of a four-plane texture interleaved, in one unpadded plane of as many samples.
template <class Sample>
ErrorValue textureToRGBAImage(const Texture& texture, Tobrik::img<Sample>& image);

}
