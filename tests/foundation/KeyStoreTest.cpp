/*
 * Checks XXTEA decryption, the parsing of key strings, and the stores that keep a key with its
 * letters and digits rotated. getKey takes the text from a store and makes it into the words that
 * decryptData needs.
 */
#include "foundation/KeyStore.h"

#include "foundation/ErrorValue.h"

#include <gtest/gtest.h>

namespace KovaCryptography
{
using Kova::asResult;

TEST(KeyStore, DeciphersXxtea)
{
    // Two words are the fewest that XXTEA works on.
    std::vector<std::uint32_t> words{0x053704ab, 0x575d8c80};
    xxteaDecrypt(words, {});
    EXPECT_EQ(words, (std::vector<std::uint32_t>{0, 0}));

    words = {0x03d1b8dd, 0xeb9c1e51, 0x68298fa1, 0x065de57a, 0x4e4c752f, 0x96b14f6b, 0x26ea84a6};
    xxteaDecrypt(words, parseKeyString("0x03020100070605040b0a09080f0e0d0c"));
    EXPECT_EQ(words, (std::vector<std::uint32_t>{0, 1, 2, 3, 4, 5, 6}));

    EXPECT_EQ(decryptData({{}, true}, ""), "");
    EXPECT_EQ(asResult([] { decryptData({}, "1234"); }).message(), "refusing to decrypt data: key is not valid");
    EXPECT_EQ(asResult([] {
                  decryptData({{}, true}, "123456");
              }).message(),
              "refusing to decrypt data of 6 bytes since this is not a multiple of 32bit words");
}

TEST(KeyStore, RefusesFaultyKeys)
{
    EXPECT_EQ(asResult([] { parseKeyString("0x" + std::string(31, '0')); }).message(),
              "incorrect key string size 33, must be 32 or 34");
    // 10 + 1 + 21 characters make the accepted length of 32, so it is the "g" that is refused.
    EXPECT_EQ(asResult([] { parseKeyString(std::string(10, '0') + "g" + std::string(21, '0')); }).message(),
              "incorrect key string: contains invalid number");
}

TEST(KeyStore, RotatesLettersAndDigits)
{
    EXPECT_EQ((IncRot13KeyStore{"aZ9-", 0, 0}.key()), "aZ9-");
    // The shift starts at 1 and grows by 30 with each character, "-" included: b less 1 is a, A
    // less 31 is V, 0 less 61 is 9, b less 121 is k.
    EXPECT_EQ((IncRot13KeyStore{"bA0-b", 1, 30}.key()), "aV9-k");
    EXPECT_EQ(Rot13KeyStore("aZ9-n").key(), "nM9-a");
}

TEST(KeyStore, TakesKeysAsDigitsOrAsBytes)
{
    // After "0y" the characters are the key's bytes, the first lowest in its word: "ABCD" is
    // 44434241.
    const CipherKey key = getKey(UnsecureKeyStore("0yABCDEFGHIJKLMNOP"));
    EXPECT_TRUE(key.isValid);
    EXPECT_EQ(key.words, getKey(Rot13KeyStore("0k44434241484746454p4o4n49504s4r4q")).words);
    EXPECT_EQ(asResult([] { getKey(UnsecureKeyStore("")); }).message(), "missing key");
}

TEST(KeyStore, KnowsItsName)
{
    EXPECT_EQ(decipherStoredName(), "KOVARAW_DOWNSCALE_CHECK");
}

}
