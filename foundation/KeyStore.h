#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace KovaCryptography
{

// Keeps a name out of a plain search through the library. It protects nothing.

struct CipherKey
{
    std::array<std::uint32_t, 4> words{};
    bool isValid = false;
};

/// XXTEA, in place.
void xxteaDecrypt(std::vector<std::uint32_t>& words, const CipherKey& key);
/// Little-endian words; throws where the key is not valid or the bytes do not fill them.
std::string decryptData(const CipherKey& key, const std::string& data);

/// 32 hexadecimal digits, with or without "0x" in front.
CipherKey parseKeyString(const std::string& text);

/// Holds the text of a key in some disguise.
class KeyStore
{
public:
    explicit KeyStore(std::string stored) : m_stored(std::move(stored)) {}
    virtual ~KeyStore() = default;

    std::size_t length() const { return m_stored.size(); }
    /// Empty where there is none.
    virtual std::string key() const = 0;

protected:
    std::string m_stored;
};

/// No disguise.
class UnsecureKeyStore : public KeyStore
{
public:
    using KeyStore::KeyStore;
    std::string key() const override { return m_stored; }
};

/// Letters are rotated by 13 places.
class Rot13KeyStore : public KeyStore
{
public:
    using KeyStore::KeyStore;
    std::string key() const override;
};

/// Letters and digits are rotated, by `increment` places more from each character to the next.
class IncRot13KeyStore : public KeyStore
{
public:
    IncRot13KeyStore(std::string stored, int base, int increment)
        : KeyStore(std::move(stored)), m_base(base), m_increment(increment)
    {}
    std::string key() const override;

private:
    int m_base;
    int m_increment;
};

/// The store's text is a key string, or "0y" and the sixteen bytes of the key. Throws where it is neither.
CipherKey getKey(const KeyStore& store);

/// The name of the environment variable that relaxes the check of the downscale factor.
std::string decipherStoredName();

}
