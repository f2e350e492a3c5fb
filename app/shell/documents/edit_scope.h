#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace rireriredor {

// Stands round every change of the active document. While one is open no other thread reads the document; when it
// closes, the document counts as changed and is shown anew. Of scopes within each other the outermost does that.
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
    void Cancel() { cancelled_ = true; }   // nothing was changed
    void AddPage(int32_t page);
    void MarkAllPages() { wholeDocument_ = true; }

    const std::u16string& Label() const { return label_; }
    const std::vector<int32_t>& TouchedPages() const { return pages_; }
    bool TouchesWholeDocument() const { return wholeDocument_; }

  private:
    std::u16string label_;
    std::vector<int32_t> pages_;
    bool open_ = false, wholeDocument_ = false, cancelled_ = false;
};

}  // namespace rireriredor
