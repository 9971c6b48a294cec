/*
 * Writes images on a thread of its own. The first save starts the thread, and each save posts an
 * image with its sequence to the queue; svc takes the messages out, hands the image to the
 * sequence and has it write the file. A message without a sequence ends the thread: wait posts it,
 * waits for the end and returns the last error that was kept. After that the next save starts a
 * new thread.
 */
#include "io/sequence/output/SaveThread.h"

#include <chrono>
#include <locale>
#include <sstream>
#include <thread>
#include <typeinfo>

#include <boost/core/demangle.hpp>

namespace Kova
{
namespace
{

std::string threadIdText()
{
    std::ostringstream text;
    text.imbue(std::locale::classic());
    text << std::hex << std::this_thread::get_id();
    return text.str();
}

}

SaveThread::~SaveThread()
{
    if (const ErrorValue result = asResult([this] { return wait(); }); result.isError())
        logError("~SaveThread: %s", result.message());
}

ErrorValue SaveThread::save(Item item, std::shared_ptr<OutImageSequence> sequence, const ImageDefinition& definition)
{
    // To svc a message without a sequence is the sign to quit.
    if (!sequence)
        return ErrorValue("Sequence is NULL");
    // Held by wait until it has cleared the queue, so no image can be posted behind the sign to
    // quit and be lost.
    const std::lock_guard lock(m_threadLock);
    return asResult([&] {
        if (!m_thread.valid())
            m_thread = std::async(std::launch::async, &SaveThread::svc, this);
        m_queue.post({std::move(item), std::move(sequence), definition});
    });
}

ErrorValue SaveThread::wait()
{
    const std::lock_guard threadLock(m_threadLock);
    if (m_thread.valid()) {
        m_queue.post({});
        while (m_thread.wait_for(std::chrono::milliseconds(250)) != std::future_status::ready) {
            logMessage("wait: Waiting for thread to shutdown.");
            if (m_queue.size() == 0)
                m_queue.post({}); // somebody may have cleared the queue
        }
        m_thread = {};
        // Spare signs to quit must go, or the next thread would end on them at once.
        m_queue.clear();
    }
    const std::lock_guard lock(m_errorLock);
    return m_lastError;
}

void SaveThread::setLastError(const ErrorValue& error)
{
    const std::lock_guard lock(m_errorLock);
    m_lastError = error;
}

void SaveThread::svc()
{
    for (bool quit = false; !quit;) {
        // The try is inside the loop, so that an image that fails doesn't end the thread.
        try {
            const std::optional<Message> message = m_queue.get();
            quit = message && !message->sequence;
            if (!message || quit)
                continue;
            if (const ErrorValue result = write(*message); result.isError())
                setLastError(result);
        } catch (...) {
            setLastError(reportException());
        }
    }
}

ErrorValue SaveThread::write(const Message& message) const
{
    OutImageSequence& sequence = *message.sequence;
    const int number = message.definition.imageNumber;
    if (ErrorValue refused = sequence.setImage(message.item.image, message.item.metaData); refused.isError())
        return refused;
    if (BasicLogger::instance().isEnabled(LogLevel::Debug))
        logDebug("svc: Writing image %d: %s", number, sequence.getFileName(number));
    return sequence.writeImage(number, message.definition.name);
}

ErrorValue SaveThread::reportException() const
{
    try {
        // Throws the exception that svc is handling once more, to sort it by type; outside a
        // handler this would end the program.
        throw;
    } catch (const ErrorValue& error) {
        logError("svc: Error '%s' in thread %s.", error.message(), threadIdText());
        return error;
    } catch (const std::exception& exception) {
        const std::string type = boost::core::demangle(typeid(exception).name());
        logError("svc: %s. (%s)", exception.what(), type);
        return ErrorValue("std::exception in thread %s: %s (%s).", threadIdText(), exception.what(), type);
    } catch (...) {
        const ErrorValue error("UNKNOWN ERROR occured in thread %s", threadIdText());
        logError("svc: %s", error.message());
        return error;
    }
}

}
