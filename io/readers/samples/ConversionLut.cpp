/*
 * Makes the tables that turn file samples into 16-bit values. Those for the full range are
 * computed once for each bit depth and kept under a mutex for later callers, while a LUT file
 * gives a new object on each call.
 */
#include "io/readers/samples/ConversionLut.h"

#include "foundation/lut/SKlut.h"

#include <mutex>

namespace Kova::Strak
{

std::shared_ptr<const ConversionLut> ConversionLut::fullRange(int bits)
{
    static std::mutex mutex;
    static std::shared_ptr<const ConversionLut> luts[maxBits];

    const std::lock_guard<std::mutex> lock(mutex);
    std::shared_ptr<const ConversionLut>& lut = luts[bits - 1];
    if (!lut) {
        const std::uint32_t largest = (1u << bits) - 1;
        std::vector<std::uint16_t> entries(largest + 1);
        // Adding largest / 2 rounds to the nearest value: with 2 bits, sample 1 gives (65535 + 1)
        // / 3 = 21845. Even with 16 bits the sum stays below 2^32.
        for (std::uint32_t sample = 0; sample <= largest; ++sample)
            entries[sample] = static_cast<std::uint16_t>((65535 * sample + largest / 2) / largest);
        lut = std::make_shared<ConversionLut>(std::move(entries), largest + 1);
    }
    return lut;
}

std::shared_ptr<const ConversionLut> ConversionLut::fromFile(const std::string& path, int bits)
{
    SK3ChanLut<std::uint32_t> table(1u << bits);
    table.readFile(path, LutFormat::Automatic, LutSource::Cache).throwIfError();
    if (table.isEmpty() || table.channels() != 3)
        throw ErrorValue("LUT file '%s' does not hold three channels.", path);
    // The address of channel 3 serves as the end of the three channels, which lie one after the
    // other.
    return std::make_shared<ConversionLut>(std::vector<std::uint16_t>(table.channel(0), table.channel(3)),
                                           table.depth());
}

}
