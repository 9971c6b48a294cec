#pragma once

namespace Kova
{

struct QenSettings
{
    int resolution;         ///< in bits, of the directional weight; 0: not rounded
    int fallbackResolution; ///< stands for a negative one
    int darkAreaGreenBits;
    int highPassGreenShift;
    int highPassAtGreenShift;
    int highPassRedAtBlueShift;
    int highPassBlueAtRedShift; ///< of QEN-3 only; QEN-HW has one for both
    int darkAreaRedBlueBits;    ///< of QEN-3 only

    int usedResolution() const { return resolution < 0 ? fallbackResolution : resolution; }
};

/// The parameters that a picture depends on, as hosts have sent them: the methods check what they use.
struct DebayerSettings
{
    int bitDepth = 12;
    int threshold = 2048;
    bool mirrorsBorder = false;
    bool wantsDirections = false;

    double redGain = 1.0;
    double greenGain = 1.0;
    double blueGain = 1.0;
    int blackLevel = 0;

    double redRowWeight = 1.0; ///< the share of the green beside red in the green of a cell
    bool alternatesWeight = false;

    QenSettings qen3{0, 0, 10, 3, 1, 2, 2, 10};
    QenSettings qenHw{0, 5, 10, 3, 2, 3, 3, 0};

    int highSpeedTaps = 8;
    double greenSharpness = 1.0;
    double redBlueSharpness = 1.0;
};

}
