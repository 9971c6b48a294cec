/*
 * Puts one node under test into a small graph and supplies the pictures it is fed with. The graph
 * input is a mere trigger of one site; the real images are set as parameters on two source nodes,
 * which hand them on as their output. A test sets parameters and images, then calls run for the
 * error text or result for the picture, and both evaluate one frame. The helpers below generate
 * reproducible images of 64 by 96 sites.
 */
#pragma once

#include "support/GraphRunner.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

#include <map>

namespace Kova::test
{

/// A described graph around the node "tested". The nodes "first" and "second" deliver the test's images.
class MosaicGraph
{
public:
    using Parameters = std::map<std::string, boost::any>;

    // Connections may be replaced to attach "second" as well; by default the tested node sees just
    // "first". Both setup steps are checked with EXPECT_EQ, since the fatal assertions of
    // GoogleTest cannot be used in a constructor.
    explicit MosaicGraph(const std::string& type, const std::string& connections = "<connection parent='first'/>")
        : m_type(type), m_graph({imageNodeType<Picture>("Picture", {1, 0, 0, 0})})
    {
        const std::string description = "<ipgraph><node id='ImageInput' type='ImageInput'/>"
                                        "<node id='first' type='Picture'><connection parent='ImageInput'/></node>"
                                        "<node id='second' type='Picture'><connection parent='ImageInput'/></node>"
                                        "<node id='tested' type='" +
                                        type + "'>" + connections + "</node></ipgraph>";
        EXPECT_EQ(m_graph.engine.setXmlData(description).message(), "");
        EXPECT_EQ(m_graph.engine.setRenderTarget({"tested"}).message(), "");
        m_graph.setInput(m_trigger);
    }

    // Parameters go out in the alphabetical order of the map, not in the order the test lists
    // them.
    void set(const Parameters& parameters)
    {
        for (const auto& [name, value] : parameters)
            m_graph.set(m_type, "tested", name, value);
    }
    void setImage(const std::string& node, const Image& image) { m_graph.set("Picture", node, "image", image); }

    /// The message of the error, empty where the frame succeeds.
    std::string run() { return m_graph.run(); }
    // A failed frame is recorded as a test failure but does not end the test: the caller gets an
    // empty image.
    Image result()
    {
        const std::string error = run();
        EXPECT_EQ(error, "");
        return error.empty() ? std::get<Image>(m_graph.last.find({m_type, "tested"}, "out")->value) : Image();
    }
    Image resultFor(const Image& input)
    {
        setImage("first", input);
        return result();
    }

private:
    // Source node that ignores the image arriving from its parent: shape and content both come
    // from the image parameter, which is empty until a test sets it.
    struct Picture : ImageOperation
    {
        static const ParameterTable<Picture>& parameters()
        {
            static const ParameterTable<Picture> table{{"image", [](Picture& self, const boost::any& value) {
                                                            // The value must hold exactly an Image; any_cast
                                                            // throws for other types.
                                                            self.image = boost::any_cast<Image>(value);
                                                            return true;
                                                        }}};
            return table;
        }
        DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
        ImageShape outputShape(const ImageShape&) const override { return shapeOf(image); }
        void compute(const Image&, Image& output, Frame&) const override { copy(output, image); }

        Image image;
    };

    std::string m_type;
    // Declared before the graph, so it already exists when the constructor hands it over and is
    // destroyed after the graph.
    Image m_trigger = noiseImage(1, 1, 1);
    GraphRunner m_graph;
};

inline Image referencePicture(const std::function<int(int plane, int y, int x)>& formula, int planes = 1)
{
    return makeImage(planes, 64, 96, formula);
}

inline Image referenceCodes()
{
    return referencePicture([](int, int y, int x) { return referenceCode(y, x); });
}

/// Marks grow denser to the right, from none to clusters. The other sites are a function of the reference code.
inline Image markedMosaic(int (*sample)(int code) = [](int code) { return 16 * code; })
{
    // Column 0 has no marks, since no remainder is below 0. In column 95 just the remainders 95
    // and 96 stay unmarked.
    return referencePicture(
        [=](int, int y, int x) { return referenceCode(y, x) % 97 < x ? 65535 : sample(referenceCode(y, x)); });
}

inline testing::AssertionResult contains(const std::string& text, const std::string& part)
{
    // The searched text is attached, so a failed check shows the message that actually came.
    return testing::AssertionResult(text.find(part) != std::string::npos) << text;
}

}
