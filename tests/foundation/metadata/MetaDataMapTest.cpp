/*
 * Checks that copies of a MetaDataMap share their contents until one of them writes, and that
 * get() gives 0 for a missing int but throws for a value of another type. The second test counts
 * how often the contents are duplicated, through a value that notes each copy of itself.
 */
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

TEST(MetaDataMap, NeverWritesWhereACopyHasRead)
{
    struct Counted
    {
        explicit Counted(int& counter) : copies(&counter) {}
        Counted(const Counted& other) : copies(other.copies) { ++*copies; }
        int* copies;
    };
    int copies = 0;
    MetaDataMap original, assigned;
    original.set("counted", Counted(copies));
    // Of two writes in a row only the first may duplicate the contents; after it the map has its
    // own.
    const auto copiesOfTwoWrites = [&](MetaDataMap& map) {
        copies = 0;
        map.set("frame", 1);
        map.erase("frame");
        return copies;
    };
    EXPECT_EQ(copiesOfTwoWrites(original), 0);
    // The other holder is gone each time, but it could have been another thread's.
    EXPECT_EQ(MetaDataMap(original).count("counted"), 1u);
    EXPECT_EQ(copiesOfTwoWrites(original), 1);
    assigned.set("own", 1);
    assigned = original;
    MetaDataMap constructed = original;
    original.clear();
    EXPECT_EQ(copiesOfTwoWrites(assigned), 1);
    // By now constructed is the only holder left, yet it must still copy once.
    EXPECT_EQ(copiesOfTwoWrites(constructed), 1);
}

}
