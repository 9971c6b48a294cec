#pragma once

#include "Portabel/CordalIP/Filter/FilterPass.h"

#include <cstdint>

namespace Cordal
{

enum class RoutineId
{
    Sse0803_24,
    Sse0403,
    Sse0403_24,
    Sse0808_24,
    Scalar0803_24,
    Scalar0403,
    Scalar0403_24,
    Scalar0808_24
};

/// All that tells one fixed-ratio routine, with its size function, from the others. No node calls these routines (see
/// FixedRatioRoutines.h), so nothing here changes a decoded picture.
struct RoutineRules
{
    static constexpr std::size_t maxCoefficients = EightToEight::phases * EightToEight::taps;

    struct Names
    {
        const char* routine;
        const char* routineInDebugOutput;
        const char* pass;
        const char* sizeFunction;
        const char* sizeFunctionInMessages;
        const char* sizeFunctionInDebugOutput;
    };
    struct Passes
    {
        std::uint64_t resultsPerBlock;
        std::uint32_t phases;
        std::uint32_t taps;
        void (*horizontal)(const PassArguments&);
        void (*vertical)(const PassArguments&);
    };
    /// A length plus `margin`, cut down to a multiple.
    struct Padding
    {
        std::uint64_t margin = 0;
        std::uint64_t multiple = 1;
    };
    struct Sizes
    {
        std::uint64_t border;   ///< valid input samples beyond the blocks, in both directions
        std::uint64_t rowLimit; ///< readable input rows beyond the blocks
        Padding inMinX;         ///< of the valid columns
        Padding inMinY;         ///< of the valid rows
        Padding outMinX;        ///< of the written columns
        Padding tempX;          ///< of the input rows of the blocks
        Padding reportedTempX;  ///< the same as the size function counts it
        Padding tempY;          ///< of the written columns
    };
    enum Trait : unsigned
    {
        NoTraits = 0,
        TestsKernels = 1U << 0,     ///< more strictly than the quantiser does
        NoLineFeeds = 1U << 1,      ///< after messages and in the head of a pass's debug output
        FramesOutput = 1U << 2,     ///< rules above and below the debug output
        TerseOutput = 1U << 3,      ///< neither AltiCode nor the passes are shown
        ShowsQuantiser = 1U << 4,   ///< the debug level is handed on to it
        ShowsKernels = 1U << 5,     ///< in the debug output of the passes
        BreaksKernelLine = 1U << 6, ///< after eight coefficients
        ShowsEndOfPass = 1U << 7
    };

    Names names;
    Passes passes;
    Sizes sizes;
    unsigned traits;

    bool has(Trait trait) const { return (traits & trait) != 0; }
    const char* lineEnd() const { return has(NoLineFeeds) ? "" : "\n"; }

    static const RoutineRules& of(RoutineId id);
};

}
