/*
 * Settles the debayering mode, the proxy kind and two switches in the constructor, from the host's
 * settings, the engine's and two environment variables. The queries below combine these stored
 * results, so a later change of either variable doesn't reach an existing object. Settings that
 * contradict each other are refused by an exception in the constructor. Once built, two objects
 * can be compared with needsNewGraph() to choose between rebuilding the graph and sending new
 * parameters.
 */
#include "api/chain/ProcessingGraphSettings.h"

#include "api/PublicError.h"
#include "api/settings/DownscaleModes.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

namespace KovaRawPrivate
{

using namespace KovaRaw;

namespace
{

bool isOpenGate(DownscaleMode mode)
{
    const DownscaleModeRules* rules = downscaleModeRules(mode);
    return rules && rules->openGate;
}

bool isXtcDisabled()
{
    const char* value = std::getenv("DISABLE_KOVARAW_XTC");
    return value && Kova::leadingInteger(value) == 1;
}

}

ProcessingGraphSettings::ProcessingGraphSettings(const KovaRawDecoderSettings& settings, EngineSettings engine)
    : m_settings(settings), m_engine(std::move(engine)),
      m_debayerMode(settings.isMonochromeSensor() ? noDeBayering : settings.getDeBayeringMode())
{
    // Relies on the numeric order of the enum: version 1.0 knows no mode above this one. The test
    // comes before the proxy switch, so it judges the requested mode even where proxy factor 1
    // would replace it.
    if (getProcessingVersion() == 1.0 && m_debayerMode > KOVARAW_DEBAYER_QEN_2_SW)
        throw Kova::ErrorValue(ErrorCodes::Internal,
                               "internal error creating processing setup: unknown debayer mode %d", m_debayerMode);
    // Factor 1 swaps the debayering mode, while 2 and 3 keep it and set the proxy kind. Outside
    // proxy mode the factor isn't looked at, so an invalid one does no harm there.
    if (settings.getProxyMode()) {
        switch (settings.getProxyFactor()) {
        case 1:
            m_debayerMode = linearDeBayering;
            break;
        case 2:
            m_proxyKind = ProxyKind::HalfSize;
            break;
        case 3:
            m_proxyKind = ProxyKind::BayerNode;
            break;
        default:
            throw Kova::ErrorValue(ErrorCodes::Internal, "invalid proxy factor %d", settings.getProxyFactor());
        }
    }
    if (settings.isLookApplied() && settings.isLookLUTApplied() &&
        settings.getIntegratedLookLut() == KOVARAW_INTEGRATED_LUT_NONE && !settings.getLookLut())
        throw publicError(ErrorCodes::Internal, "Error parameterising internal image handler: custom look LUT shall be "
                                                "used but is incorrectly set!");

    // isQen() goes by m_debayerMode, so this has to follow the proxy switch, which may have
    // replaced the mode.
    m_useXtc = getProcessingVersion() >= 3.0 && isQen() && !isXtcDisabled();
    // The variable counts as soon as it exists, even with the value 0.
    m_useNearestRel = !rendersOnGpu() && std::getenv("KOVARAW_DEBAYER_NEAREST_REL") != nullptr;
}

// The list is static, so the pointers that getThreadingModelName() takes from it stay valid.
const std::vector<std::string>& threadingModelNames()
{
    static const std::vector<std::string> names{"thread-pool", "OpenMP", "native"};
    return names;
}

const char* ProcessingGraphSettings::getThreadingModelName() const
{
    // A negative index becomes a huge unsigned number, so the one comparison below catches both
    // ends of the range.
    const auto model = static_cast<std::size_t>(m_engine.threadingModel);
    if (model >= threadingModelNames().size())
        throw Kova::ErrorValue(ErrorCodes::Internal,
                               "cannot convert ThreadingModel %d to string: invalid threading model", model);
    return threadingModelNames()[model].c_str();
}

bool ProcessingGraphSettings::isZarn() const
{
    return m_settings.getCameraType() == KOVARAW_CAMERA_ZARN1 || m_settings.getCameraType() == KOVARAW_CAMERA_ZARN2;
}

DebayerFamily ProcessingGraphSettings::debayerFamily() const
{
    const DeBayeringModeRules* rules = deBayeringModeRules(m_debayerMode);
    return rules ? rules->family : DebayerFamily::None;
}

int ProcessingGraphSettings::getOpenGateBorder() const
{
    return !isMonochrome() && m_proxyKind != ProxyKind::HalfSize && isOpenGate(m_settings.getDownscaleMode()) ? 2 : 0;
}

int ProcessingGraphSettings::getUnderscan() const
{
    // The other open gate modes cut more than that from the picture anyway.
    const DownscaleMode mode = m_settings.getDownscaleMode();
    // NATIVE_3414PX is named on its own because it needs the border whether or not its rules call
    // it open gate.
    const bool needsBorder = mode == NATIVE_3414PX || !isOpenGate(mode);
    if (!needsBorder || isMonochrome() || m_proxyKind == ProxyKind::HalfSize)
        return 0;
    const int gpuBorder = m_engine.cudaAvailable ? 8 : m_engine.openClAvailable ? 4 : 0;
    // The larger need wins: Qen on the GPU with CUDA gives max(8, 4) = 8, Qen on the CPU gives 4,
    // other families on the CPU give 0.
    return std::max(rendersOnGpu() ? gpuBorder : 0, isQen() ? 4 : 0);
}

bool ProcessingGraphSettings::needsNewGraph(const ProcessingGraphSettings& other) const
{
    // A setting that changes which nodes exist or how they connect has to be in this tuple, or the
    // old graph would be kept with new parameters. Sharpness, for example, is left out, since a
    // parameter carries it.
    const auto structure = [](const ProcessingGraphSettings& graph) {
        const KovaRawDecoderSettings& s = graph.m_settings;
        return std::tuple(s.isMonochromeSensor(), s.getProcessingSettingsVersion(), s.getCameraType(),
                          graph.m_proxyKind, graph.m_debayerMode, s.getColorSpace(), s.getDownscaleMode(),
                          s.getAnamorphFactor(), s.getLookMode(), s.isLookApplied(), graph.m_useXtc,
                          graph.m_useNearestRel, graph.rendersOnGpu(), graph.getGpuMode(),
                          graph.m_engine.deadPixelMapXml);
    };
    return structure(*this) != structure(other);
}

}
