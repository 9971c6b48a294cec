/*
 * Fills the table from camera signal to video for version 3, with the built-in tone map.
 */
#include "nodes/curves/Camera2VideoCurveV3.h"

#include "nodes/curves/Camera2VideoCurve.h"
#include "nodes/curves/ToneMapCurveV3.h"

namespace Kova
{

void fillCamera2VideoCurveV3(std::uint16_t* entries, const Nolicv3Parameters& encoding, double exposureIndex)
{
    const NolicCurveV3 curve(encoding, exposureIndex);
    const ToneMapSpline toneMap(ToneMapSpline::builtInShape, ToneMapSpline::builtInShape);
    // Black is anchored at the default signal, whatever `encoding` holds; 0.5 rounds to nearest.
    fillVideoRange(entries, defaultNolicv3Parameters.blackSignal, 0.5,
                   [&](double signal) { return toneMap.evaluate(curve.encodeWithHighlightClip(signal)); });
}

}
