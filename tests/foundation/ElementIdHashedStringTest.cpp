/*
 * Checks that an id hashes its two texts as if joined, and renews the hash when one changes.
 */
#include "foundation/ElementIdHashedString.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(ElementIdHashedString, HashesBothTextsAsOne)
{
    // From 5381 on, the hash is multiplied by 33 and the next byte added: "a" gives 177670, "ab"
    // 5863208. Bytes count as signed, so \xC3 adds -61.
    const std::pair<ElementIdHashedString, std::uint32_t> cases[] = {{{"a", "b"}, 5863208},
                                                                     {{"ab", ""}, 5863208},
                                                                     {{"", ""}, 5381},
                                                                     {{"*", "*"}, 5861337},
                                                                     {{"DownScale", "DownScale"}, 2651949637},
                                                                     {{"\xC3\xA9", ""}, 5857809}};
    for (const auto& [id, hash] : cases)
        EXPECT_EQ(id.hash(), hash) << id.toString();
    ElementIdHashedString renamed("a", "c");
    renamed.setSecond("b");
    EXPECT_TRUE(renamed.hasSameTexts(cases[0].first));
    EXPECT_EQ(renamed.hash(), 5863208u);
}

}
