// Decodes a raw frame into a 16-bit TIFF.

#include "TestScene.h"

#include <KovaRaw/KovaRaw.h>

#include <chrono>
#include <cstdlib>
#include <iostream>
#include <stdexcept>
#include <string>
#include <thread>

#include <tiffio.h>

namespace
{

struct Options
{
    // The file to decode, or with --scene the file to write.
    std::string frame;
    std::string output = "demo.tif";
    int colorSpace = -1;    ///< a KovaRaw::ColorSpace; otherwise that of the frame
    int downscaleMode = -1; ///< a KovaRaw::DownscaleMode; otherwise 2K
    int threads = static_cast<int>(std::thread::hardware_concurrency());
    bool isVerbose = false;
    bool makesScene = false;
};

constexpr const char* usage =
    "usage: kovaraw-decode FRAME [-o FILE.tif] [-c COLORSPACE] [-m DOWNSCALEMODE] [-j THREADS] [-v]\n"
    "       kovaraw-decode --scene FRAME   writes a test scene as a raw frame\n"
    "COLORSPACE and DOWNSCALEMODE are the numbers of the enumerations in KovaRaw/Enumerations.h\n"
    "-v shows the library's log\n";

// An option with a value also consumes the next word. If it stands last, as in "FRAME -o", no
// branch accepts it and the usage text is thrown; so it is with an unknown option or a second
// frame.
Options parse(int argc, char** argv)
{
    Options options;
    for (int i = 1; i < argc; ++i) {
        const std::string word = argv[i];
        const bool hasValue = i + 1 < argc;
        if (word == "-o" && hasValue)
            options.output = argv[++i];
        else if (word == "-c" && hasValue)
            options.colorSpace = std::atoi(argv[++i]);
        else if (word == "-m" && hasValue)
            options.downscaleMode = std::atoi(argv[++i]);
        else if (word == "-j" && hasValue)
            options.threads = std::atoi(argv[++i]);
        else if (word == "-v")
            options.isVerbose = true;
        else if (word == "--scene")
            options.makesScene = true;
        else if (options.frame.empty() && word[0] != '-')
            options.frame = word;
        else
            throw std::invalid_argument(usage);
    }
    if (options.frame.empty())
        throw std::invalid_argument(usage);
    return options;
}

/// Every call answers with an error value; here one of them ends the program.
void check(const KovaRaw::ErrorValue& result)
{
    if (result.isError())
        throw std::runtime_error(result.getMsg());
}

// Sample must be 16 bits wide and sampleFormat must describe it, because the depth in the file is
// fixed. The image has to be interleaved RGB: a scanline is read from the first channel's address
// onwards, three samples for each pixel.
template <class Sample>
void writeTiff(const std::string& path, const KovaRaw::RgbImageDataTpl<Sample>& image, int sampleFormat)
{
    TIFF* file = TIFFOpen(path.c_str(), "w");
    if (!file)
        throw std::runtime_error("cannot create " + path);
    TIFFSetField(file, TIFFTAG_IMAGEWIDTH, image.width());
    TIFFSetField(file, TIFFTAG_IMAGELENGTH, image.height());
    TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, 3);
    TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, 16);
    TIFFSetField(file, TIFFTAG_SAMPLEFORMAT, sampleFormat);
    TIFFSetField(file, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, 64);
    bool isWritten = true;
    // After the first failure the remaining rows are skipped, but the throw waits until the file
    // is closed, as nothing else would release the handle.
    for (int y = 0; y < image.height(); ++y)
        isWritten = isWritten && TIFFWriteScanline(file, &image.channelData(0).pix(y, 0), y, 0) == 1;
    // The flush stands on the left so that it runs even after a failed row.
    isWritten = TIFFFlush(file) == 1 && isWritten;
    TIFFClose(file);
    if (!isWritten)
        throw std::runtime_error("cannot write " + path);
}

// Needs a decoder that is already set up, and the width and height that it gives for these
// settings.
template <class Sample>
void decode(KovaRaw::KovaRawImageReader& decoder, const Options& options, int width, int height, int sampleFormat)
{
    // A picture that fits. An empty image would be given the right size by read().
    KovaRaw::RgbImageDataTpl<Sample> image;
    // Height goes before width here.
    check(image.allocInterleavedImage(height, width, "RGB", 0));

    // The first frame also builds tables and takes memory, so the second one tells how long frames take.
    check(decoder.read(image, options.frame.c_str()));
    // The measured time includes reading the file but not writing the TIFF. A steady clock is not
    // disturbed by changes of the system time.
    const auto start = std::chrono::steady_clock::now();
    check(decoder.read(image, options.frame.c_str()));
    const std::chrono::duration<double, std::milli> duration = std::chrono::steady_clock::now() - start;

    writeTiff(options.output, image, sampleFormat);
    std::cout << options.output << ": " << width << " x " << height << ", read and decoded in " << duration.count()
              << " ms on " << decoder.getNumCpus() << " threads\n";
}

// The order matters: metadata fills the settings, options from the command line override them,
// setup() hands them to the decoder, and only then are the output size and the sample type known.
// An error in any checked step ends the run by an exception.
void run(const Options& options)
{
    KovaRaw::KovaRawImageReader decoder;
    decoder.setNumCpus(options.threads);
    if (options.isVerbose)
        KovaRaw::setLogLevel(KovaRaw::LogLevel::Debug);

    // What the camera recorded with the frame is where the settings start.
    KovaRaw::RawImageMetadata metadata;
    check(decoder.read(metadata, options.frame.c_str()));
    KovaRaw::KovaRawDecoderSettings settings;
    check(settings.setFromFileHeader(metadata));
    // Comes after setFromFileHeader() so that the command line has the last word. A negative
    // number counts as not given.
    if (options.colorSpace >= 0)
        check(settings.setColorSpace(static_cast<KovaRaw::ColorSpace>(options.colorSpace)));
    if (options.downscaleMode >= 0)
        check(settings.setDownscaleMode(static_cast<KovaRaw::DownscaleMode>(options.downscaleMode)));
    check(decoder.setup(settings));

    const KovaRawMeta::ImageDataInfo& frame = metadata.kovaFileHeader().imageDataInfo;
    int width = 0;
    int height = 0;
    // The call passes only the size of the raw frame, so the downscale mode has to have reached
    // the decoder through setup().
    check(decoder.getFinalDimensions(static_cast<int>(frame.Width), static_cast<int>(frame.Height), width, height));

    // Asks the settings and not the options, as the colour space may come from the frame.
    // Scene-linear pictures are stored as half floats, others as unsigned integers, and the TIFF
    // tag has to agree with the type.
    if (settings.getColorEncoding() == KovaRaw::KOVARAW_ENCODING_SCENE_LINEAR)
        decode<half>(decoder, options, width, height, SAMPLEFORMAT_IEEEFP);
    else
        decode<unsigned short>(decoder, options, width, height, SAMPLEFORMAT_UINT);
}

}

// Failures arrive here as exceptions, the usage text included, and give exit code 1 with the
// message on the error stream. With --scene nothing is decoded, and the other options have no
// effect.
int main(int argc, char** argv)
try {
    const Options options = parse(argc, argv);
    if (!options.makesScene)
        run(options);
    else if (!writeTestScene(options.frame))
        throw std::runtime_error("cannot write " + options.frame);
    return 0;
} catch (const std::exception& exception) {
    std::cerr << exception.what() << "\n";
    return 1;
}
