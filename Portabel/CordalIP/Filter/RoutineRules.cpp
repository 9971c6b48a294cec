#include "Portabel/CordalIP/Filter/RoutineRules.h"

namespace Cordal
{
namespace
{

template <class Geometry, class Horizontal, class Vertical = Horizontal>
constexpr RoutineRules::Passes passesOf()
{
    static_assert(Geometry::phases * Geometry::taps <= RoutineRules::maxCoefficients);
    return {Geometry::starts.size(), Geometry::phases, Geometry::taps, filterPass<Geometry, Horizontal>,
            filterPass<Geometry, Vertical>};
}

}

const RoutineRules& RoutineRules::of(RoutineId id)
{
    constexpr Sizes sizes0808{16, 16, {15, 8}, {3, 4}, {}, {31, 16}, {39, 16}, {}};
    // In the order of RoutineId.
    static constexpr RoutineRules table[] = {
        {{"Downsample0803_24", "LibSSE_Downsample0803_24", "LibSSE_DwnSmplS8324", "GetInputSize0803_24",
          "GetInputSize0803_24", "LibSSE_GetInputSize0803_24"},
         passesOf<EightToThree, SseArithmetic>(),
         {22, 24, {7, 8}, {3, 4}, {1, 2}, {29, 8}, {29, 8}, {3, 4}},
         FramesOutput | TerseOutput},
        {{"Downsample0403", "Downsample0403", "DwnSmplSSE", "GetInputSize0403_16", "LibSSE_GetInputSize0403_16",
          "LibSSE_GetInputSize0403_16"},
         passesOf<FourToThree<16>, SseArithmetic>(),
         {14, 16, {63, 64}, {3, 4}, {}, {77, 64}, {77, 64}, {3, 4}},
         TestsKernels | FramesOutput | ShowsKernels | BreaksKernelLine | ShowsEndOfPass},
        {{"Downsample0403_24", "Downsample0403_24", "LibSSE_DwnSmplS4324", "GetInputSize0403_24",
          "LibSSE_GetInputSize0403_24", "LibSSE_GetInputSize0403_24"},
         passesOf<FourToThree<24>, SseArithmetic>(),
         {22, 24, {71, 64}, {3, 4}, {}, {85, 64}, {93, 64}, {3, 4}},
         FramesOutput | ShowsKernels | ShowsEndOfPass},
        {{"Filter0808_24", "Filter0808_24", "SSE_Flt8824", "GetInputSize0808_24", "GetInputSize0808_24",
          "LibSSE_GetInputSize0808_24"},
         passesOf<EightToEight, ToHalfScale, FromHalfScale>(),
         sizes0808,
         NoLineFeeds},
        {{"Downsample0803_24", "Downsample0803_24", "DwnSmplS8324", "GetInputSize0803_24", "GetInputSize0803_24",
          "GetInputSize0803_24"},
         passesOf<EightToThree, ScalarArithmetic>(),
         {22, 22, {23, 16}, {3, 4}, {1, 2}, {45, 16}, {45, 16}, {1, 2}},
         ShowsKernels},
        {{"Downsample0403", "Downsample0403", "DwnSmplS", "GetInputSize0403_16", "LibAltivec_GetInputSize0403_16",
          "LibAltivec_GetInputSize0403_16"},
         passesOf<FourToThree<16>, ScalarArithmetic>(),
         {14, 16, {23, 16}, {3, 4}, {}, {37, 16}, {37, 16}, {3, 4}},
         ShowsQuantiser | ShowsKernels},
        {{"Downsample0403_24", "Downsample0403_24", "DwnSmplS4324", "GetInputSize0403_24", "GetInputSize0403_24",
          "GetInputSize0403_24"},
         passesOf<FourToThree<24>, ScalarArithmetic>(),
         {22, 22, {23, 16}, {1, 2}, {}, {45, 16}, {45, 16}, {}},
         ShowsKernels},
        {{"Filter0808_24", "Filter0808_24", "Flt8824", "GetInputSize0808_24", "GetInputSize0808_24",
          "GetInputSize0808_24"},
         passesOf<EightToEight, ScalarArithmetic>(),
         sizes0808,
         0},
    };
    return table[static_cast<std::size_t>(id)];
}

}
