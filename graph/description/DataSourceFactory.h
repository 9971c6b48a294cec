#pragma once

#include "foundation/ErrorObject.h"
#include "graph/description/DataSourcePluginManager.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace Kova
{

/// Makes the data sources that descriptions name, and keeps the parameters that descriptions have given to them. A
/// data source turns the text of a node's parameter, such as the name of a LUT, into the value that the node gets.
class DataSourceFactory : public ErrorObject
{
public:
    using Parameters = std::vector<std::pair<std::string, std::string>>;

    /// Owns a source, and gives it back to its plug-in when it is destroyed. It must not outlive the factory.
    struct Instance
    {
        std::string sourceName;
        std::unique_ptr<DataSource, std::function<void(DataSource*)>> source;
    };

    explicit DataSourceFactory(const DataSourcePluginManager& plugins)
        : ErrorObject("DataSourceFactory"), m_plugins(plugins)
    {}

    /// The result's `source` is null where there is no plug-in of that name, or it has no source for the parameter.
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
