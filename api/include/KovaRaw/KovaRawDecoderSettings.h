#pragma once

#include "KovaRaw/Enumerations.h"
#include "KovaRaw/ErrorValue.h"
#include "KovaRaw/Export.h"

#include <cstdio>
#include <memory>

namespace KovaRaw
{

class RawImageMetadata;

/// A 3 x 3 matrix, row by row.
struct ColorMatrix
{
    double m00, m01, m02;
    double m10, m11, m12;
    double m20, m21, m22;
};

/// How frames are to be decoded. Most setters only store; validate() tells whether the values go together.
class KOVARAW_API KovaRawDecoderSettings
{
public:
    KovaRawDecoderSettings();
    KovaRawDecoderSettings(const KovaRawDecoderSettings& other);
    KovaRawDecoderSettings& operator=(const KovaRawDecoderSettings& other);
    virtual ~KovaRawDecoderSettings();

    bool operator==(const KovaRawDecoderSettings& other) const;
    bool operator!=(const KovaRawDecoderSettings& other) const;

    /// Answers an error for the first rule that the settings break.
    ErrorValue validate() const;
    /// Takes over what the camera recorded with a frame: camera, processing version, exposure, white balance, colour
    /// space, sharpness, squeeze and look. It also resets the downscale factor and may replace the downscale mode, so
    /// make your own choices afterwards.
    ErrorValue setFromFileHeader(const RawImageMetadata& metadata);
    /// Writes to the standard output when no stream is given.
    void printSettings(std::FILE* out = nullptr) const;

    CameraType getCameraType() const;
    ErrorValue setCameraType(CameraType type);
    bool isMonochromeSensor() const;
    /// Also switches an applied look off, whatever the argument.
    ErrorValue setMonochromeSensor(bool monochrome);
    /// Footage of 4:3 shape (2880 x 2160). Both pairs of calls read and write the same flag.
    bool isFourByThree() const;
    ErrorValue setFourByThree(bool fourByThree);
    bool getFourByThreeMode() const;
    ErrorValue setFourByThreeMode(bool fourByThree);
    /// The generation of the colour processing: 1.0, 3.0 or 4.0. Looks and most downscale modes need 4.0.
    double getProcessingSettingsVersion() const;
    ErrorValue setProcessingSettingsVersion(double version);
    int getISO() const;
    ErrorValue setISO(int exposureIndex);
    /// The exposure indices that validate() accepts for a camera and a processing version.
    ErrorValue getIsoRange(CameraType type, int& minimum, int& maximum, double processingVersion) const;
    /// The neutral density filter, which has colour data of its own. 0 and 0xFFFF: no filter, 1: filter in use.
    unsigned short getNDFilter() const;
    ErrorValue setNDFilter(unsigned short filter);

    ColorSpace getColorSpace() const;
    ErrorValue setColorSpace(ColorSpace space);
    /// Follows from the colour space; setColorEncoding has no effect.
    ColorEncoding getColorEncoding() const;
    ErrorValue setColorEncoding(ColorEncoding encoding);
    /// Changes no picture.
    ColorEncodingRange getColorEncodingRange() const;
    ErrorValue setColorEncodingRange(ColorEncodingRange range);
    /// From 0.0 to 1.0. Changes no picture.
    double getColorBlending() const;
    ErrorValue setColorBlending(double blending);

    /// The desired gains. While all three are 0 they follow from colour temperature and tint.
    void getWhiteBalance(double& red, double& green, double& blue) const;
    /// With `calculateCCT`, colour temperature and tint are set to match the gains.
    ErrorValue setWhiteBalance(double red, double green, double blue, bool calculateCCT);
    /// The gains that the camera has already applied to the samples.
    void getBurntInWhiteBalance(double& red, double& green, double& blue) const;
    ErrorValue setBurntInWhiteBalance(double red, double green, double blue);
    Illumination getIllumination() const;
    /// The CCT, in kelvin.
    double getCorrelatedColorTemperature() const;
    double getGreenMagentaTint() const;
    /// Sets the light that is to appear white. With `calculateGains` the desired gains are set to match it; without,
    /// gains that were set before stay in force.
    ErrorValue setAdoptedWhite(Illumination illumination, double cct, double tint, bool calculateGains);
    /// The colour temperatures that validate() accepts for a camera.
    ErrorValue getColorTemperatureRange(CameraType type, double& minimum, double& maximum) const;
    /// From gains to colour temperature and tint, and back, for the camera, processing version and ND filter of these
    /// settings. Neither stores anything.
    ErrorValue calcCCT(double& cct, double& tint, bool& outOfRange, double red, double green, double blue) const;
    ErrorValue calcWhiteBalanceGainFactors(double& red, double& green, double& blue, double cct, double tint) const;

    /// From the working colour space (wide gamut) to the given one. Spaces without a matrix leave the argument as it
    /// is.
    ErrorValue getColorSpaceMatrixV3(ColorMatrix& matrix, ColorSpace space) const;
    /// From camera RGB to the working colour space, for ORVEL cameras only.
    ErrorValue calcNolicMatrixV3(ColorMatrix& matrix, double cct, unsigned short ndFilter, CameraType type) const;
    /// From camera RGB straight to video Rec 709 or P3, as processing version 1.0 does it. Set that version first.
    ErrorValue calcColorMatrixV1(ColorMatrix& matrix, double cct, CameraType type, ColorSpace space) const;

    DeBayeringMode getDeBayeringMode() const;
    ErrorValue setDeBayeringMode(DeBayeringMode mode);
    /// A proxy is a preview picture: quicker to decode, and of lower quality. Not for monochrome footage.
    bool getProxyMode() const;
    void setProxyMode(bool proxy);
    /// In proxy mode. 1: simple debayering at full size; 2: the half-size proxy, with one pixel for each 2 x 2 of the
    /// sensor before it is scaled. The setter also takes 3, which validate() refuses.
    int getProxyFactor() const;
    ErrorValue setProxyFactor(int factor);

    DownscaleMode getDownscaleMode() const;
    /// Also sets the downscale factor, where the mode has one.
    ErrorValue setDownscaleMode(DownscaleMode mode);
    /// Stands for one of four modes: 1.0 for NATIVE_2880PX, 1.4 for TWO_K_FROM_2880PX, 1.5 for HD_FROM_2880PX and 3.75
    /// for SD_FROM_2880PX. In processing versions 1.0 and 3.0 it decides the size of the picture, in 4.0 the mode does.
    double getDownscaleFactor() const;
    /// The squeeze: by how much an anamorphic lens has narrowed the picture. 1.0 (not at all), 1.3 or 2.0. See
    /// DownscaleMode for where the decoder undoes it.
    double getAnamorphFactor() const;
    ErrorValue setAnamorphFactor(double factor);
    /// Of the downscale filter: from 0 to 300, with 100 as normal.
    int getSharpness() const;
    ErrorValue setSharpness(int sharpness);
    /// Downscale factor, squeeze and sharpness at once. The setter also selects the mode that the factor stands for.
    ErrorValue getDownsamplingSetting(double& factor, double& anamorphFactor, int& sharpness) const;
    ErrorValue setDownsamplingSetting(double factor, double anamorphFactor, int sharpness);
    /// As above, with 1.0 for a sharpness of 100.
    ErrorValue getDownscaleSetting(double& factor, double& anamorphFactor, double& sharpness) const;
    ErrorValue setDownscaleSetting(double factor, double anamorphFactor, double sharpness);
    /// Changes no picture.
    double getUpresEnhancementLevel() const;
    ErrorValue setUpresEnhancementLevel(double level);

    /// A look is a colour grade. The values from here on count only while it is applied.
    bool isLookApplied() const;
    ErrorValue applyLook(bool apply);
    LookMode getLookMode() const;
    ErrorValue setLookMode(LookMode mode);
    void getPrinterLights(double& red, double& green, double& blue) const;
    ErrorValue setPrinterLights(double red, double green, double blue);
    void getCDLSlope(double& red, double& green, double& blue) const;
    ErrorValue setCDLSlope(double red, double green, double blue);
    void getCDLOffset(double& red, double& green, double& blue) const;
    ErrorValue setCDLOffset(double red, double green, double blue);
    void getCDLPower(double& red, double& green, double& blue) const;
    ErrorValue setCDLPower(double red, double green, double blue);
    double getCDLSaturationParameter() const;
    ErrorValue setCDLSaturationParameter(double saturation);

    /// The look LUT is a tone curve that replaces the standard one of the video colour spaces.
    bool isLookLUTApplied() const;
    ErrorValue applyLookLUT(bool apply);
    IntegratedLookLut getIntegratedLookLut() const;
    ErrorValue setIntegratedLookLut(IntegratedLookLut lut);
    /// The entries, channel after channel; null without a LUT. Valid until the settings change.
    const unsigned short* getLookLut() const;
    /// Entries of one channel.
    int getLookLutDepth() const;
    int getLookLutNoOfChannels() const;
    /// Copies `depth` entries for each channel, or with null removes the LUT, and deselects the integrated one. Only
    /// the first channel is used; its values run from 0 to `depth` - 1.
    ErrorValue setLookLut(const unsigned short* lut, int depth, int channels);

    /// Null without a name. Valid until the settings change.
    const char* getLookParameterFile() const;
    /// Stores the name without reading the file.
    ErrorValue setLookParameterFile(const char* name);
    /// Reads CDL, printer lights and LUT from a look file. It neither sets the look mode nor applies the look.
    ErrorValue loadLookParameterFile(const char* name);

private:
    friend class KovaRawImageDecoder;

    struct Fields;
    std::unique_ptr<Fields> m_fields;
};

}
