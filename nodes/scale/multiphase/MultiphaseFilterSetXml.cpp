/*
 * Turns a multiphase filter set into XML text and back. Reading first gathers the texts of the
 * required elements in a map, so that later look-ups by name can't miss, and then picks the
 * numbers out of them into the fields of a set. Files take the same route once they have been
 * found readable. The scale factor links both directions: writing multiplies the weights by it,
 * and reading hands it to setWeights along with the listed numbers.
 */
#include "nodes/scale/multiphase/MultiphaseFilterSet.h"

#include "foundation/File.h"
#include "foundation/Xml.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <map>

#include <unistd.h>

namespace Kova
{
namespace
{

using ElementTexts = std::map<std::string, std::string>;

/// Empty where the document holds no set.
ElementTexts parseXmlElements(const std::string& text)
{
    TiXmlDocument document;
    if (const std::optional<XmlFault> fault = parseXml(document, text))
        throw ErrorValue("Xml error %s, line %d, col %d", fault->description, fault->line, fault->column);
    // The name of the root isn't checked, only whether it has a multiphasefilterset child. Without
    // one the map stays empty, which readXml takes as "no set" and not as an error.
    const TiXmlElement* root = document.RootElement();
    const TiXmlElement* set = root ? root->FirstChildElement("multiphasefilterset") : nullptr;
    ElementTexts texts;
    if (!set)
        return texts;
    for (const char* name :
         {"scalefactor", "numphases", "numtabs", "pivot", "instep", "outstep", "coordoffs", "steps", "filters"})
    {
        const TiXmlElement* element = set->FirstChildElement(name);
        if (!element)
            throw ErrorValue("Missing %s element", name);
        // GetText gives null for an element without text, and a std::string can't be made from
        // that.
        texts[name] = element->GetText() ? element->GetText() : "";
    }
    return texts;
}

// Tells a number that didn't fit from text that is no number: 99999999999 passes, abc doesn't.
bool startsWithInteger(std::string_view text)
{
    text = trimmed(text);
    if (text.find_first_of("+-") == 0)
        text.remove_prefix(1);
    return text.find_first_of("0123456789") == 0;
}

/// The finite number that a text starts with. An integer that is too large is an error, since leaving it out would
/// give another filter.
template <class Number>
std::optional<Number> leadingNumber(std::string_view text, const char* element)
{
    const std::optional<Number> number = takeNumber<Number>(text);
    if (!number && std::is_integral_v<Number> && startsWithInteger(text))
        throw ErrorValue("invalid number '%s' in %s element", trimmed(text), element);
    return number;
}

/// Of the pieces between the commas of an element; those without a number are skipped.
template <class Number>
std::vector<Number> listedNumbers(const ElementTexts& texts, const char* element)
{
    std::vector<Number> numbers;
    // Each round takes off one piece and its comma, so "1, ,3" gives 1 and 3. A trailing comma
    // leaves an empty rest, which ends the loop.
    for (std::string_view text = texts.at(element); !text.empty();) {
        const std::size_t end = std::min(text.find(','), text.size());
        if (const auto number = leadingNumber<Number>(text.substr(0, end), element))
            numbers.push_back(*number);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return numbers;
}

double checkedScale(const std::string& text)
{
    // Text without a number counts as 0 and is refused like it, since weightText divides by the
    // scale.
    const double scale = leadingNumber<double>(text, "scalefactor").value_or(0.0);
    if (scale == 0.0)
        throw ErrorValue("invalid scale factor '%s'", text);
    return scale;
}

std::string joined(const std::vector<int>& values)
{
    std::string text;
    for (const int value : values)
        text += (text.empty() ? "" : " , ") + formatString("%d", value);
    return text;
}

/// A weight that came from an integer is written as that, though the product may miss it by a rounding.
std::string weightText(double weight, double scale)
{
    // With a scale of 100, the weight 0.07 times 100 gives 7.000000000000001 in doubles, but 7 /
    // 100 is exactly the stored weight, so 7 is written.
    const double integer = std::round(weight * scale);
    return shortestText(integer / scale == weight ? integer : weight * scale);
}

}

std::string MultiphaseFilterSet::writeXml(double scale) const
{
    checkedScale(shortestText(scale));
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
    element("scalefactor", shortestText(scale));
    text += "        <steps>\n            " + joined(steps) + "\n        </steps>\n        <filters>\n";
    for (int phase = 0; phase < filters.rows(); ++phase) {
        text += "            ";
        for (int t = 0; t < filters.cols(); ++t) {
            text += weightText(filters.rowAddress(phase)[t], scale);
            // The ends of the rows need a comma too, since the reader splits at commas only; just
            // the very last weight goes without.
            text += phase == filters.rows() - 1 && t == filters.cols() - 1 ? "" : " , ";
        }
        text += "\n";
    }
    text += "        </filters>\n";
    if (PivotIsConstant)
        number("pivot", ConstantPivot);
    else
        text += "        <pivot>\n" + joined(pivot) + "        </pivot>\n";
    return text + "    </multiphasefilterset>\n</filterset>\n";
}

MultiphaseFilterSet MultiphaseFilterSet::readXml(const std::string& text)
{
    MultiphaseFilterSet set;
    const ElementTexts texts = parseXmlElements(text);
    if (texts.empty())
        return set;
    // An element without a number counts as 0 here; only an integer that doesn't fit throws.
    const auto integer = [&](const char* element) {
        return leadingNumber<int>(texts.at(element), element).value_or(0);
    };
    set.instep = integer("instep");
    set.outstep = integer("outstep");
    set.coordoffs = integer("coordoffs");
    set.numtabs = integer("numtabs");
    set.numphases = integer("numphases");
    set.setWeights(listedNumbers<double>(texts, "filters"), checkedScale(texts.at("scalefactor")));
    set.steps = listedNumbers<int>(texts, "steps");
    // A negative numphases becomes a huge unsigned value here, so it matches no list.
    if (set.steps.size() != static_cast<std::size_t>(set.numphases))
        throw ErrorValue("steps contains %d entries, expected %d", set.steps.size(), set.numphases);
    set.setPivots(listedNumbers<int>(texts, "pivot"));
    return set;
}

MultiphaseFilterSet MultiphaseFilterSet::readFile(const std::string& path)
{
    constexpr std::uint64_t limit = 64 << 20;
    std::error_code ignored;
    // access also succeeds on a readable directory, hence the second test. With an error_code that
    // test answers false where it can't look, instead of throwing.
    if (access(path.c_str(), R_OK) != 0 || std::filesystem::is_directory(path, ignored))
        throw ErrorValue("failed to open file for reading");
    // Qualified because the member readFile hides the free function.
    const std::string text = Kova::readFile(path, limit);
    return withContext([&] { return readXml(text); }, "Failed to parse the filter kernel file");
}

}
