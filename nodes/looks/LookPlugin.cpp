#include "nodes/looks/LookPlugin.h"

#include "nodes/looks/ColorDecisionListOkr.h"
#include "nodes/looks/KovaLookLutDecoder.h"
#include "nodes/looks/KovaLookModifier.h"
#include "nodes/looks/OrvelLookToneMapLut.h"
#include "nodes/looks/PrinterLights.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeLookPlugin()
{
    constexpr Capabilities withoutThreading{true, false, false};
    std::vector<NodeInterface> types{
        imageNodeType<PrinterLights>("PrinterLights", {1, 0, 0, 2}),
        imageNodeType<ColorDecisionList>("ColorDecisionList", {1, 0, 0, 1}),
        imageNodeType<ColorDecisionListOkr>("ColorDecisionListOKR", {1, 0, 0, 2}),
        imageNodeType<OrvelLookToneMapLut>("OrvelLookToneMapLut", {1, 0, 0, 1}),
        imageNodeType<KovaLookLutDecoder>("KovaLookLutDecoder", {1, 0, 0, 2}, withoutThreading),
        imageNodeType<KovaLookModifier>("KovaLookModifier", {1, 0, 0, 2}, withoutThreading),
    };
    return std::make_unique<NodePluginInterface>("Look", 12, std::move(types));
}

}
