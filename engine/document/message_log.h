#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <vector>

namespace tavro {

using MessageCallback = int32_t (*)(void* userData, int32_t code, const char* text, uint32_t flags);

struct LoggedMessage {
    int32_t code = 0;
    uint32_t flags = 0;
    std::string text;
};

// What engine operations have to say about a document. Any thread may report; the callback runs on that thread.
class MessageLog {
  public:
    void ReportMessage(int32_t code, uint32_t flags, const std::string& text);
    void SetCallback(void* userData, MessageCallback callback);

    int32_t Count() const;
    bool Get(int32_t index, LoggedMessage& message) const;
    // The latest text, also when the list was full already.
    std::string Last() const;

  private:
    static constexpr size_t kLimit = 100;

    mutable std::mutex mutex_;
    std::vector<LoggedMessage> messages_;
    std::string last_;
    MessageCallback callback_ = nullptr;
    void* userData_ = nullptr;
};

}  // namespace tavro
