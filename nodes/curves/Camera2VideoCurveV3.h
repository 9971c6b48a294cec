/*
 * Declares the version 3 camera-to-video table and the generator that fills it.
 */
#pragma once

#include "nodes/curves/Nolicv3.h"

namespace Kova
{

void fillCamera2VideoCurveV3(std::uint16_t* entries, const Nolicv3Parameters& encoding, double exposureIndex);
using Camera2VideoCurveV3Generator = CurveGenerator<fillCamera2VideoCurveV3>;

}
