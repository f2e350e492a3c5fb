#include "platform/speech/voice.h"

#include <speech-dispatcher/libspeechd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <csignal>
#include <cstdlib>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

#include "platform/base/text.h"

namespace speech {
namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds kTimeToAnswer(20), kTimeToEnd(2), kBetweenQuestions(1);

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

}  // namespace

// The library waits for the service's answer without end, and the service can get stuck. So it is called by a thread of
// its own, which shares this with the voice and is left behind when it does not come back.
struct Voice::Service {
    using Call = std::function<void(Service&, SPDConnection*)>;

    void Ask(Call call) {
        const std::lock_guard guard(lock);
        calls.push_back(std::move(call));
        changed.notify_all();
    }

    // The library tells nobody that the service has ended. Only a question that fails does.
    void AskWhetherItLives() {
        if (answerBy || !calls.empty() || Clock::now() - askedLast < kBetweenQuestions) return;
        askedLast = Clock::now();
        calls.push_back([](Service& service, SPDConnection* connection) {
            const bool isGone = spd_execute_command(connection, "GET VOLUME") < 0;
            const std::lock_guard guard(service.lock);
            service.isMissing = service.isMissing || isGone;
        });
        changed.notify_all();
    }

    void Run() {
        // What the library writes to a service that has ended would end the program.
        sigset_t brokenPipe;
        sigemptyset(&brokenPipe);
        sigaddset(&brokenPipe, SIGPIPE);
        pthread_sigmask(SIG_BLOCK, &brokenPipe, nullptr);
        SPDConnection* connection = Connect();
        std::unique_lock guard(lock);
        isMissing = !connection;
        while (connection) {
            answerBy.reset();
            changed.wait(guard, [this] { return isEnding || !calls.empty(); });
            if (calls.empty()) break;
            const Call call = std::move(calls.front());
            calls.pop_front();
            answerBy = Clock::now() + kTimeToAnswer;
            guard.unlock();
            call(*this, connection);
            guard.lock();
        }
        guard.unlock();
        if (connection) spd_close(connection);
        guard.lock();
        hasEnded = true;
        changed.notify_all();
    }

    std::mutex lock;
    std::condition_variable changed;
    std::deque<Call> calls;
    std::vector<int> messages;  // the service's numbers of the streams
    std::optional<Clock::time_point> answerBy = Clock::now() + kTimeToAnswer;
    Clock::time_point askedLast = Clock::now();
    bool isMissing = false, isEnding = false, hasEnded = false;
    uint32_t spoken = 0;  // of the voice alone
};

Voice::Voice() : service_(std::make_shared<Service>()) {
    begun = finished = 0;
    std::thread([service = service_] { service->Run(); }).detach();
}

Voice::~Voice() {
    Purge();
    std::unique_lock guard(service_->lock);
    service_->isEnding = true;
    service_->changed.notify_all();
    const bool answers = !service_->answerBy || Clock::now() < *service_->answerBy;
    if (answers) service_->changed.wait_for(guard, kTimeToEnd, [this] { return service_->hasEnded; });
}

uint32_t Voice::Speak(const std::u16string& text) {
    // At this priority texts wait for each other; at the lower ones a new text ends the one before it.
    service_->Ask([utf8 = base::EncodeUtf8(text)](Service& service, SPDConnection* connection) {
        const int message = spd_say(connection, SPD_MESSAGE, utf8.c_str());
        const std::lock_guard guard(service.lock);
        service.messages.push_back(message);
        service.isMissing = service.isMissing || message <= 0;
    });
    return ++service_->spoken;
}

Voice::Status Voice::GetStatus() const {
    const std::lock_guard guard(service_->lock);
    service_->AskWhetherItLives();
    const std::vector<int>& messages = service_->messages;
    const auto streamOf = [&](uint32_t message) {
        return static_cast<uint32_t>(std::ranges::upper_bound(messages, static_cast<int>(message)) - messages.begin());
    };
    const bool isStuck = service_->answerBy && Clock::now() > *service_->answerBy;
    return {streamOf(begun), streamOf(finished), service_->isMissing || isStuck};
}

void Voice::Purge() {
    service_->Ask([](Service&, SPDConnection* connection) { spd_cancel(connection); });
}

// The service counts both from -100 to 100.
void Voice::SetRate(int rate) {
    service_->Ask([rate](Service&, SPDConnection* connection) { spd_set_voice_rate(connection, rate * 10); });
}

void Voice::SetVolume(int volume) {
    service_->Ask([volume](Service&, SPDConnection* connection) { spd_set_volume(connection, volume * 2 - 100); });
}

}  // namespace speech
