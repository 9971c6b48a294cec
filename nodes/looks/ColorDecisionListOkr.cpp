/*
 * Keeps the grade that text messages set, and gives the base class a limited version of it to work
 * with. A single loop over ColorGrade::fields makes the parameters and another makes the messages,
 * so both share messageName and a new field appears in both. The stored values stay as they were
 * sent; effectiveGrade applies the limits to a copy.
 */
#include "nodes/looks/ColorDecisionListOkr.h"

#include <cstdio>
#include <utility>

namespace Kova
{
namespace
{

std::string messageName(const ColorGrade::Field& field)
{
    return std::string("setRgb") + field.name;
}

}

const ParameterTable<ColorDecisionListOkr>& ColorDecisionListOkr::parameters()
{
    using Self = ColorDecisionListOkr;
    static const ParameterTable<Self> table = [] {
        std::vector<Parameter<Self>> grade;
        for (const ColorGrade::Field& field : ColorGrade::fields) {
            const auto set = [values = field.values](Self& self, const std::string& text) {
                const RgbTriplet triplet = parseTriplet(text);
                // A text that cannot be parsed throws before the exchange, so the old values
                // survive. The result tells whether the values changed.
                return std::exchange(self.m_grade.*values, triplet) != triplet;
            };
            const std::string number = field.defaultNumber;
            grade.emplace_back(messageName(field), set, number + " " + number + " " + number);
        }
        return ParameterTable<Self>({}).with(grade).with(commonParameters<Self>()).marking(&Self::m_lutIsStale);
    }();
    return table;
}

std::vector<NodeMessage> ColorDecisionListOkr::gradeMessages() const
{
    std::vector<NodeMessage> messages;
    for (const ColorGrade::Field& field : ColorGrade::fields)
        messages.push_back({messageName(field), tripletText(m_grade.*field.values)});
    return messages;
}

ColorGrade ColorDecisionListOkr::effectiveGrade() const
{
    ColorGrade grade;
    for (std::size_t color = 0; color < 3; ++color) {
        grade.slope[color] = std::clamp(m_grade.slope[color], 0.5, 2.0);
        grade.offset[color] = std::clamp(m_grade.offset[color], -0.5, 0.5);
        // The limits come before the reciprocal, which keeps zero out of the division and the
        // result within 0.5 to 2.0: a power of 4.0 becomes 2.0 and then 0.5.
        grade.power[color] = 1.0 / std::clamp(m_grade.power[color], 0.5, 2.0);
    }
    return grade;
}

void ColorDecisionListOkr::compute(const Image& input, Image& output, Frame& frame) const
{
    if (m_cdlFileIsRequested)
        std::fputs(" Loading CDL file not yet implemented ... ", stdout);
    ColorDecisionList::compute(input, output, frame);
}

}
