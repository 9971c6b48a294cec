#pragma once

#include "KovaRaw/Enumerations.h"
#include "foundation/ErrorValue.h"

#include <array>
#include <cstddef>

namespace Kova
{

/// Row by row.
using MatrixElements = std::array<double, 9>;

/// A table whose rows begin with a correlated colour temperature (CCT), in ascending order.
template <std::size_t size>
class CCTData
{
public:
    using Row = std::array<double, size>;

    template <std::size_t count>
    constexpr CCTData(const Row (&rows)[count]) : m_first(rows), m_end(rows + count)
    {}

    const Row* begin() const { return m_first; }
    const Row* end() const { return m_end; }
    /// The nearest row at or below the temperature, and the nearest at or above it. Outside the table, its end row.
    const Row& lowerRow(double cct) const;
    const Row& upperRow(double cct) const;
    /// The row for this temperature, interpolated in reciprocal temperature.
    Row at(double cct) const;

private:
    const Row* m_first;
    const Row* m_end;
};

enum class TintMode
{
    Unsupported,
    GreenStaysOne,
    SmallestGainIsOne
};

/// How one kind of sensor sees white and colours under light of different temperatures.
struct ColorDataSet
{
    /// Temperature, red, green and blue gain, and the slope of the line of equal temperature through the white point.
    CCTData<5> gains;
    /// Temperature and the matrix from camera RGB to the working colour space.
    CCTData<10> matrices;
    TintMode tintMode;

    static const ColorDataSet& processing1();
    static const ColorDataSet& standard();
    static const ColorDataSet& ndFilter();
    static const ColorDataSet& zarn();
    static const ColorDataSet& aces();
    static const ColorDataSet& acesNdFilter();

    /// Null where a camera does not know the processing version.
    static const ColorDataSet* select(KovaRaw::CameraType camera, double processingVersion, unsigned short ndFilter);
};

/// Calculates white balance gains and colour matrices from one data set.
class ColorDataHolder
{
public:
    explicit ColorDataHolder(const ColorDataSet* dataSet = nullptr) : m_dataSet(dataSet) {}
    void selectDataSet(const ColorDataSet* dataSet) { m_dataSet = dataSet; }

    ErrorValue calcGainFactors2(double& red, double& green, double& blue, double cct, double tint) const;
    ErrorValue applyTintToGainFactors(double& red, double& green, double& blue, double tint, double slope) const;
    ErrorValue calcMatrix(MatrixElements& matrix, double cct) const;
    /// The temperature and tint whose white point has these gains.
    ErrorValue calcCCT(double& cct, double& tint, bool& outOfRange, double red, double green, double blue) const;

private:
    const ColorDataSet* m_dataSet;
};

/// From the working colour space to video Rec 709, video P3 or Nolic film; null for every other colour space.
const MatrixElements* outputMatrix(KovaRaw::ColorSpace space);

/// The matrix for video P3 in processing version 1.0, made from the one for Rec 709.
MatrixElements toP3(const MatrixElements& matrix);

}
