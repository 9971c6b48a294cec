#pragma once

#include "Portabel/CordalIP/img.h"
#include "Portabel/GpuNodes/GpuPass.h"
#include "foundation/ErrorObject.h"
#include "ostra/Shader.h"
#include "ostra/Texture.h"

namespace Kova
{

/// Draws one pass, and keeps its result texture, program and side textures for as long as they fit.
class PassRenderer
{
public:
    PassRenderer(ostra::Gpu* gpu, const ErrorObject& log) : m_log(&log), m_result(gpu), m_shader(gpu) {}

    /// Where it throws, the next call tries again whatever has failed.
    const ostra::Texture& draw(const GpuPass::Description& pass, const ostra::Texture& source, const Tobrik::AOI& area,
                               GpuPass::Size size);

private:
    struct Uploaded
    {
        ostra::Texture texture;
        GpuPass::SideTexture::Kind kind;
        int width;
        std::string bytes; ///< empty until an upload has succeeded
    };

    void updateResult(const GpuPass::Description& pass, const ostra::Texture& source, GpuPass::Size size);
    void updateSideTextures(const std::vector<GpuPass::SideTexture>& wanted);
    void updateProgram(const GpuPass::Description& pass);
    void setUniform(const GpuPass::Uniform& uniform);

    const ErrorObject* m_log;
    ostra::Texture m_result;
    ostra::Shader m_shader;
    std::string m_builtText; ///< empty while there is no program
    std::vector<Uploaded> m_sideTextures;
};

}
