#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace KovaCryptography
{

// Keeps a name out of a plain search through the library. It protects nothing.

using CipherKey = std::array<std::uint32_t, 4>;

/// XXTEA, in place.
void xxteaDecrypt(std::vector<std::uint32_t>& words, const CipherKey& key);
/// Little-endian words; throws where the bytes do not fill them.
std::string decryptData(const CipherKey& key, const std::string& data);

/// 32 hexadecimal digits, with or without "0x" in front.
CipherKey parseKeyString(const std::string& text);

/// A text whose letters and digits are rotated, by `increment` places more from each character to the next.
struct IncRot13KeyStore
{
    std::string stored;
    int base;
    int increment;

    std::string key() const;
};

/// The name of the environment variable that relaxes the check of the downscale factor.
std::string decipherStoredName();

}
