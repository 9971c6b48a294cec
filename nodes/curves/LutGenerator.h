#pragma once

#include "foundation/lut/SKlut.h"
#include "nodes/shared/SampleTable.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <tuple>

namespace Kova
{

/// The generators that can be chosen by name at run time.
enum class LutType
{
    QLut12to16,
    QLut16to12,
    ToneMapCurveV3,
    GammaCurveV3,
    Nolicv3,
    None
};

/// Computes one camera curve as a table: entry i is what a sample of value i becomes.
class LutGenerator
{
public:
    static LutType typeFromName(const std::string& name);
    /// Null for None. The caller, who knows the type, sets the parameters.
    static std::unique_ptr<LutGenerator> create(LutType type);

    virtual ~LutGenerator() = default;

    /// Brings the table up to date; free of cost where the parameters are the same as before.
    virtual void generate() = 0;
    /// One channel of 65536 entries.
    const SKlut<std::uint16_t>& getLut() const { return m_lut; }

protected:
    SKlut<std::uint16_t> m_lut{1, lutEntries};
};

/// A generator made of one function, which writes the entries (0 before) from its parameters.
template <auto fill>
class CurveGenerator;

template <class... Parameters, void (*fill)(std::uint16_t* entries, Parameters...)>
class CurveGenerator<fill> : public LutGenerator
{
public:
    void setParameters(const std::decay_t<Parameters>&... parameters)
    {
        std::tuple<std::decay_t<Parameters>...> wanted(parameters...);
        if (m_parameters == wanted)
            return;
        m_parameters = std::move(wanted);
        m_isStale = true;
    }

    void generate() override
    {
        if (!m_parameters)
            throw ErrorValue("internal error: No parameters supplied");
        if (!m_isStale)
            return;
        std::uint16_t* const entries = m_lut.channel(0);
        std::fill_n(entries, lutEntries, std::uint16_t{0});
        std::apply([&](const auto&... parameters) { fill(entries, parameters...); }, *m_parameters);
        m_isStale = false;
    }

    /// The table for these parameters.
    const SKlut<std::uint16_t>& lutFor(const std::decay_t<Parameters>&... parameters)
    {
        setParameters(parameters...);
        generate();
        return m_lut;
    }

protected:
    std::optional<std::tuple<std::decay_t<Parameters>...>> m_parameters;

private:
    bool m_isStale = true;
};

/// A curve from 0 to 1 that stands for 0 to maxValue, in and out.
template <class Curve>
void fillScaled(std::uint16_t* entries, int maxValue, const Curve& curve)
{
    if (maxValue < 1)
        throw ErrorValue("invalid maxValue %d", maxValue);
    fillEntries(entries, [&](int i) { return curve(static_cast<double>(i) / maxValue) * maxValue + 0.5; });
}

/// Throws for a speed to which no exposure index can be related.
void checkNominalSpeed(double speed);

/// What stretches a tone curve so that its values `low` and `high` lie `range` apart.
double scaleToRange(double low, double high, double range);

}
