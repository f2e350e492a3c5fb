/*
 * Loads and saves the current tool style and the list of saved signatures. Tables pair the name of
 * a setting with a member of the style, so loading and saving walk through the same entries and a
 * new setting needs just a new row. Signatures are kept newest first, as a count and four numbered
 * values for each. Adding one reads the whole list, changes it and writes it back, so the stored
 * settings and not a variable here hold its state.
 */
#include "app/tools/settings/tool_settings.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/measuring.h"
#include "app/shell/settings/settings.h"
#include "app/tools/controller/controller.h"
#include "app/tools/settings/number_text.h"
#include "engine/api/annotation_codes.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/text_fields.h"

namespace rireriredor::tools {
namespace {

using Style = ToolStyle;

// A setting that is an integer. A value outside the limits is clamped.
struct WholeSetting {
    const char16_t* name;
    int32_t Style::*field;
    // Without limits in the row, the whole range of the type passes the clamp.
    int32_t least = INT32_MIN, most = INT32_MAX;
};
constexpr WholeSetting kWholeNumbers[] = {
    {u"ToolStrokeColor", &Style::strokeColor},
    {u"FsColor", &Style::fsColor},
    {u"ToolNoteIcon", &Style::noteIcon},
    {u"ToolNoteColor", &Style::noteColor},
    {u"ToolAttachIcon", &Style::attachIcon},
    {u"ToolAttachColor", &Style::attachColor},
    {u"ToolFillColor", &Style::fillColor},
    {u"ToolLineStyle", &Style::lineStyle, kLineSolid, kLastDashedStyle},
    {u"MeasureLe1", &Style::measureStartEnding},
    {u"MeasureLe2", &Style::measureEndEnding},
    {u"ToolLineLe1", &Style::lineStartEnding},
    {u"ToolLineLe2", &Style::lineEndEnding},
    {u"TextColor", &Style::textColor},
    {u"TextScript", &Style::script, tavro::kScriptNone, tavro::kSubscript},
    {u"TextAlign", &Style::align, tavro::kFreeTextLeft, tavro::kFreeTextJustified},
    {u"TextIndent", &Style::indent, 0, 10},
    {u"TextList", &Style::listType, tavro::kListNone, tavro::kListNumbers},
    {u"TextLineStyle", &Style::boxLineStyle, kLineSolid, kLineCloudier},
};

// A setting that is a real number, stored as text. A value that is not accepted leaves the default.
struct RealSetting {
    const char16_t* name;
    double Style::*field;
    // Without a test any number is taken. A missing text reads as 0, so such a setting becomes 0,
    // while each test in the table refuses 0 and thereby keeps the default.
    bool (*accepts)(double) = nullptr;
};
constexpr RealSetting kRealNumbers[] = {
    {u"FsSize", &Style::fsSize, [](double v) { return v >= 4 && v <= 400; }},
    {u"SignatureSize", &Style::signatureSize, [](double v) { return v >= 4 && v <= 400; }},
    {u"FsLineWidth", &Style::fsLineWidth, [](double v) { return v >= 0.1 && v <= 40; }},
    {u"ToolLineWidth", &Style::lineWidth, [](double v) { return v > 0; }},
    {u"TextSize", &Style::fontSize, [](double v) { return v >= 1 && v <= 400; }},
    {u"TextLineSpacing", &Style::lineSpacing, [](double v) { return v > 0.05 && v < 10; }},
    {u"TextSpaceBefore", &Style::spaceBefore},
    {u"TextSpaceAfter", &Style::spaceAfter},
    {u"TextCharSpacing", &Style::charSpacing},
    {u"TextWordSpacing", &Style::wordSpacing},
    {u"TextHScale", &Style::horizontalScale, [](double v) { return v >= 1 && v <= 1000; }},
    {u"TextRise", &Style::rise},
    {u"TextLineWidth", &Style::boxLineWidth, [](double v) { return v > 0 && v <= 100; }},
};

constexpr std::pair<const char16_t*, bool Style::*> kFlags[] = {{u"MeasureShowLabel", &Style::showMeasureLabel},
                                                                {u"TextBold", &Style::bold},
                                                                {u"TextItalic", &Style::italic},
                                                                {u"TextUnderline", &Style::underline},
                                                                {u"TextStrikeout", &Style::strikeout}};

// Settings that are stored as the text of an unsigned number.
constexpr std::pair<const char16_t*, int32_t Style::*> kBoxColors[] = {{u"TextBorderColor", &Style::boxBorderColor},
                                                                       {u"TextFillColor", &Style::boxFillColor}};

constexpr char16_t kUnit[] = u"MeasureUnit", kRatio[] = u"MeasureScaleRatio", kOpacity[] = u"ToolOpacityPct",
                   kFont[] = u"TextFont", kShapeChosen[] = u"TextShapeChosen", kAlignmentChosen[] = u"TextAlignChosen",
                   kSignatureCount[] = u"FsSigCount";
// Larger than the number that is kept, so that a longer stored list is still read in full up to
// here and can be cleared away when saving.
constexpr int32_t kMostSignaturesRead = 20;
constexpr size_t kMostSignaturesKept = 10;

// The text holds an unsigned number, and the cast brings back the sign: -1 is saved as 4294967295
// and read as -1 again. A text that is no integer gives the other value.
int32_t ReadColorSetting(const char16_t* name, int32_t otherwise) {
    const std::optional<int64_t> number = base::ParseInteger(base::EncodeUtf8(ReadSettingString(name, {})));
    return number ? static_cast<int32_t>(*number) : otherwise;
}

// Index 3 with "Pts" gives "FsSig3Pts".
std::u16string SignatureValue(size_t index, const char* what) {
    return base::DecodeUtf8("FsSig" + std::to_string(index) + what);
}

// "10.00,20.00;" for each point, with one more ";" between two strokes.
void ReadPoints(std::u16string_view text, FsSignature& signature) {
    // The last entry counts the points of the stroke being read. "1,2;3,4;;5,6;" gives {2} after
    // two points, {2, 0} at the empty item and {2, 1} at the end.
    std::vector<size_t> sizes{0};
    while (!text.empty()) {
        const std::u16string_view pair = base::TakeUpTo(text, u";");
        const size_t comma = pair.find(u',');
        if (comma != pair.npos) {
            signature.points.push_back({LeadingNumber(pair.substr(0, comma)), LeadingNumber(pair.substr(comma + 1))});
            ++sizes.back();
        } else if (sizes.back()) {
            // An empty item closes a stroke only when that has points, so surplus semicolons make
            // no empty strokes.
            sizes.push_back(0);
        }
    }
    // Drops a stroke that was opened but got no points, as after a separator at the end of the
    // text or for an empty text.
    if (!sizes.back()) sizes.pop_back();
    // A single stroke is stored without sizes; its points alone describe it.
    if (sizes.size() > 1) signature.strokeSizes = std::move(sizes);
}

std::u16string TextOfPoints(const FsSignature& signature) {
    std::u16string text;
    // A shape is filled only to let its Strokes() divide the points by their sizes.
    Created ink;
    ink.points = signature.points;
    ink.strokeSizes = signature.strokeSizes;
    for (const std::span<const PdfPt> stroke : ink.Strokes()) {
        // Each point already ends in a semicolon, so this one makes the empty item by which
        // ReadPoints tells strokes apart.
        if (!text.empty()) text += u';';
        for (const PdfPt& point : stroke)
            text += base::FixedToWide(point.x, 2) + u',' + base::FixedToWide(point.y, 2) + u';';
    }
    return text;
}

}  // namespace

void LoadToolSettings() {
    Style& style = CurrentToolStyle();
    const double ratio = LeadingNumber(ReadSettingString(kRatio, {}));
    // A ratio that is missing, unreadable or not positive becomes 1.
    SetMeasureUnit(style, ReadSettingString(kUnit, style.measureUnit), ratio > 0 ? ratio : 1);
    // The style's present value is the default for a setting that is missing, and it passes
    // through the same limits.
    for (const auto& [name, field, least, most] : kWholeNumbers)
        style.*field = std::clamp(ReadSettingDword(name, style.*field), least, most);
    for (const auto& [name, field, accepts] : kRealNumbers) {
        const double value = LeadingNumber(ReadSettingString(name, {}));
        if (!accepts || accepts(value)) style.*field = value;
    }
    for (const auto& [name, field] : kFlags) style.*field = ReadSettingDword(name, style.*field) != 0;
    for (const auto& [name, field] : kBoxColors) style.*field = ReadColorSetting(name, style.*field);
    // Stored in percent, held as a fraction: 55 becomes 0.55, and a missing value makes the style
    // opaque.
    style.opacity = std::clamp(ReadSettingDword(kOpacity, 100), 0, 100) / 100.0;
    style.fontName = ReadSettingString(kFont, {});
    // The rotation is not among the stored settings, so it starts from 0 after loading.
    style.rotation = 0;
    Controller().textShapeChosen = ReadSettingDword(kShapeChosen, 0) != 0;
    // When the setting is missing, an alignment other than left counts as chosen. This needs the
    // stored alignment, so it must come after the whole numbers are loaded.
    Controller().alignmentChosen = ReadSettingDword(kAlignmentChosen, style.align != tavro::kFreeTextLeft) != 0;
}

void SaveToolSettings() {
    const Style& style = CurrentToolStyle();
    SettingsGroup settings;
    settings.WriteString(kUnit, style.measureUnit);
    // The ratio gets six significant digits, the real numbers of the table below get four: 12.3456
    // is saved as 12.35.
    settings.WriteString(kRatio, SignificantText(style.scaleRatio, 6));
    for (const WholeSetting& setting : kWholeNumbers) settings.WriteNumber(setting.name, style.*setting.field);
    for (const RealSetting& setting : kRealNumbers)
        settings.WriteString(setting.name, SignificantText(style.*setting.field, 4));
    for (const auto& [name, field] : kFlags) settings.WriteNumber(name, style.*field);
    // The cast makes a negative colour a plain unsigned number, as ReadColorSetting expects it.
    for (const auto& [name, field] : kBoxColors)
        settings.WriteString(name, base::FixedToWide(static_cast<uint32_t>(style.*field), 0));
    // Rounded, because 0.29 * 100 comes out just below 29 and would be cut to 28.
    settings.WriteNumber(kOpacity, static_cast<int32_t>(std::lround(style.opacity * 100)));
    settings.WriteString(kFont, style.fontName);
    settings.WriteNumber(kShapeChosen, Controller().textShapeChosen);
    settings.WriteNumber(kAlignmentChosen, Controller().alignmentChosen);
}

std::vector<FsSignature> LoadFsSignatures() {
    std::vector<FsSignature> signatures;
    // Clamped before the cast, since a negative count would turn into a huge size.
    const auto count = static_cast<size_t>(std::clamp(ReadSettingDword(kSignatureCount, 0), 0, kMostSignaturesRead));
    for (size_t i = 0; i < count; ++i) {
        const auto kind = static_cast<SignatureKind>(ReadSettingDword(SignatureValue(i, "Kind"), 0));
        // An unknown kind is brought into the range of the enumeration before anything is decided
        // by it.
        FsSignature signature{std::clamp(kind, SignatureKind::Drawn, SignatureKind::Image),
                              ReadSettingString(SignatureValue(i, "Text"), {}),
                              {},
                              {},
                              ReadSettingDword(SignatureValue(i, "Color"), 0)};
        ReadPoints(ReadSettingString(SignatureValue(i, "Pts"), {}), signature);
        // A drawn signature needs two points, the other kinds need a text. Entries without them
        // are passed over, and the next save numbers the rest without gaps.
        if (signature.kind == SignatureKind::Drawn ? signature.points.size() >= 2 : !signature.text.empty())
            signatures.push_back(std::move(signature));
    }
    return signatures;
}

void AddFsSignature(SignatureKind kind, const std::u16string& text, const std::vector<PdfPt>& points,
                    const std::vector<size_t>& strokeSizes) {
    std::vector<FsSignature> signatures = LoadFsSignatures();
    // The colour is not compared, so the same name or picture in another colour is not added
    // again.
    const auto isSame = [&](const FsSignature& saved) { return saved.kind == kind && saved.text == text; };
    if (kind != SignatureKind::Drawn && std::ranges::any_of(signatures, isSame)) return;
    // The newest stands at the front, which the search for the oldest below relies on.
    signatures.insert(signatures.begin(), {kind, text, points, strokeSizes, CurrentToolStyle().fsColor});
    // Each drawn one is kept, also initials and tries. They make room for each other before a picture or a name goes.
    while (signatures.size() > kMostSignaturesKept) {
        // Searches from the oldest end and stops before the front, so the signature just added is
        // never the one to go.
        const auto oldest =
            std::ranges::find(signatures.rbegin(), signatures.rend() - 1, SignatureKind::Drawn, &FsSignature::kind);
        // The base of a reverse iterator lies one behind its element, hence the - 1. With 11
        // entries and drawn ones at 0, 4 and 7, the one at 7 goes; with none besides the front,
        // the last one at 10 goes.
        signatures.erase(oldest == signatures.rend() - 1 ? signatures.end() - 1 : oldest.base() - 1);
    }
    SaveFsSignatures(signatures);
}

// Replaces the whole stored list; the order given is the order in which it is loaded again.
void SaveFsSignatures(const std::vector<FsSignature>& signatures) {
    SettingsGroup settings;
    settings.WriteNumber(kSignatureCount, static_cast<int32_t>(signatures.size()));
    for (size_t i = 0; i < signatures.size(); ++i) {
        settings.WriteNumber(SignatureValue(i, "Kind"), static_cast<int32_t>(signatures[i].kind));
        settings.WriteString(SignatureValue(i, "Text"), signatures[i].text);
        settings.WriteNumber(SignatureValue(i, "Color"), signatures[i].colour);
        settings.WriteString(SignatureValue(i, "Pts"), TextOfPoints(signatures[i]));
    }
    // A signature that was deleted must not stay behind in the file.
    for (size_t i = signatures.size(); i < kMostSignaturesRead; ++i) {
        // Goes up to the highest index that loading could reach, so a list that shrinks from 10 to
        // 9 loses all four values of index 9.
        for (const char* what : {"Kind", "Text", "Color", "Pts"}) settings.Delete(SignatureValue(i, what));
    }
}

}  // namespace rireriredor::tools
