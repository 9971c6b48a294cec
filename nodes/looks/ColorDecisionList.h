#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "foundation/lut/SKlut.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/looks/RgbTriplet.h"

#include <optional>

namespace Kova
{

struct ColorGrade
{
    RgbTriplet slope{1.0, 1.0, 1.0};
    RgbTriplet offset{0.0, 0.0, 0.0};
    RgbTriplet power{1.0, 1.0, 1.0};

    struct Field
    {
        const char* name;
        RgbTriplet ColorGrade::*values;
        const char* defaultNumber;
    };
    static constexpr Field fields[] = {{"Slope", &ColorGrade::slope, "1.0"},
                                       {"Offset", &ColorGrade::offset, "0.0"},
                                       {"Power", &ColorGrade::power, "1.0"}};
};

/// Grades colours with a slope, an offset and a power for each channel, all in one table, and then their saturation.
class ColorDecisionList : public ImageOperation
{
public:
    static const ParameterTable<ColorDecisionList>& parameters();

    void executeAction(const NodeMessage& action) override;
    void takeOverFrom(const NodeOperation& twin) override;
    void prepare(Frame& frame, const ImageShape& input) override;
    void row(ConstRows in, Rows out, int width, int y) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

protected:
    /// The rows of everything but the grade, for this type and those derived from it.
    template <class Owner>
    static std::vector<Parameter<Owner>> commonParameters();

    ColorGrade m_grade;
    bool m_cdlFileIsRequested = false; ///< by the action or by a new name, for good
    bool m_lutIsStale = true;
    bool m_publishesAtFirstFrame = false; ///< each half for itself; cleared by that frame

private:
    /// The grade that goes into the table.
    virtual ColorGrade effectiveGrade() const { return m_grade; }
    virtual std::vector<NodeMessage> gradeMessages() const;

    bool setSourceMode(const std::string& text);
    void takeGradeOf(const MetaDataMap& metaData);
    void sendSettings(const Node& node) const;
    void buildLut(const ParallelProcessor& parallel, int globalOffset);

    std::string m_cdlFile; ///< for hosts; no node reads it
    bool m_isFromHeader = false;
    bool m_awaitsHeader = false;
    bool m_mustPublish = false; ///< hosts don't know yet what a change of the source mode has made of the grade
    std::optional<ColorGrade> m_nodeGrade; ///< what messages had set before a header replaced it
    RgbTriplet m_lumaWeights{0.2126, 0.7152, 0.0722};
    double m_saturation = 1.0;
    bool m_appliesSaturation = false;
    int m_globalOffset = 0; ///< taken off the samples and not given back; the GPU ignores it
    SKlut<std::uint16_t> m_lut;
};

template <class Owner>
std::vector<Parameter<Owner>> ColorDecisionList::commonParameters()
{
    const auto weight = [](std::size_t color) {
        return [color](Owner& owner) -> double& { return owner.m_lumaWeights[color]; };
    };
    return {
        {"redSaturation", weight(0), "0.2126"},
        {"greenSaturation", weight(1), "0.7152"},
        {"blueSaturation", weight(2), "0.0722"},
        {"saturationParameter", &ColorDecisionList::m_saturation, "1.0"},
        {"applySaturation", &ColorDecisionList::m_appliesSaturation, "false"},
        Parameter<Owner>("sourceMode", &ColorDecisionList::setSourceMode, "Node").allowed({"Node", "Header"}),
        {"globalOffset", &ColorDecisionList::m_globalOffset, "0"},
        Parameter<Owner>("cdlFile", &ColorDecisionList::m_cdlFile, "").marks(&Owner::m_cdlFileIsRequested),
    };
}

}
