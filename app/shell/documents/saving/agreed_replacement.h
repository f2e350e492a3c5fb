#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/file_version.h"

namespace rireriredor {

// The user has agreed that a file is replaced as it is now. Further questions and all of the writing come before that
// happens, and by then another program may have written the file. While this lives, no save replaces any other version.
class AgreedReplacement {
  public:
    AgreedReplacement(const std::u16string& path, base::FileVersion agreed);
    ~AgreedReplacement();
    AgreedReplacement(const AgreedReplacement&) = delete;
    AgreedReplacement& operator=(const AgreedReplacement&) = delete;

    bool WasRefused() const { return wasRefused_; }  // another version was there, and still is
    // The version that has taken the file's place, also when that could no longer be called off; nothing when it was
    // not told.
    std::optional<base::FileVersion> Written() const;
    bool IsWrittenOver() const;  // the old file itself holds it, since it could not be replaced

  private:
    friend bool MayReplace(const std::u16string& path);
    friend void TellReplaced(const std::u16string& path, const base::FileVersion& written);
    static AgreedReplacement* For(const std::u16string& path);
    const std::u16string path_;
    base::FileVersion agreed_;
    std::optional<base::FileVersion> written_;
    bool wasRefused_ = false;
    AgreedReplacement* const outer_;
};

// Agreements on several files, with what they are now, or that they are not there.
class AgreedReplacements {
  public:
    explicit AgreedReplacements(const std::vector<std::u16string>& paths);
    ~AgreedReplacements();
    AgreedReplacements(const AgreedReplacements&) = delete;
    AgreedReplacements& operator=(const AgreedReplacements&) = delete;

    std::vector<std::u16string> Refused() const;  // paths
    size_t CountWritten() const;

  private:
    const std::vector<std::u16string> paths_;
    std::deque<AgreedReplacement> files_;
};

base::FileVersion VersionNow(const std::u16string& path);  // without a digest

// Asked and told by who has finished a file and is about to put it in its place; on any thread.
bool MayReplace(const std::u16string& path);
void TellReplaced(const std::u16string& path, const base::FileVersion& written);

}  // namespace rireriredor
