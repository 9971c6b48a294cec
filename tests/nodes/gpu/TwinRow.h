#pragma once

#include "support/TestImages.h"

#include "foundation/NodeMessage.h"
#include "foundation/metadata/MetaDataMap.h"

#include <optional>
#include <ostream>
#include <string>

namespace Kova::test
{

/// The pictures that a row is tried with.
struct TwinInput
{
    using Maker = std::function<Image(int rows, int cols)>;

    /// Odd sizes where the type takes them; the second is for the frame of another shape.
    TwinInput& sizes(int firstCols, int firstRows, int secondCols, int secondRows)
    {
        cols = {firstCols, secondCols};
        rows = {firstRows, secondRows};
        return *this;
    }

    Maker make;
    std::array<int, 2> cols{47, 29};
    std::array<int, 2> rows{21, 35};
};

/// Four planes show what becomes of alpha.
inline TwinInput noise(int planes = 4, int bits = 16)
{
    return {[=](int rows, int cols) {
        const Image full = noiseImage(planes, rows, cols);
        return makeImage(planes, rows, cols,
                         [&](int plane, int y, int x) { return full.plane(plane).rowAddress(y)[x] >> (16 - bits); });
    }};
}

/// One plane of even sizes.
inline TwinInput mosaicNoise(int bits = 16)
{
    return noise(1, bits).sizes(46, 22, 30, 34);
}

/// Each plane has all 65536 codes, in an order of its own.
inline TwinInput allCodes(int planes = 4)
{
    const auto make = [=](int rows, int cols) {
        return makeImage(planes, rows, cols, [=](int plane, int y, int x) { return y * cols + x + 12345 * plane; });
    };
    return TwinInput{make}.sizes(257, 257, 29, 35);
}

/// One case of the table test. A node of the type gets the parameters and draws the input; then it gets the change and
/// draws again; then it draws an input of another shape. Each time its texture is compared with the picture of the CPU
/// twin. A fourth plane that the twin lacks must be opaque.
struct TwinRow
{
    using Parameters = std::vector<NodeMessage>;

    /// The tolerance is in codes; for half floats it is a share of max(1, |value|).
    TwinRow(std::string typeName, Parameters first, TwinInput pictures, double largestDifference, NodeMessage changed)
        : type(std::move(typeName)), parameters(std::move(first)), input(std::move(pictures)),
          tolerance(largestDifference), change(std::move(changed))
    {}

    /// Tells the rows of one type apart.
    TwinRow& named(std::string text) { return name = std::move(text), *this; }
    /// The GPU half sets alpha to 1, whatever the twin does.
    TwinRow& opaque() { return isOpaque = true, *this; }
    /// Where the texture hasn't the twin's planes, or four for its three.
    TwinRow& planes(int count) { return texturePlanes = count, *this; }
    /// So many pixels along each edge are not compared.
    TwinRow& inside(int pixels) { return margin = pixels, *this; }
    /// The twin gets these after the others.
    TwinRow& twinGets(Parameters others) { return twinParameters = std::move(others), *this; }
    /// For a GPU half that no twin equals: what it must make of an input, before or after the change.
    TwinRow& expects(std::function<Image(const Image& input, bool isChanged)> picture)
    {
        return expected = std::move(picture), *this;
    }
    /// Otherwise the change must show in the picture.
    TwinRow& changesNoPixel() { return changesPixels = false, *this; }
    /// For a type that doesn't know all that it declares.
    TwinRow& withoutStrictMessages() { return isStrict = false, *this; }
    TwinRow& withMetaData(MetaDataMap ofInput) { return metaData = std::move(ofInput), *this; }
    /// Runs after each frame.
    TwinRow& comparesMetaData(std::function<void(const MetaDataMap& gpu, const MetaDataMap& twin)> check)
    {
        return compareMetaData = std::move(check), *this;
    }
    /// More parameters, made only when the row runs: for those that name a file that has to be written.
    TwinRow& setUp(std::function<Parameters()> make) { return moreParameters = std::move(make), *this; }

    std::string type;
    Parameters parameters;
    TwinInput input;
    double tolerance;
    NodeMessage change;

    std::string name;
    bool isOpaque = false;
    std::optional<int> texturePlanes;
    int margin = 0;
    Parameters twinParameters;
    std::function<Image(const Image&, bool)> expected;
    bool changesPixels = true;
    bool isStrict = true;
    MetaDataMap metaData;
    std::function<void(const MetaDataMap&, const MetaDataMap&)> compareMetaData;
    std::function<Parameters()> moreParameters;
};

inline void PrintTo(const TwinRow& row, std::ostream* stream)
{
    *stream << row.type << (row.name.empty() ? "" : "_") << row.name;
}

// One file for each folder of node types.
using TwinRows = std::vector<TwinRow>;
TwinRows bayerRows();
TwinRows debayerRows();
TwinRows colorRows();
TwinRows curveRows();
TwinRows lookRows();
TwinRows scaleRows();

}
