/*
 * Checks when a registered data source plugin is destroyed and by whom. Each plugin adds a word to
 * a shared text, so the text shows both the number and the order of the deletions.
 */
#include "graph/description/DataSourcePluginManager.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(DataSourcePluginManager, DestroysAPluginWithItsLastReference)
{
    struct Plugin : DataSourcePlugin
    {
        explicit Plugin(std::string& text) : ends(text) {}
        ~Plugin() override { ends += "deleted "; }
        std::unique_ptr<DataSource> createDataSource(const std::string&) override { return nullptr; }
        // Refers to the test's text, which has to outlive the manager.
        std::string& ends;
    };
    std::string ends;
    {
        DataSourcePluginManager manager;
        auto& shared = manager.registerPlugin("shared", std::make_unique<Plugin>(ends));
        shared.referenceCount = 2;
        // The first call only lowers the count from 2 to 1; the second one destroys the plugin.
        manager.freePlugin(shared);
        EXPECT_NE(manager.getPlugin("shared"), nullptr);
        manager.freePlugin(shared);
        EXPECT_EQ(manager.getPlugin("shared"), nullptr);
        EXPECT_EQ(ends, "deleted ");

        // A custom destroy function takes over the deletion, so it has to delete the plugin
        // itself. It runs when the manager goes out of scope.
        manager.registerPlugin("foreign", std::make_unique<Plugin>(ends)).destroy = [](DataSourcePlugin* plugin) {
            static_cast<Plugin*>(plugin)->ends += "handed back ";
            delete plugin;
        };
    }
    EXPECT_EQ(ends, "deleted handed back deleted ");
}

}
