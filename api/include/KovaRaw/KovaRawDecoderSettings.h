#pragma once

#include "KovaRaw/Enumerations.h"
#include "KovaRaw/ErrorValue.h"
#include "KovaRaw/Export.h"

#include <cstdio>
#include <memory>

namespace KovaRaw
{

class RawImageMetadata;

/// Row by row.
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

    /// The first rule that the settings break, if any.
    ErrorValue validate() const;
    /// Takes over what the camera recorded with a frame.
    ErrorValue setFromFileHeader(const RawImageMetadata& metadata);
    /// Writes to the standard output when no stream is given.
    void printSettings(std::FILE* out = nullptr) const;

    CameraType getCameraType() const;
    ErrorValue setCameraType(CameraType type);
    bool isMonochromeSensor() const;
    /// Switches an applied look off.
    ErrorValue setMonochromeSensor(bool monochrome);
    /// Footage of 4:3 shape.
    bool isFourByThree() const;
    ErrorValue setFourByThree(bool fourByThree);
    bool getFourByThreeMode() const;
    ErrorValue setFourByThreeMode(bool fourByThree);
    /// 1.0, 3.0 or 4.0.
    double getProcessingSettingsVersion() const;
    ErrorValue setProcessingSettingsVersion(double version);
    int getISO() const;
    ErrorValue setISO(int exposureIndex);
    ErrorValue getIsoRange(CameraType type, int& minimum, int& maximum, double processingVersion) const;
    /// 0 and 0xFFFF: no filter, 1: filter in use.
    unsigned short getNDFilter() const;
    ErrorValue setNDFilter(unsigned short filter);

    ColorSpace getColorSpace() const;
    ErrorValue setColorSpace(ColorSpace space);
    /// Follows from the colour space; setColorEncoding has no effect.
    ColorEncoding getColorEncoding() const;
    ErrorValue setColorEncoding(ColorEncoding encoding);
    ColorEncodingRange getColorEncodingRange() const;
    ErrorValue setColorEncodingRange(ColorEncodingRange range);
    /// From 0.0 (grey) to 1.0.
    double getColorBlending() const;
    ErrorValue setColorBlending(double blending);

    /// The desired gains. While all three are 0 they follow from colour temperature and tint.
    void getWhiteBalance(double& red, double& green, double& blue) const;
    ErrorValue setWhiteBalance(double red, double green, double blue, bool calculateCCT);
    /// The gains that the camera has already applied to the samples.
    void getBurntInWhiteBalance(double& red, double& green, double& blue) const;
    ErrorValue setBurntInWhiteBalance(double red, double green, double blue);
    Illumination getIllumination() const;
    /// In kelvin.
    double getCorrelatedColorTemperature() const;
    double getGreenMagentaTint() const;
    ErrorValue setAdoptedWhite(Illumination illumination, double cct, double tint, bool calculateGains);
    ErrorValue getColorTemperatureRange(CameraType type, double& minimum, double& maximum) const;
    ErrorValue calcCCT(double& cct, double& tint, bool& outOfRange, double red, double green, double blue) const;
    ErrorValue calcWhiteBalanceGainFactors(double& red, double& green, double& blue, double cct, double tint) const;

    /// From the working colour space to the given one. Spaces without a matrix leave the argument as it is.
    ErrorValue getColorSpaceMatrixV3(ColorMatrix& matrix, ColorSpace space) const;
    /// From camera RGB to the working colour space.
    ErrorValue calcNolicMatrixV3(ColorMatrix& matrix, double cct, unsigned short ndFilter, CameraType type) const;
    ErrorValue calcColorMatrixV1(ColorMatrix& matrix, double cct, CameraType type, ColorSpace space) const;

    DeBayeringMode getDeBayeringMode() const;
    ErrorValue setDeBayeringMode(DeBayeringMode mode);
    bool getProxyMode() const;
    void setProxyMode(bool proxy);
    int getProxyFactor() const;
    ErrorValue setProxyFactor(int factor);

    DownscaleMode getDownscaleMode() const;
    ErrorValue setDownscaleMode(DownscaleMode mode);
    double getDownscaleFactor() const;
    /// 1.0, 1.3 or 2.0.
    double getAnamorphFactor() const;
    ErrorValue setAnamorphFactor(double factor);
    /// In hundredths.
    int getSharpness() const;
    ErrorValue setSharpness(int sharpness);
    ErrorValue getDownsamplingSetting(double& factor, double& anamorphFactor, int& sharpness) const;
    ErrorValue setDownsamplingSetting(double factor, double anamorphFactor, int sharpness);
    /// As above, with 1.0 for a sharpness of 100.
    ErrorValue getDownscaleSetting(double& factor, double& anamorphFactor, double& sharpness) const;
    ErrorValue setDownscaleSetting(double factor, double anamorphFactor, double sharpness);
    double getUpresEnhancementLevel() const;
    ErrorValue setUpresEnhancementLevel(double level);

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

    bool isLookLUTApplied() const;
    ErrorValue applyLookLUT(bool apply);
    IntegratedLookLut getIntegratedLookLut() const;
    ErrorValue setIntegratedLookLut(IntegratedLookLut lut);
    /// Channel after channel, or null. Valid until the settings change.
    const unsigned short* getLookLut() const;
    /// Entries of one channel.
    int getLookLutDepth() const;
    int getLookLutNoOfChannels() const;
    ErrorValue setLookLut(const unsigned short* lut, int depth, int channels);

    /// Null without a name. Valid until the settings change.
    const char* getLookParameterFile() const;
    /// Only remembers the name.
    ErrorValue setLookParameterFile(const char* name);
    /// Takes the look from the file.
    ErrorValue loadLookParameterFile(const char* name);

private:
    struct Fields;
    std::unique_ptr<Fields> m_fields;
};

}
