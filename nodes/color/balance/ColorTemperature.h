#pragma once

#include "nodes/color/balance/ColorBalance.h"

namespace Kova
{

/// The gains of red, green and blue that make light of this temperature white. Beyond 2000 to 11500 K they are those of
/// the nearer end; all are 1 for what is no temperature.
std::array<double, 3> getColorTemperatureGains(double kelvin);

/// White balance by the temperature of the light.
class ColorTemperature : public ColorBalance
{
public:
    static const ParameterTable<ColorTemperature>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    bool isIdentity() const override { return false; }
    void compute(const Image& input, Image& output, Frame& frame) const override;

private:
    double m_kelvin = 3200.0;
};

}
