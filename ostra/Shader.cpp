/*
 * Builds GLSL programs and sets their uniforms. Applying drops the old program, compiles each text
 * that isn't empty into a new one and links it; a failure at any step discards the result. Uniform
 * locations are looked up on first use and cached in the record that all copies of the handle
 * share. The setters write to the program in use, so the shader must be bound before they are
 * called.
 */
#include "ostra/Shader.h"

#include "ostra/GlCall.h"

#include <map>

#include <epoxy/gl.h>

namespace ostra
{

struct ShaderStorage : ostraManagedStorage
{
    ~ShaderStorage() override { release(); }

    void release()
    {
        if (program != 0 && hasCurrentContext())
            glDeleteProgram(program);
        program = 0;
        isCreated = false;
        // Locations belong to the program that was just dropped.
        uniforms.clear();
    }

    GLuint program = 0;
    bool isCreated = false;
    std::map<std::string, int> uniforms;
};

namespace
{

void checkComponents(const std::string& uniform, int components)
{
    // The setters use components - 1 as an index into a table of four functions.
    if (components < 1 || components > 4)
        throw ErrorValue("Uniform %s cannot have %d components.", uniform, components);
}

struct StageInfo
{
    GLenum type;
    const char* name;
};

StageInfo stageInfo(Shader::Stage stage)
{
    switch (stage) {
    case Shader::Stage::Geometry:
        return {GL_GEOMETRY_SHADER, "geometry"};
    case Shader::Stage::Vertex:
        return {GL_VERTEX_SHADER, "vertex"};
    case Shader::Stage::Fragment:
        return {GL_FRAGMENT_SHADER, "fragment"};
    }
    return {GL_FRAGMENT_SHADER, "unknown"};
}

/// Throws the driver's log where a shader or program reports that the step failed.
void checkStep(GLuint object, GLenum step, PFNGLGETSHADERIVPROC getStatus, PFNGLGETSHADERINFOLOGPROC getLog)
{
    // Stays false if the query itself fails and writes nothing, so that counts as a failed step.
    GLint succeeded = GL_FALSE;
    getStatus(object, step, &succeeded);
    if (!succeeded) {
        // Holds 4095 characters and the terminator; a longer log is cut off.
        char log[4096] = {};
        getLog(object, sizeof log, nullptr, log);
        // Passed as an argument, since a percent sign in the log would otherwise be read as a
        // format.
        throw ErrorValue("%s", log);
    }
    checkGlError();
}

/// Without this extension a geometry shader states its primitives in its own text.
void setGeometryPrimitives(GLuint program)
{
    if (!epoxy_has_gl_extension("GL_EXT_geometry_shader4"))
        return;
    GLint maxVertices = 0;
    // Allows as many output vertices as the driver can handle. Points go in and points come out.
    glGetIntegerv(GL_MAX_GEOMETRY_OUTPUT_VERTICES_EXT, &maxVertices);
    glProgramParameteriEXT(program, GL_GEOMETRY_INPUT_TYPE_EXT, GL_POINTS);
    glProgramParameteriEXT(program, GL_GEOMETRY_OUTPUT_TYPE_EXT, GL_POINTS);
    glProgramParameteriEXT(program, GL_GEOMETRY_VERTICES_OUT_EXT, maxVertices);
    checkGlError();
}

}

Shader::Shader(Gpu* gpu) : GpuProperty(gpu) {}

ErrorValue Shader::apply(const std::string& geometry, const std::string& vertex, const std::string& fragment)
{
    // Compiling attaches to a program that already exists, so without this the new shaders would
    // join the old ones.
    m_storage->release();
    ErrorValue result = glResult([&] {
        compile(geometry, Stage::Geometry).throwIfError();
        compile(vertex, Stage::Vertex).throwIfError();
        compile(fragment, Stage::Fragment).throwIfError();
        link().throwIfError();
        checkGlError();
        // Also reached when all three texts are empty; program() is then still 0.
        m_storage->isCreated = true;
    });
    // A failed step can leave a program with some shaders attached.
    if (result.isError())
        m_storage->release();
    return result.addContext("Error applying shader.");
}

ErrorValue Shader::compile(const std::string& source, Stage stage)
{
    if (source.empty())
        return {};
    ErrorValue result = glResult([&] {
        // The first text that isn't empty creates the program; later stages join it.
        if (program() == 0)
            m_storage->program = glCreateProgram();
        const GLuint shader = glCreateShader(stageInfo(stage).type);
        // It lives on for as long as it is attached.
        const AtScopeEnd deleteShader([&] { glDeleteShader(shader); });
        const char* text = source.c_str();
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program(), shader);
        checkStep(shader, GL_COMPILE_STATUS, glGetShaderiv, glGetShaderInfoLog);
        // Has to happen before linking, which is when these parameters take effect.
        if (stage == Stage::Geometry)
            setGeometryPrimitives(program());
    });
    return result.addContext("Error compiling %s shader.", stageInfo(stage).name);
}

ErrorValue Shader::link()
{
    if (program() == 0)
        return {};
    ErrorValue result = glResult([&] {
        // Linking again may assign other locations.
        m_storage->uniforms.clear();
        glLinkProgram(program());
        checkStep(program(), GL_LINK_STATUS, glGetProgramiv, glGetProgramInfoLog);
    });
    return result.addContext("Error linking shader.");
}

bool Shader::isCreated() const
{
    return m_storage->isCreated;
}

unsigned Shader::program() const
{
    return m_storage->program;
}

int& Shader::uniformSlot(const std::string& name)
{
    // Inserts 0 for a new name. The reference survives the adding of other names, but not a link
    // or release, which clear the map.
    return m_storage->uniforms[name];
}

int Shader::getUniformLocation(const std::string& name)
{
    // Returns before touching the cache, so nothing is stored while there is no program.
    if (program() == 0)
        return -1;
    int& location = uniformSlot(name);
    // A uniform that really sits at location 0 is asked for on every call, with the same result. A
    // missing one is asked for once, as its -1 is cached.
    if (location == 0)
        location = glGetUniformLocation(program(), name.c_str());
    return location;
}

void Shader::setUniform(const std::string& name, int value)
{
    if (const int location = getUniformLocation(name); location >= 0)
        glUniform1i(location, value);
}

void Shader::setUniform(const std::string& name, const int* values, int components)
{
    checkComponents(name, components);
    const PFNGLUNIFORM1IVPROC setters[] = {glUniform1iv, glUniform2iv, glUniform3iv, glUniform4iv};
    // Three components pick glUniform3iv; the 1 means one vector, not one number.
    if (const int location = getUniformLocation(name); location >= 0)
        setters[components - 1](location, 1, values);
}

void Shader::setUniform(const std::string& name, const float* values, int components, int count)
{
    checkComponents(name, components);
    const PFNGLUNIFORM1FVPROC setters[] = {glUniform1fv, glUniform2fv, glUniform3fv, glUniform4fv};
    // The count is in vectors: 3 components with a count of 2 read six floats.
    if (const int location = getUniformLocation(name); location >= 0)
        setters[components - 1](location, count, values);
}

void Shader::print(const std::string& label) const
{
    m_storage.print(label);
}

ErrorValue Shader::bindResource(int) const
{
    // Without a program this passes 0, which leaves no program in use.
    return glResult([&] { glUseProgram(program()); }).addContext("Error binding shader.");
}

ErrorValue Shader::unbindResource(int) const
{
    return glResult([] { glUseProgram(0); }).addContext("Error unbinding shader.");
}

}
