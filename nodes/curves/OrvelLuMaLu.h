#pragma once

#include "nodes/curves/QLut.h"
#include "nodes/shared/MatrixOperation.h"

namespace Kova
{

/// A table, a colour matrix and a second table in one pass. It gives what a chain of the three nodes gives.
class OrvelLuMaLu : public MatrixOperation
{
public:
    static const ParameterTable<OrvelLuMaLu>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    int computedPlanes() const override { return allPlanes; }

protected:
    /// One of the two tables, with the parameters that are its own.
    struct LutStage
    {
        /// A name that no generator has leaves the stage out.
        bool choose(const std::string& name);
        void quantize(QLutDirection direction);
        /// Null where the stage is left out.
        const std::uint16_t* entries() const { return generator ? generator->getLut().channel(0) : nullptr; }

        LutType type = LutType::None;
        std::string points = defaultQuantizationPoints;
        std::string levels;
        std::unique_ptr<LutGenerator> generator;
    };

    LutStage m_inputLut;
    LutStage m_outputLut;
    bool m_inputLutDirty = true;
    bool m_outputLutDirty = true;

private:
    void createInputLut();
    void createOutputLut();
    void transformRow(const Image& input, Image& output, int y) const;

    double m_asa = 400;
    int m_maxValue = 65535;
    std::string m_colorSpace = "ITU709";
};

/// Between the matrix and the second table it cuts the fraction off, where the CPU rounds.
class OrvelLuMaLuGpu : public OrvelLuMaLu
{
public:
    void prepare(Frame& frame, const ImageShape& input) override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    bool isMatrixIdentity() const;

    /// The matrix and black level of the last line on the standard output.
    std::optional<std::pair<ColorMatrix3, int>> m_announced;
};

}
