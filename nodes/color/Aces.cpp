/*
 * Converts 16-bit samples into half floats: the black level is taken off, the rest is scaled by
 * the exposure, and a 3 x 3 matrix mixes the colours. The CPU does this row by row and the GPU in
 * one shader, both from the same parameters, while alpha is only scaled. prepare() has to accept
 * the nominal speed before either path asks for the exposure, which divides by it.
 */
#include "nodes/color/Aces.h"

#include "Portabel/CordalIP/HalfConversion.h"
#include "Portabel/GpuNodes/GpuNode.h"
#include "foundation/TargetClones.h"
#include "graph/node/NodePluginInterface.h"
#include "nodes/shared/PixelBlocks.h"

namespace Kova
{
namespace
{

KOVARAW_CLONES
void exposeRow(const ConstRows& in, const PlaneRows<half>& out, int width, const ColorMatrix3& matrix,
               double blackSignal, double exposure)
{
    const MatrixProduct product(matrix);
    // With black at 256 and an exposure of 18, sample 256 gives 0 and 65535 gives about 17.93.
    // Samples below black turn negative and are not clipped here.
    const auto linear = [=](double sample) { return (sample - blackSignal) / 65535.0 * exposure; };
    forEachPixel(
        in, width,
        [=](const Rgb& pixel) {
            return product({linear(pixel.red), linear(pixel.green), linear(pixel.blue)});
        },
        [&](int plane, int start, const double* values, int count) {
            Tobrik::convertToHalf(values, out[plane] + start, count);
        });
}

}

const ParameterTable<Aces>& Aces::parameters()
{
    static const ParameterTable<Aces> table =
        ParameterTable<Aces>{
            {"setIso", &Aces::m_iso, "400"},
            {"setNominalSpeed", &Aces::m_nominalSpeed, "400"},
            {"setBlackSignal", &Aces::m_blackSignal, "256"},
            {"setAlphaScale", &Aces::m_alphaScale, "1.0"},
        }
            .with(matrixParameters<Aces>(&Aces::m_matrix));
    return table;
}

void Aces::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    if (m_nominalSpeed == 0)
        throw ErrorValue("Division by 0! Please set nominal speed to something different than 0!");
}

void Aces::row(ConstRows in, PlaneRows<half> out, int width, int /*y*/) const
{
    // The coefficients have the precision of the output.
    ColorMatrix3 matrix;
    for (std::size_t i = 0; i < 3; ++i)
        for (std::size_t j = 0; j < 3; ++j)
            matrix[i][j] = half(static_cast<float>(m_matrix[i][j]));
    exposeRow(in, out, width, matrix, m_blackSignal, exposure());

    // A full alpha sample of 65535 comes out as the scale itself.
    const double alpha = m_alphaScale / 65535.0;
    if (in.planes() > 3)
        std::transform(in[3], in[3] + width, out[3],
                       [=](std::uint16_t sample) { return half(static_cast<float>(sample * alpha)); });
    // Planes past alpha are set to zero instead of being left unwritten.
    for (int plane = 4; plane < in.planes(); ++plane)
        std::fill_n(out[plane], width, half(0.0F));
}

GpuPasses Aces::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    constexpr const char* text = R"(
void main()
{
    vec4 color = pixel();
    gl_FragColor = vec4(product((color.rgb - black) * exposure), color.a * alphaScale);
})";
    // The shader sees samples as 0 to 1, so black is divided by 65535 here while the alpha scale
    // is not.
    return {GpuPass(text)
                .matrix("product", m_matrix)
                .uniform("black", m_blackSignal / 65535.0)
                .uniform("exposure", exposure())
                .uniform("alphaScale", m_alphaScale)
                .halfFloats()};
}

std::unique_ptr<NodePluginInterface> makeAcesPlugin()
{
    std::vector<NodeInterface> types{twinNodeType<Aces>("ACES", {1, 0, 0, 5})};
    return std::make_unique<NodePluginInterface>("ACES", FeatureLevel::full, std::move(types));
}

}
