#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "engine/document/document.h"

namespace tavro {

// Whether what came from opened files allows a claim. Content is tested, and never converted.

enum FindingCode : int32_t {
    kFindingEncryption = 1,
    kFindingNoMetadata = 2,
    kFindingNoOutputIntent = 3,
    kFindingNoId = 4,
    kFindingJavaScript = 5,  // from here on, a save cannot mend it
    kFindingEmbeddedFiles = 6,
    kFindingTransparency = 7,
    kFindingFont = 8,
    kFindingLzw = 9
};

struct CheckOptions {
    bool allowsJavaScript = false;
    std::function<void(const std::string& baseFont)> FindingObserver{};  // for each font that is not embedded
    std::function<void(int32_t colorModel)> OutputIntentObserver{};      // 0 grey, 1 RGB, 2 CMYK
};

// Examines the import source and leaves its findings and its verdict with the document; how many there are.
int32_t CheckPdfAConformance(TTavroPdfDoc& doc, int32_t mode, const CheckOptions& options = {});
// The verdict on the imported pages as the document has them, for files that are closed.
bool VerifyImportedPages(TTavroPdfDoc& doc, int32_t mode);
// Whether the document's claim may stand.
bool ConformImportedContent(TTavroPdfDoc& doc);

}  // namespace tavro
