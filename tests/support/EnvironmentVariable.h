/*
 * Sets an environment variable, over any value it had, and removes it at the end.
 */
#pragma once

#include <cstdlib>
#include <string>

namespace Kova::test
{

/// Is set while it lives.
class EnvironmentVariable
{
public:
    EnvironmentVariable(const char* name, const std::string& value) : m_name(name) { setenv(name, value.c_str(), 1); }
    EnvironmentVariable(const EnvironmentVariable&) = delete;
    EnvironmentVariable& operator=(const EnvironmentVariable&) = delete;
    ~EnvironmentVariable() { unsetenv(m_name); }

private:
    // Only the pointer is kept, so the name must outlive the object.
    const char* m_name;
};

}
