/*
 * Turns floating-point filter coefficients into 16-bit integers that add up to 16384, as the
 * filter passes expect. A Quantiser checks the kernel, divides it by its sum and rounds, then
 * shifts the rounding loss onto one or two entries. It reports trouble by throwing, which
 * CordalIP_FIRMap turns into a returned error and CordalIP_FIRMapPrint into -1. The output is
 * written last, after all tests have passed.
 */
#include "Portabel/CordalIP/Filter/CordalIP_FIR.h"

#include "Portabel/CordalIP/Filter/StandardOutput.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace Cordal
{
namespace
{

using Kova::ErrorClass;
using Kova::ErrorValue;

// Also the length of m_entries, so a larger kernel must be refused before a Quantiser runs.
constexpr std::uint32_t maxKernelSize = 100;
constexpr int scale = 16384;

// The range is symmetrical; a coefficient of 2.0 in a kernel with the sum 1 would be 32768 and
// loses one step here.
int clampToEntry(int value)
{
    return std::clamp(value, -32767, 32767);
}

class Quantiser
{
public:
    Quantiser(const double* coefficients, std::uint32_t size, std::uint32_t debugLevel)
        : m_coefficients(coefficients), m_size(size), m_showsSteps(debugLevel >= 1), m_showsEntries(debugLevel >= 2)
    {}

    void run(std::int16_t* output)
    {
        printIf(m_showsSteps, "CordalIP_FIRMap: KernelSize = %lu,  Scale = %lu\n", m_size, scale);
        round(checkedSum());
        reachScale();
        std::copy_n(m_entries.begin(), m_size, output);
    }

private:
    double checkedSum() const
    {
        double sum = 0.0;
        double magnitudes = 0.0;
        for (std::uint32_t i = 0; i < m_size; ++i) {
            const double coefficient = m_coefficients[i];
            // NaN fails every comparison, so it needs its own test; without it, NaN would pass all
            // the limits below.
            if (coefficient < -2.0 || std::isnan(coefficient))
                throw ErrorValue(ErrorClass::DataErr, "coefficient [%ld] = %f < %5.3f\n", i, coefficient, -2.0);
            if (coefficient > 2.0)
                throw ErrorValue(ErrorClass::DataErr, "coefficient [%ld] = %f > %5.3f\n", i, coefficient, 2.0);
            sum += coefficient;
            magnitudes += std::fabs(coefficient);
        }
        if (sum > 1.05)
            throw ErrorValue(ErrorClass::DataErr, "sum of coefficients=%5.3f > %5.3f\n", sum, 1.05);
        // An empty kernel has the sum 0 and is refused here, so round never divides by 0.
        if (sum < 0.95)
            throw ErrorValue(ErrorClass::DataErr, "sum of coefficients=%5.3f < %5.3f\n", sum, 0.95);
        if (magnitudes > 4.0)
            throw ErrorValue(ErrorClass::DataErr, "sum of |coefficient|=%5.3f > %5.3f\n", magnitudes, 4.0);
        printIf(m_showsSteps, "  KSum = %0.6f,  ASum = %0.6f\n", sum, magnitudes);
        return sum;
    }

    void round(double sum)
    {
        for (std::uint32_t i = 0; i < m_size; ++i) {
            // With half a step added or taken away, the cast, which cuts towards zero, rounds 2.6
            // to 3 and -2.6 to -3.
            const double exact = m_coefficients[i] / sum * scale;
            // What is positive but less than one step becomes 0.
            const int rounded = static_cast<int>(exact < 1.0 ? exact - 0.5 : exact + 0.5);
            m_entries[i] = clampToEntry(rounded);
            // Small losses at the limit are left to reachScale, but a coefficient of 2.0 with a
            // sum of 0.95 would be 34493 and is refused.
            if (std::abs(rounded - m_entries[i]) > 100)
                throw ErrorValue(ErrorClass::InternErr, "Overflow at Kernel[%ld]=%5.3f, scaled to %ld, limit is %ld", i,
                                 m_coefficients[i], rounded, m_entries[i]);
            if (std::abs(m_entries[i]) > std::abs(m_entries[m_largest]))
                m_largest = i;
            printIf(m_showsEntries, "    InKernel[%ld] = %5.3f --> %6.1f --> %5ld --> %5ld,  Max=%5ld,  MaxPos=%2ld\n",
                    i, m_coefficients[i], exact, rounded, m_entries[i], std::abs(m_entries[m_largest]), m_largest);
        }
    }

    /// The largest entry takes up what rounding has lost; where it is at its limit, the second largest does.
    void reachScale()
    {
        // Three coefficients of 1/3 round to 5461 each, 16383 in all, so the first becomes 5462.
        if (hasScale(",  need correction\n"))
            return;
        correct(m_largest, "  OutKernel[%ld] = %ld --> %ld\n");
        if (hasScale(",  need still correction\n"))
            return;
        // Reached only if clamping kept the largest entry from taking up the whole difference.
        correct(secondLargest(), "  OutKernel[%ld] = %ld --> %ld");
        if (!hasScale(",  need still correction\n"))
            throw ErrorValue(ErrorClass::DataErr, "unable to round coefficients correctly,  sum = %ld,  Scale = %ld",
                             entrySum(), scale);
    }

    // Entries beyond m_size are still 0 and add nothing.
    int entrySum() const { return std::accumulate(m_entries.begin(), m_entries.end(), 0); }

    bool hasScale(const char* otherwise) const
    {
        const int sum = entrySum();
        printIf(m_showsSteps, "  ISum = %ld,  IScale = %ld", sum, scale);
        printIf(m_showsSteps, sum == scale ? ",  is equal --> return(ok);\n\n" : otherwise);
        return sum == scale;
    }

    void correct(std::uint32_t position, const char* report)
    {
        const int before = m_entries[position];
        m_entries[position] = clampToEntry(before + scale - entrySum());
        printIf(m_showsSteps, report, position, before, m_entries[position]);
    }

    // Answers position 0 where all other entries are 0.
    std::uint32_t secondLargest() const
    {
        std::uint32_t position = 0;
        int magnitude = 0;
        for (std::uint32_t i = 0; i < m_size; ++i)
            if (i != m_largest && std::abs(m_entries[i]) > magnitude) {
                position = i;
                magnitude = std::abs(m_entries[i]);
            }
        return position;
    }

    const double* m_coefficients;
    std::uint32_t m_size;
    bool m_showsSteps;
    bool m_showsEntries;
    std::array<int, maxKernelSize> m_entries{};
    std::uint32_t m_largest = 0; ///< the first one of the greatest magnitude
};

}

ErrorValue CordalIP_FIRMap(const double* InKernel, std::uint32_t KernelSize, std::int16_t* OutKernel,
                           std::uint32_t DbgLvl)
{
    if (KernelSize > maxKernelSize)
        return ErrorValue(ErrorClass::DataErr, "KernelSize > 100\n");
    // Gives the line of the run call for the error message, so the two statements must stay
    // adjacent.
    const int line = __LINE__ + 1;
    const ErrorValue result = Kova::asResult([&] { Quantiser(InKernel, KernelSize, DbgLvl).run(OutKernel); });
    if (!result.isError())
        return {};
    return ErrorValue(result.code(), "%s\n  (called by %s:%d)", result.message(),
                      "Portabel/CordalIP/Filter/CordalIP_FIR", line);
}

std::int32_t CordalIP_FIRMapPrint(const double* InKernel, std::int32_t KernelSize, std::int16_t* OutKernel,
                                  std::int32_t DbgLvl)
{
    // A negative size turns into a huge unsigned one and is refused as above 100. A negative level
    // would turn huge as well and switch the printing on, so it is raised to 0.
    const ErrorValue result = CordalIP_FIRMap(InKernel, static_cast<std::uint32_t>(KernelSize), OutKernel,
                                              static_cast<std::uint32_t>(std::max(DbgLvl, 0)));
    // After a failure this reads what the caller had in OutKernel, which must therefore be
    // initialised.
    if (DbgLvl >= 2) {
        print("Kernel:   ");
        for (std::int32_t i = 0; i < KernelSize; ++i)
            print("%8.1d", OutKernel[i]);
        print("\n");
    }
    return result.isError() ? -1 : 0;
}

}
