#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/document/records/conformance_records.h"
#include "engine/document/records/output_records.h"

namespace tavro {

// ConformanceRecords::ConformanceLevel, and behind those the modes of the other standards.
enum TConformanceLevel : int32_t {
    kPdfA1b = 0,
    kPdfA2b = 2,
    kPdfA3b = 3,
    kFirstInvoiceLevel = 4,
    kLastInvoiceLevel = 17,
    kPdfA2u = 18,
    kPdfA3u = 19,
    kPdfA4 = 20,
    kPdfA4e = 21,
    kPdfA4f = 22,
    kPdfX3of2003 = 23,
    kPdfX4 = 24,
    kPdfA1a = 25,
    kPdfA2a = 26,
    kPdfA3a = 27,
    kPdfX1aOf2001 = 28,
    kPdfX1aOf2003 = 29,
    kPdfX3of2002 = 30,
    kPdfX4p = 37,
    kPdfVT = 38
};

struct PdfAIdentification {
    int32_t part = 0;  // 0 for a level that names none by itself
    std::string_view letter;
};
PdfAIdentification IdentificationOf(int32_t level);

// The one code by which the checks choose their rules.
int32_t GetConformanceMode(const ConformanceRecords& claims);

// Adds a colour profile, and gives its position, from 0; -1 without a profile.
int32_t AddOutputIntentProfile(ConformanceRecords& claims, std::string_view profile, int32_t components,
                               const std::string& condition);

}  // namespace tavro
