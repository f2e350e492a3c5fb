/*
 * Gathers the conformance claims of a document with its output intents and findings; one claim is
 * enough for HasConformanceClaim, whatever the findings say.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace tavro {

struct OutputIntentProfile {
    std::string profile;
    int32_t components = 0;
    std::string condition;
};

struct ConformanceFinding {
    int32_t code = 0;
    std::string text;
};

struct ConformanceRecords {
    int32_t ConformanceLevel = -1;  // PDF/A; -1 for none
    std::string PdfXVersion, PdfVTVersion;
    bool PdfUAClaim = false;
    std::vector<OutputIntentProfile> OutputIntents;
    bool HasImportedContent = false;
    bool ImportedContentVerified = false;
    std::vector<ConformanceFinding> ConformanceFindings;

    // Level 0 is a claim too: only a negative level stands for none.
    bool HasConformanceClaim() const {
        return ConformanceLevel >= 0 || !PdfXVersion.empty() || !PdfVTVersion.empty() || PdfUAClaim;
    }
};

}  // namespace tavro
