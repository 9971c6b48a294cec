#include "nodes/looks/LookPlugin.h"

#include "nodes/looks/ColorDecisionListOkr.h"
#include "nodes/looks/PrinterLights.h"

namespace Kova
{

std::unique_ptr<NodePluginInterface> makeLookPlugin()
{
    std::vector<NodeInterface> types{
        imageNodeType<PrinterLights>("PrinterLights", {1, 0, 0, 2}),
        imageNodeType<ColorDecisionList>("ColorDecisionList", {1, 0, 0, 1}),
        imageNodeType<ColorDecisionListOkr>("ColorDecisionListOKR", {1, 0, 0, 2}),
    };
    return std::make_unique<NodePluginInterface>("Look", 12, std::move(types));
}

}
