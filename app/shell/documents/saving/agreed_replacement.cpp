#include "app/shell/documents/saving/agreed_replacement.h"

#include <utility>

#include "platform/base/text.h"

namespace rireriredor {
namespace {

std::mutex lock;  // for all agreements
AgreedReplacement* innermost = nullptr;

}  // namespace

AgreedReplacement::AgreedReplacement(const std::u16string& path, base::FileVersion agreed)
    : path_(path), agreed_(agreed), outer_(innermost) {
    const std::lock_guard guard(lock);
    innermost = this;
}

AgreedReplacement::~AgreedReplacement() {
    const std::lock_guard guard(lock);
    innermost = outer_;
}

base::FileVersion VersionNow(const std::u16string& path) {
    return {.stamp = base::StampOfFile(base::EncodeUtf8(path)), .digest = {}};
}

bool MayReplace(const std::u16string& path) {
    const std::lock_guard guard(lock);
    AgreedReplacement* agreement = innermost;
    while (agreement && agreement->path_ != path) agreement = agreement->outer_;
    if (!agreement) return true;
    const std::string name = base::EncodeUtf8(path);
    agreement->wasRefused_ = base::FileExists(name) && !base::IsStillThere(name, agreement->agreed_);
    return !agreement->wasRefused_;
}

}  // namespace rireriredor
