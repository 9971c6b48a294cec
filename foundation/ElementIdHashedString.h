#pragma once

#include <cstdint>
#include <string>

namespace Kova
{

/// Names a node (type and name) or a port (node and port name). Maps order by the hash, which does not tell where the
/// first text ends: "a", "b" and "ab", "" are one identifier.
class ElementIdHashedString
{
public:
    /// A placeholder, equal to no identifier that was built from texts.
    ElementIdHashedString() = default;
    ElementIdHashedString(std::string first, std::string second);

    const std::string& first() const { return m_first; }
    const std::string& second() const { return m_second; }
    std::uint32_t hash() const { return m_hash; }
    void setSecond(std::string second);
    std::string toString() const;

    /// Whether the texts are the same too. Equal hashes with different texts are a collision, which holders refuse.
    bool hasSameTexts(const ElementIdHashedString& other) const
    {
        return m_first == other.m_first && m_second == other.m_second;
    }
    bool operator==(const ElementIdHashedString& other) const { return m_hash == other.m_hash; }
    bool operator!=(const ElementIdHashedString& other) const { return m_hash != other.m_hash; }
    bool operator<(const ElementIdHashedString& other) const { return m_hash < other.m_hash; }

private:
    void computeHash();

    std::uint32_t m_hash = 0;
    std::string m_first;
    std::string m_second;
};

}
