/*
 * Builds the plugin named "Look" from a list that ties each look node class to its type name, and
 * passes its ownership to the caller.
 */
#include "nodes/looks/LookPlugin.h"

#include "Portabel/GpuNodes/GpuNode.h"
#include "nodes/looks/ColorDecisionListOkr.h"
#include "nodes/looks/KovaLookLutDecoder.h"
#include "nodes/looks/KovaLookModifier.h"
#include "nodes/looks/OrvelLookToneMapLut.h"
#include "nodes/looks/PrinterLights.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeLookPlugin()
{
    // The type names are independent strings: "ColorDecisionListOKR" is spelled differently from
    // its class, so renaming a class does not rename its node.
    std::vector<NodeInterface> types{
        twinNodeType<PrinterLights>("PrinterLights", {1, 0, 0, 2}),
        twinNodeType<ColorDecisionList>("ColorDecisionList", {1, 0, 0, 1}),
        twinNodeType<ColorDecisionListOkr>("ColorDecisionListOKR", {1, 0, 0, 2}),
        twinNodeType<OrvelLookToneMapLut>("OrvelLookToneMapLut", {1, 0, 0, 1}),
        twinNodeType<KovaLookLutDecoder>("KovaLookLutDecoder", {1, 0, 0, 2}, withoutThreading),
        twinNodeType<KovaLookModifier>("KovaLookModifier", {1, 0, 0, 2}, withoutThreading),
    };
    return std::make_unique<NodePluginInterface>("Look", FeatureLevel::full, std::move(types));
}

}
