#include "nodes/color/Aces.h"

namespace Kova
{

const ParameterTable<Aces>& Aces::parameters()
{
    static const ParameterTable<Aces> table =
        ParameterTable<Aces>{
            {"setIso", &Aces::m_iso, "400"},
            {"setNominalSpeed", &Aces::m_nominalSpeed, "400"},
            {"setBlackSignal", &Aces::m_blackSignal, "256"},
            {"setAlphaScale", &Aces::m_alphaScale, "1.0"},
        }
            .with(matrixParameters(&Aces::m_matrix));
    return table;
}

void Aces::prepare(Frame& /*frame*/, const Image& /*input*/)
{
    if (m_nominalSpeed == 0)
        throw ErrorValue("Division by 0! Please set nominal speed to something different than 0!");
}

void Aces::row(ConstRows in, PlaneRows<half> out, int width, int /*y*/) const
{
    // The coefficients have the precision of the output.
    double matrix[3][3];
    for (std::size_t i = 0; i < 3; ++i)
        for (std::size_t j = 0; j < 3; ++j)
            matrix[i][j] = half(static_cast<float>(m_matrix[i][j]));
    const double exposure = m_iso * 18.0 / m_nominalSpeed;

    for (int x = 0; x < width; ++x) {
        double linear[3];
        for (int plane = 0; plane < 3; ++plane)
            linear[plane] = (in[plane][x] - m_blackSignal) / 65535.0 * exposure;
        for (int plane = 0; plane < 3; ++plane) {
            const double* weights = matrix[plane];
            const double value = (weights[1] * linear[1] + weights[0] * linear[0]) + weights[2] * linear[2];
            out[plane][x] = half(static_cast<float>(value));
        }
    }
    const double alpha = m_alphaScale / 65535.0;
    for (int x = 0; in.planes() > 3 && x < width; ++x)
        out[3][x] = half(static_cast<float>(in[3][x] * alpha));
    for (int plane = 4; plane < in.planes(); ++plane)
        std::fill_n(out[plane], width, half(0.0F));
}

}
