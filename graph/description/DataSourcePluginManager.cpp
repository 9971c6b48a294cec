#include "graph/description/DataSourcePluginManager.h"

#include <dlfcn.h>

namespace Kova
{

DataSourcePluginManager::~DataSourcePluginManager()
{
    for (auto& [name, record] : m_plugins)
        unload(record);
}

DataSourcePluginManager::PluginRecord& DataSourcePluginManager::registerPlugin(const std::string& name,
                                                                               std::unique_ptr<DataSourcePlugin> plugin)
{
    PluginRecord& record = m_plugins[name];
    unload(record);
    record.instance = std::move(plugin);
    record.isLoaded = true;
    record.referenceCount = 1;
    return record;
}

DataSourcePlugin* DataSourcePluginManager::getPlugin(const std::string& name) const
{
    const auto found = m_plugins.find(name);
    return found != m_plugins.end() && found->second.isLoaded ? found->second.instance.get() : nullptr;
}

void DataSourcePluginManager::freePlugin(PluginRecord& record) const
{
    if (--record.referenceCount < 1)
        unload(record);
}

void DataSourcePluginManager::unload(PluginRecord& record) const
{
    // The instance goes first: its code lies in the library.
    if (record.instance && record.destroy)
        record.destroy(record.instance.release());
    record.instance.reset();
    if (const int code = record.module ? dlclose(record.module) : 0; code != 0)
        logWarning("freePlugin: FreeLibrary returned %d: %s", 0,
                   formatString("Failed with error %d: %s", code, dlerror()));
    record.module = nullptr;
    record.isLoaded = false;
    record.destroy = nullptr;
}

}
