/*
 * Offers filter and resampling routines for 16-bit planes, along with functions that tell a caller
 * which buffer sizes they need. Both start from the wanted output size: Extent rounds it up to
 * whole blocks and derives the input to be read, in Size arithmetic that notices overflow. A Call
 * runs its tests first, then quantises the kernels, filters the input into Temp, and filters Temp
 * into the output. Each pass writes rows as columns, so Temp is transposed and the second pass
 * restores the orientation. The routines share this code and differ by the RoutineRules that their
 * RoutineId selects.
 */
#include "Portabel/CordalIP/Filter/FixedRatioRoutines.h"

#include "Portabel/CordalIP/Filter/CordalIP_FIR.h"
#include "Portabel/CordalIP/Filter/RoutineRules.h"
#include "Portabel/CordalIP/Filter/StandardOutput.h"

#include <cmath>
#include <limits>

namespace Cordal
{
namespace
{

/// A number of samples or bytes that remembers having passed 64 bits.
class Size
{
public:
    // Implicit, so that plain numbers mix with Size in sums and products and the whole expression
    // is checked.
    Size(std::uint64_t value) : m_value(value) {}

    friend Size operator+(Size a, Size b)
    {
        // The mark is passed on by each later step, so one test at the end covers a whole formula.
        // The wrapped number that the builtin stores is not handed out, because value answers the
        // maximum instead.
        a.m_isTooLarge |= __builtin_add_overflow(a.m_value, b.m_value, &a.m_value) || b.m_isTooLarge;
        return a;
    }
    friend Size operator*(Size a, Size b)
    {
        a.m_isTooLarge |= __builtin_mul_overflow(a.m_value, b.m_value, &a.m_value) || b.m_isTooLarge;
        return a;
    }
    Size padded(RoutineRules::Padding padding) const
    {
        // Adds the margin and cuts down to the multiple: a margin of 15 with a multiple of 16
        // takes 20 to 35 and then to 32. The multiple must not be 0.
        Size size = *this + padding.margin;
        size.m_value -= size.m_value % padding.multiple;
        return size;
    }

    bool isTooLarge() const { return m_isTooLarge; }
    bool exceeds(std::uint64_t limit) const { return m_isTooLarge || m_value > limit; }
    std::uint64_t value() const { return m_isTooLarge ? std::numeric_limits<std::uint64_t>::max() : m_value; }

private:
    std::uint64_t m_value;
    bool m_isTooLarge = false;
};

/// The bytes from the first sample of a plane to the end of its last one.
Size planeBytes(Size cols, std::uint64_t rows, std::uint64_t pitch)
{
    // The last row counts only with its samples, not its full pitch: 3 rows of 10 samples at a
    // pitch of 32 take 2 * 32 + 20 = 84 bytes. Without the case of 0 rows, rows - 1 would wrap
    // around.
    return rows == 0 ? 0 : Size(rows - 1) * pitch + 2 * cols;
}

/// One direction of a call, in the whole blocks that give the wanted output.
struct Extent
{
    // Rounding up through the remainder can't overflow, as adding first could. With 3 results per
    // block, 100 wanted results need 34 blocks, which filter 272 samples and write 102.
    // Initialisation follows the declarations below, so blocks has to stay ahead of filtered, and
    // filtered ahead of read.
    Extent(const RoutineRules& rules, std::uint64_t wanted)
        : blocks(wanted / rules.passes.resultsPerBlock + (wanted % rules.passes.resultsPerBlock != 0)),
          filtered(Size(blocks) * blockLength), read(filtered + rules.sizes.border),
          written(Size(blocks) * rules.passes.resultsPerBlock)
    {}

    std::uint64_t blocks;
    Size filtered; ///< input samples of the blocks
    Size read;     ///< with those that the windows of the last block reach
    Size written;
};

// The members stand in the order of the routines' parameters, because routine fills them by
// position; swapping two of the same type would go unnoticed by the compiler.
struct Arguments
{
    const std::uint16_t* InBuffer;
    std::uint64_t InSize, InPitch, InValidX, InValidY, InMaxX, InMaxY;
    std::uint16_t* OutBuffer;
    std::uint64_t OutSize, OutPitch, OutMaxX, OutMaxY, OutValidX, OutValidY;
    std::uint16_t* Temp;
    std::uint64_t TempSize;
    const double *horizontalKernels, *verticalKernels;
    std::uint8_t AltiCode;
    std::int32_t DbgLvl;
};

/// One call of a routine. The tests answer the first fault that they find, or null.
class Call : private Arguments
{
public:
    // The horizontal pass writes m_y.read samples to each row of Temp, so the tempX padding has to
    // cover the border that m_y.filtered leaves out.
    Call(const RoutineRules& rules, const Arguments& arguments)
        : Arguments(arguments), m_rules(rules), m_x(rules, OutValidX), m_y(rules, OutValidY),
          m_tempX(m_y.filtered.padded(rules.sizes.tempX)), m_tempY(m_x.written.padded(rules.sizes.tempY))
    {}

    bool run() const
    {
        if (DbgLvl > 0)
            printParameters();
        // Nothing has been written to a buffer by then, and a kernel refused below still leaves
        // Temp and the output untouched.
        if (!passesTests())
            return false;
        Kernels horizontal{};
        Kernels vertical{};
        for (std::uint32_t phase = 0; phase < m_rules.passes.phases; ++phase)
            if (!quantise(horizontalKernels, horizontal, phase) || !quantise(verticalKernels, vertical, phase))
                return false;

        // The temporary buffer has a row for each output column and a column for each input row.
        const std::uint64_t tempPitch = 2 * m_tempX.value();
        // The rows of the border are filtered too, since the vertical windows reach into them. The
        // columns of the border are only read, so LimitX stops at filtered.
        runPass(m_rules.passes.horizontal,
                {InBuffer, InPitch, Temp, tempPitch, m_x.filtered.value(), m_y.read.value(), horizontal.data()});
        runPass(m_rules.passes.vertical,
                {Temp, tempPitch, OutBuffer, OutPitch, m_y.filtered.value(), m_x.written.value(), vertical.data()});
        printIf(DbgLvl > 0 && m_rules.has(RoutineRules::FramesOutput),
                "  ==================================================\n\n");
        return true;
    }

private:
    using Kernels = std::array<std::int16_t, RoutineRules::maxCoefficients>;

    bool passesTests() const
    {
        // The tests of the input extent and of Temp also print debug lines, so the order shapes
        // that output as well as which fault is named.
        for (const auto test : {&Call::inputFault, &Call::inputExtentFault, &Call::tempFault, &Call::outputFault})
            if (const char* fault = (this->*test)()) {
                print("%s: %s%s", m_rules.names.routine, fault, m_rules.lineEnd());
                return false;
            }
        if (m_rules.has(RoutineRules::TestsKernels))
            for (std::uint32_t phase = 0; phase < m_rules.passes.phases; ++phase)
                if (const char* fault = kernelFault(phase)) {
                    print("%s: %s", m_rules.names.routine, fault);
                    return false;
                }
        return true;
    }

    const char* inputFault() const
    {
        // The passes in FilterPass.h work with any alignment, so the tests of address and pitch
        // only bind the caller.
        if (reinterpret_cast<std::uintptr_t>(InBuffer) % 16 != 0)
            return "InBuffer not aligned";
        if (InPitch % 16 != 0)
            return "InPitch not aligned";
        if (InValidX > InMaxX)
            return "InValidX > InMaxX";
        if (InValidY > InMaxY)
            return "InValidY > InMaxY";
        if ((2 * Size(InValidX)).exceeds(InPitch))
            return "InPitch < InValidX";
        return planeBytes(InMaxX, InMaxY, InPitch).exceeds(InSize) ? "InSize invalid" : nullptr;
    }

    const char* inputExtentFault() const
    {
        printIf(DbgLvl > 0, "  Blk8X/Y = %lu/%lu\n", m_x.blocks, m_y.blocks);
        // Whole blocks count here, so the input must reach as far as the windows of the completed
        // blocks, even if fewer results were asked for.
        if (m_x.read.exceeds(InValidX))
            return "InValidX to small";
        if (m_y.read.exceeds(InValidY))
            return "InValidY to small";
        return (m_y.filtered + m_rules.sizes.rowLimit).exceeds(InMaxY) ? "InMaxY to small" : nullptr;
    }

    const char* tempFault() const
    {
        // Starting with a Size keeps each product checked; the leading 2 is the number of bytes in
        // a sample.
        const Size need = 2 * m_tempX * m_tempY;
        printIf(DbgLvl > 0, "  TempX/Y = %lu/%lu,  TempNeed = %lu,  TempSize = %lu\n", m_tempX.value(), m_tempY.value(),
                need.value(), TempSize);
        return need.exceeds(TempSize) ? "TempSize to small" : nullptr;
    }

    const char* outputFault() const
    {
        // Without blocks in one direction nothing is written to the output, so its size does not
        // matter.
        if (m_x.blocks == 0 || m_y.blocks == 0)
            return nullptr;
        // Completed blocks are written in full: at 3 results per block, a width of 100 needs a
        // pitch of at least 204 bytes.
        const bool isTooSmall = (2 * m_x.written).exceeds(OutPitch) ||
                                planeBytes(m_x.written, m_y.written.value(), OutPitch).exceeds(OutSize);
        return isTooSmall ? "OutSize invalid" : nullptr;
    }

    // A coarse first test in float. It lets through some kernels that the quantiser refuses
    // afterwards, such as one with NaN, a coefficient of 2.0005 or a sum of 0.5.
    const char* kernelFault(std::uint32_t phase) const
    {
        struct Direction
        {
            const double* kernels;
            float sum = 0.0F;
            float magnitudes = 0.0F;
        };
        Direction horizontal{horizontalKernels};
        Direction vertical{verticalKernels};
        for (std::uint32_t tap = 0; tap < m_rules.passes.taps; ++tap)
            for (Direction* direction : {&horizontal, &vertical}) {
                const auto coefficient = static_cast<float>(direction->kernels[phase * m_rules.passes.taps + tap]);
                if (coefficient < -2.001)
                    return "coefficient < -2.001";
                if (coefficient > 2.001)
                    return "coefficient >  2.001";
                direction->sum += coefficient;
                direction->magnitudes += std::fabs(coefficient);
            }
        if (std::fabs(horizontal.sum) > 1.001 || std::fabs(vertical.sum) > 1.001)
            return "|sum of coefficient| > 1.001";
        return horizontal.magnitudes > 4.0 || vertical.magnitudes > 4.0 ? "sum of |coefficient| > 4.0" : nullptr;
    }

    bool quantise(const double* from, Kernels& to, std::uint32_t phase) const
    {
        // Source and result use the same layout, phase after phase, so phases * taps must not
        // exceed maxCoefficients.
        const std::uint32_t taps = m_rules.passes.taps;
        return CordalIP_FIRMapPrint(from + phase * taps, static_cast<std::int32_t>(taps), to.data() + phase * taps,
                                    m_rules.has(RoutineRules::ShowsQuantiser) ? DbgLvl : 0) == 0;
    }

    void runPass(void (*filter)(const PassArguments&), const PassArguments& pass) const
    {
        const bool isShown = DbgLvl > 0 && !m_rules.has(RoutineRules::TerseOutput);
        if (isShown)
            printPass(pass);
        filter(pass);
        printIf(isShown && m_rules.has(RoutineRules::ShowsEndOfPass), "  -- EO DwnSmplSSE\n");
    }

    void printParameters() const
    {
        if (m_rules.has(RoutineRules::FramesOutput))
            print("  %s\n  %s\n  %s\n", std::string(50, '='), m_rules.names.routineInDebugOutput, std::string(50, '-'));
        else
            print("\n%s:\n", m_rules.names.routineInDebugOutput);
        print("  InBuffer = %p,  InSize = %lu,  InPitch = %lu\n", InBuffer, InSize, InPitch);
        print("  InValidX = %lu,  InValidY = %lu,  InMaxX = %lu,  InMaxY = %lu\n", InValidX, InValidY, InMaxX, InMaxY);
        print("  OutBuffer = %p,  OutSize = %lu,  OutPitch = %lu\n", OutBuffer, OutSize, OutPitch);
        print("  OutValidX = %lu,  OutValidY = %lu,  OutMaxX = %lu,  OutMaxY = %lu\n", OutValidX, OutValidY, OutMaxX,
              OutMaxY);
        // AltiCode is shown here and influences nothing else in the call.
        if (m_rules.has(RoutineRules::TerseOutput))
            print("  *Temp = %p,  TempSize = %lu\n", Temp, TempSize);
        else
            print("  *Temp = %p,  TempSize = %lu,  AltiCode = %d\n", Temp, TempSize, AltiCode);
    }

    void printPass(const PassArguments& pass) const
    {
        const char* end = m_rules.lineEnd();
        print("\n%s:%s", m_rules.names.pass, end);
        print("   InBuffer = %p,   InPitch = %zu%s", pass.InBuffer, pass.InPitch, end);
        print("  OutBuffer = %p,  OutPitch = %zu%s", pass.OutBuffer, pass.OutPitch, end);
        print("  LimitX = %zu,  LimitY = %zu,  DbgLvl = %ld%s", pass.LimitX, pass.LimitY, DbgLvl, end);
        if (!m_rules.has(RoutineRules::ShowsKernels))
            return;
        // Runs on through all phases, as the kernels lie one after another without gaps.
        const std::int16_t* coefficient = pass.kernels;
        for (std::uint32_t phase = 0; phase < m_rules.passes.phases; ++phase) {
            print("  Kernel%ld = [", phase);
            // Counting from 1 leaves the last coefficient for the closing bracket and makes tap 8
            // the eighth one, after which the line may break.
            for (std::uint32_t tap = 1; tap < m_rules.passes.taps; ++tap)
                print(tap == 8 && m_rules.has(RoutineRules::BreaksKernelLine) ? "%d\n    " : "%d, ", *coefficient++);
            print("%d]\n", *coefficient++);
        }
    }

    const RoutineRules& m_rules;
    Extent m_x;
    Extent m_y;
    Size m_tempX;
    Size m_tempY;
};

struct SizeResults
{
    // All seven pointers are written on success and must be valid; after a failure their targets
    // are unchanged.
    std::uint64_t *OutMinX, *OutMinY, *TempSize, *InValidX, *InValidY, *InMinX, *InMinY;

    void print(const char* functionName) const
    {
        // The qualified name is needed because the member print hides the function of that name.
        Cordal::print("  %s return values:\n", functionName);
        Cordal::print("  OutMinX = %lu,  OutMinY = %lu\n", *OutMinX, *OutMinY);
        Cordal::print("  InValidX = %lu,  InValidY = %lu\n", *InValidX, *InValidY);
        Cordal::print("  InMinX = %lu,  InMinY = %lu\n", *InMinX, *InMinY);
        Cordal::print("  TempSize  = %lu\n", *TempSize);
    }
};

bool getInputSize(const RoutineRules& rules, std::uint64_t OutValidX, std::uint64_t OutValidY,
                  const SizeResults& results, bool isShown)
{
    const auto fail = [&](const char* fault) {
        print("%s: %s%s", rules.names.sizeFunctionInMessages, fault, rules.lineEnd());
        return false;
    };
    printIf(isShown, "%s:\n", rules.names.sizeFunctionInDebugOutput);
    printIf(isShown, "  OutValidX = %lu,  OutValidY = %lu\n", OutValidX, OutValidY);
    if (OutValidX < 1)
        return fail("OutValidX < 1");
    if (OutValidY < 1)
        return fail("OutValidY < 1");

    const Extent x(rules, OutValidX);
    const Extent y(rules, OutValidY);
    // This takes reportedTempX where Call takes tempX. The size reported must not fall below what
    // tempFault asks for, or a caller who follows it is turned away.
    const Size tempX = y.filtered.padded(rules.sizes.reportedTempX);
    const Size tempY = x.written.padded(rules.sizes.tempY);
    printIf(isShown, "  Blk8X/Y = %lu/%lu\n", x.blocks, y.blocks);
    printIf(isShown, "  TempX/Y = %lu/%lu\n", tempX.value(), tempY.value());
    const std::pair<std::uint64_t*, Size> answers[] = {{results.OutMinX, x.written.padded(rules.sizes.outMinX)},
                                                       {results.OutMinY, y.written},
                                                       {results.TempSize, 2 * tempX * tempY},
                                                       {results.InValidX, x.read},
                                                       {results.InValidY, y.read},
                                                       {results.InMinX, x.read.padded(rules.sizes.inMinX)},
                                                       {results.InMinY, y.read.padded(rules.sizes.inMinY)}};
    // All sizes are tested before the first is stored, so the caller never gets half an answer.
    for (const auto& answer : answers)
        if (answer.second.isTooLarge())
            return fail("sizes beyond 64 bits");
    for (const auto& [result, size] : answers)
        *result = size.value();
    if (isShown)
        results.print(rules.names.sizeFunction);
    return true;
}

/// The types of the parameters come from the reference that an instance is bound to.
template <RoutineId id, class... Parameters>
std::int32_t routine(Parameters... parameters)
{
    // The pack fills Arguments by position, and the braces reject narrowing conversions at compile
    // time.
    return Call(RoutineRules::of(id), {parameters...}).run() ? 0 : -1;
}

template <RoutineId id>
std::int32_t sizeFunction(std::uint64_t OutValidX, std::uint64_t OutValidY, std::uint64_t* OutMinX,
                          std::uint64_t* OutMinY, std::uint64_t* TempSize, std::uint64_t* InValidX,
                          std::uint64_t* InValidY, std::uint64_t* InMinX, std::uint64_t* InMinY, std::int32_t DbgLvl)
{
    const SizeResults results{OutMinX, OutMinY, TempSize, InValidX, InValidY, InMinX, InMinY};
    return getInputSize(RoutineRules::of(id), OutValidX, OutValidY, results, DbgLvl > 0) ? 0 : -1;
}

}

// Binding picks the template instance whose parameters match the reference. The id Sse0403 serves
// both Downsample0403 and GetInputSize0403_16, so the two work from the same rules.
Routine& Sse::Downsample0803_24 = routine<RoutineId::Sse0803_24>;
Routine& Sse::Downsample0403 = routine<RoutineId::Sse0403>;
Routine& Sse::Downsample0403_24 = routine<RoutineId::Sse0403_24>;
Routine& Sse::Filter0808_24 = routine<RoutineId::Sse0808_24>;
SizeFunction& Sse::GetInputSize0803_24 = sizeFunction<RoutineId::Sse0803_24>;
SizeFunction& Sse::GetInputSize0403_16 = sizeFunction<RoutineId::Sse0403>;
SizeFunction& Sse::GetInputSize0403_24 = sizeFunction<RoutineId::Sse0403_24>;
SizeFunction& Sse::GetInputSize0808_24 = sizeFunction<RoutineId::Sse0808_24>;

// These run through the same Call and getInputSize as the group above; the id alone sets them
// apart.
Routine& Scalar::Downsample0803_24 = routine<RoutineId::Scalar0803_24>;
Routine& Scalar::Downsample0403 = routine<RoutineId::Scalar0403>;
Routine& Scalar::Downsample0403_24 = routine<RoutineId::Scalar0403_24>;
Routine& Scalar::Filter0808_24 = routine<RoutineId::Scalar0808_24>;
SizeFunction& Scalar::GetInputSize0803_24 = sizeFunction<RoutineId::Scalar0803_24>;
SizeFunction& Scalar::GetInputSize0403_16 = sizeFunction<RoutineId::Scalar0403>;
SizeFunction& Scalar::GetInputSize0403_24 = sizeFunction<RoutineId::Scalar0403_24>;
SizeFunction& Scalar::GetInputSize0808_24 = sizeFunction<RoutineId::Scalar0808_24>;

}
