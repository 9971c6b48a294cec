/*
 * Describes port data by a kind and, where that is `Value`, by a second kind for the value; two
 * types are equal only if both agree.
 */
#pragma once

#include <string>

namespace Kova
{

/// The kind of data on a port.
class DataType
{
public:
    // `toString` uses these numbers as indexes, so a new entry needs its text at the same place.
    enum Kind
    {
        Image16,
        FloatImage,
        DoubleImage,
        HalfImage,
        Texture,
        Cuda,
        CudaImage,
        Value,
        Invalid
    };
    enum ValueKind
    {
        None,
        Boolean,
        Double,
        Doubles,
        DoublePairs,
        Table,
        Bytes,
        Words,
        Histogram
    };

    DataType(Kind kind) : m_kind(kind) {}
    DataType(ValueKind valueKind) : m_kind(Value), m_valueKind(valueKind) {}

    Kind kind() const { return m_kind; }
    ValueKind valueKind() const { return m_valueKind; }
    std::string toString() const;

    // `DataType(Value)` has the value kind `None` and so differs from `DataType(Double)`.
    bool operator==(const DataType& other) const { return m_kind == other.m_kind && m_valueKind == other.m_valueKind; }
    bool operator!=(const DataType& other) const { return !(*this == other); }

private:
    Kind m_kind;
    ValueKind m_valueKind = None;
};

}
