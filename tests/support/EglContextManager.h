#pragma once

#include "ostra/Gpu.h"

#include <map>
#include <string>
#include <vector>

namespace Kova::test
{

/// An OpenGL context without a display. Throws where the machine can't make one, so that GPU tests fail there.
class EglContext
{
public:
    EglContext();
    EglContext(const EglContext&) = delete;
    EglContext& operator=(const EglContext&) = delete;
    ~EglContext();

    void makeCurrent() const;
    bool isCurrent() const;
    /// Leaves the calling thread without a context.
    static void makeNoneCurrent();

private:
    void* m_context;
};

/// A host's context manager: a context of its own for each thread object that asks.
class EglContextManager : public ostra::ContextManager
{
public:
    ErrorValue requestContext(ostra::ostraThread& thread) override;
    ErrorValue useContext(ostra::ostraThread& thread) override;
    ErrorValue releaseContext(ostra::ostraThread& thread) override;
    const ostra::DeviceInfo* deviceInfo(int) override { return &device; }

    ostra::DeviceInfo device{"Test"};
    /// "request", "use" and "release", as they came.
    std::vector<std::string> calls;

private:
    std::map<const ostra::ostraThread*, EglContext> m_contexts;
};

/// A Gpu that works in the host's context, which is current from construction on. It must outlive its resources.
struct TestGpu
{
    TestGpu() { context.makeCurrent(); }

    EglContext context;
    EglContextManager manager;
    ostra::Gpu gpu{&manager};
};

}
