/*
 * Assembles the plugin from a debayering node type supplied by the caller and the mosaic node
 * types listed here.
 */
#include "nodes/bayer/BayerSensorPlugin.h"

#include "Portabel/GpuNodes/GpuNode.h"
#include "nodes/bayer/BayerCombine.h"
#include "nodes/bayer/BayerCrossTalkCorrection.h"
#include "nodes/bayer/BayerPatternColors.h"
#include "nodes/bayer/BayerProxy.h"
#include "nodes/bayer/BayerSplit.h"
#include "nodes/bayer/BayerXtc.h"
#include "nodes/bayer/Bayering.h"
#include "nodes/bayer/PrepDebayer.h"
#include "nodes/bayer/deadpixel/BayerDeadPixel.h"
#include "nodes/bayer/deadpixel/BayerDeadPixelVusk.h"
#include "nodes/bayer/deadpixel/UserDeadPixel.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeBayerSensorPlugin(NodeInterface debayering)
{
    constexpr Capabilities alwaysOn{false, false};
    // The braces form an initializer list from which the vector copies, so NodeInterface has to
    // stay copyable; `std::move` spares a copy just on the way into that list. BayerSplit, which
    // has `gpuPasses`, goes through `twinNodeType`, BayerProxy without them through
    // `imageNodeType`. BayerXtc divides its rows through `frame.parallel` and is listed without
    // `withoutThreading`, unlike these two, which loop over the whole image themselves.
    return std::make_unique<NodePluginInterface>(
        "Bayer Sensor", FeatureLevel::full,
        std::vector<NodeInterface>{
            std::move(debayering),
            twinNodeType<BayerPatternColors>("BayerPatternColors", {1, 0, 0, 1}, withoutThreading),
            twinNodeType<Bayering>("Bayering", {1, 0, 0, 4}, withoutThreading),
            imageNodeType<BayerProxy>("BayerProxy", {1, 0, 0, 4}, withoutThreading),
            imageNodeType<BayerDeadPixel>("BayerDeadPixel", {1, 3, 1, 3}, withoutThreading),
            imageNodeType<BayerDeadPixelVusk>("BayerDeadPixelVUSK", {1, 0, 0, 0}, alwaysOn),
            twinNodeType<BayerXtc>("BayerXTC", {1, 0, 0, 5}),
            twinNodeType<BayerCrossTalkCorrection>("BayerCrossTalkCorrection", {1, 0, 0, 1}, withoutThreading),
            twinNodeType<PrepDebayer>("PrepDebayer", {1, 0, 0, 1}),
            twinNodeType<BayerSplit>("BayerSplit", {1, 0, 0, 0}, withoutThreading),
            twinNodeType<BayerCombine>("BayerCombine", {1, 0, 0, 0}, withoutThreading),
            imageNodeType<UserDeadPixel>("UserDeadPixel", {1, 0, 0, 0}),
        });
}

}
