#pragma once

#include <string>

#include "app/pages/common/fields.h"
#include "app/pages/ocr/recogniser.h"

namespace rireriredor::pages {

struct OcrResult {
    int32_t pagesWritten = 0;  // also those on which no word was found
    int32_t wordsWritten = 0;
    std::u16string firstError;
    bool cancelled = false;
};

// Recognises pages of the active document behind a progress window and lays their words over them as invisible text.
// Pages that were finished before a failure or a cancel keep theirs. This cannot be undone.
OcrResult RunOcr(const PageList& pages, const OcrOptions& options);

}  // namespace rireriredor::pages
