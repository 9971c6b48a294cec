/*
 * Sends rendered outputs through OutputGeneratorFile into scripted sequences, with and without a
 * save thread. For the threaded tests a Recorder fills a buffer with test frames, PlayerNode plays
 * them into a graph, and the output handler of the engine passes the results to the generator.
 * Progress counters hold the render and save threads at chosen points, so the order of events does
 * not depend on timing. The remaining tests call the generator directly with images and textures.
 */
#include "graph/output/OutputGeneratorFile.h"

#include "foundation/metadata/ImageMetaData.h"
#include "graph/node/NodeImgProcRoot.h"
#include "io/files/FileSystemUrl.h"
#include "io/sequence/input/ReadManager.h"
#include "ostra/ImageCopies.h"
#include "support/ArithmeticNodes.h"
#include "support/EglContextManager.h"
#include "support/GraphRunner.h"
#include "support/Progress.h"
#include "support/ScriptedSequence.h"
#include "support/TemporaryDirectory.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

namespace Kova
{
using namespace test;

namespace
{

// A frame has one 16-bit sample per pixel, which makes 64 * 40 * 2 = 5120 bytes.
constexpr int width = 64, height = 40, frameBytes = width * height * 2;

// Wraps one value as the output of a node. The reel number is there to show that metadata reaches
// the sequence.
RenderOutputSet outputsOf(DataType type, RenderOutput::Value value)
{
    RenderOutputSet set;
    set.outputs.push_back({{"Type", "node"}, "out", type, {}, std::move(value)});
    set.outputs.back().metaData.set("reel", 7);
    return set;
}

/// Plays the buffer of its reader, one element a frame.
class PlayerNode : public NodeImgProcRoot
{
public:
    // Keeps references to the reader and to onEnd, not copies. The engine creates this node while
    // the optional is still empty, so it must be filled before the first process(), and an onEnd
    // assigned later is the one that gets called.
    PlayerNode(const NodeArguments& node, const std::optional<ReadManager>& reader, const std::function<void()>& onEnd)
        : NodeImgProcRoot(node.id, node.alignment, node.allocator), m_reader(reader), m_onEnd(onEnd)
    {}
    ~PlayerNode() override { m_onEnd(); }
    bool hasNewInput() const override { return true; }
    void process(NodePortOut& port, const FrameInfo& frame) override
    {
        NodeImgProcRoot::process(port, frame);
        Buffer& buffer = *m_reader->getBuffer();
        const auto* samples = static_cast<const std::uint16_t*>(buffer.nextElement()->data());
        // Rows lie in the buffer without gaps, so row 2 begins at sample 128.
        outPort.image = makeImage(1, height, width, [&](int, int y, int x) { return samples[y * width + x]; });
        outPort.dirty = false;
        // Moves on after the image is built, so that the next call finds the next frame.
        buffer.advance();
    }

private:
    // Registers the node under the input name that the setup of the reader also uses. The name
    // turns up again in the metadata of the written frames.
    void onInputManagerSet() override
    {
        InputManager::InputParameter input;
        input.value = "out";
        inputManager()->addInput(getId(), "camera", input);
    }

    const std::optional<ReadManager>& m_reader;
    const std::function<void()>& m_onEnd;
};

void writeFile(const std::string& location, const std::string& name, const Image& image)
{
    FileSystemUrl files;
    files.openUrl(location, true, FileSystem::fullAccess).throwIfError();
    files.fileOpen(name.c_str(), FileSystem::Write, FileSystem::fullAccess).throwIfError();
    // Writes row by row because rows of an image may be padded in memory. Row y goes to byte y *
    // 128, which keeps the file free of gaps and comparable with a buffer element.
    for (int y = 0; y < image.rows(); ++y)
        files.fileWrite(image.plane(0).rowAddress(y), y * width * 2, width * 2).throwIfError();
    files.fileClose().throwIfError();
    files.closeUrl().throwIfError();
}

/// An engine that has recorded five frames of the test pattern, and adds 1 to each on its way to the save thread.
class Recorder
{
public:
    // Builds the graph from player to adder, records five frames and ends in playback, ready for
    // render(). The reader needs the performance monitor and input manager of the engine, so it is
    // made after the engine.
    Recorder()
    {
        RenderManager& engine = m_graph->engine;
        engine
            .setXmlData(R"(<ipgraph><node id="player" type="Player"/>
                <node id="adder" type="Adder"><connection parent="player"/></node></ipgraph>)")
            .throwIfError();
        engine.setRenderTarget({"adder"}).throwIfError();
        // From here on frames are saved on another thread, and their errors come out of wait()
        // instead of generate().
        engine.fileOutputManager().setSaveThread(std::make_unique<SaveThread>());
        m_generator.addSequence(sequence);
        engine.setOutputHandler([this](const RenderOutputSet& outputs, const ImageDefinition& definition,
                                       JobScriptRunner&) { return m_generator.generate(outputs, definition); });

        m_recording.createElements(frameBytes);
        m_reader.emplace(ReadManager::Setup{width,
                                            height,
                                            &m_recording,
                                            &engine.performanceMonitor(),
                                            &engine.inputManager(),
                                            {"Player", "player"},
                                            "camera"});
        dynamic_cast<TestPatternProvider&>(*m_reader->getImageProvider()).setFrameRate(0.0);
        // Connected before recording starts so that no frame goes uncounted.
        engine.inputManager().frameSignal().connect([this](const InputManager::FrameEvent&) { m_recorded.step(); });
        m_reader->setRange(0, 4, -1);
        m_reader->setMode(ReadManager::Record).throwIfError();
        // Playback may begin only when frames 0 to 4 are all in the buffer.
        EXPECT_TRUE(m_recorded.reaches(5));
        m_reader->setMode(ReadManager::Playback).throwIfError();
    }
    void render(int number) { EXPECT_EQ(m_graph->engine.process(frameNumbered(number)).message(), ""); }
    // Blocks until the save thread is done and returns the error it met, if any.
    ErrorValue wait() { return m_graph->engine.fileOutputManager().saveThread()->wait(); }
    void destroyEngine() { m_graph.reset(); }

    const std::shared_ptr<ScriptedSequence> sequence =
        std::make_shared<ScriptedSequence>(ElementIdHashedString("Adder", "adder"));
    // Does nothing by default, but must not be empty: the destructor of the player calls it, and
    // calling an empty std::function throws.
    std::function<void()> onPlayerEnd = [] {};

private:
    std::vector<NodeInterface> types()
    {
        NodeInterface player;
        player.typeName = "Player";
        // The player is a source and takes no connections.
        player.inPorts.clear();
        player.createCpuNode = [this](const NodeArguments& node) {
            return std::make_unique<PlayerNode>(node, m_reader, onPlayerEnd);
        };
        return {player, imageNodeType<Adder>("Adder", {1, 0, 0, 0})};
    }

    Buffer m_recording;
    Progress m_recorded;
    std::optional<ReadManager> m_reader;
    // Declared after onPlayerEnd and m_reader, to which its nodes hold references, so that it is
    // destroyed before them.
    std::unique_ptr<GraphRunner> m_graph = std::make_unique<GraphRunner>(types());
    OutputGeneratorFile m_generator{&m_graph->engine.fileOutputManager()};
};

}

TEST(OutputGeneratorFile, TakesTheTestPatternAllTheWayIntoFiles)
{
    const TemporaryDirectory directory;
    // The save thread uses the directory and this counter, so both are declared before the
    // recorder and outlive it.
    Progress rendered;
    Recorder recorder;
    ScriptedSequence& sequence = *recorder.sequence;
    // Frame 1 waits for the third render. Frames 4 and 5 wait for the fifth, since without the
    // limit they would wait for renders that do not come.
    sequence.save = [&](int number) {
        // Two later frames have gone through the same nodes before this one is written.
        EXPECT_TRUE(rendered.reaches(std::min(number + 2, 5)));
        return asResult([&] { writeFile(directory.path(), sequence.getFileName(number), sequence.image()); });
    };
    for (int number = 1; number <= 5; ++number) {
        recorder.render(number);
        rendered.step();
    }
    ASSERT_EQ(recorder.wait().message(), "");
    EXPECT_EQ(sequence.metaData.get<std::shared_ptr<ImageMetaData>>("ImageMetaData")->inputName, "camera");

    EXPECT_EQ(directory.fileCount(), 5);
    // A new provider makes the same pattern again from its start, so it has to be read once per
    // file and in the order of recording.
    TestPatternProvider pattern({0, 10, 0.0});
    BufferElement frame(frameBytes);
    frame.width = width;
    frame.height = height;
    for (std::size_t i = 0; i < 5; ++i) {
        ASSERT_EQ(sequence.written.at(i), formatString("frame00%d.raw", i + 1));
        std::vector<std::uint16_t> samples(width * height);
        std::ifstream(directory.file(sequence.written[i])).read(reinterpret_cast<char*>(samples.data()), frameBytes);
        // Takes away the 1 that the adder put on each sample.
        for (std::uint16_t& sample : samples)
            --sample;
        pattern.read("", frame).throwIfError();
        EXPECT_EQ(std::memcmp(samples.data(), frame.data(), frameBytes), 0) << sequence.written[i];
    }

    // The save thread is still in use after the good frames, and a refused frame shows up in the
    // next wait().
    sequence.refusal = ErrorValue("not this one");
    recorder.render(6);
    EXPECT_EQ(recorder.wait().message(), "not this one");
}

TEST(OutputGeneratorFile, LosesTheWaitingFramesBeforeTheEnginesNodesGo)
{
    Progress begun, nodesGone;
    Recorder recorder;
    // Each frame on its way holds the sequence.
    const auto framesOnTheirWay = [&, others = recorder.sequence.use_count()] {
        // The count in others was taken before the first render, so the difference is the number
        // of frames not yet finished.
        return recorder.sequence.use_count() - others;
    };
    // Holds the first frame in the save thread until the nodes are being destroyed, which keeps
    // the other two waiting behind it.
    recorder.sequence->save = [&](int) {
        begun.step();
        EXPECT_TRUE(nodesGone.reaches(1));
        return ErrorValue();
    };
    for (int number = 1; number <= 3; ++number)
        recorder.render(number);
    EXPECT_EQ(framesOnTheirWay(), 3);
    // Runs in the destructor of the player. By then the two waiting frames must be gone, leaving
    // the one being saved, which the step then releases. Waiting for that save before destroying
    // the nodes would block, as it waits for this very step.
    recorder.onPlayerEnd = [&] {
        EXPECT_EQ(framesOnTheirWay(), 1);
        nodesGone.step();
    };
    recorder.destroyEngine();
    // The two discarded frames never came to be saved.
    EXPECT_EQ(begun.count(), 1);
}

TEST(OutputGeneratorFile, WritesAtOnceWithoutASaveThreadAndEndsAtTheFirstError)
{
    EXPECT_EQ(OutputGeneratorFile(nullptr).generate({}, {}).message(), "FileOutputManager is NULL");

    // This manager has no save thread, so generate() writes before it returns and hands back the
    // error itself.
    FileOutputManager manager;
    OutputGeneratorFile generator(&manager);
    const auto first = std::make_shared<ScriptedSequence>(), second = std::make_shared<ScriptedSequence>();
    generator.addSequence(first);
    generator.addSequence(second);
    // Three planes of two rows and four columns.
    const RenderOutputSet halves =
        outputsOf(DataType::HalfImage, Tobrik::img<half>(3, 2, 4, {}, Memory::StandardMemAllocator()));
    EXPECT_EQ(generator.generate(halves, frameNumbered(12)).message(), "");
    // The second sequence gets the same image and metadata as the first.
    EXPECT_EQ(second->image<half>().cols(), 4);
    EXPECT_EQ(second->metaData.get<int>("reel"), 7);

    EXPECT_EQ(generator.generate({}, {}).message(), "Output is NULL");
    EXPECT_EQ(generator.generate(outputsOf(DataType::Boolean, true), {}).message(),
              "Unsupported data type 'boolean' for writing to file");
    // An error of the first sequence ends the call, so the second is not asked to write.
    first->save = [](int) { return ErrorValue("disk full"); };
    EXPECT_EQ(generator.generate(halves, {}).message(), "disk full");
    // A refusal comes before saving, so its message replaces "disk full".
    first->refusal = ErrorValue("no halves");
    EXPECT_EQ(generator.generate(halves, {}).message(), "no halves");
    // The failed calls added no file name to either sequence.
    for (const auto& sequence : {first, second})
        EXPECT_EQ(sequence->written, std::vector<std::string>{"frame012.raw"});
}

TEST(OutputGeneratorFile, ReadsTexturesBack)
{
    using namespace ostra;
    TestGpu host;
    FileOutputManager manager;
    const auto sequence = std::make_shared<ScriptedSequence>();
    // Writes a single texture output to the sequence and returns the error text, empty on success.
    const auto write = [&](const Texture& texture) {
        const RenderOutputSet set = outputsOf(DataType::Texture, texture);
        return OutputGeneratorFile::writeOutput(manager, &set.outputs[0], sequence, {}).message();
    };
    const auto textureOf = [&](gl::Enum internalFormat, gl::Enum type) {
        Texture texture(&host.gpu);
        // Textures take the width first, whereas noiseImage(3, 5, 7) below takes planes, rows and
        // columns.
        texture.create(7, 5, ostraTextureInternalFormat(internalFormat), {gl::rgba, type}).throwIfError();
        return texture;
    };

    // The three planes travel through a four-channel texture and must come back with the same
    // checksums.
    const Image picture = noiseImage(3, 5, 7);
    Texture words = textureOf(gl::rgba16, gl::unsignedShort);
    imageToTexture(picture, words).throwIfError();
    ASSERT_EQ(write(words), "");
    EXPECT_EQ(crcsOf(sequence->image()), crcsOf(picture));

    Texture halves = textureOf(gl::rgba16F, gl::halfFloat);
    // Four channels for 7 * 5 pixels make 140 values.
    halves.upload(std::vector<half>(7 * 5 * 4, half(0.25f)).data()).throwIfError();
    ASSERT_EQ(write(halves), "");
    // The last column of the last row shows that the picture was read back to its end.
    EXPECT_EQ(sequence->image<half>().plane(2).rowAddress(4)[6], half(0.25f));

    EXPECT_EQ(write(textureOf(gl::rgba8, gl::unsignedByte)),
              "Unsupported texture format unsigned byte for writing to file");
}

}
