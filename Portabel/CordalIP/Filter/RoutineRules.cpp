/*
 * Puts together the constant description of each fixed-ratio routine: its strings, its block
 * geometry with the two pass functions, its padding rules and its output traits. passesOf derives
 * the geometry part from template arguments, while the strings and paddings are written out by
 * hand. RoutineRules::of picks an entry by its RoutineId, so the enumeration and the table must
 * share one order. The table is fixed at compile time, and callers get a reference into it rather
 * than a copy.
 */
#include "Portabel/CordalIP/Filter/RoutineRules.h"

namespace Cordal
{
namespace
{

// Horizontal and Vertical choose the arithmetic of the two passes. Only the SSE 8:8 entry gives
// both; the others use the same instantiation twice, so their two pointers are equal.
template <class Geometry, class Horizontal, class Vertical = Horizontal>
constexpr RoutineRules::Passes passesOf()
{
    // The limit is the product for the 8:8 geometry, so a geometry with more coefficients than
    // that does not compile.
    static_assert(Geometry::phases * Geometry::taps <= RoutineRules::maxCoefficients);
    return {Geometry::starts.size(), Geometry::phases, Geometry::taps, filterPass<Geometry, Horizontal>,
            filterPass<Geometry, Vertical>};
}

using Names = RoutineRules::Names;
using Sizes = RoutineRules::Sizes;

// clang-format off
namespace names
{
//  routine                routineInDebugOutput              pass
//  sizeFunction           sizeFunctionInMessages            sizeFunctionInDebugOutput
constexpr Names sse0803_24{
    "Downsample0803_24",   "LibSSE_Downsample0803_24",       "LibSSE_DwnSmplS8324",
    "GetInputSize0803_24", "GetInputSize0803_24",            "LibSSE_GetInputSize0803_24"};
constexpr Names sse0403{
    "Downsample0403",      "Downsample0403",                 "DwnSmplSSE",
    "GetInputSize0403_16", "LibSSE_GetInputSize0403_16",     "LibSSE_GetInputSize0403_16"};
constexpr Names sse0403_24{
    "Downsample0403_24",   "Downsample0403_24",              "LibSSE_DwnSmplS4324",
    "GetInputSize0403_24", "LibSSE_GetInputSize0403_24",     "LibSSE_GetInputSize0403_24"};
constexpr Names sse0808_24{
    "Filter0808_24",       "Filter0808_24",                  "SSE_Flt8824",
    "GetInputSize0808_24", "GetInputSize0808_24",            "LibSSE_GetInputSize0808_24"};
// The routine and sizeFunction strings repeat those of the SSE set. In every ratio it is the pass
// and the size function's debug name that tell the two sets apart.
constexpr Names scalar0803_24{
    "Downsample0803_24",   "Downsample0803_24",              "DwnSmplS8324",
    "GetInputSize0803_24", "GetInputSize0803_24",            "GetInputSize0803_24"};
constexpr Names scalar0403{
    "Downsample0403",      "Downsample0403",                 "DwnSmplS",
    "GetInputSize0403_16", "LibAltivec_GetInputSize0403_16", "LibAltivec_GetInputSize0403_16"};
constexpr Names scalar0403_24{
    "Downsample0403_24",   "Downsample0403_24",              "DwnSmplS4324",
    "GetInputSize0403_24", "GetInputSize0403_24",            "GetInputSize0403_24"};
constexpr Names scalar0808_24{
    "Filter0808_24",       "Filter0808_24",                  "Flt8824",
    "GetInputSize0808_24", "GetInputSize0808_24",            "GetInputSize0808_24"};
}

namespace sizes
{
// A pair is a Padding: {margin, multiple}.
//                            border  rowLimit  inMinX    inMinY  outMinX  tempX     reportedTempX  tempY
constexpr Sizes sse0803_24   {22,     24,       {7, 8},   {3, 4}, {1, 2},  {29, 8},  {29, 8},       {3, 4}};
// A margin of the multiple less one rounds up: 65 valid columns give 65 + 63 = 128, which stays
// 128. The 77 of tempX is the border of 14 plus 63.
constexpr Sizes sse0403      {14,     16,       {63, 64}, {3, 4}, {},      {77, 64}, {77, 64},      {3, 4}};
// The margin of reportedTempX is 8 larger than that of tempX, so the size function can count more:
// for 100 rows, 185 is cut to 128 but 193 to 192.
constexpr Sizes sse0403_24   {22,     24,       {71, 64}, {3, 4}, {},      {85, 64}, {93, 64},      {3, 4}};
// An empty pair means margin 0 and multiple 1, which leaves the length as it is.
constexpr Sizes sse0808_24   {16,     16,       {15, 8},  {3, 4}, {},      {31, 16}, {39, 16},      {}};
constexpr Sizes scalar0803_24{22,     22,       {23, 16}, {3, 4}, {1, 2},  {45, 16}, {45, 16},      {1, 2}};
constexpr Sizes scalar0403   {14,     16,       {23, 16}, {3, 4}, {},      {37, 16}, {37, 16},      {3, 4}};
constexpr Sizes scalar0403_24{22,     22,       {23, 16}, {1, 2}, {},      {45, 16}, {45, 16},      {}};
constexpr Sizes scalar0808_24{16,     16,       {15, 8},  {3, 4}, {},      {31, 16}, {39, 16},      {}};
}
// clang-format on

}

const RoutineRules& RoutineRules::of(RoutineId id)
{
    // In the order of RoutineId.
    static constexpr RoutineRules table[] = {
        {names::sse0803_24, passesOf<EightToThree, SseArithmetic>(), sizes::sse0803_24, FramesOutput | TerseOutput},
        {names::sse0403, passesOf<FourToThree<16>, SseArithmetic>(), sizes::sse0403,
         TestsKernels | FramesOutput | ShowsKernels | BreaksKernelLine | ShowsEndOfPass},
        {names::sse0403_24, passesOf<FourToThree<24>, SseArithmetic>(), sizes::sse0403_24,
         FramesOutput | ShowsKernels | ShowsEndOfPass},
        {names::sse0808_24, passesOf<EightToEight, ToHalfScale, FromHalfScale>(), sizes::sse0808_24, NoLineFeeds},
        {names::scalar0803_24, passesOf<EightToThree, ScalarArithmetic>(), sizes::scalar0803_24, ShowsKernels},
        {names::scalar0403, passesOf<FourToThree<16>, ScalarArithmetic>(), sizes::scalar0403,
         ShowsQuantiser | ShowsKernels},
        {names::scalar0403_24, passesOf<FourToThree<24>, ScalarArithmetic>(), sizes::scalar0403_24, ShowsKernels},
        {names::scalar0808_24, passesOf<EightToEight, ScalarArithmetic>(), sizes::scalar0808_24, NoTraits},
    };
    // The enumerator's value is the index. The compiler does not check that both orders agree, so
    // a new routine needs its entry at the same position.
    return table[static_cast<std::size_t>(id)];
}

}
