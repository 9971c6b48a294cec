#pragma once

#include "foundation/ErrorValue.h"

#include <map>
#include <memory>
#include <string>

#include <boost/any.hpp>

namespace Kova
{

/// Turns the text of a node parameter into the value that the node gets.
class DataSource
{
public:
    virtual ~DataSource() = default;
    virtual void setParameter(const std::string& name, const std::string& value) = 0;
    virtual boost::any valueFor(const std::string& text) = 0;
};

class DataSourcePlugin
{
public:
    virtual ~DataSourcePlugin() = default;
    virtual std::unique_ptr<DataSource> createDataSource(const std::string& parameterName) = 0;
    /// Takes back a source that is no longer used.
    virtual ErrorValue releaseDataSource(std::unique_ptr<DataSource> /*source*/) { return {}; }
};

/// The data sources by the node type that they serve. The library itself registers none.
class DataSourcePluginManager
{
public:
    void registerPlugin(const std::string& name, std::unique_ptr<DataSourcePlugin> plugin)
    {
        m_plugins[name] = std::move(plugin);
    }
    /// Null where there is none.
    DataSourcePlugin* getPlugin(const std::string& name) const
    {
        const auto found = m_plugins.find(name);
        return found == m_plugins.end() ? nullptr : found->second.get();
    }

private:
    std::map<std::string, std::unique_ptr<DataSourcePlugin>> m_plugins;
};

}
