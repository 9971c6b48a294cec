#pragma once

#include <cstdint>

namespace Cordal
{

// Filters for the fixed ratios 8:3, 4:3 and 8:8. No node calls them, only their tests do: the scaling nodes have
// filters of their own in nodes/scale/.

/// Filters one plane along its rows and then along its columns, in whole blocks of 8 x 8 input samples: the output may
/// be larger than OutValidX by OutValidY. Ask the size function first.
///
/// Pitches and sizes count bytes, the other extents samples. InBuffer and InPitch are multiples of 16. The kernels hold
/// one phase after the other, each within the limits of CordalIP_FIRMap. OutMaxX, OutMaxY and AltiCode are only
/// printed, as all parameters are when DbgLvl is above 0.
///
/// Answers 0, or -1 with nothing written. The reason goes to the standard output, unless the quantiser refuses a
/// kernel.
using Routine = std::int32_t(const std::uint16_t* InBuffer, std::uint64_t InSize, std::uint64_t InPitch,
                             std::uint64_t InValidX, std::uint64_t InValidY, std::uint64_t InMaxX, std::uint64_t InMaxY,
                             std::uint16_t* OutBuffer, std::uint64_t OutSize, std::uint64_t OutPitch,
                             std::uint64_t OutMaxX, std::uint64_t OutMaxY, std::uint64_t OutValidX,
                             std::uint64_t OutValidY, std::uint16_t* Temp, std::uint64_t TempSize,
                             const double* horizontalKernels, const double* verticalKernels, std::uint8_t AltiCode,
                             std::int32_t DbgLvl);

/// What a routine needs for an output of OutValidX by OutValidY: the extent of the output buffer, the bytes of the
/// temporary one, the input that must hold the picture and the extent of its buffer. Answers 0, or -1 with nothing
/// written where a side is 0 or a result passes 64 bits.
using SizeFunction = std::int32_t(std::uint64_t OutValidX, std::uint64_t OutValidY, std::uint64_t* OutMinX,
                                  std::uint64_t* OutMinY, std::uint64_t* TempSize, std::uint64_t* InValidX,
                                  std::uint64_t* InValidY, std::uint64_t* InMinX, std::uint64_t* InMinY,
                                  std::int32_t DbgLvl);

// routine            ratio  phases  taps  size function
// Downsample0803_24  8:3    3       24    GetInputSize0803_24
// Downsample0403     4:3    3       16    GetInputSize0403_16
// Downsample0403_24  4:3    3       24    GetInputSize0403_24
// Filter0808_24      8:8    8       24    GetInputSize0808_24

/// With vectors. Results end at 65534, and the 8:8 filter keeps undershoots between its passes.
namespace Sse
{
extern Routine &Downsample0803_24, &Downsample0403, &Downsample0403_24, &Filter0808_24;
extern SizeFunction &GetInputSize0803_24, &GetInputSize0403_16, &GetInputSize0403_24, &GetInputSize0808_24;
}

/// In plain integers. Overshoots above white give 65535.
namespace Scalar
{
extern Routine &Downsample0803_24, &Downsample0403, &Downsample0403_24, &Filter0808_24;
extern SizeFunction &GetInputSize0803_24, &GetInputSize0403_16, &GetInputSize0403_24, &GetInputSize0808_24;
}

}
