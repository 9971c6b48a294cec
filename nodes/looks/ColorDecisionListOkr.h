#pragma once

#include "nodes/looks/ColorDecisionList.h"

namespace Kova
{

/// Takes slope, offset and power as texts of three numbers, keeps them within limits and reads the power the other way
/// round: a greater one brightens.
class ColorDecisionListOkr : public ColorDecisionList
{
public:
    ColorDecisionListOkr() { m_publishesAtFirstFrame = true; }

    static const ParameterTable<ColorDecisionListOkr>& parameters();

    void compute(const Image& input, Image& output, Frame& frame) const override;

private:
    ColorGrade effectiveGrade() const override;
    std::vector<NodeMessage> gradeMessages() const override;
};

}
