#include "foundation/metadata/MetaDataMap.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(MetaDataMap, SharesUntilOneWrites)
{
    MetaDataMap first;
    first.set("iso", 400);
    MetaDataMap second = first;
    second.set("iso", 800);
    second.set("name", std::string("clip"));
    EXPECT_EQ(first.get<int>("iso"), 400);
    EXPECT_EQ(second.get<int>("iso"), 800);
    EXPECT_EQ(first.count("name"), 0u);
    second = first;
    first.clear();
    EXPECT_EQ(second.get<int>("iso"), 400);
    EXPECT_EQ(first.get<int>("iso"), 0);
    EXPECT_EQ(second.erase("iso"), 1u);
    EXPECT_EQ(second.erase("iso"), 0u);
    second.set("iso", 1.5);
    EXPECT_THROW(second.get<int>("iso"), ErrorValue);
}

}
