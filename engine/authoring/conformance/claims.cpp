/*
 * Translates between conformance levels, the version strings of other standards, and the single
 * mode number by which checks choose their rules. Levels and modes share one range of numbers, so
 * a mode can be looked up like a level.
 */
#include "engine/authoring/conformance/claims.h"

namespace tavro {
namespace {

// Invoice levels and PDF/X modes are left out on purpose of the lookup: they fall through to part
// 0, which callers take as no identification.
constexpr struct {
    int32_t level;
    PdfAIdentification identification;
} kLevels[] = {{kPdfA1b, {1, "B"}}, {kPdfA2b, {2, "B"}}, {kPdfA3b, {3, "B"}}, {kPdfA2u, {2, "U"}},
               {kPdfA3u, {3, "U"}}, {kPdfA4, {4, ""}},   {kPdfA4e, {4, "E"}}, {kPdfA4f, {4, "F"}},
               {kPdfA1a, {1, "A"}}, {kPdfA2a, {2, "A"}}, {kPdfA3a, {3, "A"}}};

// Modes 31 to 36 must stay between kPdfX1aOf2001 and kPdfX4p, since the checker recognises PDF/X
// by that range.
constexpr struct {
    std::string_view version;
    int32_t mode;
} kPdfXModes[] = {{"PDF/X-3:2003", kPdfX3of2003},
                  {"PDF/X-4", kPdfX4},
                  {"PDF/X-1a:2001", kPdfX1aOf2001},
                  {"PDF/X-1a:2003", kPdfX1aOf2003},
                  {"PDF/X-3:2002", kPdfX3of2002},
                  {"PDF/X-5g", 31},
                  {"PDF/X-5n", 32},
                  {"PDF/X-5pg", 33},
                  {"PDF/X-6", 34},
                  {"PDF/X-6n", 35},
                  {"PDF/X-6p", 36},
                  {"PDF/X-4p", kPdfX4p}};

}  // namespace

PdfAIdentification IdentificationOf(int32_t level) {
    for (const auto& known : kLevels) {
        if (known.level == level) return known.identification;
    }
    return {};
}

int32_t GetConformanceMode(const ConformanceRecords& claims) {
    // The order decides between several claims. A PDF/A level wins, and 0 is one (kPdfA1b), so
    // only a negative level means none. PDF/X comes before PDF/VT, and an unknown PDF/X version is
    // treated as kPdfX4.
    if (claims.ConformanceLevel >= 0) return claims.ConformanceLevel;
    for (const auto& known : kPdfXModes) {
        if (known.version == claims.PdfXVersion) return known.mode;
    }
    if (!claims.PdfXVersion.empty()) return kPdfX4;
    if (!claims.PdfVTVersion.empty()) return kPdfVT;
    return claims.PdfUAClaim ? kPdfA3b : kPdfA1b;
}

int32_t AddOutputIntentProfile(ConformanceRecords& claims, std::string_view profile, int32_t components,
                               const std::string& condition) {
    if (profile.empty()) return -1;
    // Component counts other than 1 and 4 are stored as 3.
    claims.OutputIntents.push_back({std::string(profile), components == 1 || components == 4 ? components : 3,
                                    condition.empty() ? "sRGB" : condition});
    return static_cast<int32_t>(claims.OutputIntents.size()) - 1;
}

}  // namespace tavro
