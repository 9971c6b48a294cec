/*
 * Registers the node plug-ins that come with the library, one after the other, with the given
 * manager. The first refusal ends the sequence and becomes the returned error; plug-ins registered
 * before it are not taken back here.
 */
#include "api/BuiltInPlugins.h"

#include "Portabel/GpuNodes/GpuNode.h"
#include "graph/ImageInput.h"
#include "nodes/bayer/BayerSensorPlugin.h"
#include "nodes/color/Aces.h"
#include "nodes/color/ColorNodesPlugin.h"
#include "nodes/curves/CameraLutsPlugin.h"
#include "nodes/debayer/GpuDebayering.h"
#include "nodes/looks/LookPlugin.h"
#include "nodes/scale/ScalePlugins.h"

namespace Kova
{

ErrorValue registerBuiltInPlugins(PluginManager& manager)
{
    // Throwing skips the registrations that follow, and asResult turns the thrown value into the
    // return value. The manager receives the plug-in by move, so only the emptied object is
    // destroyed with its pointer.
    const auto add = [&](std::unique_ptr<NodePluginInterface> plugin, const char* failure) {
        if (manager.registerStaticPlugin(std::move(*plugin)).isError())
            throw ErrorValue("%s", failure);
    };
    return asResult([&] {
        add(std::make_unique<ImageInputPlugin>(), "Error initialising image reader");
        add(makeBayerSensorPlugin(twinNodeType<Debayering, GpuDebayering>("debayering", {1, 0, 0, 41})),
            "Error initialising bayer proxy");
        add(makeDownScalePlugin(), "Error initialising downscaling");
        add(makeResizePlugin(), "Error initialising resizing");
        add(makeColorNodesPlugin(), "Error initialising white balance");
        add(makeCameraLutsPlugin(), "Error initialising camera luts");
        add(makeLookPlugin(), "Error initialising look node");
        add(makeAcesPlugin(), "Error initialising ACES node");
        add(makeCropPlugin(), "Error initialising crop node");
    });
}

}
