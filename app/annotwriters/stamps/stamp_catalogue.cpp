/*
 * Supplies the descriptions of stamps that the drawing code plays. The ready-made ones come from a
 * fixed table that is turned into specs on the first request and kept; a row's place in it is the
 * index by which callers ask for a stamp or its group. Other functions make a spec from a text or
 * an image file, or recolour one that exists. The last ones choose the border's width and compose
 * the line with the author and the time that dynamic stamps carry.
 */
#include "app/annotwriters/stamps/stamp_catalogue.h"

#include <cstdio>
#include <ctime>
#include <vector>

#include "engine/api/annotation_codes.h"
#include "platform/base/files.h"
#include "platform/base/geometry.h"
#include "platform/base/system.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

using enum StampStyle;
using namespace tavro;

struct StampColors {
    int32_t fill, border;
};
// The lowest byte is red: 0xB46D2E has red 0x2E, green 0x6D and blue 0xB4.
constexpr StampColors kBlue{0xB46D2E, 0x8A4F1F}, kGreen{0x5E9B3B, 0x4B7D2E}, kRed{0x2D43C9, 0x1F2F9E};
constexpr int32_t kWhite = 0xFFFFFF, kGrey = 0x808080, kBlack = 0;

struct CatalogueRow {
    const char16_t* text;
    StampStyle style;
    StampColors colors;
    // The icon counts from 1 as in DrawStampIcon, and 0 draws none. The name stays -1 in rows that
    // give none.
    int32_t icon = 0, name = -1;
};
// The order matters: indexes point into it, and the first row also answers for an index out of
// range. A text does not identify a row, since APPROVED, for one, stands here as a dynamic and as
// a standard stamp.
constexpr CatalogueRow kCatalogue[] = {
    {u"APPROVED", Dynamic, kGreen, 0, kStampApproved},
    {u"REVISED", Dynamic, kGreen},
    {u"REVIEWED", Dynamic, kGreen},
    {u"RECEIVED", Dynamic, kGreen},
    {u"CONFIDENTIAL", Dynamic, kGreen, 0, kStampConfidential},
    {u"APPROVED", Standard, kBlue, 1, kStampApproved},
    {u"VOID", Standard, kRed, 2},
    {u"VERIFIED", Standard, kBlue, 3},
    {u"REVISED", Standard, kBlue, 4},
    {u"REVIEWED", Standard, kBlue, 5},
    {u"RECEIVED", Standard, kBlue, 6},
    {u"FINAL", Standard, kBlue, 7, kStampFinal},
    {u"EXPIRED", Standard, kBlue, 8, kStampExpired},
    {u"EMERGENCY", Standard, kRed, 9},
    {u"DRAFT", Standard, kBlue, 10, kStampDraft},
    {u"CONFIDENTIAL", Standard, kBlue, 11, kStampConfidential},
    {u"COMPLETED", Standard, kBlue, 12},
    {u"ACCEPTED", SignHere, kGreen},
    {u"WITNESS", SignHere, kGreen},
    {u"SIGN HERE", SignHere, kGreen},
    {u"REJECTED", SignHere, kRed},
    {u"INITIAL", SignHere, kGreen},
};

StampSpec StandardStampSpec(const CatalogueRow& row) {
    StampSpec spec;
    spec.text = row.text;
    spec.style = row.style;
    spec.fillColor = row.colors.fill;
    spec.borderColor = row.colors.border;
    spec.icon = row.icon;
    spec.stampNameIndex = row.name;
    spec.dynamic = row.style == Dynamic;
    // Standard stamps keep the size that a new StampSpec has.
    if (row.style != Standard) {
        spec.width = spec.dynamic ? 190 : 150;
        spec.height = spec.dynamic ? 52 : 41;
    }
    return spec;
}

}  // namespace

std::span<const StampSpec> StandardStamps() {
    // Made once and not changed afterwards, so spans and references into it stay good between
    // calls.
    static const std::vector<StampSpec> stamps = [] {
        std::vector<StampSpec> made;
        for (const CatalogueRow& row : kCatalogue) made.push_back(StandardStampSpec(row));
        return made;
    }();
    return stamps;
}

int32_t StandardStampCount() {
    return std::size(kCatalogue);
}

const StampSpec& StandardStampAt(int32_t index) {
    return StandardStamps()[index >= 0 && index < StandardStampCount() ? static_cast<size_t>(index) : 0];
}

StampGroup StampGroupOf(int32_t index) {
    // With 22 rows, 22 and above are custom. A negative index is not: it goes on to the first row
    // and so to the dynamic group.
    if (index >= StandardStampCount()) return StampGroup::Custom;
    const StampStyle style = StandardStampAt(index).style;
    return style == Dynamic ? StampGroup::Dynamic : style == Standard ? StampGroup::Standard : StampGroup::SignHere;
}

const char16_t* StampGroupName(StampGroup group) {
    // In the order of the enumerators of StampGroup, whose value is the index here.
    constexpr const char16_t* kNames[] = {u"Dynamic Stamps", u"Standard Stamps", u"Sign Here", u"Custom Stamps"};
    return kNames[static_cast<size_t>(group)];
}

StampSpec TextStampSpec(const std::u16string& text, bool dynamic) {
    StampSpec spec;
    spec.text = text;
    spec.style = CustomText;
    spec.fillColor = kWhite;
    spec.borderColor = kGrey;
    spec.textColor = kBlack;
    spec.dynamic = dynamic;
    if (dynamic) spec.height = 54;
    return spec;
}

StampSpec ImageStampSpec(const std::u16string& path, double width, double height) {
    StampSpec spec;
    // Only the text is shortened to the file's name; imagePath keeps the whole path, by which the
    // image is read.
    spec.text = base::DecodeUtf8(base::FileName(base::EncodeUtf8(path)));  // the folder is nobody's business
    spec.imagePath = path;
    spec.style = Image;
    spec.fillColor = spec.borderColor = kNoStampColor;
    spec.textColor = kBlack;
    // Each side falls back by itself: 0 by 300 becomes 144 by 300.
    spec.width = width > 1 ? static_cast<float>(width) : 144;
    spec.height = height > 1 ? static_cast<float>(height) : 96;
    return spec;
}

StampSpec RecolorStampSpec(StampSpec spec, int32_t color) {
    const auto packed = static_cast<COLORREF>(color);
    const int red = GetRValue(packed), green = GetGValue(packed), blue = GetBValue(packed);
    // Keeps 70% of a channel and drops the fraction, so 255 becomes 178.
    const auto darker = [](int level) { return static_cast<int>(static_cast<float>(level) * 0.7f); };
    spec.fillColor = color & kWhite;
    spec.borderColor = static_cast<int32_t>(RGB(darker(red), darker(green), darker(blue)));
    // Text and image stamps keep the text colour they have, unless the next line replaces it.
    if (spec.style != CustomText && spec.style != Image) spec.textColor = kWhite;
    // On a light fill the text takes the darker border colour, whatever the style. Yellow,
    // 0x00FFFF, has a brightness of 0.886 and gets text in 0x00B2B2; pure green has 0.587 and
    // keeps its text colour.
    if ((0.299 * red + 0.587 * green + 0.114 * blue) / 255 > 0.8) spec.textColor = spec.borderColor;
    return spec;
}

float StampBorderWidth(const StampSpec& spec) {
    // A width of zero or less counts as not given.
    return spec.lineWidth > 0 ? spec.lineWidth : spec.style == CustomText ? 1.5f : 2;
}

std::u16string DynamicStampText(int64_t secondsSince1970, const std::u16string& prefix) {
    const base::LocalTime time = base::LocalTimeOf(secondsSince1970);
    char text[96];
    std::snprintf(text, sizeof text, " , %02d-%02d-%04d, %d:%02d:%02d %s", time.day, time.month, time.year,
                  (time.hour + 11) % 12 + 1, time.minute, time.second, time.hour < 12 ? "AM" : "PM");
    return prefix + base::DecodeUtf8(text);
}

std::u16string SecondLineNow(const StampSpec& spec, const std::u16string& author) {
    return spec.dynamic ? DynamicStampText(std::time(nullptr), author) : u"";
}

}  // namespace rireriredor::tools
