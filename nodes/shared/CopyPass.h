#pragma once

#include "Portabel/GpuNodes/GpuPass.h"

namespace Kova
{

/// Draws the input's `area` as it is, into a texture of the node's own.
inline GpuPass copyPass()
{
    return GpuPass("void main() { gl_FragColor = pixel(); }");
}

}
