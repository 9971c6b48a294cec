/*
 * Builds an image from chosen planes of the input and constant values, as a short text describes.
 * Setting the text parses it into one source per output plane; that list then gives the output its
 * plane count, is checked against the input in prepare(), and drives the copying on the CPU or the
 * generated shader on the GPU. The later steps index planes without a check of their own, so
 * prepare() has to pass first. An empty list stands for an unchanged image.
 */
#include "nodes/color/ColorOrder.h"

#include "nodes/shared/CopyPass.h"

#include <boost/lexical_cast.hpp>

namespace Kova
{
namespace
{

using Type = SourceChannel::Type;

// Maps single characters to their source, so that "m" is the constant 65535 and "b" is plane 2.
struct Letter
{
    std::string_view spellings;
    SourceChannel source;
};
constexpr Letter letters[] = {{"rR", {Type::Plane, 0}}, {"gG", {Type::Plane, 1}},   {"bB", {Type::Plane, 2}},
                              {"aA", {Type::Plane, 3}}, {"0", {Type::Constant, 0}}, {"mM", {Type::Constant, 65535}}};

// The first format takes the character, its position and that of the opening bracket, the second
// only the opening one, so a changed text must keep its placeholders in this order.
struct Bracket
{
    char opening;
    char closing;
    Type type;
    const char* nonDigitFormat;
    const char* unclosedFormat;
};
constexpr Bracket brackets[] = {
    {'[', ']', Type::Plane, "non-digit character %c at position %d after opening [ at position %d",
     "missing closing braket for opening [ at position %d"},
    {'(', ')', Type::Constant, "non-digit character %c at position %d after opening / at position %d",
     "missing closing braket for opening / at position %d"},
};

template <class... Arguments>
ErrorValue syntaxError(std::string_view order, const char* format, const Arguments&... arguments)
{
    return ErrorValue(format, arguments...).addContext("invalid color channel expression '%s'", order);
}

/// Reads the number whose opening bracket stands at `position`, and moves that to the closing one.
int readNumber(std::string_view order, std::size_t& position, const Bracket& bracket)
{
    const std::size_t opening = position;
    // For "[12]" the opening is at 0 and the search stops at 3, which leaves two digits to
    // convert.
    position = order.find_first_not_of("0123456789", opening + 1);
    if (position == std::string_view::npos || order[position] == '\0')
        throw syntaxError(order, bracket.unclosedFormat, opening);
    if (order[position] != bracket.closing)
        throw syntaxError(order, bracket.nonDigitFormat, order[position], position, opening);
    // Empty brackets and numbers too large for an int pass the checks above and fail only in this
    // cast.
    try {
        return boost::lexical_cast<int>(order.data() + opening + 1, position - opening - 1);
    } catch (const boost::bad_lexical_cast& failure) {
        throw ErrorValue("not an integer value enclosed by [] or //: %s", failure.what());
    }
}

/// Leaves `position` at the last character of what it read.
SourceChannel readSource(std::string_view order, std::size_t& position)
{
    const char first = order[position];
    for (const Letter& letter : letters)
        if (letter.spellings.find(first) != std::string_view::npos)
            return letter.source;
    for (const Bracket& bracket : brackets)
        if (first == bracket.opening)
            return {bracket.type, readNumber(order, position, bracket)};
    throw syntaxError(order, "contains invalid specifier %c", first);
}

}

std::vector<SourceChannel> parseColorOrder(std::string_view order)
{
    std::vector<SourceChannel> sources;
    // A bracketed entry takes several characters in one turn: "r[3]0" gives three sources.
    for (std::size_t position = 0; position < order.size(); ++position)
        sources.push_back(readSource(order, position));
    if (sources.size() == 2)
        throw syntaxError(order, "images with 2 color channels are not supported");
    return sources;
}

const ParameterTable<ColorOrder>& ColorOrder::parameters()
{
    static const ParameterTable<ColorOrder> table{
        Parameter<ColorOrder>("colorOrder", &ColorOrder::setOrder, "")
            .description("Color order string. Consists of r (red), g (green), b (blue), a (alpha), 0 (constant value "
                         "0) or m (const value maximum)")};
    return table;
}

bool ColorOrder::setOrder(const std::string& text)
{
    const std::string_view order = trimmed(text);
    // Both sides are trimmed, so added outer spaces count as no change.
    if (order == m_order)
        return false;
    // Parsing comes first: if it throws, the old sources and the old text stay together.
    m_sources = parseColorOrder(order);
    m_order = order;
    return true;
}

void ColorOrder::prepare(Frame& /*frame*/, const ImageShape& input)
{
    // Plane numbers count from 0, so "rgba" asks for plane 3 and fails on an input with 3 planes.
    for (const SourceChannel& source : m_sources)
        if (source.type == Type::Plane && source.value >= input.planes)
            throw ErrorValue("cannot reorder colors to '%s' : input image has only %d color channels", m_order,
                             input.planes);
}

ImageShape ColorOrder::outputShape(const ImageShape& input) const
{
    return {m_sources.empty() ? input.planes : static_cast<int>(m_sources.size()), input.rows, input.cols};
}

void ColorOrder::compute(const Image& input, Image& output, Frame& frame) const
{
    // Planes can't change places in their own memory: where the output is a view of the input, it gets a new one.
    output.adjust(output.planeCount(), output.rows(), output.cols(), frame.alignment, frame.allocator);
    for (int plane = 0; plane < output.planeCount(); ++plane) {
        // This needs one source for each output plane, which outputShape() provides for an order
        // that is not empty.
        const SourceChannel& source = m_sources[static_cast<std::size_t>(plane)];
        if (source.type == Type::Plane)
            matcopy(output.plane(plane), input.plane(source.value));
        else
            output.plane(plane).fill(static_cast<std::uint16_t>(source.value));
    }
}

void ColorOrderGpu::prepare(Frame& /*frame*/, const ImageShape& input)
{
    if (m_sources.empty())
        return;
    // gl_FragColor has four components, so a fifth plane would have no place to go.
    if (m_sources.size() > 4)
        throw ErrorValue("GPU/OpenGL implementation does not support output images with %d color channels",
                         m_sources.size());
    if (input.planes != 1 && input.planes != 3 && input.planes != 4)
        throw ErrorValue("cannot create shader for input image with %d color channels", input.planes);
    for (const SourceChannel& source : m_sources)
        if (source.type == Type::Plane && source.value >= input.planes)
            throw ErrorValue("internal error: color channel %d does not exits in an image with %d colors channels",
                             source.value, input.planes);
}

GpuPasses ColorOrderGpu::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    if (m_sources.empty())
        return {copyPass()};
    // For "bm0" the text assigns planes[2], 65535.0 / 65535.0 and 0.0 / 65535.0 to the first three
    // components. The zero vector defines those that no source sets.
    std::string text = "void main() { vec4 planes = pixel(); gl_FragColor = vec4(0.0); ";
    for (std::size_t plane = 0; plane < m_sources.size(); ++plane)
        text += formatString(m_sources[plane].type == Type::Plane ? "gl_FragColor[%d] = planes[%d]; "
                                                                  : "gl_FragColor[%d] = %d.0 / 65535.0; ",
                             plane, m_sources[plane].value);
    return {GpuPass(text + "}").planes(static_cast<int>(m_sources.size()))};
}

}
