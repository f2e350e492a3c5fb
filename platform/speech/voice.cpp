#include "platform/speech/voice.h"

#include <speech-dispatcher/libspeechd.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <functional>
#include <future>
#include <optional>
#include <thread>

#include "platform/base/text.h"

namespace speech {
namespace {

constexpr uint32_t kNotInstalled = 0x80040154;  // "class not registered"
constexpr std::chrono::seconds kTimeToStart(20), kTimeToAnswer(5);

// The library calls back on a thread of its own and without a pointer of ours, so there is one voice at a time.
std::atomic<uint32_t> begun, finished;

void OnBegin(size_t message, size_t, SPDNotificationType) {
    begun = static_cast<uint32_t>(message);
}

void OnEnd(size_t message, size_t, SPDNotificationType) {
    if (message > finished) finished = static_cast<uint32_t>(message);
}

SPDConnection* Connect() {
    char* complaint = nullptr;
    SPDConnection* connection =
        spd_open2("rirer-iredor", "read-aloud", nullptr, SPD_MODE_THREADED, nullptr, 1, &complaint);
    std::free(complaint);
    if (!connection) return nullptr;
    connection->callback_begin = OnBegin;
    connection->callback_end = connection->callback_cancel = OnEnd;
    for (const SPDNotification event : {SPD_BEGIN, SPD_END, SPD_CANCEL}) spd_set_notification_on(connection, event);
    return connection;
}

// The library waits for the service's answer without end, and the service can get stuck. So each call has a thread of
// its own, which is left behind when it takes too long.
template <class Call>
std::optional<std::invoke_result_t<Call>> Within(std::chrono::seconds limit, Call call) {
    std::packaged_task<std::invoke_result_t<Call>()> task(std::move(call));
    auto answer = task.get_future();
    std::thread thread(std::move(task));
    if (answer.wait_for(limit) == std::future_status::timeout) {
        thread.detach();
        return std::nullopt;
    }
    thread.join();
    return answer.get();
}

}  // namespace

struct Voice::Connection {
    // The library's result, or -1. After a call without an answer the connection is not used again.
    int Ask(std::function<int(SPDConnection*)> call) {
        if (!handle) return -1;
        const std::optional<int> result = Within(kTimeToAnswer, std::bind_front(std::move(call), handle));
        if (!result) handle = nullptr;
        return result.value_or(-1);
    }

    SPDConnection* handle;
};

Voice::Voice(std::unique_ptr<Connection> connection) : connection_(std::move(connection)) {}

std::unique_ptr<Voice> Voice::Create(uint32_t& error) {
    SPDConnection* connection = Within(kTimeToStart, Connect).value_or(nullptr);
    error = connection ? 0 : kNotInstalled;
    if (!connection) return nullptr;
    begun = finished = 0;
    return std::unique_ptr<Voice>(new Voice(std::make_unique<Connection>(Connection{connection})));
}

Voice::~Voice() {
    Purge();
    connection_->Ask([](SPDConnection* service) {
        spd_close(service);
        return 0;
    });
}

uint32_t Voice::Speak(const std::u16string& text) {
    // At this priority texts wait for each other; at the lower ones a new text ends the one before it.
    const int message = connection_->Ask([utf8 = base::EncodeUtf8(text)](SPDConnection* service) {
        return spd_say(service, SPD_MESSAGE, utf8.c_str());
    });
    return message > 0 ? static_cast<uint32_t>(message) : 0;
}

Voice::Status Voice::GetStatus() const {
    return {begun, finished};
}

void Voice::Purge() {
    connection_->Ask(spd_cancel);
}

// The service counts both from -100 to 100.
void Voice::SetRate(int rate) {
    connection_->Ask([rate](SPDConnection* service) { return spd_set_voice_rate(service, rate * 10); });
}

void Voice::SetVolume(int volume) {
    connection_->Ask([volume](SPDConnection* service) { return spd_set_volume(service, volume * 2 - 100); });
}

}  // namespace speech
