#include "graph/output/ValueTable.h"

#include <algorithm>

namespace Kova
{
namespace
{

template <class Element>
Element elementOr(const std::vector<Element>& list, std::size_t index)
{
    return index < list.size() ? list[index] : Element();
}

std::string cellText(const VariantValueTableData::Cell& cell)
{
    if (const int* number = std::get_if<int>(&cell))
        return formatString("%d", *number);
    if (const double* number = std::get_if<double>(&cell))
        return formatString("%g", *number);
    return std::get<std::string>(cell);
}

std::string escaped(const std::string& text)
{
    std::string result;
    for (const char c : text) {
        if (c == '&')
            result += "&amp;";
        else if (c == '<')
            result += "&lt;";
        else if (c == '>')
            result += "&gt;";
        else if (c == '"')
            result += "&quot;";
        else
            result += c;
    }
    return result;
}

std::string headerCell(const std::string& name)
{
    const char* color = name == "red" ? "#C80014" : name == "green" ? "#1EAA1E" : name == "blue" ? "#2222D5" : nullptr;
    return color ? formatString("<font color=\"%s\">%s</font>", color, name) : escaped(name);
}

}

std::size_t VariantValueTableData::rows() const
{
    std::size_t rows = 0;
    for (const Column& column : columns)
        rows = std::max(rows, std::visit([](const auto& cells) { return cells.size(); }, column));
    return rows;
}

std::string VariantValueTableData::getColumnName(std::size_t column) const
{
    return elementOr(columnNames, column);
}

std::string VariantValueTableData::getRowName(std::size_t row) const
{
    return elementOr(rowNames, row);
}

VariantValueTableData::Decoration VariantValueTableData::getColumnDecoration(std::size_t column) const
{
    return elementOr(columnDecorations, column);
}

VariantValueTableData::Cell VariantValueTableData::getCell(std::size_t row, std::size_t column) const
{
    if (column < columns.size())
        if (row < std::visit([](const auto& cells) { return cells.size(); }, columns[column]))
            return std::visit([row](const auto& cells) { return Cell(cells[row]); }, columns[column]);
    throw ErrorValue("table of %d rows and %d columns has no cell (%d,%d)", rows(), columns.size(), row, column);
}

std::string VariantValueTableData::toText(const std::string& separator) const
{
    std::string text = error.isError() ? "Error: " + error.message() + "\n" : std::string();
    for (std::size_t column = 0; column < columns.size(); ++column)
        text += separator + getColumnName(column);
    text += columns.empty() ? separator + "\n" : "\n";
    for (std::size_t row = 0; row < rows(); ++row) {
        text += getRowName(row);
        for (std::size_t column = 0; column < columns.size(); ++column)
            text += separator + cellText(getCell(row, column));
        text += "\n";
    }
    return text;
}

std::string VariantValueTableData::toHtml() const
{
    std::string html;
    if (error.isError())
        html += "<h4><font color=\"#FFFF00\">Error: " + escaped(error.message()) + "</font></h4>\n";
    if (!title.empty())
        html += "<h3>" + escaped(title) + "</h3>";
    if (rows() == 0)
        return html;
    html += "<html>\n<table border='0' width='100%'><tr><th></th>";
    for (std::size_t column = 0; column < columns.size(); ++column)
        html += "<th>" + headerCell(getColumnName(column)) + "</th>";
    html += "</tr>\n";
    for (std::size_t row = 0; row < rows(); ++row) {
        html += "<tr><td>" + escaped(getRowName(row)) + "</td>";
        for (std::size_t column = 0; column < columns.size(); ++column) {
            const auto [prefix, suffix] = getColumnDecoration(column);
            html += "<td>" + prefix + escaped(cellText(getCell(row, column))) + suffix + "</td>";
        }
        html += "</tr>\n";
    }
    return html + "</table>\n</html>\n";
}

}
