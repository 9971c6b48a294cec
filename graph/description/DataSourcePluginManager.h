#pragma once

#include "foundation/ErrorObject.h"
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
class DataSourcePluginManager : public ErrorObject
{
public:
    struct PluginRecord
    {
        std::string libraryName;
        void* module = nullptr; ///< from dlopen, where the plug-in has come from a library
        bool isLoaded = false;
        int referenceCount = 0;
        std::unique_ptr<DataSourcePlugin> instance;
        void (*destroy)(DataSourcePlugin*) = nullptr; ///< in place of delete
    };

    DataSourcePluginManager() : ErrorObject("DataSourcePluginManager") {}
    ~DataSourcePluginManager() override;

    /// Replaces any of that name. The record has one reference; whoever has loaded a library enters it there.
    PluginRecord& registerPlugin(const std::string& name, std::unique_ptr<DataSourcePlugin> plugin);
    /// Null where none is loaded.
    DataSourcePlugin* getPlugin(const std::string& name) const;
    /// Gives up one reference; with the last go the instance and its library.
    void freePlugin(PluginRecord& record) const;

private:
    void unload(PluginRecord& record) const;

    std::map<std::string, PluginRecord> m_plugins;
};

}
