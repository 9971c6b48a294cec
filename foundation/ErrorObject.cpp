#include "foundation/ErrorObject.h"

namespace Kova
{

ErrorObject::ErrorObject(std::string name, Origin origin) : m_name(std::move(name)), m_origin(origin) {}

std::string ErrorObject::prefix() const
{
    const char* origin = m_origin == Origin::None ? "" : m_origin == Origin::Device ? "DEVICE::" : "UNKNOWN::";
    return origin + m_name + "::";
}

}
