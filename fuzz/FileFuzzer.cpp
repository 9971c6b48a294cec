#include "foundation/BasicLogger.h"
#include "foundation/File.h"
#include "foundation/Xml.h"
#include "foundation/lut/SKlut.h"
#include "foundation/memory/MemoryManager.h"
#include "fuzz/MemoryFile.h"
#include "io/files/FileSystemBgzFile.h"
#include "nodes/bayer/BayerXtcLuts.h"
#include "nodes/bayer/deadpixel/UserPixelMask.h"
#include "nodes/debayer/stored/DeBayerLUT.h"
#include "nodes/looks/OrvelLookFile.h"
#include "nodes/scale/multiphase/DownscaleReference.h"
#include "nodes/scale/multiphase/MultiphaseFilterSet.h"
#include "support/GraphRunner.h"
#include "support/TestImages.h"

#include <cstdlib>
#include <filesystem>

using namespace Kova;

namespace
{

/// The levels below a node that have children.
int depthBelow(const TiXmlNode& node)
{
    int depth = 0;
    for (const TiXmlNode* child = node.FirstChild(); child; child = child->NextSibling())
        if (!child->NoChildren())
            depth = std::max(depth, 1 + depthBelow(*child));
    return depth;
}

/// No text gets the parser deeper than the limit, not even one that fails in the end. Just below the limit, a few
/// hidden tags are enough to show it.
void checkXmlDepth(const std::string& text)
{
    std::string nested;
    for (int level = 2; level < maxXmlDepth; ++level)
        nested += "<a>";
    for (const std::string& whole : {text, nested + text}) {
        TiXmlDocument document;
        parseXml(document, whole);
        if (depthBelow(document) > maxXmlDepth)
            std::abort();
    }
}

template <class T>
void readLut(const std::string& path, LutFormat format)
{
    SKlut<T> adjusted(0, 0);
    adjusted.readFile(path, format, LutSource::Disk, true);
    SKlut<T> fixed(3, 16);
    fixed.readFile(path, format);
}

void readLuts(const std::string& path)
{
    for (const LutFormat format :
         {LutFormat::Automatic, LutFormat::IndexedText, LutFormat::Binary, LutFormat::Xml, LutFormat::LookXml})
    {
        readLut<std::uint16_t>(path, format);
        readLut<std::uint32_t>(path, format);
        readLut<float>(path, format);
    }
}

void readCrossTalkTable(const std::string& path)
{
    XtcIndexTable(BayerXtcLuts::loadFile(path), 256);
}

/// A set that can be read can be written, and read again.
void readFilterSet(const std::string& path)
{
    const MultiphaseFilterSet set = MultiphaseFilterSet::readFile(path);
    if (!set.check().isError())
        set.basePositions(100);
    MultiphaseFilterSet::readXml(set.writeXml());
}

/// The node scales a picture by whatever the file describes.
void scaleByFilterFile(const std::string& path)
{
    static test::GraphRunner graph;
    Image picture = test::noiseImage(1, 13, 16);
    // A large result is allowed, but takes minutes and shows nothing new.
    ImageShape result;
    asResult([&] { result = referenceShape(shapeOf(picture), MultiphaseFilterSet::readFile(path)); });
    if (result.rows * result.cols > 1 << 16)
        return;
    graph.engine.setXmlData(
        R"(<ipgraph><node id="ImageInput" type="ImageInput"/><node id="scale" type="DownScaleFilterFile">
        <connection parent="ImageInput"/></node></ipgraph>)");
    graph.engine.setRenderTarget({"scale"});
    graph.set("DownScaleFilterFile", "scale", "setFilterFile", path);
    graph.setInput(picture);
    graph.run();
    Memory::MemoryManager::instance().collectGarbage();
}

void readDebayerLut(const std::string& path)
{
    DeBayerLUT().LoadLUTFile(path);
}

void readLook(const std::string& path)
{
    OrvelLookFile().load(path);
}

void readPixelMask(const std::string& path)
{
    UserPixelMask::readFromFile(path);
}

/// Also what the parser makes of any text.
void readGraph(const std::string& path)
{
    static test::GraphRunner graph;
    graph.engine.setXmlData(readFile(path, 1 << 20));
    graph.engine.getXmlData();
}

void readCompressed(const std::string& path)
{
    FileSystemBgzFile files;
    if (files.fileOpen(path.c_str(), FileSystem::Read, 0).isError())
        return;
    char block[4096];
    int count = 0;
    files.fileRead(block, FileSystem::currentPosition, 3);
    files.fileSeek(5, FileSystem::FromCurrent);
    files.fileSeek(1, FileSystem::FromStart);
    int blocksLeft = 64;
    while (blocksLeft > 0 && !files.fileTryRead(block, FileSystem::currentPosition, sizeof block, &count).isError())
        --blocksLeft;
    files.fileClose();
    // The size query unpacks everything, and a few bytes can stand for gigabytes.
    std::uint32_t size = 0;
    if (blocksLeft > 0)
        files.fileGetFileSize(path, &size);
}

/// Only its name makes a file a bzip2 file.
void readBzip2(const std::string& path)
{
    const auto link = std::filesystem::temp_directory_path() / formatString("FileFuzzer-%d.bz2", getpid());
    std::filesystem::remove(link);
    std::filesystem::create_symlink(path, link);
    asResult([&] { readCompressed(link.string()); });
    std::filesystem::remove(link);
}

constexpr void (*readers[])(const std::string& path) = {
    readLook,  readCrossTalkTable, readPixelMask,  readLuts,       readFilterSet,
    readGraph, scaleByFilterFile,  readDebayerLut, readCompressed, readBzip2};

}

/// The first byte chooses the reader (a digit by its value), the others are the file.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    if (size == 0)
        return 0;
    BasicLogger::instance().disableAll();
    checkXmlDepth({data + 1, data + size});
    const MemoryFile file(data + 1, size - 1);
    asResult([&] { readers[static_cast<std::uint8_t>(data[0] - '0') % std::size(readers)](file.path()); });
    return 0;
}
