#pragma once

#include <string>

#include "app/pages/common/fields.h"
#include "app/pages/ocr/recogniser.h"

namespace rireriredor::pages {

struct OcrResult {
    int32_t pagesWritten = 0;  // on which words were found
    int32_t wordsWritten = 0;
    int32_t wordsLeftOut = 0, numbersLeftOut = 0;  // of those pages; too unclear, the numbers among them
    int32_t pagesWithoutWords = 0;                 // or with none that the recogniser was sure of
    std::u16string firstError;
    std::string missingLanguage;  // the code of one that is not installed; nothing was recognised then
    bool cancelled = false;
};

// Recognises pages of the active document behind a progress window and lays their words over them as invisible text,
// but for those that stand where the page has text already. Pages that were finished before a failure or a cancel keep
// theirs. All of it is one step for undo.
OcrResult RunOcr(const PageList& pages, const OcrOptions& options);

}  // namespace rireriredor::pages
