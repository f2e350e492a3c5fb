/*
 * Turns comment records into the text of one XFDF document, joined from pieces that small
 * functions return as strings. WriteCommentsXfdf asks WhyLeftOut about a record first and hands
 * what can be written to CommentElement, which puts the common attributes, those of the type,
 * those of a private namespace and then the child elements in a row. Many of the helpers return an
 * empty string for an empty or usual value, so that callers can join pieces without asking.
 * Nothing is kept between calls; what happened to the records goes into the caller's report.
 */
#include "app/comments/exchange/xfdf_writer.h"

#include <algorithm>
#include <cstdio>

#include "app/comments/exchange/xfdf_names.h"
#include "app/comments/records/comment_texts.h"
#include "engine/api/annotation_details.h"
#include "engine/api/annotations.h"
#include "platform/base/base64.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::comments {
namespace {

using namespace tavro;

// The namespace for the few properties that XFDF has no attribute for. Other readers ignore it.
constexpr char kOwnNamespace[] = "urn:rireriredor:xfdf";

// Escapes nothing: `escaped` must already be fit to stand between double quotes. The space in
// front lets attributes be joined in any number, also none.
std::string Attribute(std::string_view name, std::string_view escaped) {
    return std::string(" ").append(name).append("=\"").append(escaped).append("\"");
}

// A value equal to `usual` is left out, so `usual` has to be what a reader assumes when the
// attribute is missing: opacity 1 writes nothing, opacity 0.5 writes opacity="0.5".
std::string NumberAttribute(std::string_view name, double value, double usual = 0) {
    return value == usual ? "" : Attribute(name, FormatXfdfNumber(value));
}

std::string TextAttribute(std::string_view name, std::u16string_view text) {
    return text.empty() ? "" : Attribute(name, base::XmlEscape(text));
}

std::string ColorAttribute(std::string_view name, int32_t color) {
    return color == kNoColor ? "" : Attribute(name, FormatXfdfColor(color));
}

std::string EndingAttribute(std::string_view name, LineEnding ending) {
    return ending == kEndingNone ? "" : Attribute(name, kLineEndingNames[ending]);
}

// `inside` goes in as it is, so text must be escaped before and nested elements can be passed
// straight on. An empty one gives no element at all.
std::string Element(const std::string& name, const std::string& inside) {
    return inside.empty() ? "" : "<" + name + ">" + inside + "</" + name + ">";
}

// "x,y" of each point, with `betweenPoints` between them.
std::string Numbers(std::span<const float> values, char betweenPoints = ',') {
    // An odd index is a y and gets a comma before it, an even one starts a new point: 1, 2, 3, 4
    // with ';' become "1,2;3,4".
    std::string text;
    for (size_t i = 0; i < values.size(); ++i) {
        if (i) text += i % 2 ? ',' : betweenPoints;
        text += FormatXfdfNumber(values[i]);
    }
    return text;
}

std::string Numbers(const Rect& r) {
    return FormatXfdfNumber(r.x0) + ',' + FormatXfdfNumber(r.y0) + ',' + FormatXfdfNumber(r.x1) + ',' +
           FormatXfdfNumber(r.y1);
}

// Eight numbers make a quad, four corners of x and y. An incomplete quad at the end is cut off: of
// 19 numbers the first 16 are written.
std::string Coords(const CommentSpec& record) {
    constexpr size_t kQuad = 8;
    if (record.quadPoints.size() >= kQuad)
        return Numbers(std::span(record.quadPoints).first(record.quadPoints.size() / kQuad * kQuad));
    // Without a whole quad the rectangle stands in, as one quad with both corners at y1 first and
    // then both at y0: 10,20,110,40 gives "10,40,110,40,10,20,110,20".
    const Rect& r = record.rect;
    return Numbers({r.x0, r.y1, r.x1, r.y1}) + ',' + Numbers({r.x0, r.y0, r.x1, r.y0});
}

// How far the inner box lies inside the rectangle on each side, in the order x0, y0, x1, y1. A
// rectangle 0,0,100,50 with the box 2,3,96,45 gives "2,3,4,5". A box that is empty or the same as
// the rectangle has no fringe to tell.
std::string Fringe(const CommentSpec& record) {
    const Rect &outer = record.rect, &inner = record.box;
    if (inner.IsEmpty() || inner == outer) return {};
    return Attribute("fringe",
                     Numbers({inner.x0 - outer.x0, inner.y0 - outer.y0, outer.x1 - inner.x1, outer.y1 - inner.y1}));
}

// An element may have an attribute only once, so a cloudy border that also has dashes keeps the
// style "cloudy" and just gets the dashes added.
std::string BorderStyle(const CommentSpec& record) {
    std::string text;
    if (record.borderEffect) text = Attribute("style", "cloudy") + NumberAttribute("intensity", record.borderEffect);
    if (record.dashes.empty()) return text;
    return (text.empty() ? Attribute("style", "dash") : text) + Attribute("dashes", Numbers(record.dashes));
}

std::string ShapeLook(const CommentSpec& record) {
    // An outline without a colour is not drawn, but one that is read without a colour would be.
    const bool isOnlyFilled = !record.HasColor() && record.interiorColor != kNoColor;
    // The width is written even when it is 0 or 1, unlike in FreeTextAttributes: an outline that
    // is not to be drawn depends on the 0 being there.
    return Attribute("width", FormatXfdfNumber(isOnlyFilled ? 0 : record.borderWidth)) +
           ColorAttribute("interior-color", record.interiorColor) + BorderStyle(record) +
           EndingAttribute("head", record.startEnding) + EndingAttribute("tail", record.endEnding);
}

// Needs four numbers in `vertices`, the start and then the end, because taking parts of a span
// does not check its length. WhyLeftOut has asked HasEnoughPoints before a record gets here.
std::string LineAttributes(const CommentSpec& record) {
    const std::span<const float> ends(record.vertices);
    const TLineDetails& line = record.line;
    return Attribute("start", Numbers(ends.first(2))) + Attribute("end", Numbers(ends.subspan(2, 2))) +
           ShapeLook(record) + NumberAttribute("leaderLength", line.leaderLength) +
           NumberAttribute("leaderExtend", line.leaderExtension) + NumberAttribute("leader-offset", line.leaderOffset) +
           (line.caption ? Attribute("caption", "yes") : "") +
           (line.caption && line.isCaptionAbove ? Attribute("caption-style", "Top") : "");
}

// Vertices are what makes a text box a callout here: only with them are the intent, the line and
// its ending written. A missing rotation and one of 0 both write nothing.
std::string FreeTextAttributes(const CommentSpec& record) {
    std::string text = NumberAttribute("width", record.borderWidth, 1) + BorderStyle(record) + Fringe(record);
    if (record.alignment != kFreeTextLeft) text += Attribute("justification", kXfdfAlignments[record.alignment]);
    text += NumberAttribute("rotation", record.rotation.value_or(0));
    if (record.vertices.empty()) return text;
    return text + Attribute("intent", "FreeTextCallout") + Attribute("callout", Numbers(record.vertices)) +
           EndingAttribute("head", record.startEnding);
}

// The strokes of an ink comment are not among these attributes; Children writes them as elements.
// Types that are neither listed nor text markup, such as a caret, add nothing here.
std::string TypeAttributes(const CommentSpec& record) {
    switch (record.type) {
        case kTypeText:
            return TextAttribute("icon", base::DecodeUtf8(NoteIconName(record)));
        case kTypeStamp:
            return TextAttribute("icon", base::DecodeUtf8(record.iconName));
        case kTypeSquare:
        case kTypeCircle:
            return ShapeLook(record) + Fringe(record);
        case kTypeLine:
            return LineAttributes(record);
        case kTypePolygon:
        case kTypePolyLine:
            return Attribute("vertices", Numbers(record.vertices, ';')) + ShapeLook(record);
        case kTypeInk:
            return ShapeLook(record);
        case kTypeFreeText:
            return FreeTextAttributes(record);
        default:
            return IsTextMarkupType(record.type) ? Attribute("coords", Coords(record)) : "";
    }
}

// The standard has pictures for stamps alone, and whole ones.
bool HasExtraPicture(const CommentSpec& record) {
    return !record.appearance.empty() && (record.type != kTypeStamp || record.pictures);
}

// What is lost in the standard attributes goes under the prefix "own", which is declared on the
// element itself and only when it is used.
std::string OwnAttributes(const CommentSpec& record) {
    std::string text = record.unturnedBox ? Attribute("own:unturned-box", Numbers(*record.unturnedBox)) : "";
    // Readers give a colour to what comes without one, except for these.
    const bool mayLackColor = record.type == kTypeText || record.type == kTypeFreeText || record.type == kTypeStamp;
    if (!record.HasColor() && !mayLackColor) text += Attribute("own:no-color", "yes");
    if (HasEndsToFill(record) && record.interiorColor == kNoColor) text += Attribute("own:no-fill", "yes");
    // Asks whether there is a rotation, not whether it differs from 0, so a caret with a rotation
    // of 0 keeps it.
    if (record.type == kTypeCaret && record.rotation)
        text += Attribute("own:rotation", FormatXfdfNumber(*record.rotation));
    text += NumberAttribute("own:turns", record.turns) + TextAttribute("own:words", record.markedWords) +
            TextAttribute("own:page-text", base::DecodeUtf8(record.pageSum));
    // The factor does not go through NumberAttribute: its four decimals would make 0 of a factor
    // like 0.00002.
    if (const std::optional<TAnnotMeasurement>& scale = record.measurement) {
        text += Attribute("own:scale", base::FormatShortest(scale->factor)) + TextAttribute("own:unit", scale->unit) +
                TextAttribute("own:area-unit", scale->areaUnit) + TextAttribute("own:viewport", scale->viewportName) +
                NumberAttribute("own:label-size", scale->labelSize) + NumberAttribute("own:ticks", scale->tickLength) +
                NumberAttribute("own:label-turns", scale->labelTurns);
        if (!record.measureUnits.empty()) text += Attribute("own:units", base::EncodeBase64(record.measureUnits));
    }
    // Children uses the prefix for "own:appearance" under the same condition, HasExtraPicture. The
    // two must agree, or the prefix would be undeclared and the XML could not be read with
    // namespaces.
    return text.empty() && !HasExtraPicture(record) ? text : Attribute("xmlns:own", kOwnNamespace) + text;
}

std::string Children(const CommentSpec& record) {
    std::string text = Element("contents", base::XmlEscape(record.contents));
    if (record.type == kTypeFreeText) {
        const std::string& appearance = record.style.defaultAppearance;
        // A text box always gets a default appearance; the one used in place of an empty one is
        // black Helvetica at 12 points.
        text += Element("defaultappearance",
                        appearance.empty() ? "0 g /Helv 12 Tf" : base::XmlEscape(base::DecodeUtf8(appearance)));
        text += Element("defaultstyle", base::XmlEscape(record.style.defaultStyle));
        // The rich text is markup itself and becomes child elements, so it is not escaped like the
        // texts around it.
        text += Element("contents-richtext", base::EncodeUtf8(record.style.richText));
    }
    // Only a whole stamp picture uses the standard element. Base64 is needed because the picture
    // is bytes and not text.
    text += Element(HasExtraPicture(record) ? "own:appearance" : "appearance", base::EncodeBase64(record.appearance));
    std::string gestures;
    for (const std::vector<float>& stroke : record.strokes) gestures += Element("gesture", Numbers(stroke, ';'));
    return text + Element("inklist", gestures);
}

// Empty for a type that is not in the table, which WhyLeftOut takes as a kind that XFDF cannot
// hold.
std::string_view ElementName(TAnnotType type) {
    const XfdfElement* found = std::ranges::find(kXfdfElements, type, &XfdfElement::type);
    return found == std::end(kXfdfElements) ? "" : found->name;
}

// Why a comment cannot be written as XFDF; null when it can.
const char16_t* WhyLeftOut(const CommentSpec& record) {
    if (ElementName(record.type).empty()) return u"a file of comments (XFDF) cannot hold this kind";
    // A stamp can do without its picture when its name is one of kXfdfStamps; any other would
    // arrive with nothing to show.
    const bool isDrawnEverywhere = std::ranges::count(kXfdfStamps, record.iconName) > 0;
    if (record.type == kTypeStamp && record.appearance.empty() && !isDrawnEverywhere)
        return u"its picture is missing, or too large for such a file";
    if (HasEnoughPoints(record)) return nullptr;
    return record.type == kTypeInk ? u"its strokes could not be read" : u"its corners could not be read";
}

// Bit 0 belongs to the first name of the table: flags of 5 give the first and the third, with a
// comma between. Bits beyond the table are dropped.
std::string FlagNames(int32_t flags) {
    std::string names;
    for (size_t bit = 0; bit < std::size(kXfdfFlags); ++bit) {
        if (flags >> bit & 1) names.append(names.empty() ? "" : ",").append(kXfdfFlags[bit]);
    }
    return names;
}

// The date of a comment's last change, only when somebody has changed it: whoever reads the file takes it for a newer
// version.
std::string_view DateOfChange(const AnnotInfo& record) {
    // The result points into the record, so it must be used while the record lives. A date that
    // FormatPdfDate makes nothing of counts as none.
    return FormatPdfDate(record.modificationDate).empty() ? "" : std::string_view(record.modificationDate);
}

// Pages count from 1 in the records and from 0 in XFDF, so page 1 is written as page="0". All
// attributes have to be joined before the ">" that Children follows.
std::string CommentElement(const CommentSpec& record) {
    const std::string name(ElementName(record.type));
    std::string text =
        "<" + name + Attribute("page", base::FormatInt(record.page - 1)) + Attribute("rect", Numbers(record.rect)) +
        ColorAttribute("color", record.color) + TextAttribute("title", record.author) +
        TextAttribute("subject", record.subject) + TextAttribute("name", record.name) +
        TextAttribute("creationdate", base::DecodeUtf8(record.creationDate)) +
        TextAttribute("date", base::DecodeUtf8(DateOfChange(record))) + Attribute("flags", FlagNames(record.flags)) +
        TypeAttributes(record) + NumberAttribute("opacity", record.opacity, 1);
    text += TextAttribute("inreplyto", record.answeredName);
    // A member of a group is tied to its comment by `answeredName` like a reply, and "group" tells
    // the two apart. Its review state, if any, is not written.
    if (record.isGrouped) {
        text += Attribute("replyType", "group");
    } else if (!record.reviewState.empty()) {
        const bool isMark = record.reviewState == u"Marked" || record.reviewState == u"Unmarked";
        text += TextAttribute("state", record.reviewState) + Attribute("statemodel", isMark ? "Marked" : "Review");
    }
    return text + OwnAttributes(record) + ">" + Children(record) + "</" + name + ">\n";
}

// One line for each page, in the order given. The namespace is declared here again since the root
// element does not declare it.
std::string PagesElement(std::span<const TPageFingerprint> pages) {
    std::string text;
    for (const TPageFingerprint& page : pages) text += page.content + '-' + page.pictures + '\n';
    return text.empty() ? text : "<own:pages" + Attribute("xmlns:own", kOwnNamespace) + ">\n" + text + "</own:pages>\n";
}

}  // namespace

std::string FormatXfdfNumber(double value) {
    std::string text = base::FormatFixed(value, 4);
    // Zeros are cut only behind a decimal point, so that 100 could never become 1. "12.5000" turns
    // into "12.5" and "3.0000" into "3.", which then loses its point.
    if (text.find('.') != text.npos) text.resize(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    // A tiny negative value such as -0.00001 is rounded to "-0.0000" and trimmed to "-0"; it is
    // written as plain 0.
    return text.empty() || text == "-0" ? "0" : text;
}

// Red is in the lowest byte but comes first in the text: 0x336699 gives "#996633". The eight
// characters are just enough for "#", six digits and the closing null.
std::string FormatXfdfColor(int32_t color) {
    char text[8];
    std::snprintf(text, sizeof text, "#%02X%02X%02X", color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
    return text;
}

std::string WriteCommentsXfdf(std::span<const CommentSpec> records, const std::u16string& fileName, XfdfReport& report,
                              std::span<const TPageFingerprint> pages) {
    report = {};
    std::string text =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
        "<xfdf xmlns=\"http://ns.adobe.com/xfdf/\" xml:space=\"preserve\">\n";
    if (!fileName.empty()) text += "<f" + TextAttribute("href", fileName) + "/>\n";
    text += PagesElement(pages) + "<annots>\n";
    constexpr size_t kMostPictures = 16 << 20;  // so that any number of comments makes a file that can be read
    // Bytes of pictures so far, before Base64 makes them a third larger. The sum never goes down:
    // after 10 MB a picture of 8 MB passes the limit and is left out, and so is each later one,
    // however small. Stamps neither count nor lose theirs, as they may be nothing without it.
    size_t pictures = 0;
    for (const CommentSpec& record : records) {
        if (const char16_t* why = WhyLeftOut(record)) {
            ++report.skipped;
            report.messages.push_back(AnnotTypeName(record.type) + (u" on page " + base::IntToWide(record.page)) +
                                      u": " + why);
            continue;
        }
        report.written += !record.IsPart();
        const bool canGoWithout = record.type != kTypeStamp;
        if (canGoWithout) pictures += record.appearance.size();
        if (pictures <= kMostPictures || !canGoWithout || record.appearance.empty()) {
            report.plain += record.pictures != nullptr;  // only this program finds it
            text += CommentElement(record);
            continue;
        }
        ++report.plain;
        // The records belong to the caller and are const, so the picture is taken from a copy.
        // Without it, HasExtraPicture no longer holds for the copy either.
        CommentSpec plain = record;
        plain.appearance.clear();
        text += CommentElement(plain);
    }
    return text + "</annots>\n</xfdf>\n";
}

}  // namespace rireriredor::comments
