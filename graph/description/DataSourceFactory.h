#pragma once

#include "foundation/ErrorObject.h"
#include "io/sequence/DataSourcePluginManager.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace Kova
{

/// Makes the data sources that descriptions name, and keeps the parameters that descriptions have given to them.
class DataSourceFactory : public ErrorObject
{
public:
    using Parameters = std::vector<std::pair<std::string, std::string>>;

    /// A source in use. It goes back to its plug-in when this ends, which must be before the factory's end.
    struct Instance
    {
        std::string sourceName;
        std::unique_ptr<DataSource, std::function<void(DataSource*)>> source;
    };

    explicit DataSourceFactory(const DataSourcePluginManager& plugins)
        : ErrorObject("DataSourceFactory"), m_plugins(plugins)
    {}

    /// Its source is null where no plug-in of that name serves the parameter.
    Instance createDataSource(const std::string& pluginName, const std::string& parameterName,
                              const std::string& sourceName) const;
    ErrorValue releaseDataSource(const std::string& pluginName, const std::string& sourceName,
                                 std::unique_ptr<DataSource> source) const;

    /// Parameters stay when another description is loaded.
    Parameters& parametersOf(const std::string& sourceName) { return m_parameters[sourceName]; }

private:
    const DataSourcePluginManager& m_plugins;
    std::map<std::string, Parameters> m_parameters;
};

}
