#pragma once

// The files of the current folder, which the reader and other programs write.

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "app/shell/documents/tabs/working_document.h"
#include "look.h"
#include "platform/base/files.h"

namespace rireriredor::walk {

[[noreturn]] void Fault(const std::string& what);

std::vector<std::string> FilesInFolder();      // sorted
std::vector<std::string> OpenedAttachments();  // PDF files that came out of a document

// What a file shows; nothing for one that wants a password.
std::optional<Look> LookOfFile(const std::string& path, Accept accept = Accept::Anything);

class Folder {
  public:
    explicit Folder(std::string qpdf);

    // A file may change when the user names it, or when a tab that has something to save shows it.
    void Name(const std::string& file) { named_.insert(file); }
    void ExpectSaveOf(const WorkingDocument& tab) { unsaved_[tab.file.path] = tab.file.version.stamp; }
    void Hear(const std::string& texts) { heard_ += texts + "\n"; }
    void Check();

    // Has another program write, by "replace A B" or "overwrite A B", with what B was at first, "truncate A", "delete
    // A", or "link A B", which makes A another name of B. "touch A" gives it a new date.
    void LetOthersWrite(const std::string& deed);

    struct Written {
        std::string name;
        std::optional<Look> before, now;
    };
    const std::vector<Written>& LastWritten() const { return written_; }  // PDF files, by the last step
    std::vector<const Look*> Looks() const;  // of all files, also of those that others replaced during the last step

    // 0 none, 1 warnings, 2 errors. A file that wants a password is not judged.
    int Complaints(const std::string& path, std::string* text = nullptr) const;
    void ExpectSound(const std::string& path) const;

  private:
    struct File {
        std::vector<base::FileStamp> stamps;  // the present one, behind those from before it was touched
        std::optional<Look> look;
        size_t heardBefore = 0;  // of heard_, when another program wrote it: what was asked before does not count
        base::FileStamp Stamp() const { return stamps.empty() ? base::FileStamp() : stamps.back(); }
    };
    void Settle();  // what the reader has written
    void CheckMayChange(const std::string& name, const File& before) const;
    void Follow(const std::string& name);
    std::vector<std::string> AllNames() const;

    const std::string qpdf_;
    int sourcesComplaints_ = 0;
    std::map<std::string, std::string> sources_;  // their bytes
    std::map<std::string, File> files_;
    std::set<std::string> named_;
    std::string heard_;
    std::map<std::string, base::FileStamp> unsaved_;  // of tabs with something to save: what they have read
    std::vector<Written> settled_, written_;
    std::vector<Look> replaced_, lastReplaced_;  // by other programs
};

}  // namespace rireriredor::walk
