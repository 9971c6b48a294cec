#pragma once

#include <string>

/// Writes a raw frame as a camera would: a scene of colour patches on grey, ramps, a zone plate, fine diagonals and
/// clipped highlights, 2880 x 1620. Answers whether the file could be written.
bool writeTestScene(const std::string& path);
