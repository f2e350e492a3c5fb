#pragma once

#include <string>

#include "app/pages/common/fields.h"
#include "app/pages/ocr/recogniser.h"

namespace rireriredor::pages {

struct UnclearWords {
    int32_t words = 0, withDigits = 0;
    PageList pages = {};
};

struct OcrResult {
    int32_t pagesWritten = 0;  // on which words were found
    int32_t wordsWritten = 0;
    int32_t pagesReplaced = 0;  // of them, that had been recognised before
    UnclearWords unclear, leftOut;
    PageList pagesWithUnreadText = {};
    int32_t pagesWithoutWords = 0;  // or with none that the recogniser was sure of
    std::u16string firstError;
    std::string missingLanguage;  // the code of one that is not installed; nothing was recognised then
    bool cancelled = false;
};

// Recognises pages of the active document behind a progress window and lays their words over them as invisible text,
// in place of what was recognised before, but for those that stand where the page shows text of its own. Pages that
// were finished before a failure or a cancel keep theirs. All of it is one step for undo.
OcrResult RunOcr(const PageList& pages, const OcrOptions& options);

}  // namespace rireriredor::pages
