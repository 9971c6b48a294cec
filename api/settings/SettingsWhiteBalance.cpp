/*
 * Converts between the two forms of a white balance, colour temperature with tint and gains for
 * red, green and blue, and hands out colour matrices and the ranges of ISO and temperature. The
 * calculations select colour data by camera type, processing version and ND filter, wrap it in a
 * ColorDataHolder and turn its internal error into a public one. setWhiteBalance() and
 * setAdoptedWhite() change m_fields: they store what they are given and derive the other form on
 * request, through calcCCT() or calcWhiteBalanceGainFactors(). The other methods are const and
 * answer through reference parameters.
 */
#include "api/PublicError.h"
#include "api/settings/ColorData.h"
#include "api/settings/SettingsFields.h"

namespace KovaRaw
{

using Kova::ColorDataHolder;
using Kova::ColorDataSet;
using Kova::MatrixElements;
using KovaRawPrivate::publicError;
using KovaRawPrivate::toPublic;

namespace
{

struct TemperatureRange
{
    double minimum;
    double maximum;
    // Both ends belong to the range. A NaN lies in no range, since comparisons with it are false.
    bool contains(double cct) const { return cct >= minimum && cct <= maximum; }
};

// Used both for the check in setAdoptedWhite() and for the answer of getColorTemperatureRange(),
// so a change here moves both.
constexpr TemperatureRange orvelRange{2000, 11000};
constexpr TemperatureRange zarnRange{3200, 7000};

ColorMatrix toPublicMatrix(const MatrixElements& m)
{
    return {m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8]};
}

}

ErrorValue KovaRawDecoderSettings::calcCCT(double& cct, double& tint, bool& outOfRange, double red, double green,
                                           double blue) const
{
    const Fields& f = *m_fields;
    const ColorDataHolder colors(ColorDataSet::select(f.cameraType, f.processingVersion, f.ndFilter));
    return toPublic(colors.calcCCT(cct, tint, outOfRange, red, green, blue));
}

ErrorValue KovaRawDecoderSettings::calcWhiteBalanceGainFactors(double& red, double& green, double& blue, double cct,
                                                               double tint) const
{
    const Fields& f = *m_fields;
    const ColorDataHolder colors(ColorDataSet::select(f.cameraType, f.processingVersion, f.ndFilter));
    return toPublic(colors.calcGainFactors2(red, green, blue, cct, tint));
}

ErrorValue KovaRawDecoderSettings::setWhiteBalance(double red, double green, double blue, bool calculateCCT)
{
    // The gains stay stored even if the calculation below fails; temperature and tint then keep
    // their former values.
    m_fields->whiteBalance = {red, green, blue};
    if (!calculateCCT)
        return {};
    double cct = 0, tint = 0;
    bool outOfRange = false;
    const ErrorValue error = calcCCT(cct, tint, outOfRange, red, green, blue);
    if (error.isError())
        return error;
    // Gains without a fitting temperature are reported by this flag and not by the error value, so
    // both have to be looked at before the results are stored.
    if (outOfRange)
        return publicError(ErrorCodes::OutOfRange, "RGB gains out of range");
    m_fields->colorTemperature = cct;
    m_fields->tint = tint;
    return {};
}

ErrorValue KovaRawDecoderSettings::setAdoptedWhite(Illumination illumination, double cct, double tint,
                                                   bool calculateGains)
{
    Fields& f = *m_fields;
    // These three are stored before the range checks, which run only when gains are wanted. After
    // an error they hold the new values.
    f.illumination = illumination;
    f.colorTemperature = cct;
    f.tint = tint;
    if (!calculateGains)
        return {};
    // The first Zarn model takes any temperature.
    if (f.cameraType == KOVARAW_CAMERA_ORVEL && !orvelRange.contains(cct))
        return publicError(ErrorCodes::OutOfRange,
                           "Calculation of whitebalance for ORVEL failed due to illegal color temperature %f. "
                           "Must be within [%f  %f]",
                           cct, orvelRange.minimum, orvelRange.maximum);
    if (f.cameraType == KOVARAW_CAMERA_ZARN2 && !zarnRange.contains(cct))
        return publicError(ErrorCodes::OutOfRange,
                           "Calculation of whitebalance for Zarn2 failed due to illegal color temperature %f. "
                           "Must be within [%f  %f]",
                           cct, zarnRange.minimum, zarnRange.maximum);
    // The gains are written straight into the fields through the references, calculated for the
    // camera type, version and ND filter held there.
    return calcWhiteBalanceGainFactors(f.whiteBalance[0], f.whiteBalance[1], f.whiteBalance[2], cct, tint);
}

ErrorValue KovaRawDecoderSettings::getColorSpaceMatrixV3(ColorMatrix& matrix, ColorSpace space) const
{
    // A space without an output matrix leaves the caller's matrix as it was, and the call still
    // succeeds.
    if (const MatrixElements* output = Kova::outputMatrix(space))
        matrix = toPublicMatrix(*output);
    return {};
}

ErrorValue KovaRawDecoderSettings::calcNolicMatrixV3(ColorMatrix& matrix, double cct, unsigned short ndFilter,
                                                     CameraType type) const
{
    MatrixElements result{};
    // Colour data is selected for the Orvel only, with version 4.0 and the ND filter of the
    // caller; the settings' own fields play no part.
    const ColorDataHolder colors(type == KOVARAW_CAMERA_ORVEL ? ColorDataSet::select(type, 4.0, ndFilter) : nullptr);
    const Kova::ErrorValue error = colors.calcMatrix(result, cct);
    if (!error.isError())
        matrix = toPublicMatrix(result);
    return toPublic(error);
}

ErrorValue KovaRawDecoderSettings::calcColorMatrixV1(ColorMatrix& matrix, double cct, CameraType type,
                                                     ColorSpace space) const
{
    // The identity is the answer for the camera's native space, whatever the camera type and
    // temperature, because no colour data is looked up then.
    MatrixElements result{1, 0, 0, 0, 1, 0, 0, 0, 1};
    if (space != KOVARAW_CS_NOLIC_CAMERA_NATIVE) {
        const ColorDataHolder colors(ColorDataSet::select(type, m_fields->processingVersion, m_fields->ndFilter));
        const Kova::ErrorValue error = colors.calcMatrix(result, cct);
        if (error.isError())
            return toPublic(error);
    }
    matrix = toPublicMatrix(space == KOVARAW_CS_VIDEO_P3 ? Kova::toP3(result) : result);
    return {};
}

ErrorValue KovaRawDecoderSettings::getIsoRange(CameraType type, int& minimum, int& maximum,
                                               double processingVersion) const
{
    // Both stay 0 on the error paths, as the lower limit of 50 is set only after the switch.
    minimum = maximum = 0;
    switch (type) {
    case KOVARAW_CAMERA_ZARN1:
    case KOVARAW_CAMERA_ZARN2:
        maximum = 500;
        break;
    case KOVARAW_CAMERA_ORVEL:
        // Exact comparison works because these versions have exact values as doubles. Only the
        // Orvel looks at the version.
        if (processingVersion != 1.0 && processingVersion != 3.0 && processingVersion != 4.0)
            return publicError(ErrorCodes::IllegalSetting,
                               "KovaRawDecoderSettings::getIsoRange: unknown processing version!");
        // Version 1.0 thus gives 50 to 1600, versions 3.0 and 4.0 give 50 to 3200.
        maximum = processingVersion == 1.0 ? 1600 : 3200;
        break;
    default:
        return publicError(ErrorCodes::IllegalSetting, "KovaRawDecoderSettings::getIsoRange: unknown camera type!");
    }
    minimum = 50;
    return {};
}

ErrorValue KovaRawDecoderSettings::getColorTemperatureRange(CameraType type, double& minimum, double& maximum) const
{
    TemperatureRange range{0, 0};
    if (type == KOVARAW_CAMERA_ORVEL)
        range = orvelRange;
    else if (type == KOVARAW_CAMERA_ZARN1 || type == KOVARAW_CAMERA_ZARN2)
        range = zarnRange;
    minimum = range.minimum;
    maximum = range.maximum;
    // An upper limit of 0 can only come from the initial range, so it marks an unknown type. The
    // caller's variables are 0 by then.
    if (maximum == 0)
        return publicError(ErrorCodes::IllegalSetting,
                           "KovaRawDecoderSettings::getColorTemperatureRange: unknown camera type!");
    return {};
}

}
