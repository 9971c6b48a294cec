#include "foundation/ElementIdHashedString.h"

#include <utility>

namespace Kova
{

ElementIdHashedString::ElementIdHashedString(std::string first, std::string second)
    : m_first(std::move(first)), m_second(std::move(second))
{
    computeHash();
}

void ElementIdHashedString::setSecond(std::string second)
{
    m_second = std::move(second);
    computeHash();
}

std::string ElementIdHashedString::toString() const
{
    return "ElementID(" + m_first + ":" + m_second + ")";
}

void ElementIdHashedString::computeHash()
{
    m_hash = 5381;
    for (const std::string* text : {&m_first, &m_second})
        for (const char c : *text)
            m_hash = m_hash * 33 + static_cast<std::uint32_t>(static_cast<signed char>(c));
}

}
