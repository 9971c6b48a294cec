/*
 * Lets a test steer an image provider from outside. Starting, opening, reading, closing, stopping
 * and creating an allocator each go through onCall, whose ErrorValue decides the outcome, so a
 * test can log the order of calls, fail one, block in it or throw.
 */
#pragma once

#include "io/sequence/input/ImageProvider.h"

#include <functional>

namespace Kova::test
{

/// A provider of frames that hold their number. It tells the test's function of each call, and answers what that does.
class ScriptedProvider : public ImageProvider
{
public:
    std::string getName() const override { return "Scripted"; }
    std::uint64_t getFrameSize(const std::string&, std::uint32_t, std::uint32_t) override { return sizeof(int); }
    bool usesAllocator() const override { return hasAllocator; }
    std::unique_ptr<Memory::MemAllocator> createAllocator() override
    {
        // The return type has no place for an error, so a failure is thrown.
        onCall("allocator").throwIfError();
        return ImageProvider::createAllocator();
    }
    ErrorValue start() override { return onCall("start"); }
    ErrorValue stop() override
    {
        const ErrorValue result = onCall("stop");
        // After an error the base class is not called, so its part of stopping is left undone.
        return result.isError() ? result : ImageProvider::stop();
    }

    static int numberIn(const BufferElement& element) { return *static_cast<const int*>(element.data()); }

    std::function<ErrorValue(const std::string&)> onCall = [](const std::string&) { return ErrorValue(); };
    bool hasAllocator = false;

private:
    ErrorValue open(const std::string& sourceName) override { return onCall("open " + sourceName); }
    ErrorValue close() override
    {
        const ErrorValue result = onCall("close");
        return result.isError() ? result : ImageProvider::close();
    }
    ErrorValue readFrame(BufferElement& element) override
    {
        *static_cast<int*>(element.data()) = ++m_frames;
        // The number is already written and counted here, so a read that fails or throws uses one
        // up as well.
        return onCall("read");
    }

    int m_frames = 0;
};

}
