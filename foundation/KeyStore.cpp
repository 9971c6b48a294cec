#include "foundation/KeyStore.h"

#include "foundation/ByteView.h"
#include "foundation/ErrorValue.h"

#include <charconv>

namespace KovaCryptography
{
using Kova::ErrorValue;

namespace
{

/// Turns a character back within the `count` characters from `first` on; others stay.
char rotated(char c, char first, int count, int places)
{
    return c < first || c >= first + count ? c
                                           : static_cast<char>(first + ((c - first - places) % count + count) % count);
}

char rotatedLetter(char c, int places)
{
    return rotated(rotated(c, 'a', 26, places), 'A', 26, places);
}

}

void xxteaDecrypt(std::vector<std::uint32_t>& words, const CipherKey& key)
{
    constexpr std::uint32_t delta = 0x9e3779b9;
    const std::size_t count = words.size();
    if (count == 0)
        return;
    std::uint32_t next = words[0];
    for (auto sum = static_cast<std::uint32_t>(6 + 52 / count) * delta; sum != 0; sum -= delta) {
        const std::uint32_t e = sum >> 2 & 3;
        for (std::size_t p = count; p-- > 0;) {
            const std::uint32_t before = words[p > 0 ? p - 1 : count - 1];
            next = words[p] -= ((before >> 5 ^ next << 2) + (next >> 3 ^ before << 4)) ^
                               ((sum ^ next) + (key.words[(p & 3) ^ e] ^ before));
        }
    }
}

std::string decryptData(const CipherKey& key, const std::string& data)
{
    if (!key.isValid)
        throw ErrorValue("refusing to decrypt data: key is not valid");
    if (data.size() % 4 != 0)
        throw ErrorValue("refusing to decrypt data of %d bytes since this is not a multiple of 32bit words",
                         data.size());
    const Kova::ByteView bytes(data.data(), data.size());
    std::vector<std::uint32_t> words;
    for (std::size_t i = 0; i < data.size(); i += 4)
        words.push_back(bytes.read<std::uint32_t>(i));
    xxteaDecrypt(words, key);
    std::string result;
    for (const std::uint32_t word : words)
        for (int shift = 0; shift < 32; shift += 8)
            result += static_cast<char>(word >> shift);
    return result;
}

CipherKey parseKeyString(const std::string& text)
{
    const std::string digits = text.substr(text.compare(0, 2, "0x") == 0 ? 2 : 0);
    if (digits.size() != 32)
        throw ErrorValue("incorrect key string size %d, must be 32 or 34", text.size());
    CipherKey key{{}, true};
    const char* group = digits.data();
    for (std::uint32_t& word : key.words) {
        if (std::from_chars(group, group + 8, word, 16).ptr != group + 8)
            throw ErrorValue("incorrect key string: contains invalid number");
        group += 8;
    }
    return key;
}

std::string Rot13KeyStore::key() const
{
    std::string result = m_stored;
    for (char& c : result)
        c = rotatedLetter(c, 13);
    return result;
}

std::string IncRot13KeyStore::key() const
{
    std::string result = m_stored;
    int places = m_base;
    for (char& c : result) {
        c = rotated(rotatedLetter(c, places), '0', 10, places);
        places += m_increment;
    }
    return result;
}

CipherKey getKey(const KeyStore& store)
{
    const std::string text = store.key();
    if (text.empty())
        throw ErrorValue("missing key");
    if (store.length() != 18 || text.compare(0, 2, "0y") != 0)
        return parseKeyString(text);
    const Kova::ByteView bytes(text.data() + 2, 16);
    CipherKey key{{}, true};
    for (std::size_t i = 0; i < key.words.size(); ++i)
        key.words[i] = bytes.read<std::uint32_t>(4 * i);
    return key;
}

std::string decipherStoredName()
{
    static const IncRot13KeyStore store{"l7q49216g3799u96dljq2s6zd111pvx0", 7, 3};
    static const std::string name("\x6e\xd2\xdb\x0a\x49\x78\xfd\xb8\x18\x9e\xfd\x6e\x76\xdb\x59\x34"
                                  "\x77\x05\x23\xd3\x72\x89\x4e\x49\x23\x14\x21\xab",
                                  28);
    try {
        return decryptData(getKey(store), name).c_str();
    } catch (const ErrorValue& error) {
        throw ErrorValue(1900, "Failed: %s", error.message());
    }
}

}
