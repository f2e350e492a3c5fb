#pragma once

// What must hold, whatever the user and other programs do:
// - A saved file has what the document had, passes qpdf as well as the sources did, and looks the same in mutool.
// - A save that fails or is stopped leaves the document as it was, and signatures and passwords wait on. Others put
// them
//   into the file.
// - One command is one step to undo, and nothing changes without a step. Undoing all gives the document as it was
//   opened, and redoing gives the end again. A tab that does not count as changed has nothing to lose.
// - What is done on a page leaves the others as they were.
// - Pages that go from one document into another arrive as they were shown, and none of either is lost.
// - No file changes that was not named for it, and what another program has written is not replaced unasked.
// - The window shows what a fresh drawing of the document would.
// - A tab in the background does not change.
// - Neither a save nor another tab takes what is being typed.
// - With the last tab, all documents, their threads and their memory are gone.

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/api/listings.h"
#include "folder.h"
#include "look.h"
#include "platform/base/file_version.h"
#include "platform/base/files.h"
#include "scripts/driver/script.h"

namespace rireriredor::walk {

std::u16string TextInEditor();  // where the focus is

struct Judges {
    std::string qpdf, mutool;
};

// Works in the current folder, whose PDF files are the sources.
class Watch {
  public:
    explicit Watch(Judges judges);

    void BetweenSteps();                                          // whenever no dialog is open
    void Hear(const std::string& texts) { folder_.Hear(texts); }  // of a dialog that has opened
    void Heed(const std::string& line);                           // what the user does next
    // The steps of "check NAME"; none where it does not apply.
    std::vector<driver::Step> Check(const std::string& name);
    const std::vector<Folder::Written>& LastWritten() const { return folder_.LastWritten(); }
    void LetOthersWrite(const std::string& deed) { folder_.LetOthersWrite(deed); }

  private:
    struct Document {
        base::FileStamp file;              // as the tab has read or written it last
        std::optional<Look> start;         // as it would be saved with all undone; nothing while that is not known
        size_t history = 0;                // steps to undo and to redo
        std::optional<Look> inBackground;  // since its tab was left
        bool hidesComments = false;        // when it was last in front
    };
    struct Typed {  // before the user saved or went to another tab
        uint64_t tab;
        std::u16string text;
    };
    struct Awaited {  // what the next save puts into the file
        size_t signatures;
        bool isPassword;
        bool operator==(const Awaited&) const = default;
    };
    static Awaited AwaitedNow();
    struct BeforeSave {
        uint64_t tab;
        base::FileVersion file;
        Look look;
        Awaited awaited;
        int32_t signatures;  // of its file
        size_t history;      // steps to undo
    };
    struct BeforeStep {
        uint64_t tab, document;
        base::FileVersion file;
        size_t undo, redo;
        Look look, given;  // as it would be saved, and as its pages go into other documents
    };

    void FollowTab(int32_t index);
    void HeedTyping(const std::string& line);
    void CheckTyping();
    void CheckBackground(int32_t index);
    void CheckSave(const BeforeSave& before);
    void CheckSigned(const BeforeSave& before, const Look& saved, int32_t signatures) const;
    void CheckStep(const BeforeStep& before);
    void CheckOtherPages(const Look& before, const Look& now);
    void CheckGivenPages(const Look& given);
    void CheckTakenPages(const Look& before, const Look& now, int32_t taker);
    void CheckAgainstJudges(const std::string& path, const Look& shown, const std::string& password = {}) const;
    void CheckHistory();
    std::vector<driver::Step> ScreenSteps();
    void CheckRest();

    // Puts a check off until after the step that comes next.
    void Later(std::function<void()> check) { later_ = {std::move(check), false}; }

    std::vector<Picture> JudgesPictures(const std::string& path, size_t pages, const std::string& password) const;

    const Judges judges_;
    Folder folder_;
    double sourcesDistance_ = 0;                    // between the two renderers
    std::map<uint64_t, Document> documents_;        // by DocumentSerial
    std::set<tavro::Handle> handles_;               // of all that have been open
    std::pair<std::function<void()>, bool> later_;  // whether its step has had its turn
    std::string command_;                           // the last one
    size_t presses_ = 1;                            // by the last step; each may place something
    std::set<size_t> touchedPages_;                 // since the last command: a shape may wait for more corners
    std::optional<Typed> typed_;
    bool isToBeGivenUp_ = false;  // by an Esc that comes during the next work
    Picture screen_;
    size_t threadsAtStart_ = 0, heapAtStart_ = 0;
};

}  // namespace rireriredor::walk
