/*
 * Gathers the camera curve nodes into one plugin. Separately from the nodes, setting the plugin's
 * value "TableLuts" computes the version 3 tables with their built-in parameters and writes them
 * to files.
 */
#include "nodes/curves/CameraLutsPlugin.h"

#include "Portabel/GpuNodes/GpuNode.h"
#include "nodes/curves/Camera2VideoCurve.h"
#include "nodes/curves/Camera2VideoCurveV3.h"
#include "nodes/curves/DebayerLuts.h"
#include "nodes/curves/GammaCurveV3.h"
#include "nodes/curves/Nolic.h"
#include "nodes/curves/Nolicv3.h"
#include "nodes/curves/OrvelLuMaLu.h"
#include "nodes/curves/QLut.h"
#include "nodes/curves/ToneMapCurve.h"
#include "nodes/curves/ToneMapCurveV3.h"

namespace Kova
{
namespace
{

// A failed write becomes an exception that carries the path.
void writeLut(const std::string& path, const SKlut<std::uint16_t>& lut)
{
    withContext([&] { lut.writeFile(path, LutWriteMode::ByName).throwIfError(); }, "failed to write lut file '%s'",
                path);
}

template <class LutFor>
void writeLutPerExposureIndex(const std::string& prefix, const char* curve, const LutFor& lutFor)
{
    // Gives 631 files per curve, from `_0050_asa` to `_3200_asa`; four digits keep the names in
    // numeric order.
    for (int asa = 50; asa <= 3200; asa += 5)
        writeLut(formatString("%s%s_%04d_asa.lut", prefix, curve, asa), lutFor(asa));
}

// Writes 1895 files: 631 for each of three curves and one for each of two colour spaces. The
// prefix is put straight before the curve name, so a directory needs its trailing separator.
void writeTableLuts(const std::string& prefix)
{
    if (prefix.empty())
        return;
    Nolicv3Generator nolic;
    // The explicit return type hands out the generator's own table; without it the lambda would
    // return a copy for every exposure index.
    writeLutPerExposureIndex(prefix, "Nolicv3", [&](int asa) -> const SKlut<std::uint16_t>& {
        return nolic.lutFor(defaultNolicv3Parameters, 65535, static_cast<float>(asa));
    });
    GammaCurveV3Generator gamma;
    for (const char* colorSpace : {"ITU709", "P3"})
        writeLut(formatString("%sGammaCurveV3_%s.lut", prefix, colorSpace),
                 gamma.lutFor(GammaSegment::forColorSpace(colorSpace), 65535));
    ToneMapCurveV3Generator toneMap;
    writeLutPerExposureIndex(prefix, "ToneMapCurveV3", [&](int asa) -> const SKlut<std::uint16_t>& {
        return toneMap.lutFor(ToneMapSpline::builtInShape, ToneMapSpline::builtInShape, asa, defaultNolicv3Parameters,
                              65535, {});
    });
    Camera2VideoCurveV3Generator camera2Video;
    writeLutPerExposureIndex(prefix, "Camera2VideoCurveV3", [&](int asa) -> const SKlut<std::uint16_t>& {
        return camera2Video.lutFor(defaultNolicv3Parameters, asa);
    });
}

/// Declares the parameters of version 3, but its nodes apply the first curve and know only those that both have.
NodeInterface camera2VideoCurveV3Type()
{
    // Exists only to give the declarations member types. No node stores values here, which is why
    // `Asa`, `knee` and `shoulder` can share `number`.
    struct Declared
    {
        std::string preset;
        Nolicv3Parameters encoding;
        double number;
        int integer;
    };
    NodeInterface type = twinNodeType<Camera2VideoCurve>("Camera2VideoCurveV3", {1, 0, 0, 3});
    // Replaces the parameters that `twinNodeType` set for `Camera2VideoCurve`, so this has to
    // follow that call.
    type.parameters =
        ParameterTable<Declared>{
            Parameter<Declared>("preset", &Declared::preset, "Orvel").allowed({"Orvel", "free"}),
            {"Asa", &Declared::number, "400.000000"},
            {"knee", &Declared::number, "0.500000"},
            {"shoulder", &Declared::number, "0.500000"},
            {"maxValue", &Declared::integer, "65535"},
            {"lutBitDepth", &Declared::integer, "16"},
        }
            .with(numberParameters(&Declared::encoding))
            .definitions();
    return type;
}

}

// The two QLut types share one class and differ in the direction passed to it. `OrvelLuMaLu` is
// the one type here that names a class of its own for the GPU.
std::unique_ptr<NodePluginInterface> makeCameraLutsPlugin()
{
    std::vector<NodeInterface> types{
        twinNodeType<Nolic>("Nolic", {1, 0, 0, 4}),
        twinNodeType<Nolicv3>("Nolicv3", {1, 0, 0, 4}),
        twinNodeType<InvertedNolicv3>("InvertedNolicv3", {1, 0, 0, 4}),
        twinNodeType<ToneMapCurve>("ToneMapCurve", {1, 0, 0, 3}),
        twinNodeType<ToneMapCurveV3>("ToneMapCurveV3", {1, 0, 0, 10}),
        twinNodeType<GammaCurveV3>("GammaCurveV3", {1, 0, 0, 2}),
        twinNodeType<Camera2VideoCurve>("Camera2VideoCurve", {1, 0, 0, 3}),
        camera2VideoCurveV3Type(),
        twinNodeType<QLut>("QLut16to12", {1, 0, 0, 5}, {}, QLutDirection::Compress),
        twinNodeType<QLut>("QLut12to16", {1, 0, 0, 5}, {}, QLutDirection::Expand),
        twinNodeType<DebayerLuts>("DebayerLuts", {1, 0, 0, 1}),
        twinNodeType<OrvelLuMaLu, OrvelLuMaLuGpu>("OrvelLuMaLu", {1, 0, 0, 3}),
    };
    auto plugin = std::make_unique<NodePluginInterface>("KOVA Cameras", FeatureLevel::full, std::move(types));
    plugin->setValueAction([](const std::string& name, const boost::any& value) {
        // Any other name is an error rather than being ignored.
        if (name != "TableLuts")
            throw ErrorValue("unkown attribute '%s'", name);
        // The value must hold a `std::string`; for another type, even a character pointer,
        // `any_cast` throws.
        writeTableLuts(boost::any_cast<const std::string&>(value));
    });
    return plugin;
}

}
