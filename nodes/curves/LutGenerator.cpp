/*
 * Turns a generator name chosen at run time into a new generator object, and holds two argument
 * checks for curve code. A name is searched to an index, and the index picks the factory function.
 * Both steps take the row number as the value of LutType, so a new generator needs its row and its
 * enumerator at the same position.
 */
#include "nodes/curves/LutGenerator.h"

#include "foundation/BasicLogger.h"
#include "nodes/curves/GammaCurveV3.h"
#include "nodes/curves/Nolicv3.h"
#include "nodes/curves/QLut.h"
#include "nodes/curves/ToneMapCurveV3.h"

#include <cmath>

namespace Kova
{
namespace
{

template <class Generator>
std::unique_ptr<LutGenerator> make()
{
    return std::make_unique<Generator>();
}

struct NamedGenerator
{
    const char* name;
    std::unique_ptr<LutGenerator> (*make)();
};

/// In the order of LutType.
constexpr NamedGenerator generators[] = {{"qLut 12->16 bit", make<QLutGenerator>},
                                         {"qLut 16->12 bit", make<QLutGenerator>},
                                         {"ToneMapCurveV3", make<ToneMapCurveV3Generator>},
                                         {"GammaCurveV3", make<GammaCurveV3Generator>},
                                         {"Nolicv3", make<Nolicv3Generator>}};

}

LutType LutGenerator::typeFromName(const std::string& name)
{
    const auto found = std::find_if(std::begin(generators), std::end(generators),
                                    [&](const NamedGenerator& generator) { return name == generator.name; });
    // A name without a row gives the end index 5, which is LutType::None, so None has to stay
    // right behind the last generator.
    return static_cast<LutType>(found - std::begin(generators));
}

std::unique_ptr<LutGenerator> LutGenerator::create(LutType type)
{
    const auto index = static_cast<std::size_t>(type);
    if (index < std::size(generators))
        return generators[index].make();
    if (type != LutType::None)
        logMsg("Unrecognised LUT generator type encountered: %d", type);
    return nullptr;
}

void checkNominalSpeed(double speed)
{
    // Written as a negation so that NaN, which fails the comparison, throws too.
    if (!(speed >= 1.0))
        throw ErrorValue("invalid nominal speed %f", speed);
}

double scaleToRange(double low, double high, double range)
{
    // NaN throws here as well. A falling curve passes and gives a negative factor: low 1, high 0
    // and range 2 give -2.
    if (!(std::abs(high - low) > 0.0))
        throw ErrorValue("the tone curve is flat: it gives %f for black and for white", low);
    return range / (high - low);
}

}
