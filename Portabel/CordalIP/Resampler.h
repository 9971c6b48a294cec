#pragma once

#include "Portabel/CordalIP/InterpolationFunction.h"
#include "Portabel/CordalIP/img.h"

#include <cstdint>

namespace Tobrik
{

/// "unknown" for a code without a method.
const char* resampleMethodName(int method);

/// Reduces planes to the size of their destination.
class Resampler
{
public:
    virtual ~Resampler() = default;
    virtual Kova::ErrorValue resample(matrix<std::uint16_t>& destination,
                                      const matrix<std::uint16_t>& source) const = 0;
    /// All planes; the destination has its planes already.
    Kova::ErrorValue resampleImage(Kova::Image& destination, const Kova::Image& source) const;

    /// Size of the destination to size of the source.
    double scaleX = 1.0;
    double scaleY = 1.0;
};

/// The mean of a horizontal and a vertical interpolation over four samples each, with the kernel of a method.
class GenericResampler : public Resampler
{
public:
    explicit GenericResampler(int method);
    Kova::ErrorValue resample(matrix<std::uint16_t>& destination, const matrix<std::uint16_t>& source) const override;

private:
    int m_method;
};

/// Holds the cubic kernel for the resamplers that derive from it; by itself it refuses every scale.
class BicubicResampler : public Resampler
{
public:
    Kova::ErrorValue resample(matrix<std::uint16_t>& destination, const matrix<std::uint16_t>& source) const override;

    BCSpline kernel{0, 0.5};
};

/// Half the size, with a cubic filter of four samples. The border takes the nearest source sample.
class BicubicReduceBy2 : public BicubicResampler
{
public:
    BicubicReduceBy2() { scaleX = scaleY = 0.5; }
    Kova::ErrorValue resample(matrix<std::uint16_t>& destination, const matrix<std::uint16_t>& source) const override;
};

}
