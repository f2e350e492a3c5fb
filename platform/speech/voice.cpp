#include "platform/speech/voice.h"

#include <speech-dispatcher/libspeechd.h>

#include <atomic>
#include <cstdlib>

#include "platform/base/text.h"

namespace speech {
namespace {

constexpr uint32_t kNotInstalled = 0x80040154;  // "class not registered"

// The library calls back on a thread of its own and without a pointer of ours, so there is one voice at a time.
std::atomic<uint32_t> begun, finished;

void OnBegin(size_t message, size_t, SPDNotificationType) {
    begun = static_cast<uint32_t>(message);
}

void OnEnd(size_t message, size_t, SPDNotificationType) {
    if (message > finished) finished = static_cast<uint32_t>(message);
}

}  // namespace

struct Voice::Connection {
    SPDConnection* handle;
};

Voice::Voice(std::unique_ptr<Connection> connection) : connection_(std::move(connection)) {}

std::unique_ptr<Voice> Voice::Create(uint32_t& error) {
    char* complaint = nullptr;
    SPDConnection* connection =
        spd_open2("rirer-iredor", "read-aloud", nullptr, SPD_MODE_THREADED, nullptr, 1, &complaint);
    std::free(complaint);
    error = connection ? 0 : kNotInstalled;
    if (!connection) return nullptr;
    begun = finished = 0;
    connection->callback_begin = OnBegin;
    connection->callback_end = connection->callback_cancel = OnEnd;
    for (const SPDNotification event : {SPD_BEGIN, SPD_END, SPD_CANCEL}) spd_set_notification_on(connection, event);
    return std::unique_ptr<Voice>(new Voice(std::make_unique<Connection>(Connection{connection})));
}

Voice::~Voice() {
    Purge();
    spd_close(connection_->handle);
}

uint32_t Voice::Speak(const std::u16string& text) {
    // At this priority texts wait for each other; at the lower ones a new text ends the one before it.
    const int message = spd_say(connection_->handle, SPD_MESSAGE, base::EncodeUtf8(text).c_str());
    return message > 0 ? static_cast<uint32_t>(message) : 0;
}

Voice::Status Voice::GetStatus() const {
    return {begun, finished};
}

void Voice::Purge() {
    spd_cancel(connection_->handle);
}

// The service counts both from -100 to 100.
void Voice::SetRate(int rate) {
    spd_set_voice_rate(connection_->handle, rate * 10);
}

void Voice::SetVolume(int volume) {
    spd_set_volume(connection_->handle, volume * 2 - 100);
}

}  // namespace speech
