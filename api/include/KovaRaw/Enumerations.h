#pragma once

namespace KovaRaw
{

enum CameraType : int
{
    KOVARAW_CAMERA_ZARN1 = 0,
    KOVARAW_CAMERA_ZARN2 = 1,
    KOVARAW_CAMERA_ORVEL = 2
};

enum ColorEncodingRange : int
{
    KOVARAW_RANGE_FULL = 0,
    KOVARAW_RANGE_EXTENDED = 1,
    KOVARAW_RANGE_LEGAL = 2
};

/// What the decoded samples mean. The scene-linear spaces are delivered as half floats, all others as 16-bit integers.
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

enum DeBayeringMode : int
{
    KOVARAW_DEBAYER_QEN_1_HW = 0,
    KOVARAW_DEBAYER_QEN_2_SW = 1,
    KOVARAW_DEBAYER_QEN_3_HW = 2,
    KOVARAW_DEBAYER_QEN_3_SW = 3
};

/// The output formats, named after the picture and the width of the sensor image from which it is made.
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

enum LookMode : int
{
    KOVARAW_LOOK_NONE = 0,
    /// The camera's own look for video colour spaces.
    KOVARAW_LOOK_ORVEL_VIDEO = 1,
    KOVARAW_LOOK_CDL_VIDEO = 2,
    KOVARAW_LOOK_CDL_NOLIC = 3
};

/// A tone curve of the library that takes the place of a look LUT.
enum IntegratedLookLut : int
{
    KOVARAW_INTEGRATED_LUT_NONE = 0,
    KOVARAW_INTEGRATED_LUT_LCC = 1
};

}
