#pragma once

// What must hold, whatever the user does:
// - A saved file has what the document had, passes qpdf as well as the sources did, and looks the same in mutool.
// - Undoing all gives the document as it was opened, and redoing gives the end again. A tab that does not count as
//   changed has nothing to lose.
// - The window shows what a fresh drawing of the document would.
// - A tab in the background does not change.
// - With the last tab, all documents, their threads and their memory are gone.

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "look.h"
#include "platform/base/files.h"
#include "scripts/driver/script.h"

namespace rireriredor::walk {

[[noreturn]] void Fault(const std::string& what);

struct Judges {
    std::string qpdf, mutool;
};

// Works in the current folder, whose PDF files are the sources.
class Watch {
  public:
    explicit Watch(Judges judges);

    void BetweenSteps();  // whenever no dialog is open
    void ForgetStart();   // the active document may get a change that cannot be undone
    // The steps of "check NAME"; none where it does not apply.
    std::vector<driver::Step> Check(const std::string& name);

  private:
    struct Document {
        std::optional<Look> start;         // as it would be saved with all undone; nothing while that is not known
        std::vector<bool> layers;          // which are on: that is saved, but no edit
        size_t history = 0;                // steps to undo and to redo
        std::optional<Look> inBackground;  // since its tab was left
    };
    struct Shown {
        uint64_t tab, document;
        base::FileStamp file;
        Look look;
        bool isDue = false;  // the step that saves has had its turn
    };

    void FollowTab(int32_t index);
    void CheckBackground(int32_t index);
    void CheckNewFiles();
    void CheckSave();
    void CheckAgainstJudges(const std::string& path, const Look& shown, const std::string& password = {}) const;
    void CheckHistory();
    std::vector<driver::Step> ScreenSteps();
    void CheckRest();

    int Complaints(const std::string& path, std::string* text = nullptr) const;
    std::vector<Picture> JudgesPictures(const std::string& path, size_t pages, const std::string& password) const;

    const Judges judges_;
    int sourcesComplaints_ = 0;
    double sourcesDistance_ = 0;              // between the two renderers
    std::map<uint64_t, Document> documents_;  // by DocumentSerial
    std::set<tavro::Handle> handles_;         // of all that have been open
    std::map<std::string, base::FileStamp> files_;
    std::optional<Shown> beforeSave_;
    Picture screen_;
    size_t threadsAtStart_ = 0, heapAtStart_ = 0;
};

std::vector<std::string> FilesInFolder();  // of the current one, sorted

}  // namespace rireriredor::walk
