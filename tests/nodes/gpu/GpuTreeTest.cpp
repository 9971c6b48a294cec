/*
 * Checks a caching graph engine against a simple model while nodes on the CPU and the GPU are
 * mixed at random. Tree builds five adders behind one root and keeps the parent, gain and disabled
 * state of each. changeSomething() alters the engine and the model together, and checkFrame()
 * renders and compares every target with the sum along its path to the root. All random choices
 * come from one seeded generator, so a seed and a frame number are enough to repeat a failure.
 */
#include "Portabel/GpuNodes/GpuNode.h"
#include "support/ArithmeticNodes.h"
#include "support/ChainRunner.h"
#include "support/EglContextManager.h"

#include <gtest/gtest.h>

#include <random>

namespace Kova::test
{
namespace
{

/// Adds its gain on either side.
struct TwinAdder : ImageOperation
{
    static const ParameterTable<TwinAdder>& parameters()
    {
        static const ParameterTable<TwinAdder> table{{"gain", &TwinAdder::gain, "1"}};
        return table;
    }
    void row(ConstRows in, Rows out, int width, int) const override
    {
        for (int x = 0; x < width; ++x)
            out[0][x] = static_cast<std::uint16_t>(in[0][x] + gain);
    }
    GpuPasses gpuPasses(Frame&, const ImageShape&) const
    {
        // A sample of 65535 reaches the shader as 1.0, so one code of gain is 1 / 65535. This must
        // give the same codes as row(), as nodes switch between both.
        return {GpuPass("void main() { gl_FragColor = pixel() + offset; }").uniform("offset", gain / 65535.0)};
    }

    int gain = 1;
};

/// The same with another port for its result than for what it hands on while it is disabled.
struct HalfAdder : BasicImageOperation<half>
{
    static const ParameterTable<HalfAdder>& parameters()
    {
        static const ParameterTable<HalfAdder> table{{"gain", &HalfAdder::gain, "1"}};
        return table;
    }
    void row(ConstRows in, PlaneRows<half> out, int width, int) const override
    {
        // The sum is stored as a plain number, not scaled to 1. The largest in this test is 499 +
        // 5 * 200 = 1499, and half holds integers exactly up to 2048.
        for (int x = 0; x < width; ++x)
            out[0][x] = static_cast<float>(in[0][x] + gain);
    }

    int gain = 1;
};

/// Reads a gain from its text.
struct NumberSource : DataSource
{
    void setParameter(const std::string&, const std::string&) override {}
    boost::any valueFor(const std::string& text) override { return leadingInteger(text); }
};

struct NumberPlugin : DataSourcePlugin
{
    std::unique_ptr<DataSource> createDataSource(const std::string&) override
    {
        return std::make_unique<NumberSource>();
    }
};

/// Adders that branch at random behind one root. It knows what each of them must deliver.
class Tree : public GraphRunner
{
public:
    Tree(unsigned seed, ostra::Gpu* gpu)
        : GraphRunner({SourceNode::type(), twinNodeType<TwinAdder>("Twin", {}), twinNodeType<TwinAdder>("Served", {}),
                       imageNodeType<Adder>("InPlace", {}, {}, DataAccessPolicy::InPlace),
                       imageNodeType<Adder>("ReadOnly", {}), imageNodeType<HalfAdder>("Half", {})},
                      gpu),
          m_random(seed), m_readsHostMemory(seed % 2)
    {
        // Registered before the graph is read, whose Served nodes name a data source for their
        // gain.
        engine.dataSourcePluginManager().registerPlugin("Served", std::make_unique<NumberPlugin>());
        // Together with the lowest bit, which picks the root, four seeds in a row cover each
        // combination once.
        if (seed / 2 % 2)
            engine.setProcessorFlagC();
        const char* root = m_readsHostMemory ? "ImageInput" : "source";
        std::string text = formatString("<node id='%s' type='%s'/>", root, m_readsHostMemory ? root : "Source");
        for (int i = 0; i < size; ++i) {
            const char* types[] = {"Twin", "Served", "InPlace", "InPlace", "ReadOnly"};
            // below(5) / 3 is 0 for 0 to 2 and 1 for 3 and 4, so the parent is the node before or
            // the one before that; -1 stands for the root. A parent thus always has a lower number
            // and no cycle can arise. The last node is the one with half floats, so no other node
            // has to read them. Braces evaluate from left to right, which keeps the draws in a
            // fixed order.
            Member& node = m_nodes[i] = {i + 1 == size ? "Half" : types[below(5)], std::max(i - 1 - below(5) / 3, -1)};
            text +=
                formatString("<node id='%d' type='%s'><connection parent='%s'/>%s</node>", i, node.type,
                             node.parent < 0 ? root : std::to_string(node.parent),
                             node.type == "Served" ? "<param name='gain' value='1' type='int' datasource='s'/>" : "");
        }
        engine.setXmlData("<ipgraph>" + text + "</ipgraph>").throwIfError();
        chooseTargets();
        newFrame();
    }

    void changeSomething()
    {
        const int number = below(size);
        const std::string name = std::to_string(number);
        Member& node = m_nodes[number];
        switch (below(8)) {
        case 0:
            node.gain = 1 + below(200);
            // A Served node gets its gain as text, which NumberSource turns into the number; the
            // others take the number directly.
            return set(node.type, name, "gain",
                       node.type == "Served" ? boost::any(std::to_string(node.gain)) : boost::any(node.gain));
        case 1:
        case 2:
            // The assignment updates the model and yields the value to send, so the two cannot
            // drift apart. Two of eight draws come here.
            return set(node.type, name, "disable", node.isDisabled = !node.isDisabled);
        case 3:
            // Like the render mode below, this must not alter any result, so the model stays as it
            // is.
            return engine.executeNodeAction({node.type, name}, {"any", {}}).throwIfError();
        case 4:
            return chooseTargets();
        case 5:
            return newFrame();
        default:
            return set(node.type, name, "rendermode", std::string(below(2) ? "gpu" : "cpu"));
        }
    }

    void checkFrame()
    {
        // Nodes may have written into the host's memory.
        if (m_readsHostMemory)
            newFrame();
        ASSERT_EQ(run(), "");
        for (std::size_t i = 0; i < m_targets.size(); ++i) {
            // For an input of 100 and a target with gain 7 whose parent has gain 1, 108 is
            // expected, or 101 while the target is disabled.
            int expected = m_value;
            for (int node = m_targets[i]; node >= 0; node = m_nodes[node].parent)
                expected += m_nodes[node].isDisabled ? 0 : m_nodes[node].gain;
            const RenderOutput& output = last.outputs.at(i);
            // A disabled Half node hands on its 16 bit input, so the type of the output decides
            // how to read it.
            ASSERT_EQ(output.dataType == DataType::HalfImage ? firstSample<half>(output)
                                                             : firstSample<std::uint16_t>(output),
                      expected)
                << "node " << m_targets[i];
        }
    }

private:
    struct Member
    {
        std::string type;
        // Index into m_nodes, or -1 for the root.
        int parent = -1;
        int gain = 1;
        bool isDisabled = false;
    };
    static constexpr int size = 5;

    template <class Sample>
    static int firstSample(const RenderOutput& output)
    {
        return static_cast<int>(pictureOf<Sample>(output).plane(0).rowAddress(0)[0]);
    }
    // A plain remainder rather than a standard distribution, whose results differ between
    // libraries: a seed means the same tree everywhere.
    int below(int limit) { return static_cast<int>(m_random() % static_cast<unsigned>(limit)); }
    void chooseTargets()
    {
        // One to three targets. The same node may be drawn more than once, and the order must
        // match that of the outputs.
        m_targets.resize(1 + below(3));
        std::vector<std::string> names;
        for (int& target : m_targets)
            names.push_back(std::to_string(target = below(size)));
        engine.setRenderTarget(names).throwIfError();
    }
    void newFrame()
    {
        m_value = below(500);
        if (m_readsHostMemory) {
            // The engine is given the address of m_sample, so the sample has to be a member and
            // live as long as the graph.
            m_sample = static_cast<std::uint16_t>(m_value);
            set("ImageInput", "ImageInput", "setWidth", 1);
            set("ImageInput", "ImageInput", "setHeight", 1);
            set("ImageInput", "ImageInput", "setInputImage", &m_sample);
        } else {
            set("Source", "source", "frame",
                SourceFrame{makeImage(1, 1, 1, [&](int, int, int) { return m_value; }), {}});
        }
    }

    std::mt19937 m_random;
    const bool m_readsHostMemory;
    std::array<Member, size> m_nodes;
    std::vector<int> m_targets;
    int m_value = 0;
    std::uint16_t m_sample = 0;
};

}

TEST(GpuTree, EveryTargetStaysRightWhateverChangesBetweenFrames)
{
    TestGpu host;
    for (unsigned seed = 0; seed < 40; ++seed) {
        Tree tree(seed, &host.gpu);
        for (int frame = 0; frame < 100 && !HasFatalFailure(); ++frame) {
            SCOPED_TRACE(formatString("seed %d, frame %d", seed, frame));
            // Every fourth frame follows without a change, so that results kept from the frame
            // before are checked too.
            for (int change = 0; change < frame % 4; ++change)
                tree.changeSomething();
            tree.checkFrame();
        }
    }
}

}
