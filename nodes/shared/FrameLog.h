#pragma once

#include "graph/node/ImageOperation.h"

namespace Kova
{

/// The debug line of a CPU node about the frame that it computes. The format takes planes, rows and columns first.
template <class... Arguments>
void logFrame(const Frame& frame, const char* format, const ImageShape& shape, const Arguments&... arguments)
{
    frame.node.logDebug(format, shape.planes, shape.rows, shape.cols, arguments...);
}

/// That of a GPU node about the texture that it reads. The format takes rows and columns first.
template <class... Arguments>
void logDrawing(const Frame& frame, const char* format, const ImageShape& shape, const Arguments&... arguments)
{
    frame.node.logDebug(format, shape.rows, shape.cols, arguments...);
}

}
