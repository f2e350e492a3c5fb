/*
 * Builds an ICC profile for sRGB in memory, so that no profile file is needed. The tag data is
 * laid out first, while a table records where each piece lies; the header comes last because it
 * holds the total size. Numbers are written big-endian throughout, as ICC demands.
 */
#include "engine/authoring/conformance/srgb_profile.h"

#include <cmath>
#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "platform/base/byte_order.h"

namespace tavro {
namespace {

using base::AppendBigEndian;

// A table entry has a signature, an offset and a size, of 4 bytes each.
constexpr size_t kHeaderSize = 128, kTagEntrySize = 12;

void AppendNumbers(std::string& data, std::initializer_list<double> values) {
    // Fixed-point numbers with 16 fractional bits: 1 becomes 65536, and 0.964203 becomes 63190.
    for (const double value : values) AppendBigEndian(data, static_cast<uint32_t>(std::lround(value * 65536)), 4);
}

std::string BeginTag(std::string_view type) {
    // The type is followed by four reserved bytes, which must be zero.
    return std::string(type) + std::string(4, '\0');
}

std::string XyzTag(double x, double y, double z) {
    std::string tag = BeginTag("XYZ ");
    AppendNumbers(tag, {x, y, z});
    return tag;
}

std::string DescriptionTag(std::string_view text) {
    constexpr size_t kUnusedScripts = 78;  // the empty Unicode and ScriptCode descriptions
    std::string tag = BeginTag("desc");
    // The count includes the terminating zero, which is the 1 in the padding below.
    AppendBigEndian(tag, static_cast<uint32_t>(text.size() + 1), 4);
    return tag.append(text).append(1 + kUnusedScripts, '\0');
}

std::string CurveTag() {
    constexpr uint32_t kSamples = 1024;
    std::string tag = BeginTag("curv");
    AppendBigEndian(tag, kSamples, 4);
    for (uint32_t i = 0; i < kSamples; ++i) {
        // Dividing by 1023 and not 1024 makes the last sample exactly 1, stored as 65535. Sample
        // 41 (0.0401) is still on the straight part of the curve, sample 42 (0.0411) on the power
        // part.
        const double value = i / (kSamples - 1.0);
        const double linear = value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
        AppendBigEndian(tag, static_cast<uint32_t>(std::lround(linear * 65535)), 2);
    }
    return tag;
}

std::string Header(size_t profileSize) {
    std::string header;
    for (const uint32_t word : {static_cast<uint32_t>(profileSize), 0u, 0x02100000u}) AppendBigEndian(header, word, 4);
    header += "mntrRGB XYZ ";
    // A fixed date, so that the profile has the same bytes each time it is built.
    for (const uint32_t part : {2026u, 1u, 1u, 0u, 0u, 0u}) AppendBigEndian(header, part, 2);
    // The 28 zeros bring the header from 40 to 68 bytes, where the illuminant belongs; resize then
    // fills the rest up to 128 with zeros.
    header.append("acsp").append(28, '\0');
    AppendNumbers(header, {0.964203, 1, 0.824905});  // D50
    header.resize(kHeaderSize);
    return header;
}

// ICC.1:2001-04, 6.3.1.2; the primaries are adapted to D50.
std::string BuildProfile() {
    const struct {
        std::string_view signatures;  // of all tags that have this data
        std::string data;
    } tags[] = {{"desc", DescriptionTag(kSrgbCondition)},
                {"cprt", BeginTag("text") + "No copyright" + '\0'},
                {"wtpt", XyzTag(0.950455, 1, 1.089050)},
                {"rXYZ", XyzTag(0.436066, 0.222488, 0.013916)},
                {"gXYZ", XyzTag(0.385147, 0.716873, 0.097076)},
                {"bXYZ", XyzTag(0.143066, 0.060608, 0.714096)},
                {"rTRCgTRCbTRC", CurveTag()}};
    size_t count = 0;
    // Each group of four characters is one tag. The last row names three, which makes nine in all,
    // and the data starts at 128 + 4 + 9 * 12 = 240.
    for (const auto& tag : tags) count += tag.signatures.size() / 4;
    const size_t start = kHeaderSize + 4 + count * kTagEntrySize;
    std::string table, data;
    AppendBigEndian(table, static_cast<uint32_t>(count), 4);
    for (const auto& tag : tags) {
        for (size_t at = 0; at < tag.signatures.size(); at += 4) {
            table += tag.signatures.substr(at, 4);
            // The data is appended only after this loop, so the three curve tags get the same
            // offset and share one copy.
            AppendBigEndian(table, static_cast<uint32_t>(start + data.size()), 4);
            AppendBigEndian(table, static_cast<uint32_t>(tag.data.size()), 4);
        }
        data += tag.data;
        data.resize((data.size() + 3) / 4 * 4);
    }
    return Header(start + data.size()) + table + data;
}

}  // namespace

const std::string& SrgbProfile() {
    // Built at the first call and kept until the program ends, so callers may hold on to the
    // reference.
    static const std::string profile = BuildProfile();
    return profile;
}

}  // namespace tavro
