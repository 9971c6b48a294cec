#pragma once

#include "Portabel/CordalIP/CordalMatrix.h"
#include "foundation/lut/SKlut.h"

#include <cstdint>
#include <memory>

namespace Kova
{

/// A colour transform: a LUT, a 3 x 3 matrix with an offset, another LUT. Copies share all of it.
struct ImageLuMaLu
{
    using PreLut = SKlut<float>;
    using PostLut = SKlut<std::uint16_t>;
    /// Each LUT has five channels of 65536 entries.
    static constexpr std::uint32_t channels = 5;
    static constexpr std::uint32_t depth = 65536;

    std::shared_ptr<const PreLut> preLut;
    Tobrik::matrix<double> colorMatrix; ///< empty where none is set
    float offset = 0.0F;
    std::shared_ptr<const PostLut> postLut;
    double scalingMinimum = 0.0; ///< of the second LUT
    double scalingMaximum = 0.0;
};

}
