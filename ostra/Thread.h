#pragma once

#include <atomic>

namespace ostra
{

class Gpu;

/// A loop that can be stopped. It starts no thread: the caller of `run` lends its own.
class ostraThread
{
public:
    virtual ~ostraThread() = default;

    virtual void prepare() {}
    virtual void run();
    virtual void iterate() = 0;
    /// From any thread. The loop ends after the current step, and for good.
    virtual void requestStop() { m_stopRequested = true; }

private:
    std::atomic<bool> m_stopRequested{false};
};

/// The loop inside an OpenGL context of its own, where the Gpu asks for one.
class ostraCtxThread : public ostraThread
{
public:
    /// The Gpu may be null.
    explicit ostraCtxThread(Gpu* gpu) : m_gpu(gpu) {}

    void prepare() override;
    void run() override;

    Gpu* gpu() const { return m_gpu; }
    bool usesOpenGlContext() const;

private:
    Gpu* m_gpu;
};

}
