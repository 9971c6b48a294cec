/*
 * Declares exposure nodes that keep their setting in stops, apart from the factors inherited from
 * ColorBalance. prepare carries the one over to the other, so a new value in m_stops does not
 * reach isIdentity or the pixels until prepare runs.
 */
#pragma once

#include "nodes/color/balance/ColorBalance.h"

namespace Kova
{

/// Exposure in stops, one for all colours.
class Gain : public ColorBalance
{
public:
    static const ParameterTable<Gain>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    double m_stops = 0.0;
};

/// Exposure in stops, one for each colour.
class GainRgb : public ColorBalance
{
public:
    static const ParameterTable<GainRgb>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    std::array<double, 3> m_stops{0.0, 0.0, 0.0};
};

}
