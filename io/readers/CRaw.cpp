/*
 * Reads headerless pixel data whose layout comes wholly from the caller's parameters. Opening
 * works out the size those parameters imply, splits the path into directory and name, and holds an
 * existing file against that size before an accessor is opened on it. Reading first checks the
 * image against the parameters, then fetches one line at a time as a memory block, unpacks it to
 * 16-bit samples and hands it to the mapper that fills the planes. The inner steps throw, and the
 * public methods turn that into returned errors.
 */
#include "io/readers/CRaw.h"

#include "io/files/FtpUrl.h"
#include "io/readers/FileLocation.h"
#include "io/readers/samples/PlaneMapper.h"
#include "io/readers/samples/SampleStream.h"

#include <limits>

namespace Kova
{

using namespace Strak;

namespace
{

/// Throws for more than a file can hold.
std::uint32_t expectedFileSize(const CRaw::Parameters& raw)
{
    constexpr std::uint64_t largestFile = std::numeric_limits<int>::max();
    std::uint64_t bits = 1;
    bool overflows = false;
    // Four 32-bit factors can exceed 64 bits, so each product is checked. 100 x 10 pixels with 3
    // channels of 16 bits give 48000 bits, or 6000 bytes, to which the header is added.
    for (const std::uint32_t factor : {raw.width, raw.height, raw.channels, raw.bits})
        overflows |= __builtin_mul_overflow(bits, factor, &bits);
    if (overflows || raw.headerSize + bits / 8 > largestFile)
        throw ErrorValue("The RAW parameters describe a file of 2 GiB or more.");
    return static_cast<std::uint32_t>(raw.headerSize + bits / 8);
}

}

CRaw::CRaw(const Parameters& parameters) : ErrorObject("CRaw"), m_parameters(parameters) {}

ErrorValue CRaw::open(const std::string& path, const std::string& mode)
{
    const Parameters& raw = m_parameters;
    if (raw.width == 0 || raw.height == 0 || raw.channels == 0 || raw.bits == 0)
        return ErrorValue("RAW parameters were not all set (%ld x %ld x%ld x %ld).", raw.width, raw.height,
                          raw.channels, raw.bits);
    // An empty mode is refused here as well, since its first character reads as the terminating
    // null.
    if (mode[0] != 'r' && mode[0] != 'w')
        return ErrorValue("Invalid file access mode '%s'", mode);
    logDebug("Open: fileAccessor=0x%p, fileName '%s', mode '%s'", static_cast<const void*>(nullptr),
             withoutUserInformation(path), mode);

    // Set before openFile runs, because the URL and the accessor are opened for reading or writing
    // according to it.
    m_isForWriting = mode[0] == 'w';
    ErrorValue result = asResult([&] { openFile(path); });
    if (result.isError())
        logError("%s", result.message());
    return result.addContext("Failed to open file '%s' in mode '%s' : %s.", m_fileName, mode, result.message());
}

void CRaw::openFile(const std::string& path)
{
    // Logs the detailed cause of a failed step, but throws only the step's own text, which is what
    // the caller of open gets to see.
    const auto step = [&](const char* failure, auto&& work) {
        if (const ErrorValue cause = asResult(work); cause.isError()) {
            logError("%s", cause.message());
            throw ErrorValue(failure);
        }
    };
    const FileLocation location(path);
    m_fileName = location.name;
    // The previous accessor works on the same file system, so it has to be closed before another
    // URL is opened there.
    step("Could not close previous file.", [&] { return close(); });
    m_accessor = std::make_unique<BufferedMemBlockFileAccessor>(&m_fileSystem, Memory::StandardMemAllocator());
    step("Could not OpenUrl.",
         [&] { return m_fileSystem.openUrl(location.directory, m_isForWriting, FileSystem::fullAccess); });
    step("Could not open file accessor", [&] { return openAccessor(); });
}

ErrorValue CRaw::openAccessor()
{
    const std::uint32_t size = expectedFileSize(m_parameters);
    if (m_isForWriting) {
        // Closing the accessor would empty the file, and there is nothing to put in its place.
        if (m_fileSystem.exists(m_fileName))
            return {};
    } else {
        std::uint32_t realSize = 0;
        m_fileSystem.fileGetFileSize(m_fileName, &realSize).throwIfError();
        // A longer file is accepted; the accessor is then opened for just the bytes that the
        // parameters account for.
        if (realSize < size)
            return ErrorValue("The file has %d bytes, the RAW parameters need %d.", realSize, size);
    }
    return m_accessor->open(m_fileName, size, true, m_isForWriting ? FileSystem::Write : FileSystem::Read,
                            FileSystem::fullAccess);
}

ErrorValue CRaw::close()
{
    // The accessor is closed and destroyed while its file system still has the URL open. With no
    // accessor, as on a second close, the result is a success.
    const ErrorValue result = m_accessor ? m_accessor->close() : ErrorValue();
    m_accessor.reset();
    m_fileSystem.closeUrl();
    return result;
}

ErrorValue CRaw::read(Image& image)
{
    // Refusals go back unlogged; only failures of the reading itself are logged.
    if (ErrorValue refusal = asResult([&] { checkRead(image); }); refusal.isError())
        return refusal;
    const ErrorValue result = asResult([&] { readLines(image); });
    if (result.isError())
        logError("%s", result.message());
    return result;
}

void CRaw::checkRead(const Image& image) const
{
    const Parameters& raw = m_parameters;
    if (raw.channels != static_cast<std::uint32_t>(image.planeCount()))
        throw ErrorValue("Not same number of channels (%d != %d).", raw.channels, image.planeCount());
    if (isBigEndian() && raw.bits != 8 && raw.bits != 16)
        throw ErrorValue("non-native byte order is currently supported for 16 bit data only");
    // Leaves 1, 2, 4, 8 and 16: 16 % 12 is 4 and 16 % 32 is 16, so both are refused. The test for
    // 0 has to come first, as it prevents a division by zero.
    if (raw.bits == 0 || 16 % raw.bits != 0)
        throw ErrorValue("RAW samples of %d bits are not supported.", raw.bits);
    // This also guarantees that width and height fit the casts to int in readLines, since neither
    // can exceed the image's own.
    if (std::int64_t{image.cols()} < raw.width || std::int64_t{image.rows()} < raw.height)
        throw ErrorValue("The image (%d x %d) is smaller than the RAW file (%d x %d).", image.cols(), image.rows(),
                         raw.width, raw.height);
    if (!m_accessor || m_isForWriting)
        throw ErrorValue("No file is open for reading.");
}

void CRaw::readLines(Image& image)
{
    constexpr int maxChannels = 4;
    const int channels = image.planeCount();
    if (channels > maxChannels)
        throw ErrorValue("Raw importer internal error: wrong count of linepointers (%ld != %ld).", maxChannels,
                         channels);
    const int width = static_cast<int>(m_parameters.width);
    const int bits = static_cast<int>(m_parameters.bits);
    const PlaneMapper mapper(image, channels, {channels}, nullptr);

    // A line has whole bytes, rounded down; the samples that this cuts off are 0.
    std::vector<std::uint16_t> line(std::size_t{m_parameters.width} * channels);
    // Ten samples of 1 bit in one channel give 10 / 8 = 1 byte, which holds 8 samples; the last 2
    // of the line stay 0.
    const std::size_t lineSize = line.size() * bits / 8;
    const std::size_t stored = lineSize * 8 / bits;
    for (int y = 0; y < static_cast<int>(m_parameters.height); ++y) {
        unsigned char* block = nullptr;
        m_accessor->getMemBlock(block, m_parameters.headerSize + y * lineSize, lineSize)
            .addContext("Failed to get file mem block")
            .throwIfError();
        SampleStream stream({block, lineSize, isBigEndian() ? ByteView::Order::Big : ByteView::Order::Little}, bits);
        // Copied out before the block is released, because the stream works on the block's memory.
        std::copy_n(stream.read(0, stored), stored, line.begin());
        m_accessor->releaseMemBlock();
        mapper.storeLine(line.data(), width, {y});
    }
}

}
