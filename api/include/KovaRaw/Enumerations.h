#pragma once

namespace KovaRaw
{

enum CameraType : int
{
    KOVARAW_CAMERA_ZARN1 = 0,
    KOVARAW_CAMERA_ZARN2 = 1,
    KOVARAW_CAMERA_ORVEL = 2
};

/// Kept with the settings, but changes no picture.
enum ColorEncodingRange : int
{
    KOVARAW_RANGE_FULL = 0,
    KOVARAW_RANGE_EXTENDED = 1,
    KOVARAW_RANGE_LEGAL = 2
};

/// What the decoded samples mean. The scene-linear spaces are delivered as half floats, all others as 16-bit integers.
/// Nolic is the logarithmic encoding of the cameras. Monochrome footage needs one of the two monochrome spaces.
enum ColorSpace : int
{
    KOVARAW_CS_VIDEO_REC709 = 0,
    KOVARAW_CS_NOLIC_CAMERA_NATIVE = 1,
    KOVARAW_CS_VIDEO_P3 = 2,
    KOVARAW_CS_SCENE_LINEAR_ACES = 3,
    KOVARAW_CS_NOLIC_FILM = 4,
    KOVARAW_CS_NOLIC_WIDE_GAMUT = 5,
    KOVARAW_CS_NOLIC_MONOCHROME = 6,
    KOVARAW_CS_VIDEO_MONOCHROME = 7,
    KOVARAW_CS_SCENE_LINEAR_WIDE_GAMUT = 8,
    KOVARAW_CS_SCENE_LINEAR_CAMERA_NATIVE = 9
};

enum ColorEncoding : int
{
    KOVARAW_ENCODING_NOLIC = 0,
    KOVARAW_ENCODING_VIDEO = 1,
    KOVARAW_ENCODING_SCENE_LINEAR = 2
};

enum Illumination : int
{
    KOVARAW_ILLUMINATION_PLANCK = 0
};

/// The method that makes three colours for each pixel of the sensor's mosaic. All of them run on the CPU, whatever
/// their names say. Processing version 1.0 knows only the first.
enum DeBayeringMode : int
{
    KOVARAW_DEBAYER_QEN_1_HW = 0,
    KOVARAW_DEBAYER_QEN_2_SW = 1,
    KOVARAW_DEBAYER_QEN_3_HW = 2,
    KOVARAW_DEBAYER_QEN_3_SW = 3
};

/// The output formats, named after the picture (size, then aspect ratio) and the width of the sensor image from which
/// it is made. The 3414PX modes take frames that are 3424 pixels wide, all others frames of 2880. Ask
/// getFinalDimensions for the size: it also depends on the frame's height and on the squeeze. Processing versions 1.0
/// and 3.0 know only NATIVE_2880PX, TWO_K_FROM_2880PX, HD_FROM_2880PX and SD_FROM_2880PX.
///
/// validate() refuses some squeezes (see setAnamorphFactor) in some modes. Those that it accepts are undone, except:
///   - 1.3 stays in TWO_K_2_39_FROM_3414PX, TWO_K_FROM_2868PX, TWO_K_1_78_FROM_2868PX, HD_2_39_FROM_3414PX,
///     HD_2_39_FROM_2880PX, SD_FROM_2880PX, FOUR_K_2_39_FROM_3414PX, QUAD_HD_2_39_FROM_3414PX and
///     QUAD_HD_2_39_FROM_2880PX;
///   - 1.3 and 2.0 stay in monochrome footage in NATIVE_2868PX.
///
/// A half-size proxy (see setProxyFactor) has the proportions of the full picture, except:
///   - in TWO_K_1_78_FROM_2868PX a squeeze of 2.0 stays in it;
///   - in TWO_K_2_39_FROM_2880PX it is always 1024 x 429, which distorts footage without a squeeze, and 16:9 footage
///     with a squeeze of 2.0;
///   - in QUAD_HD_2_39_FROM_2880PX with a squeeze of 2.0 it shows the sides that the full picture cuts off.
enum DownscaleMode : int
{
    NATIVE_3414PX = 0,
    NATIVE_2880PX = 1,
    NATIVE_2868PX = 2,
    TWO_K_1_78_FROM_3414PX = 3,
    TWO_K_DCI_1_85_FROM_3414PX = 4,
    TWO_K_1_85_FROM_3414PX = 5,
    TWO_K_2_39_FROM_3414PX = 6,
    TWO_K_FROM_2880PX = 7,
    TWO_K_FROM_2868PX = 8,
    TWO_K_1_78_FROM_2880PX = 9,
    TWO_K_1_78_FROM_2868PX = 10,
    TWO_K_2_39_FROM_2880PX = 11,
    TWO_K_DCI_1_85_FROM_2880PX = 12,
    HD_1_78_FROM_3414PX = 13,
    HD_1_85_FROM_3414PX = 14,
    HD_2_39_FROM_3414PX = 15,
    HD_1_78_FROM_2880PX = 16,
    HD_2_39_FROM_2880PX = 17,
    HD_FROM_2880PX = 18,
    SD_FROM_2880PX = 19,
    FOUR_K_DCI_1_78_FROM_3414PX = 20,
    FOUR_K_1_78_FROM_3414PX = 21,
    FOUR_K_DCI_1_85_FROM_3414PX = 22,
    FOUR_K_1_85_FROM_3414PX = 23,
    FOUR_K_2_39_FROM_3414PX = 24,
    FOUR_K_DCI_1_78_FROM_2880PX = 25,
    FOUR_K_DCI_1_85_FROM_2880PX = 26,
    FOUR_K_2_39_FROM_2880PX = 27,
    FOUR_K_FROM_2880PX = 28,
    QUAD_HD_1_85_FROM_3414PX = 29,
    QUAD_HD_2_39_FROM_3414PX = 30,
    QUAD_HD_2_39_FROM_2880PX = 31,
    QUAD_HD_FROM_2880PX = 32
};

/// Where an applied look acts. CDL is the colour decision list: slope, offset, power and saturation.
enum LookMode : int
{
    KOVARAW_LOOK_NONE = 0,
    /// The camera's own look for video colour spaces: printer lights before the tone curve, the CDL after it.
    KOVARAW_LOOK_ORVEL_VIDEO = 1,
    /// The CDL on the finished video picture.
    KOVARAW_LOOK_CDL_VIDEO = 2,
    /// The CDL on the logarithmic picture, before any tone curve. The only look for Nolic colour spaces.
    KOVARAW_LOOK_CDL_NOLIC = 3
};

/// A tone curve of the library that takes the place of a look LUT.
enum IntegratedLookLut : int
{
    KOVARAW_INTEGRATED_LUT_NONE = 0,
    KOVARAW_INTEGRATED_LUT_LCC = 1
};

}
