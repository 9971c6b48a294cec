/*
 * Builds the plug-in that offers the colour nodes. One list ties each type name to the class, or
 * the pair of CPU and GPU classes, that does the work; a loop then adds labels, and the finished
 * list moves into the plug-in. A new node needs its header and an entry in the list, and gets its
 * labels from its name.
 */
#include "nodes/color/ColorNodesPlugin.h"

#include "Portabel/GpuNodes/GpuNode.h"
#include "nodes/color/ColorOrder.h"
#include "nodes/color/balance/BayerColorBalance.h"
#include "nodes/color/balance/Brightness.h"
#include "nodes/color/balance/ColorBalance.h"
#include "nodes/color/balance/ColorOffset.h"
#include "nodes/color/balance/ColorTemperature.h"
#include "nodes/color/balance/Gain.h"
#include "nodes/color/matrix/ColorMatrix.h"
#include "nodes/color/matrix/ColorMatrixAdaptive.h"
#include "nodes/color/matrix/ColorMatrixAdaptiveGainOffs.h"
#include "nodes/color/matrix/SaturationMatrix.h"
#include "nodes/color/saturation/HighlightDesaturation.h"
#include "nodes/color/saturation/Monochrome.h"
#include "nodes/color/saturation/Saturation.h"
#include "nodes/color/tone/Gamma.h"
#include "nodes/color/tone/VideoCurve.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeColorNodesPlugin()
{
    // Gamma and ColorOrder name a second class for the GPU, the other twins give one class, and
    // VideoCurve alone is made with imageNodeType. Entries without withoutThreading, such as
    // ColorMatrix and BayerColorBalance, take the helper's default.
    std::vector<NodeInterface> types{
        twinNodeType<Brightness>("Brightness", {1, 0, 0, 4}, withoutThreading),
        twinNodeType<Saturation>("Saturation", {1, 0, 0, 2}, withoutThreading),
        twinNodeType<Monochrome>("Monochrome", {1, 0, 0, 2}, withoutThreading),
        twinNodeType<ColorBalance>("ColorBalance", {1, 0, 0, 4}),
        twinNodeType<ColorTemperature>("ColorTemperature", {1, 0, 0, 2}, withoutThreading),
        twinNodeType<ColorOffset>("ColorOffset", {1, 0, 0, 3}, withoutThreading),
        twinNodeType<ColorOffsetRgb>("ColorOffsetRGB", {1, 0, 0, 3}, withoutThreading),
        twinNodeType<Gamma, GammaGpu>("Gamma", {1, 0, 0, 2}, withoutThreading),
        twinNodeType<Gain>("Gain", {1, 0, 0, 4}, withoutThreading),
        twinNodeType<GainRgb>("GainRGB", {1, 0, 0, 4}, withoutThreading),
        imageNodeType<VideoCurve>("VideoCurve", {1, 0, 0, 1}, withoutThreading),
        twinNodeType<ColorMatrix>("ColorMatrix", {1, 0, 0, 9}),
        twinNodeType<ColorMatrixAdaptive>("ColorMatrixAdaptive", {1, 0, 0, 10}),
        twinNodeType<ColorMatrixAdaptiveGainOffs>("ColorMatrixAdaptiveGainOffs", {1, 0, 0, 6}, withoutThreading),
        twinNodeType<HighlightDesaturation>("HighlightDesaturation", {1, 0, 0, 3}, withoutThreading),
        twinNodeType<BayerColorBalance>("BayerColorBalance", {1, 0, 0, 5}),
        twinNodeType<SaturationMatrix>("SaturationMatrix", {1, 0, 0, 1}),
        twinNodeType<ColorOrder, ColorOrderGpu>("ColorOrder", {1, 0, 0, 2}, withoutThreading),
    };
    // The reference matters, since labels set on a copy would be lost, and the loop has to run
    // before the list is moved away below.
    for (NodeInterface& type : types) {
        type.labels = {"Colors"};
        // The test is case-sensitive and finds the word anywhere in the name, so SaturationMatrix
        // gets both labels and Saturation only the first.
        if (type.typeName.find("Matrix") != std::string::npos)
            type.labels.push_back("Matrix");
    }
    return std::make_unique<NodePluginInterface>("", FeatureLevel::withThreading, std::move(types),
                                                 NodePluginInterface::TypeOrder::AsGiven);
}

}
