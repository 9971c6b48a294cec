#include "api/chain/ProcessingGraphParameterizer.h"
#include "support/ChainRunner.h"
#include "support/EglContextManager.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

#include <numeric>

namespace Kova::test
{
namespace
{

using namespace std::string_literals;
using namespace KovaRaw;
using namespace KovaRawPrivate;

/// The decoder's graph with the decoder's parameters, but for the render mode. It has the reference mosaic as input.
class DecodeGraph : public GraphRunner
{
public:
    explicit DecodeGraph(ostra::Gpu* gpu, const KovaRawDecoderSettings& decoderSettings = {}) : GraphRunner({}, gpu)
    {
        EngineSettings oneThread;
        oneThread.maxCpuThreads = 1;
        const ProcessingGraphSettings settings(decoderSettings, oneThread);
        const ProcessingGraphDescription graph = createProcessingGraph(
            settings, [this](const std::string& type) { return engine.pluginManager().writeNodeXmlTemplate(type); });
        engine.setXmlData(graph.document).throwIfError();
        engine.setRenderTarget({graph.renderTargetNode}).throwIfError();
        const auto send = [this](const std::string& id, const std::string& type, const NodeMessage& parameter) {
            // Sent to all nodes, it would win over what a single one gets.
            if (parameter.name != "rendermode")
                set(type, id, parameter.name, parameter.value);
        };
        ProcessingGraphParameterizer(settings, graph, send).parameterize();
        m_nodes = graph.idToType;
    }

    std::string decode()
    {
        // Nodes may work in the memory of the input.
        m_mosaic.clear();
        for (int y = 0; y < rows; ++y)
            for (int x = 0; x < cols; ++x)
                m_mosaic.push_back(static_cast<std::uint16_t>(referenceCode(y, x)));
        set("ImageInput", "ImageInput", "setWidth", cols);
        set("ImageInput", "ImageInput", "setHeight", rows);
        set("ImageInput", "ImageInput", "setInputImage", m_mosaic.data());
        return run();
    }

    /// Decodes twice. Answers for the second frame how many nodes drew, and how many uploads and read-backs it took.
    std::vector<int> decodeCounting()
    {
        EXPECT_EQ(decode(), "");
        const GpuExpenses expenses;
        const CallCounter<epoxy_glTexSubImage2D> uploads;
        const CallCounter<epoxy_glReadPixels> readBacks;
        EXPECT_EQ(decode(), "");
        EXPECT_EQ(expenses.counts(), (std::vector{0, 0, 0}));
        int drawing = 0;
        for (const std::string& id : nodesRun())
            if (m_nodes.count(id))
                drawing += engine.findNode({m_nodes.at(id), id})->getOutPort("out").getDataType() == DataType::Texture;
        return {drawing, uploads.calls, readBacks.calls};
    }

    bool hasDrawn() const { return last.outputs.at(0).dataType == DataType::Texture; }
    Image picture() const { return pictureOf(last.outputs.at(0)); }

private:
    static constexpr int cols = 360;
    static constexpr int rows = 180;

    std::map<std::string, std::string> m_nodes; ///< types by id
    std::vector<std::uint16_t> m_mosaic;
};

/// Of the colour planes, without 8 pixels along each edge; the smallest first.
std::vector<int> sortedDifferences(const Image& a, const Image& b)
{
    std::vector<int> differences;
    for (int plane = 0; plane < 3; ++plane)
        for (int y = 8; y < a.rows() - 8; ++y)
            for (int x = 8; x < a.cols() - 8; ++x)
                differences.push_back(std::abs(a.plane(plane).rowAddress(y)[x] - b.plane(plane).rowAddress(y)[x]));
    std::sort(differences.begin(), differences.end());
    return differences;
}

void expectNear(const Image& drawn, const Image& computed)
{
    ASSERT_EQ(std::pair(drawn.cols(), drawn.rows()), std::pair(computed.cols(), computed.rows()));
    const std::vector<int> differences = sortedDifferences(drawn, computed);
    ASSERT_FALSE(differences.empty());
    const double mean = std::accumulate(differences.begin(), differences.end(), 0.0) / double(differences.size());
    // Single samples differ by far more: the 12-bit steps and the logarithm enlarge the rounding of the white balance.
    EXPECT_LE(mean, 10.0);
    EXPECT_LE(differences[differences.size() * 99 / 100], 128);
}

}

TEST(DefaultGraph, DrawsAllButInputAndDebayering)
{
    DecodeGraph twin(nullptr);
    ASSERT_EQ(twin.decode(), "");

    TestGpu host;
    DecodeGraph graph(&host.gpu);
    EXPECT_NE(graph.decode().find("Error rendering CudaDeBayerQen3-HW.\n  - CUDA support disabled."),
              std::string::npos);

    graph.set("debayering", "debayering", "rendermode", "cpu"s);
    ASSERT_EQ(graph.decodeCounting(), (std::vector{11, 2, 1}));
    ASSERT_TRUE(graph.hasDrawn());
    expectNear(graph.picture(), twin.picture());

    graph.set("*", "*", "rendermode", "cpu"s);
    ASSERT_EQ(graph.decodeCounting(), (std::vector{0, 0, 0}));
    EXPECT_EQ(crcsOf(graph.picture()), crcsOf(twin.picture()));
}

TEST(DefaultGraph, StaysOnTheGpuWithTheOldestDebayering)
{
    KovaRawDecoderSettings settings;
    settings.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
    // On the GPU that method is a linear interpolation.
    DecodeGraph twin(nullptr, settings);
    twin.set("debayering", "debayering", "DebayerMethod", "Linear"s);
    ASSERT_EQ(twin.decode(), "");

    TestGpu host;
    DecodeGraph graph(&host.gpu, settings);
    graph.set("debayering", "debayering", "setGPURenderMode", "OpenGL"s);
    const std::vector<int> counts = graph.decodeCounting();
    ASSERT_EQ(counts, (std::vector{static_cast<int>(twin.nodesRun().size()) - 1, 1, 0}));
    ASSERT_TRUE(graph.hasDrawn());
    expectNear(graph.picture(), twin.picture());
}

}
