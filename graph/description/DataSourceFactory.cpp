#include "graph/description/DataSourceFactory.h"

namespace Kova
{

DataSourceFactory::Instance DataSourceFactory::createDataSource(const std::string& pluginName,
                                                                const std::string& parameterName,
                                                                const std::string& sourceName) const
{
    Instance instance{sourceName, {nullptr, [this, pluginName, sourceName](DataSource* source) {
                                       releaseDataSource(pluginName, sourceName, std::unique_ptr<DataSource>(source));
                                   }}};
    if (DataSourcePlugin* plugin = m_plugins.getPlugin(pluginName))
        instance.source.reset(plugin->createDataSource(parameterName).release());
    return instance;
}

ErrorValue DataSourceFactory::releaseDataSource(const std::string& pluginName, const std::string& sourceName,
                                                std::unique_ptr<DataSource> source) const
{
    DataSourcePlugin* plugin = m_plugins.getPlugin(pluginName);
    if (!plugin)
        return {};
    logDebug("releaseDataSource: releasing data source %s/%s", pluginName, sourceName);
    return asResult([&] { return plugin->releaseDataSource(std::move(source)); });
}

}
