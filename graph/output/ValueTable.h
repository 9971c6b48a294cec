#pragma once

#include "foundation/ErrorValue.h"

#include <string>
#include <utility>
#include <variant>
#include <vector>

namespace Kova
{

/// A value that can show itself as text.
class ValueDataBase
{
public:
    ValueDataBase() = default;
    ValueDataBase(const ValueDataBase&) = default;
    ValueDataBase& operator=(const ValueDataBase&) = default;
    virtual ~ValueDataBase() = default;

    virtual std::string getClassName() const { return "ValueDataBase"; }
    virtual std::string getDescription() const { return {}; }
    virtual std::string toText(const std::string& /*separator*/) const { return {}; }
    virtual std::string toHtml() const { return {}; }
};

/// A small result with named columns and rows, as a node can deliver it on a value port.
struct VariantValueTableData : ValueDataBase
{
    using Cell = std::variant<int, double, std::string>;
    using Column = std::variant<std::vector<int>, std::vector<double>, std::vector<std::string>>;
    using Decoration = std::pair<std::string, std::string>;

    std::string title;
    std::vector<std::string> columnNames;
    std::vector<std::string> rowNames;
    std::vector<Decoration> columnDecorations; ///< markup around the cells of a column in the HTML form
    std::vector<Column> columns;
    ErrorValue error; ///< shown ahead of the table

    void clear() { *this = {}; }
    std::size_t rows() const;
    /// Empty texts beyond the end.
    std::string getColumnName(std::size_t column) const;
    std::string getRowName(std::size_t row) const;
    Decoration getColumnDecoration(std::size_t column) const;
    /// Throws outside of the table.
    Cell getCell(std::size_t row, std::size_t column) const;

    std::string toText(const std::string& separator) const override;
    std::string toHtml() const override;
};

}
