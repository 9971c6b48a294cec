/*
 * Sends an image through an optional table, a colour matrix and a second optional table, row by
 * row on the CPU or in one shader pass on the GPU. Parameters set a dirty flag for each table they
 * affect, and prepare() rebuilds the tables so marked. It has to run before compute() and
 * gpuPasses(), which only read the finished tables. Each stage owns its generator, and a null
 * generator means that the stage is skipped. The GPU class shares the table building and differs
 * in how it applies the result.
 */
#include "nodes/curves/OrvelLuMaLu.h"

#include "nodes/curves/GammaCurveV3.h"
#include "nodes/curves/ToneMapCurveV3.h"
#include "nodes/shared/FrameLog.h"
#include "nodes/shared/SaturatedInt.h"

#include <cmath>
#include <cstdio>

namespace Kova
{
namespace
{

constexpr const char* gpuErrorContext = "failed to apply luts or matrix to image";

}

const ParameterTable<OrvelLuMaLu>& OrvelLuMaLu::parameters()
{
    using Self = OrvelLuMaLu;
    using Row = Parameter<Self>;
    // Reaches a string inside a stage in two steps, since one member pointer cannot name a member
    // of a member.
    const auto text = [](LutStage Self::*stage, std::string LutStage::*field) {
        return [=](Self& self) -> std::string& { return self.*stage.*field; };
    };
    // Hands the name to choose(), so that the stage keeps a LutType and not the text.
    const auto choice = [](LutStage Self::*stage) {
        return [=](Self& self, const std::string& name) { return (self.*stage).choose(name); };
    };
    constexpr auto input = &Self::m_inputLut;
    constexpr auto output = &Self::m_outputLut;
    constexpr auto inputDirty = &Self::m_inputLutDirty;
    constexpr auto outputDirty = &Self::m_outputLutDirty;

    // The exposure index and maxValue enter curves of both stages and mark both flags, while the
    // colour space matters to the output curve alone. Black level and underscan enter no table and
    // mark neither.
    static const ParameterTable<Self> table =
        ParameterTable<Self>{
            Row("inputLut", choice(input), "None")
                .allowed({"None", "qLut 12->16 bit", "qLut 16->12 bit", "ToneMapCurveV3"})
                .marks(inputDirty),
            Row("outputLut", choice(output), "None")
                .allowed({"None", "qLut 12->16 bit", "qLut 16->12 bit", "Nolicv3", "GammaCurveV3"})
                .marks(outputDirty),
            Row("asa", &Self::m_asa, "400").marks(inputDirty).marks(outputDirty),
            Row("maxValue", &Self::m_maxValue, "65535").marks(inputDirty).marks(outputDirty),
            {"dataOffset", &Self::m_blackLevel, "0"},
            {"underscan", &Self::m_underscan, "0"},
            Row("setQuantizationPointsInputLut", text(input, &LutStage::points), defaultQuantizationPoints)
                .marks(inputDirty),
            Row("setQuantizationLevelsInputLut", text(input, &LutStage::levels), "").marks(inputDirty),
            Row("setQuantizationPointsOutputLut", text(output, &LutStage::points), defaultQuantizationPoints)
                .marks(outputDirty),
            Row("setQuantizationLevelsOutputLut", text(output, &LutStage::levels), "").marks(outputDirty),
            Row("colorSpace", &Self::m_colorSpace, "ITU709").allowed({"ITU709", "P3"}).marks(outputDirty),
        }
            .with(matrixParameters<Self>(&Self::m_matrix));
    return table;
}

bool OrvelLuMaLu::LutStage::choose(const std::string& name)
{
    const LutType chosen = LutGenerator::typeFromName(name);
    // The exchange stores the new type and returns the old one, so the result is true only on a
    // change.
    return std::exchange(type, chosen) != chosen;
}

void OrvelLuMaLu::LutStage::quantize(QLutDirection direction)
{
    // The cast is unchecked: the stage must hold a generator made for one of the two qLut types.
    // Both types use the same class and differ only in the direction passed here.
    static_cast<QLutGenerator&>(*generator).lutForTexts(points, levels, direction);
}

// Makes a new generator for the chosen type, gives it the parameters that this type needs, and
// fills the table. The casts rely on create() returning the class that belongs to the type.
void OrvelLuMaLu::createInputLut()
{
    LutStage& stage = m_inputLut;
    // Destroys the previous generator and its table, so a pointer taken from entries() earlier is
    // no longer valid. For None the stage ends up empty.
    stage.generator = LutGenerator::create(stage.type);
    if (stage.type == LutType::ToneMapCurveV3) {
        logDbg("Creating new input LUT: ToneMapCurveV3 with ASA: %f and MaxValue: %d", m_asa, m_maxValue);
        static_cast<ToneMapCurveV3Generator&>(*stage.generator)
            .setParameters(ToneMapSpline::builtInShape, ToneMapSpline::builtInShape, saturatedInt(m_asa),
                           defaultNolicv3Parameters, m_maxValue, {});
    } else if (stage.type == LutType::QLut12to16) {
        logDbg("Creating new input LUT: qLut12To16Bit");
        stage.quantize(QLutDirection::Expand);
    } else if (stage.type == LutType::QLut16to12) {
        logDbg("Creating new input LUT: qLut16To12Bit");
        stage.quantize(QLutDirection::Compress);
    }
    // A curve that has no place here got no parameters, and says so.
    if (stage.generator)
        stage.generator->generate();
    // Not reached when a step above throws, so the flag stays set and the next prepare() tries
    // again.
    m_inputLutDirty = false;
}

// Works like createInputLut(), with the curves that suit the end of the chain.
void OrvelLuMaLu::createOutputLut()
{
    LutStage& stage = m_outputLut;
    stage.generator = LutGenerator::create(stage.type);
    if (stage.type == LutType::GammaCurveV3) {
        logDbg("Creating new output LUT: GammaCurveV3 with color space: %s and MaxValue: %d", m_colorSpace, m_maxValue);
        // With another colour space the generator stays without parameters, and generate() below
        // throws.
        if (m_colorSpace == "ITU709" || m_colorSpace == "P3")
            static_cast<GammaCurveV3Generator&>(*stage.generator)
                .setParameters(GammaSegment::forColorSpace(m_colorSpace), m_maxValue);
    } else if (stage.type == LutType::Nolicv3) {
        logDbg("Creating new output LUT: Nolicv3 with max value: %d and ASA: %f", m_maxValue, m_asa);
        // The exposure index keeps its fraction here, while the tone curve of the input stage gets
        // a whole number.
        static_cast<Nolicv3Generator&>(*stage.generator)
            .setParameters(defaultNolicv3Parameters, m_maxValue, static_cast<float>(m_asa));
    } else if (stage.type == LutType::QLut12to16) {
        logDbg("Creating new output LUT: qLut12To16Bit");
        stage.quantize(QLutDirection::Expand);
    } else if (stage.type == LutType::QLut16to12) {
        logDbg("Creating new output LUT: qLut16To12Bit");
        stage.quantize(QLutDirection::Compress);
    }
    if (stage.generator)
        stage.generator->generate();
    m_outputLutDirty = false;
}

// Finishes both tables before rows are processed, because compute() is const and cannot build them
// on demand.
void OrvelLuMaLu::prepare(Frame& frame, const ImageShape& input)
{
    MatrixOperation::prepare(frame, input);
    if (m_inputLutDirty)
        createInputLut();
    if (m_outputLutDirty)
        createOutputLut();
}

void OrvelLuMaLu::compute(const Image& input, Image& output, Frame& frame) const
{
    logFrame(frame, "OrvelLuMaLuCpuNode processing %dx%dx%d data offset %d", uncutShape(input), m_blackLevel);
    // Each stripe writes its own rows of the output and only reads the tables, so stripes can run
    // side by side.
    frame.parallel.stripes(input.rows(), [&](const Stripe& stripe) {
        for (int y = stripe.start; y < stripe.end(); ++y)
            transformRow(input, output, y);
    });
}

/// A row passes all three stages while it is in the cache. Each reads a plane where the last one has left it.
void OrvelLuMaLu::transformRow(const Image& input, Image& output, int y) const
{
    const ConstRows in(input, y);
    const Rows out(output, y);
    const int width = input.cols();
    // How many leading planes already have their current values in the output row. Planes from
    // this number on are still only in the input.
    int planesInOutput = 0;
    if (const std::uint16_t* const entries = m_inputLut.entries()) {
        lookUpRows(in, out, in.planes(), width, entries);
        planesInOutput = in.planes();
    }
    // An exact comparison, whereas the GPU class also skips a matrix that is merely very close to
    // identity.
    if (m_matrix != identityMatrix) {
        // After a first table the matrix reads the output row and writes it back in place;
        // otherwise it reads the input.
        MatrixOperation::row(planesInOutput ? ConstRows(output, y) : in, out, width, y);
        // The matrix delivers three planes. With four planes and no first table the count goes
        // from 0 to 3, so the loop below fetches the fourth from the input; after a first table it
        // is already 4 and stays so.
        planesInOutput = std::max(planesInOutput, 3);
    }
    const std::uint16_t* const entries = m_outputLut.entries();
    // Runs even without a second table, since planes that no stage has written must still be
    // copied to the output. A plane that is already in place is left alone.
    for (int plane = 0; plane < in.planes(); ++plane) {
        const std::uint16_t* const source = plane < planesInOutput ? out[plane] : in[plane];
        if (entries)
            lookUpSamples(source, out[plane], width, entries);
        else if (source != out[plane])
            std::copy_n(source, width, out[plane]);
    }
}

void OrvelLuMaLuGpu::prepare(Frame& frame, const ImageShape& input)
{
    // Both messages have to precede the base call, which clears the flags they test.
    if (m_inputLutDirty && m_inputLut.type != LutType::None)
        frame.node.logDebug("process: Transfering input LUT to GPU and creating shader");
    if (m_outputLutDirty && m_outputLut.type != LutType::None)
        frame.node.logDebug("process: Transfering output LUT to GPU and creating shader");
    withContext([&] { OrvelLuMaLu::prepare(frame, input); }, "%s", gpuErrorContext);

    const std::pair current(m_matrix, m_blackLevel);
    // Prints on the first call, when the optional is empty and so differs from the pair, and later
    // only after the matrix or the black level has changed.
    if (std::exchange(m_announced, current) != current)
        std::puts(isMatrixIdentity() ? "OrvelLuMaLu: Using identity matrix."
                                     : "OrvelLuMaLu: Using non-identity matrix.");
}

// Allows each entry a deviation below 1e-10, so tiny rounding residues do not add a matrix step to
// the shader. A NaN entry fails the test and gives false.
bool OrvelLuMaLuGpu::isMatrixIdentity() const
{
    for (std::size_t row = 0; row < 3; ++row)
        for (std::size_t col = 0; col < 3; ++col)
            if (!(std::abs(m_matrix[row][col] - identityMatrix[row][col]) < 1e-10))
                return false;
    return true;
}

// Builds the shader text from the steps in use, in the order of the CPU path: first table, matrix,
// second table. With none in use the colour passes straight to the output line.
GpuPasses OrvelLuMaLuGpu::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    const std::uint16_t* const inputEntries = m_inputLut.entries();
    const std::uint16_t* const outputEntries = m_outputLut.entries();
    const bool hasMatrix = !isMatrixIdentity();

    std::string text = "void main() {\nvec3 color = pixel().rgb;\n";
    if (inputEntries)
        text += "color = inputLut(color);\n";
    // The black level is taken off before the product and added after it, so a colour equal to
    // black keeps its value. The clamp holds the result in the range that the second table covers.
    if (hasMatrix)
        text += "color = clamp(product(color - black) + black, 0.0, 1.0);\n";
    // Puts the matrix result on one of the 65536 table levels: 0.50001 * 65535 is about 32768.16
    // and becomes level 32768. Only the matrix makes such values in between, so the step depends
    // on it.
    if (hasMatrix && outputEntries)
        text += "color = floor(color * 65535.0) / 65535.0;\n";
    if (outputEntries)
        text += "color = outputLut(color);\n";

    GpuPass pass = matrixPass(text + "gl_FragColor = opaque(color);\n}");
    // The name has to match the function called in the shader text, and the pointer refers to a
    // table that the stage still owns.
    if (inputEntries)
        pass.curve("inputLut", inputEntries);
    if (outputEntries)
        pass.curve("outputLut", outputEntries);
    return {pass.errorContext(gpuErrorContext)};
}

}
