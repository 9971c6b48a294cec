#pragma once

#include "ostra/BindableProperty.h"
#include "ostra/Gpu.h"

#include <string>

namespace ostra
{

struct ShaderStorage;

/// A handle on a GLSL program.
class Shader : public GpuProperty, public BindableProperty
{
public:
    enum class Stage
    {
        Geometry,
        Vertex,
        Fragment
    };

    explicit Shader(Gpu* gpu);
    Shader(const Shader&) = default;
    Shader& operator=(const Shader&) = default;
    virtual ~Shader() = default;

    /// Builds the program anew from the texts that aren't empty. After a failure there is none.
    ErrorValue apply(const std::string& geometry, const std::string& vertex, const std::string& fragment);
    ErrorValue compile(const std::string& source, Stage stage);
    ErrorValue link();

    /// Whether the last `apply` succeeded.
    bool isCreated() const;
    /// 0 where there is none.
    unsigned program() const;
    void print(const std::string& label) const;

    /// The cached location; 0 stands for "not asked yet".
    int& uniformSlot(const std::string& name);
    /// -1 where the program has no such uniform.
    int getUniformLocation(const std::string& name);

    /// These need the shader to be bound, and skip a uniform that the program doesn't have. One of another type leaves
    /// an OpenGL error pending.
    void setUniform(const std::string& name, int value);
    /// An int or a vector of up to 4 of them.
    void setUniform(const std::string& name, const int* values, int components);
    /// A float or a vector of up to 4 components, or an array of `count` of them.
    void setUniform(const std::string& name, const float* values, int components, int count = 1);

private:
    ErrorValue bindResource(int unit) const override;
    ErrorValue unbindResource(int unit) const override;

    ostraStorageProperty<ShaderStorage> m_storage;
};

}
