/*
 * Replaces marked samples and outliers of a mosaic by values that a chosen method derives from
 * their surroundings. compute copies the input to the output, looks the method up in a table and
 * calls repair for its one or two passes. repair lets a RasterWalk flag sites row by row and
 * applies the method's rules to them. Whether a rule sees earlier repairs depends on the mosaic
 * that compute passes as the source.
 */
#include "nodes/bayer/deadpixel/BayerDeadPixel.h"

#include "nodes/bayer/deadpixel/RasterWalk.h"

namespace Kova
{
namespace
{

using Mosaic = RasterWalk::Mosaic;

enum class Reads
{
    // Rules see the samples as they came in, so no repair influences another.
    Input,
    Output ///< a repaired site serves later ones with its new value
};

// A pass with neither rule does nothing and is skipped by compute.
struct Pass
{
    RepairRule* marked = nullptr; ///< without it, a marked site is one like any other
    // Without it, unmarked sites must not be flagged, as there is no rule to call for them.
    RepairRule* outlier = nullptr;
};

struct Method
{
    const char* name;
    int border;
    Reads reads;
    Pass pass;
    Pass secondPass = {};
};

// A row's position is the number of its method, both in the parameter's choices and in compute,
// and the first row is the default. Moving rows therefore changes what a stored number selects.
// The one method with a second pass reads the output, so that pass starts from the repairs of the
// first.
constexpr Method methods[] = {
    {"OrvelStatic", 5, Reads::Output, {Orvel::closestToMean}},
    {"OrvelStaticGradient", 5, Reads::Output, {Orvel::farthestFromCrossing}},
    {"OrvelStaticMeanGrad", 5, Reads::Output, {Orvel::alongSmallestGradient}},
    {"OrvelStaticColNeighbours", 7, Reads::Output, {Orvel::closestInContext}},
    {"OrvelDynamic", 5, Reads::Output, {Orvel::blendMarked, Orvel::blendOutlier}},
    {"OrvelStaticExp", 5, Reads::Output, {Orvel::farthestFromMean}},
    {"OrvelStaticDN", 5, Reads::Output, {Orvel::closestWithinDirectMeans}},
    {"OrvelStaticDirectional", 5, Reads::Output, {Orvel::closestWithinRingMeans}},
    {"Zarn2Static", 5, Reads::Output, {Zarn2::green}, {Zarn2::chroma}},
    {"DravinRefMeanSDPCwithDDPC", 2, Reads::Input, {Dravin::closestToMean, Dravin::outlierAmongSound}},
    {"DravinRefGradSDPCwithDDPC", 2, Reads::Input, {Dravin::closestToGradientEstimate, Dravin::outlierAmongSound}},
    {"DravinRefMeanSDPC", 2, Reads::Input, {Dravin::closestToMean}},
    {"DravinRefGradSDPC", 2, Reads::Input, {Dravin::closestToGradientEstimate}},
    {"DravinRefSDPC", 2, Reads::Input, {Dravin::gradientEstimate}},
    {"DravinRefDDPC", 2, Reads::Input, {nullptr, Dravin::outlierAmongAll}},
    {"MarkDeadPixel", 5, Reads::Output, {Orvel::closestToMean}},
    {"DeadPixelTest", 7, Reads::Output, {Orvel::closestInContext}},
};

std::vector<Choices::Entry> methodNames()
{
    std::vector<Choices::Entry> names;
    // The size before the insertion is the row's position in methods: 0 for the first, 1 for the
    // next.
    for (const Method& method : methods)
        names.push_back({method.name, static_cast<int>(names.size())});
    return names;
}

/// Cut to an integer; 255 where that is none from 0 to 255.
unsigned toByte(double value)
{
    // The range is tested before the cast, which would be undefined for a number too large for
    // int. NaN fails both comparisons and gives 255, while -0.5 is cut to 0.
    return value > -1.0 && value < 256.0 ? static_cast<unsigned>(static_cast<int>(value)) : 255;
}

void repair(const Mosaic& source, Mosaic& output, int border, const Pass& pass, bool isGreenAtOrigin,
            const RepairSettings& settings)
{
    // Green sites form a checkerboard: with green at the origin, (0, 0) and (1, 1) are green and
    // (0, 1) is not; otherwise it is the reverse.
    const auto isGreen = [&](int y, int x) { return ((y + x) % 2 == 0) == isGreenAtOrigin; };
    // Compares addresses, not contents, so the caller must pass the output itself as the source
    // for repairs to be seen.
    const bool seesRepairs = &source == &output;
    RasterWalk walk(source.rows(), source.cols(), border);
    // Flags are set just for rules that exist. An extremum flagged without an outlier rule would
    // end in a call through a null pointer.
    const auto sift = [&](int y) {
        if (pass.marked)
            walk.flagMarked(source, y);
        if (pass.outlier)
            walk.flagExtrema(source, y, isGreen(y, 0));
    };
    walk.run(sift, [&](int y, int x) {
        const SiteView site(source, y, x, isGreen(y, x));
        // Kept before the write below, which may go to the same memory, so that the old value can
        // still be compared with the repaired one.
        const int value = site.value();
        // A marked site takes the marked rule if the pass has one; otherwise the outlier rule
        // treats it like any other site. The result is stored in 16 bits, so a rule has to stay
        // within 0 to 65535 or the value wraps.
        const int repaired = (pass.marked && isMarked(value) ? pass.marked : pass.outlier)(site, settings);
        output.rowAddress(y)[x] = static_cast<std::uint16_t>(repaired);
        // This site is in the ring of the next one of its colour, which was sifted with the old value.
        if (seesRepairs && pass.outlier && repaired != value)
            walk.flag(x + 2);
    });
}

}

// Puts an ErrorObject with a fixed name in place of the caller's node before the shared table
// handles the message.
MessageResult BayerDeadPixel::Parameters::receiveMsg(BayerDeadPixel& owner, const ErrorObject& /*node*/,
                                                     const NodeMessage& message) const
{
    return ParameterTable::receiveMsg(owner, ErrorObject("BayerDeadPixel"), message);
}

const BayerDeadPixel::Parameters& BayerDeadPixel::parameters()
{
    using Self = BayerDeadPixel;
    const auto named = [](const char* name, auto field, std::vector<Choices::Entry> entries) {
        // Taken before the entries are moved away. The pointer stays valid because the texts are
        // string literals. The list must not be empty, as its first entry is the default.
        const char* const first = entries.front().text;
        return Parameter<Self>(name, name, field, Choices{std::move(entries), "invalid value '%i'"}, first);
    };
    // The pattern numbers must agree with BayerPattern::Type, against which compute compares them.
    // Entries of visualize that cover several kinds join their flags with a bitwise or.
    static const Parameters table{
        named("pattern", &Self::m_pattern, {{"grbg", 0}, {"gbrg", 1}, {"rggb", 2}, {"bggr", 3}}),
        named("method", &Self::m_method, methodNames()),
        {"defectlimitsamecolor", &Self::m_sameColorLimit, "37.5"},
        {"weaklimitdirectneighbour", &Self::m_weakLimit, "125"},
        {"weakalpha", &Self::m_weakAlpha, "0.84375"},
        {"darkoffset", &Self::m_darkOffset, "1024"},
        named("visualize", &Self::m_visualized,
              {{"off", 0},
               {"dynamic strong", RepairSettings::DynamicStrong},
               {"dynamic weak", RepairSettings::DynamicWeak},
               {"static full", RepairSettings::StaticFull},
               {"static mix", RepairSettings::StaticMix},
               {"dynamic all", RepairSettings::DynamicStrong | RepairSettings::DynamicWeak},
               {"static all", RepairSettings::StaticFull | RepairSettings::StaticMix},
               {"all", 15}}),
        named("extra", &Self::m_extra, {{"off", 0}, {"pos", 1}, {"neg", 2}}),
    };
    return table;
}

void BayerDeadPixel::prepare(Frame& /*frame*/, const ImageShape& input)
{
    // One plane is enough, since compute reads plane 0 and ignores further ones.
    if (input.planes < 1)
        throw ErrorValue("input image is empty");
}

void BayerDeadPixel::compute(const Image& input, Image& output, Frame& /*frame*/) const
{
    // Limits go from percent to 64ths and the alpha to 256ths: the defaults 37.5, 125 and 0.84375
    // become 24, 80 and 216.
    const RepairSettings settings{toByte(m_sameColorLimit * 64 / 100),
                                  toByte(m_weakLimit * 64 / 100),
                                  toByte(m_weakAlpha * 256),
                                  m_darkOffset,
                                  m_visualized,
                                  m_extra};
    const bool isGreenAtOrigin = m_pattern == BayerPattern::Type::GRBG || m_pattern == BayerPattern::Type::GBRG;
    const Method& method = methods[m_method];
    Mosaic& mosaic = output.plane(0);
    // The copy comes before any pass, because sites that are not repaired keep these values and
    // methods that read the output start from them.
    matcopy(mosaic, input.plane(0));
    const Mosaic& source = method.reads == Reads::Input ? input.plane(0) : mosaic;
    for (const Pass& pass : {method.pass, method.secondPass})
        if (pass.marked || pass.outlier)
            repair(source, mosaic, method.border, pass, isGreenAtOrigin, settings);
}

}
