/*
 * Remembers which version of a file the user agreed to replace, and checks it when a finished file
 * is about to take its place. Living agreements form a chain from the newest outwards, guarded by
 * one lock. A save calls MayReplace before the change, which notes a refusal in the agreement, and
 * TellReplaced after it, which notes the version written.
 */
#include "app/shell/documents/saving/agreed_replacement.h"

#include <algorithm>
#include <memory>
#include <mutex>

#include "platform/base/disk_answer.h"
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
    // Right only when agreements end in the reverse order of their making.
    innermost = outer_;
}

// The innermost agreement on a path. Called under the lock.
AgreedReplacement* AgreedReplacement::For(const std::u16string& path) {
    // Walks from the newest outwards, so an inner agreement hides an outer one on the same path.
    AgreedReplacement* found = innermost;
    while (found && found->path_ != path) found = found->outer_;
    return found;
}

std::optional<base::FileVersion> AgreedReplacement::Written() const {
    const std::lock_guard guard(lock);
    return written_;
}

bool AgreedReplacement::IsWrittenOver() const {
    const std::lock_guard guard(lock);
    // The same inode means that the old file was written into; a file put in its place has
    // another. An agreed inode of zero does not count.
    return written_ && agreed_.stamp.inode && written_->stamp.inode == agreed_.stamp.inode;
}

AgreedReplacements::AgreedReplacements(const std::vector<std::u16string>& paths) : paths_(paths) {
    // A deque builds each agreement in place and does not move it later, which the chain of
    // pointers needs.
    for (const std::u16string& path : paths_) files_.emplace_back(path, VersionNow(path));
}

AgreedReplacements::~AgreedReplacements() {
    while (!files_.empty()) files_.pop_back();  // the innermost first
}

std::vector<std::u16string> AgreedReplacements::Refused() const {
    std::vector<std::u16string> refused;
    for (size_t i = 0; i < files_.size(); ++i) {
        if (files_[i].WasRefused()) refused.push_back(paths_[i]);
    }
    return refused;
}

size_t AgreedReplacements::CountWritten() const {
    return static_cast<size_t>(
        std::ranges::count_if(files_, [](const AgreedReplacement& file) { return file.Written().has_value(); }));
}

void TellReplaced(const std::u16string& path, const base::FileVersion& written) {
    const std::lock_guard guard(lock);
    if (AgreedReplacement* found = AgreedReplacement::For(path)) found->written_ = written;
}

base::FileVersion VersionNow(const std::u16string& path) {
    const auto version = std::make_shared<base::FileVersion>();
    const std::string name = base::EncodeUtf8(path);
    // The question owns its name and shares the result, so it can outlast this call; without an
    // answer an empty version is returned.
    const bool isAnswered = base::AskDisk(name, [version, name] { *version = base::VersionOfFile(name); });
    return isAnswered ? *version : base::FileVersion();
}

bool MayReplace(const std::u16string& path) {
    std::optional<base::FileVersion> agreed;
    {
        const std::lock_guard guard(lock);
        if (const AgreedReplacement* found = AgreedReplacement::For(path)) agreed = found->agreed_;
    }
    // Not under the lock: a disk that does not answer would hold the window's thread as well.
    const std::string name = base::EncodeUtf8(path);
    // A path without an agreement is not restricted.
    if (!agreed) return true;
    // A missing file may be written, unless it is missing because its disk has gone.
    if (!base::FileExists(name)) return !base::HasLostItsDisk(name, *agreed);
    if (base::IsStillThere(name, *agreed)) return true;
    const std::lock_guard guard(lock);
    // Looked up again, since the agreement may have ended while the lock was free.
    if (AgreedReplacement* found = AgreedReplacement::For(path)) found->wasRefused_ = true;
    return false;
}

}  // namespace rireriredor
