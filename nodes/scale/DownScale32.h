#pragma once

#include "graph/node/ParameterTable.h"
#include "nodes/scale/multiphase/MultiphaseOperation.h"

namespace Kova
{

/// Shrinks to two thirds with a kernel of nine taps, given one by one or chosen by the name of a preset.
class DownScale32 : public MultiphaseOperation
{
public:
    static const ParameterTable<DownScale32>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    void compute(const Image& input, Image& output, Frame& frame) const override;

private:
    void updateFilter(MultiphaseFilterSet& set) override;
    void resolvePreset();

    std::vector<int> m_coefficients = initialCoefficients();
    int m_scale = 512;
    std::string m_preset; ///< unless it is empty or "custom", it overwrites coefficients and scale

    static const std::vector<int>& initialCoefficients();
};

}
