#include "nodes/scale/multiphase/MultiphaseFilterSet.h"

#include "foundation/File.h"
#include "foundation/Xml.h"
#include "graph/node/ImageOperation.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace Kova
{
namespace
{

std::size_t index(int i)
{
    return static_cast<std::size_t>(i);
}

bool isConstant(const std::vector<int>& values)
{
    return std::all_of(values.begin(), values.end(), [&](int value) { return value == values.front(); });
}

/// The numbers between the commas of a text; what is none is skipped.
template <class Number, class Parse>
std::vector<Number> parseList(std::string_view text, const Parse& parse)
{
    std::vector<Number> numbers;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find(','), text.size());
        if (const auto number = parse(text.substr(0, end)))
            numbers.push_back(static_cast<Number>(*number));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return numbers;
}

std::string joined(const std::vector<int>& values)
{
    std::string text;
    for (const int value : values)
        text += (text.empty() ? "" : " , ") + formatString("%d", value);
    return text;
}

/// The elements of a filter set in a document.
class FilterElements
{
public:
    explicit FilterElements(const std::string& text)
    {
        if (const std::optional<XmlFault> fault = parseXml(m_document, text))
            throw ErrorValue("Xml error %s, line %d, col %d", fault->description, fault->line, fault->column);
        if (const TiXmlElement* root = m_document.RootElement())
            m_set = root->FirstChildElement("multiphasefilterset");
        if (!m_set)
            throw ErrorValue("Missing multiphasefilterset element");
    }

    std::string text(const char* name) const
    {
        const TiXmlElement* element = m_set->FirstChildElement(name);
        if (!element)
            throw ErrorValue("Missing %s element", name);
        const char* content = element->GetText();
        return content ? content : "";
    }
    int integer(const char* name) const
    {
        const std::string content = text(name);
        const std::optional<std::int64_t> number = parseInteger(content);
        if (!number || *number != static_cast<int>(*number))
            throw ErrorValue("invalid number '%s' in %s element", content, name);
        return static_cast<int>(*number);
    }
    std::vector<int> integers(const char* name) const { return parseList<int>(text(name), parseInteger); }

private:
    TiXmlDocument m_document;
    const TiXmlElement* m_set = nullptr;
};

/// Collects the differences between two filter sets.
class Differences
{
public:
    template <class... Arguments>
    void add(const char* format, const Arguments&... arguments)
    {
        m_found = true;
        m_list.addContext(format, arguments...);
    }
    void compare(const char* name, int a, int b)
    {
        if (a != b)
            add("%s %d %d", name, a, b);
    }
    void compare(const char* name, const char* sizeName, const std::vector<int>& a, const std::vector<int>& b)
    {
        compare(sizeName, static_cast<int>(a.size()), static_cast<int>(b.size()));
        for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i)
            if (a[i] != b[i])
                add("%s[%d] %d %d", name, i, a[i], b[i]);
    }
    ErrorValue result() const { return m_found ? m_list : ErrorValue(); }

private:
    ErrorValue m_list{"differences:"};
    bool m_found = false;
};

/// Filters one line. `sampleAt` answers the samples of the input, `store` takes those of the output.
template <class SampleAt, class Store>
void filterLine(const MultiphaseFilterSet& set, int inputLength, const std::vector<std::int64_t>& bases,
                const SampleAt& sampleAt, const Store& store)
{
    for (int j = 0; j < static_cast<int>(bases.size()); ++j) {
        const int phase = j % set.numphases;
        const double* weights = set.filters.rowAddress(phase);
        const std::int64_t first = bases[index(j)] - set.pivot[index(phase)];
        double sum = 0.0;
        for (int t = 0; t < set.numtabs; ++t)
            sum += sampleAt(static_cast<int>(std::clamp<std::int64_t>(first + t, 0, inputLength - 1))) * weights[t];
        store(j, toSample(sum + 0.5));
    }
}

}

void MultiphaseFilterSet::setupFromFilterKernel(Ratio ratio, const FilterSet& kernels)
{
    numtabs = kernels.taps;
    numphases = kernels.phases;
    instep = ratio.x;
    outstep = ratio.y;
    coordoffs = 0;
    scalefactor = FilterSet::scale;
    filters = Tobrik::matrix<double>(numphases, numtabs);
    for (int phase = 0; phase < numphases; ++phase)
        for (int t = 0; t < numtabs; ++t)
            filters.rowAddress(phase)[t] = kernels.kernel(phase)[t] / scalefactor;
    pivot.assign(index(numphases), kernels.centre());
    steps = kernels.steps;
}

void MultiphaseFilterSet::setup3to2(const std::vector<int>& kernel, int scale)
{
    numtabs = static_cast<int>(kernel.size());
    numphases = 2;
    instep = 3;
    outstep = 2;
    coordoffs = 1;
    scalefactor = scale;
    filters = Tobrik::matrix<double>(numphases, numtabs);
    for (int t = 0; t < numtabs; ++t) {
        filters.rowAddress(0)[t] = kernel[index(t)] / scalefactor;
        filters.rowAddress(1)[t] = kernel[index(numtabs - 1 - t)] / scalefactor;
    }
    pivot = {numtabs / 2, numtabs / 2};
    steps = {2, 1};
}

ErrorValue MultiphaseFilterSet::check() const
{
    if (numphases == 0)
        return ErrorValue("filter set is empty");
    if (numphases < 0)
        return ErrorValue("invalid filter set (number of filters is %d)", numphases);
    if (numtabs < 1)
        return ErrorValue("invalid filter set (number of tabs is %d)", numtabs);
    if (instep < 1 || outstep < 1)
        return ErrorValue("invalid scale factor %d:%d", instep, outstep);
    if (filters.rows() != numphases)
        return ErrorValue("invalid kernel array (contains %d filters for %d filter kernels)", filters.rows(),
                          numphases);
    if (filters.cols() != numtabs)
        return ErrorValue("invalid kernel array (contains %d tab filters for %d tab filter kernels)", filters.cols(),
                          numtabs);
    if (pivot.size() != index(numphases))
        return ErrorValue("invalid pivot array  (contains %d entries for %d filter kernels)", pivot.size(), numphases);
    if (steps.size() != index(numphases))
        return ErrorValue("invalid step array (contains %d entries for %d filter kernels)", steps.size(), numphases);
    return {};
}

ErrorValue MultiphaseFilterSet::diff(const MultiphaseFilterSet& a, const MultiphaseFilterSet& b)
{
    Differences differences;
    differences.compare("NumTabs", a.numtabs, b.numtabs);
    differences.compare("NumFilters", a.numphases, b.numphases);
    differences.compare("Instep", a.instep, b.instep);
    differences.compare("OutStep", a.outstep, b.outstep);
    differences.compare("InCoordTweak", a.coordoffs, b.coordoffs);
    differences.compare("Step", "Step size", a.steps, b.steps);
    differences.compare("Pivot", "pivot size", a.pivot, b.pivot);
    if (a.filters.rows() != b.filters.rows() || a.filters.cols() != b.filters.cols())
        differences.add("kernel array dimensions %dx%d %dx%d", a.filters.rows(), a.filters.cols(), b.filters.rows(),
                        b.filters.cols());
    for (int r = 0; r < std::min(a.filters.rows(), b.filters.rows()); ++r)
        for (int c = 0; c < std::min(a.filters.cols(), b.filters.cols()); ++c)
            if (a.filters.rowAddress(r)[c] != b.filters.rowAddress(r)[c])
                differences.add("Kernel[%d][%d] %f %f", r, c, a.filters.rowAddress(r)[c], b.filters.rowAddress(r)[c]);
    return differences.result();
}

std::string MultiphaseFilterSet::writeXml() const
{
    std::string text = "<filterset>\n    <multiphasefilterset name = \"\">\n";
    const auto element = [&](const char* name, const std::string& value) {
        text += formatString("        <%s> %s </%s>\n", name, value, name);
    };
    const auto number = [&](const char* name, int value) { element(name, formatString("%d", value)); };
    number("numtabs", numtabs);
    number("numphases", numphases);
    number("instep", instep);
    number("outstep", outstep);
    number("coordoffs", coordoffs);
    element("scalefactor", shortestText(scalefactor));
    text += "        <steps>\n            " + joined(steps) + "\n        </steps>\n        <filters>\n";
    for (int phase = 0; phase < numphases; ++phase) {
        text += "            ";
        for (int t = 0; t < numtabs; ++t) {
            text += shortestText(filters.rowAddress(phase)[t] * scalefactor);
            text += phase == numphases - 1 && t == numtabs - 1 ? "" : " , ";
        }
        text += "\n";
    }
    text += "        </filters>\n";
    element("pivot", joined(isConstant(pivot) && !pivot.empty() ? std::vector<int>{pivot.front()} : pivot));
    return text + "    </multiphasefilterset>\n</filterset>\n";
}

MultiphaseFilterSet MultiphaseFilterSet::readXml(const std::string& text)
{
    return withContext(
        [&] {
            const FilterElements elements(text);
            MultiphaseFilterSet set;
            set.scalefactor = parseDouble(elements.text("scalefactor")).value_or(0.0);
            if (!(std::fabs(set.scalefactor) > 0.0) || std::isinf(set.scalefactor))
                throw ErrorValue("invalid scale factor '%s'", elements.text("scalefactor"));
            set.numphases = elements.integer("numphases");
            set.numtabs = elements.integer("numtabs");
            set.pivot = elements.integers("pivot");
            set.instep = elements.integer("instep");
            set.outstep = elements.integer("outstep");
            set.coordoffs = elements.integer("coordoffs");
            set.steps = elements.integers("steps");

            const std::vector<double> weights = parseList<double>(elements.text("filters"), parseDouble);
            const std::int64_t expected = std::int64_t{set.numphases} * set.numtabs;
            if (set.numphases < 0 || static_cast<std::int64_t>(weights.size()) != expected)
                throw ErrorValue("read %d filter coefficients, expected %dx%d=%d", weights.size(), set.numphases,
                                 set.numtabs, expected);
            if (set.steps.size() != index(set.numphases))
                throw ErrorValue("steps contains %d entries, expected %d", set.steps.size(), set.numphases);
            if (set.pivot.size() == 1)
                set.pivot.resize(index(set.numphases), set.pivot.front());
            if (set.pivot.size() != index(set.numphases))
                throw ErrorValue("pivot array has %d entries, expected either %d or 1 (for constant pivot)",
                                 set.pivot.size(), set.numphases);
            set.filters = Tobrik::matrix<double>(set.numphases, set.numtabs);
            for (int phase = 0; phase < set.numphases; ++phase)
                for (int t = 0; t < set.numtabs; ++t)
                    set.filters.rowAddress(phase)[t] = weights[index(phase * set.numtabs + t)] / set.scalefactor;
            set.check().throwIfError();
            return set;
        },
        "Failed to parse the filter kernel file");
}

MultiphaseFilterSet MultiphaseFilterSet::readFile(const std::string& path)
{
    constexpr std::uint64_t limit = 64 << 20;
    return readXml(Kova::readFile(path, limit));
}

int MultiphaseFilterSet::outputLength(int inputLength) const
{
    const std::int64_t length = std::int64_t{inputLength} * outstep / instep;
    if (length > std::numeric_limits<int>::max())
        throw ErrorValue("invalid scale factor %d:%d", instep, outstep);
    return static_cast<int>(length);
}

std::vector<std::int64_t> MultiphaseFilterSet::basePositions(int count) const
{
    const bool followsSteps = coordoffs == 0 && numphases == outstep &&
                              std::accumulate(steps.begin(), steps.end(), std::int64_t{0}) == instep;
    std::vector<std::int64_t> positions;
    std::int64_t reached = 0;
    for (int j = 0; j < count; ++j) {
        positions.push_back(followsSteps ? reached : (coordoffs + std::int64_t{j} * instep) / outstep);
        reached += steps[index(j % numphases)];
    }
    return positions;
}

void downscaleReference(Image& output, const Image& input, const MultiphaseFilterSet& filterSet)
{
    filterSet.check().addContext("invalid filter set").throwIfError();
    output.adjust(input.planeCount(), filterSet.outputLength(input.rows()), filterSet.outputLength(input.cols()),
                  output.isEmpty() ? Tobrik::Alignment() : output.alignment(), Memory::StandardMemAllocator());
    const std::vector<std::int64_t> columns = filterSet.basePositions(output.cols());
    const std::vector<std::int64_t> rows = filterSet.basePositions(output.rows());
    for (int plane = 0; plane < output.planeCount(); ++plane) {
        Tobrik::matrix<std::uint16_t> narrowed(input.rows(), output.cols());
        for (int y = 0; y < input.rows(); ++y) {
            const std::uint16_t* from = input.plane(plane).rowAddress(y);
            std::uint16_t* to = narrowed.rowAddress(y);
            filterLine(
                filterSet, input.cols(), columns, [&](int x) { return from[x]; },
                [&](int x, std::uint16_t sample) { to[x] = sample; });
        }
        for (int x = 0; x < output.cols(); ++x)
            filterLine(
                filterSet, input.rows(), rows, [&](int y) { return narrowed.rowAddress(y)[x]; },
                [&](int y, std::uint16_t sample) { output.plane(plane).rowAddress(y)[x] = sample; });
    }
}

}
