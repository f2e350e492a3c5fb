#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/document/document.h"
#include "engine/document/source/import_source.h"

// Compares a document with the file that it was opened from. So it does not matter who has changed something, and what
// was undone is no change.
namespace tavro {

// Whether the document has the pages of its file, in their order, with the same boxes and content, and the same layers,
// bookmarks and properties. The date of the last change does not count.
bool DiffersOnlyInAnnotations(const TTavroPdfDoc& doc, const ImportSource& source);

inline bool IsNothing(const IPtr<IPdfObj>& value) {  // an entry that is null counts as missing
    return !value || value->Type() == kPdfNull;
}

class ValueComparison {
  public:
    explicit ValueComparison(const ImportSource& source) : source_(source) {}

    // A further copy of an object, which came with another page that shows it too.
    void KnowCopy(int32_t object, int32_t numberInFile) { furtherCopies_[object] = numberInFile; }
    // Whether a value of the document is a copy of one in the file, or both are missing.
    bool IsCopyOf(const IPtr<IPdfObj>& value, const IPtr<IPdfObj>& inFile) const;
    // The keys of the entries that are not, of those that pass the test.
    std::vector<std::string> ChangedKeys(const IPtr<IPdfDict>& now, const IPtr<IPdfDict>& inFile,
                                         bool (*mayChange)(std::string_view)) const;

  private:
    const ImportSource& source_;
    std::unordered_map<int32_t, int32_t> furtherCopies_;
};

}  // namespace tavro
