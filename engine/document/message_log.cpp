#include "engine/document/message_log.h"

namespace tavro {

void MessageLog::ReportMessage(int32_t code, uint32_t flags, const std::string& text) {
    MessageCallback callback;
    void* userData;
    {
        std::lock_guard lock(mutex_);
        last_ = text;
        if (messages_.size() < kLimit) messages_.push_back({code, flags, text});
        callback = callback_;
        userData = userData_;
    }
    if (callback) callback(userData, code, text.c_str(), flags);
}

void MessageLog::SetCallback(void* userData, MessageCallback callback) {
    std::lock_guard lock(mutex_);
    callback_ = callback;
    userData_ = userData;
}

int32_t MessageLog::Count() const {
    std::lock_guard lock(mutex_);
    return static_cast<int32_t>(messages_.size());
}

bool MessageLog::Get(int32_t index, LoggedMessage& message) const {
    std::lock_guard lock(mutex_);
    if (index < 0 || static_cast<size_t>(index) >= messages_.size()) return false;
    message = messages_[static_cast<size_t>(index)];
    return true;
}

std::string MessageLog::Last() const {
    std::lock_guard lock(mutex_);
    return last_;
}

}  // namespace tavro
