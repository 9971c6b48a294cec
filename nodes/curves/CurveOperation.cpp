#include "nodes/curves/CurveOperation.h"

namespace Kova
{

void CurveOperation::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    if (!m_lutDirty)
        return;
    m_entries = generateLut().channel(0);
    m_lutDirty = false;
}

void CurveOperation::compute(const Image& input, Image& output, Frame& frame) const
{
    const std::uint16_t* const entries = m_entries;
    frame.parallel.stripes(input.rows(), [&](const Stripe& stripe) {
        for (int plane = 0; plane < input.planeCount(); ++plane)
            for (int y = stripe.start; y < stripe.end(); ++y) {
                const std::uint16_t* const in = input.plane(plane).rowAddress(y);
                std::uint16_t* const out = output.plane(plane).rowAddress(y);
                for (int x = 0; x < input.cols(); ++x)
                    out[x] = entries[in[x]];
            }
    });
}

}
