#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace rireriredor {

struct EditedPages {
    bool all = false;            // any page may look different, or stand at another place
    std::vector<int32_t> pages;  // else only these: ascending, from 1

    bool Has(int32_t page) const;
};

// Stands round every change of the active document. While one is open no other thread reads the document; when it
// closes, the document counts as changed and the pages that it names are drawn anew, no others. Of scopes within each
// other the outermost does that, for all of them.
//
//     EditScope scope(u"Rotate Pages", page);
//     if (!scope.IsOpen()) return;
//     if (!change the document) return scope.Cancel();
//     PushUndo(...);
class EditScope {
  public:
    explicit EditScope(std::u16string label, int32_t page = 0);  // 0: the whole document
    ~EditScope();
    EditScope(const EditScope&) = delete;
    EditScope& operator=(const EditScope&) = delete;

    bool IsOpen() const { return open_; }  // false without a document: change nothing
    void Cancel() { cancelled_ = true; }   // nothing was changed: nothing is drawn anew and nobody is told
    // The pages look different, but there is nothing to save: a layer is switched off, comments are hidden.
    void KeepClean() { keepsClean_ = true; }
    void AddPage(int32_t page);

    const std::u16string& Label() const { return label_; }

  private:
    std::u16string label_;
    EditedPages edited_;
    bool open_ = false, cancelled_ = false, keepsClean_ = false;
};

// Whether what the window shows of a page holds the last edit. Until then it shows the picture from before, and a tool
// goes on painting its preview above it. The page is painted again when the answer changes.
bool IsPictureCurrent(int32_t page);

}  // namespace rireriredor
