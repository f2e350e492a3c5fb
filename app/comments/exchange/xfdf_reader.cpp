/*
 * Reads a file of comments in XFDF into CommentSpecs. ParseCommentsXfdf checks the size, has the
 * XML parsed and finds the annotations; ReadComments then takes them one by one, and ReadComment
 * fills in what all types share, the look and what the type alone has. An element that cannot
 * become a comment is left out, with a reason if the caller wants one, and does not make the file
 * fail. Replies are joined to their comments in a second pass, when all names are known. Many
 * values are views into the parsed tree, which has to live until the specs are done.
 */
#include "app/comments/exchange/xfdf_reader.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "app/annotwriters/document/shape_names.h"
#include "app/comments/exchange/xfdf_names.h"
#include "app/comments/records/comment_texts.h"
#include "engine/api/annotation_codes.h"
#include "engine/api/annotation_figures.h"
#include "engine/api/geometry.h"
#include "platform/base/base64.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/rich_text.h"
#include "platform/base/text.h"
#include "platform/base/text_fields.h"
#include "platform/base/xml.h"

namespace rireriredor::comments {
namespace {

using namespace tavro;
using base::XmlElement;
using Floats = std::vector<float>;

// A tag takes some thirty times its bytes in memory, and a comment far more than that.
constexpr ptrdiff_t kMostTags = 1'000'000;
constexpr size_t kMostComments = 100'000;
constexpr char16_t kTooLarge[] = u"the file is too large";
// Several times the side of the largest page (ISO 32000-1, C.2).
constexpr double kLargestNumber = 100'000;
// Colors here have red in the lowest byte, so full red and full green without blue is 0x00FFFF.
constexpr int32_t kYellow = 0x00FFFF;

// Takes a number from the front of the text and leaves the rest. The plus sign goes first because
// from_chars does not accept one, and blanks must be skipped by the caller. The negated comparison
// also refuses a NaN, which from_chars can read and which would pass a plain test for being too
// large.
std::optional<double> TakeNumber(std::string_view& text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || !(std::abs(number) <= kLargestNumber)) return std::nullopt;
    text.remove_prefix(static_cast<size_t>(end - text.data()));
    return number;
}

void SkipAny(std::string_view& text, std::string_view characters) {
    text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
}

// Reads a list of numbers. False at the first thing that is none; those before it are in the list.
template <class Number>
bool ParseNumberList(std::string_view text, std::vector<Number>& numbers) {
    // Separators may be mixed, repeated or missing where a sign tells numbers apart: "10,20;30"
    // gives three numbers, and "10-5" gives 10 and -5.
    for (;;) {
        SkipAny(text, ", ;\t\n\r");
        if (text.empty()) return true;
        const std::optional<double> number = TakeNumber(text);
        if (!number) return false;
        numbers.push_back(static_cast<Number>(*number));
    }
}

// The file has red first and the result has red in the lowest byte: "#FF8000" becomes 0x0080FF.
// All six digits must be read, so "12345G" is no color.
std::optional<int32_t> ParseXfdfColor(std::string_view text) {
    if (text.starts_with('#')) text.remove_prefix(1);
    uint32_t rgb = 0;
    if (text.size() != 6 || std::from_chars(text.data(), text.data() + 6, rgb, 16).ptr != text.data() + 6) return {};
    return static_cast<int32_t>(rgb >> 16 | (rgb & 0xFF00) | (rgb & 0xFF) << 16);
}

// One annotation's element. What is missing reads as empty.
struct Source {
    const XmlElement& element;

    // True for an attribute that is there but empty, which Value cannot tell from a missing one.
    bool Has(std::string_view name) const { return base::FindXmlAttribute(element, name); }
    std::string_view Value(std::string_view name) const {
        const std::string* value = base::FindXmlAttribute(element, name);
        return value ? std::string_view(*value) : std::string_view();
    }
    std::string_view ChildText(std::string_view name) const {
        const XmlElement* child = base::FindXmlChild(element, name);
        return child ? std::string_view(child->text) : std::string_view();
    }
    std::u16string Text(std::string_view name) const { return base::DecodeUtf8(Value(name)); }
    // A date that cannot be formatted counts as missing, so no unreadable date gets into a spec.
    std::string Date(std::string_view name) const {
        return FormatPdfDate(Value(name)).empty() ? std::string() : std::string(Value(name));
    }
    bool IsYes(std::string_view name) const { return Value(name) == "yes" || Value(name) == "true"; }
    // What follows the number is ignored, so "12pt" reads as 12. A value that does not start with
    // a number, or is out of range, gives the fallback.
    double Number(std::string_view name, double otherwise = 0) const {
        std::string_view value = Value(name);
        SkipAny(value, " \t\n\r");
        return TakeNumber(value).value_or(otherwise);
    }
    // All or nothing, unlike ParseNumberList: one bad entry makes the whole list empty, so that no
    // half-read points are used.
    Floats List(std::string_view name) const {
        Floats numbers;
        return ParseNumberList(Value(name), numbers) ? numbers : Floats();
    }
    // Keeps the order of the file and does not sort corners, because a fringe is read this way too
    // and its four numbers are widths, not corners.
    std::optional<Rect> Four(std::string_view name) const {
        std::vector<double> n;
        if (!ParseNumberList(Value(name), n) || n.size() != 4) return std::nullopt;
        return Rect{n[0], n[1], n[2], n[3]};
    }
    // A value that is none of the names counts as the first name.
    template <class Code>
    Code Keyword(std::string_view name, std::span<const std::string_view> names) const {
        // A name that is not found has the index one past the end, which the remainder turns into
        // 0. With the three alignments, "justify" gives 3 % 3 and so "left".
        return static_cast<Code>((std::ranges::find(names, Value(name)) - names.begin()) % std::ssize(names));
    }
};

// Pages count from 0 in the file and from 1 here: "4" is page 5. Text without a number leaves 0
// and so means the first page. A number too large for the type gives 0, and the largest one does
// as well, since adding one to it would overflow.
int32_t PageOf(std::string_view index) {
    SkipAny(index, " \t\n\r+");
    int32_t number = 0;
    const std::errc error = std::from_chars(index.data(), index.data() + index.size(), number).ec;
    return error == std::errc::result_out_of_range || number == INT32_MAX ? 0 : number + 1;
}

// The plain text wins when it has any; an empty one does not hide the words of the rich text.
std::u16string ContentsOf(const XmlElement& element) {
    const XmlElement* plain = base::FindXmlChild(element, "contents");
    if (plain && !plain->text.empty()) return base::DecodeUtf8(plain->text);
    const XmlElement* rich = base::FindXmlChild(element, "contents-richtext");
    return rich ? base::DecodeUtf8(base::PlainTextOf(*rich)) : std::u16string();
}

std::u16string RichTextOf(const XmlElement& element) {
    const XmlElement* rich = base::FindXmlChild(element, "contents-richtext");
    const XmlElement* body = rich ? base::FindXmlChild(*rich, "body") : nullptr;
    return body ? base::DecodeUtf8(base::WriteXml(*body)) : std::u16string();
}

// Compares whole words, so "noview" is not found within "togglenoview". Unknown words are ignored
// and repeated ones do no harm. "print,locked" sets the bits 2 and 7, which makes 132.
int32_t FlagsOf(std::string_view names) {
    int32_t flags = 0;
    for (size_t bit = 0; bit < std::size(kXfdfFlags); ++bit) {
        for (std::string_view rest = names; !rest.empty();) {
            SkipAny(rest, ", \t\n\r");
            if (base::TakeUpTo(rest, ", \t\n\r") == kXfdfFlags[bit]) flags |= 1 << bit;
        }
    }
    return flags;
}

void ReadLook(const Source& source, CommentSpec& spec) {
    const bool mayLackColor =
        spec.type == kTypeText || spec.type == kTypeFreeText || spec.type == kTypeStamp || source.IsYes("no-color");
    // A color that is there but cannot be read becomes yellow for every type. A missing one
    // becomes yellow only for types that need a color; the others keep the default of the spec.
    if (source.Has("color") || !mayLackColor) spec.color = ParseXfdfColor(source.Value("color")).value_or(kYellow);
    spec.interiorColor = ParseXfdfColor(source.Value("interior-color")).value_or(kNoColor);
    spec.opacity = static_cast<float>(source.Number("opacity", 1));
    if (source.Has("width")) spec.borderWidth = static_cast<float>(source.Number("width"));
    const std::string_view style = source.Value("style");
    // A missing intensity reads as 0 and so gives the weaker effect.
    if (style == "cloudy") spec.borderEffect = source.Number("intensity") < 2 ? 1 : 2;
    if (style == "cloudy" || style == "dash") spec.dashes = source.List("dashes");
    // A dashed border without a readable pattern would otherwise come out solid. A cloudy one may
    // go without dashes.
    if (style == "dash" && spec.dashes.empty()) spec.dashes = {3};
    spec.startEnding = source.Keyword<LineEnding>("head", kLineEndingNames);
    spec.endEnding = source.Keyword<LineEnding>("tail", kLineEndingNames);
    // For long this program filled the endings of its lines without saying so.
    const bool saysFill = source.Has("interior-color") || source.IsYes("no-fill");
    // Needs the endings read just above, and the type and name that ReadComment sets before it
    // calls ReadLook.
    if (HasEndsToFill(spec) && !saysFill && tools::KindOfName(spec.name)) spec.interiorColor = spec.color;
    if (const double scale = source.Number("scale"); scale > 0) {
        spec.measurement = {source.Text("viewport"),
                            scale,
                            source.Text("unit"),
                            source.Text("area-unit"),
                            source.Number("label-size"),
                            source.Number("ticks"),
                            static_cast<int32_t>(source.Number("label-turns"))};
        spec.measureUnits = base::DecodeBase64(source.Value("units"));
    }
}

// The fringe holds the distances from the sides of the rectangle to the box inside it: with the
// rectangle 10, 10, 110, 60 and a fringe of 2 on each side, the box is 12, 12, 108, 58. Without a
// fringe the box is the whole rectangle. The intersection keeps negative distances from pushing
// the box outside. The rectangle must have been normalised before.
void ReadFringe(const Source& source, CommentSpec& spec) {
    const Rect &r = spec.rect, fringe = source.Four("fringe").value_or(Rect{});
    spec.box = r.Intersected({r.x0 + fringe.x0, r.y0 + fringe.y0, r.x1 - fringe.x1, r.y1 - fringe.y1});
}

void ReadFreeText(const Source& source, CommentSpec& spec) {
    ReadFringe(source, spec);
    spec.style = {std::string(source.ChildText("defaultappearance")),
                  base::DecodeUtf8(source.ChildText("defaultstyle")), RichTextOf(source.element)};
    spec.alignment = source.Keyword<TFreeTextAlign>("justification", kXfdfAlignments);
    if (source.Has("rotation")) spec.rotation = source.Number("rotation");
    spec.unturnedBox = source.Four("unturned-box");
    // A callout has two or three points, hence 4 or 6 numbers; with any other count the text is
    // read without its callout.
    if (Floats line = source.List("callout"); line.size() == 4 || line.size() == 6) spec.vertices = std::move(line);
}

void ReadInk(const XmlElement& element, CommentSpec& spec) {
    const XmlElement* list = base::FindXmlChild(element, "inklist");
    if (!list) return;
    // Each gesture is a stroke of its own, and one that cannot be read is skipped without losing
    // the others. An odd number at the end has no partner and is dropped, so 7 numbers give 3
    // points.
    for (const XmlElement& gesture : list->children) {
        Floats points;
        if (gesture.name != "gesture" || !ParseNumberList(gesture.text, points) || points.size() < 2) continue;
        points.resize(points.size() / 2 * 2);
        spec.strokes.push_back(std::move(points));
    }
}

void ReadLine(const Source& source, CommentSpec& spec) {
    const Floats start = source.List("start"), end = source.List("end");
    // Both ends or none: with only one of them the line gets no points, and ReadComment decides by
    // HasEnoughPoints.
    if (start.size() >= 2 && end.size() >= 2) spec.vertices = {start[0], start[1], end[0], end[1]};
    spec.line = {source.Number("leaderLength"), source.Number("leaderExtend"), source.Number("leader-offset"),
                 source.IsYes("caption"), source.Value("caption-style") == "Top"};
}

void ReadVertices(const Source& source, CommentSpec& spec) {
    // The result is ignored on purpose of keeping the points before a bad entry: "0,0;10,10;x"
    // gives two points. If the list breaks off within a point, as in "0,0;10,x", the count is odd
    // and all points are dropped.
    ParseNumberList(source.Has("vertices") ? source.Value("vertices") : source.ChildText("vertices"), spec.vertices);
    if (spec.vertices.size() % 2) spec.vertices.clear();
}

// Most programs leave some room around the text that they mark.
bool LiesCloselyAround(const Rect& rect, const Rect& text) {
    // Each side may be off by less than the smaller side of the text, so around a line of 200 by
    // 12 points a rectangle may stand off by nearly 12.
    const double most = std::min(text.Width(), text.Height());
    return std::max({std::abs(rect.x0 - text.x0), std::abs(rect.y0 - text.y0), std::abs(rect.x1 - text.x1),
                     std::abs(rect.y1 - text.y1)}) < most;
}

// The coordinates decide where the mark is when they and the rectangle disagree. Eight numbers
// make one quad. An even count that makes no whole quads, such as 10, still gives the rectangle
// but no quads; fewer than 8, an odd count or an empty box change nothing.
void ReadCoords(const Source& source, CommentSpec& spec) {
    constexpr size_t kQuad = 8;
    Floats coords = source.List("coords");
    const Rect text = BoxAroundPoints(coords);
    if (coords.size() < kQuad || coords.size() % 2 || text.IsEmpty()) return;
    const bool hasQuads = coords.size() % kQuad == 0;
    if (!hasQuads || !LiesCloselyAround(spec.rect, text)) spec.rect = text;
    if (hasQuads) spec.quadPoints = std::move(coords);
}

void ReadWhatItsTypeHas(const Source& source, CommentSpec& spec) {
    switch (spec.type) {
        case kTypeText:
            spec.iconName = source.Value("icon");
            spec.reviewState = source.Text("state");
            spec.open = source.IsYes("open") ? -1 : 0;
            return;
        case kTypeStamp:
            spec.iconName = source.Value("icon");
            // Keeps the last two bits, so the result is 0 to 3 for any number: 5 becomes 1, and -1
            // becomes 3.
            spec.turns = static_cast<int32_t>(source.Number("turns")) & 3;
            return;
        case kTypeCaret:
            if (source.Has("rotation")) spec.rotation = source.Number("rotation");
            return;
        case kTypeFreeText:
            return ReadFreeText(source, spec);
        case kTypeSquare:
        case kTypeCircle:
            return ReadFringe(source, spec);
        case kTypeInk:
            return ReadInk(source.element, spec);
        case kTypeLine:
            return ReadLine(source, spec);
        case kTypePolygon:
        case kTypePolyLine:
            return ReadVertices(source, spec);
        default:
            if (!IsTextMarkupType(spec.type)) return;
            spec.markedWords = source.Text("words");
            ReadCoords(source, spec);
    }
}

// A stamp needs a picture of its own or a name from the list of stamps that can be drawn without
// one.
bool HasPicture(const Source& stamp) {
    return !stamp.ChildText("appearance").empty() || std::ranges::count(kXfdfStamps, stamp.Value("icon")) > 0;
}

// Gives nothing when the element is of an unknown type, has no page or no rectangle of four
// numbers, is a stamp without a picture, or has too few points. WhyLeftOut names the reasons for
// the same cases, so the two must change together. The order matters: the type and the name come
// before ReadLook, and the rectangle before ReadWhatItsTypeHas, which works from it and may
// replace it.
std::optional<CommentSpec> ReadComment(const Source& source) {
    const XfdfElement* known = std::ranges::find(kXfdfElements, source.element.name, &XfdfElement::name);
    const std::optional<Rect> rect = source.Four("rect");
    if (known == std::end(kXfdfElements) || !source.Has("page") || !rect) return {};
    if (known->type == kTypeStamp && !HasPicture(source)) return {};
    CommentSpec spec;
    spec.type = known->type;
    spec.page = PageOf(source.Value("page"));
    spec.rect = rect->Normalised();
    spec.author = source.Text("title");
    spec.subject = source.Text("subject");
    spec.contents = ContentsOf(source.element);
    spec.name = source.Text("name");
    spec.creationDate = source.Date("creationdate");
    spec.modificationDate = source.Date("date");
    spec.mayLackDates = true;
    // An attribute that is there but empty sets the flags to 0, while a missing one leaves both
    // fields at their defaults.
    if (source.Has("flags")) spec.newFlags = spec.flags = FlagsOf(source.Value("flags"));
    spec.pageSum = source.Value("page-text");
    ReadLook(source, spec);
    spec.appearance = base::DecodeBase64(source.ChildText("appearance"));
    ReadWhatItsTypeHas(source, spec);
    if (!HasEnoughPoints(spec)) return {};
    return spec;
}

// Why a comment cannot be made; null when it can, and for what is no comment.
const char16_t* WhyLeftOut(const Source& source) {
    const std::string& name = source.element.name;
    if (name == "stamp" && !HasPicture(source)) return u"its picture did not come along";
    if (name == "fileattachment" || name == "sound") return u"files travel without their content";
    if (name == "link" || name == "popup" || name == "widget") return nullptr;
    // A known element that comes this far can only have failed for its page, its rectangle or its
    // points, as stamps without pictures were answered above.
    const bool isKnown = std::ranges::count(kXfdfElements, name, &XfdfElement::name) > 0;
    return isKnown ? u"its place or its points are missing" : u"this reader does not make such comments";
}

std::vector<CommentSpec> ReadComments(const XmlElement& annots, std::vector<std::u16string>* leftOut) {
    std::vector<CommentSpec> specs;
    // Runs parallel to specs: the entry at i names what the comment at i answers, so both grow
    // together and only for comments that were read.
    std::vector<std::string_view> answered;
    const auto pictures = std::make_shared<PictureData>();
    std::map<std::pair<std::string_view, int32_t>, int32_t>
        idOfName;  // and of its page: copies of one have the same names
    for (const XmlElement& element : annots.children) {
        const Source source{element};
        std::optional<CommentSpec> spec = ReadComment(source);
        if (!spec) {
            if (const char16_t* why = leftOut ? WhyLeftOut(source) : nullptr)
                leftOut->push_back(u"<" + base::DecodeUtf8(element.name) + u"> on page " +
                                   base::IntToWide(PageOf(source.Value("page"))) + u": " + why);
            continue;
        }
        if (pictures->Learn(spec->appearance)) spec->pictures = pictures;
        // Ids count the comments that were read, from 1 on; elements left out take no number.
        spec->id = static_cast<int32_t>(specs.size()) + 1;
        // The first comment keeps a name that occurs twice on a page, since emplace does not
        // replace. Empty names stay out, so a comment that answers nothing finds none.
        if (!source.Value("name").empty()) idOfName.emplace(std::pair(source.Value("name"), spec->page), spec->id);
        answered.push_back(source.Value("inreplyto"));
        spec->isGrouped = source.Value("replyType") == "group";
        specs.push_back(std::move(*spec));
    }
    // Only now are all names known, as a reply may stand before the comment that it answers.
    for (size_t i = 0; i < specs.size(); ++i) {
        auto found = idOfName.find({answered[i], specs[i].page});
        // Without that name on the reply's own page, the one on the lowest page is taken: with "a"
        // on pages 2 and 5, a reply on page 5 joins the second and one on page 3 the first. The
        // search may also stop at the next name in order, which is why the name is compared again.
        if (found == idOfName.end()) found = idOfName.lower_bound({answered[i], 0});
        const bool isHere = found != idOfName.end() && found->first.first == answered[i];
        if (isHere) specs[i].inReplyTo = found->second;
        // The name is kept when this file has no such comment, so that the link is not lost.
        if (!isHere) specs[i].answeredName = base::DecodeUtf8(answered[i]);
    }
    return specs;
}

std::vector<TPageFingerprint> ReadPages(const XmlElement& root) {
    constexpr std::string_view kBlanks = " \t\r\n";
    constexpr size_t kMostPages = 1'000'000;
    std::vector<TPageFingerprint> pages;
    const XmlElement* element = base::FindXmlChild(root, "pages");
    std::string_view rest = element ? std::string_view(element->text) : std::string_view();
    // Each word between blanks is one page, split at its first hyphen into the two parts of a
    // fingerprint. Pages beyond the limit are ignored and do not make the file fail.
    for (SkipAny(rest, kBlanks); !rest.empty() && pages.size() < kMostPages; SkipAny(rest, kBlanks)) {
        std::string_view page = base::TakeUpTo(rest, kBlanks);
        const std::string_view content = base::TakeUpTo(page, "-");
        pages.push_back({std::string(content), std::string(page)});
    }
    return pages;
}

// Returns an empty list so that callers can report and leave in one statement. The phrase is taken
// by value, which lets a caller pass the error text itself.
std::vector<CommentSpec> Fail(std::u16string phrase, std::u16string& error) {
    error = std::move(phrase);
    return {};
}

}  // namespace

// Success shows in an empty error and not in the list, which may be empty when every element was
// left out. Both pointers may be null. Reasons are added to what leftOut already holds.
std::vector<CommentSpec> ParseCommentsXfdf(std::string_view text, std::u16string& error,
                                           std::vector<std::u16string>* leftOut, std::vector<TPageFingerprint>* pages) {
    error.clear();
    // Checked before parsing, as the tree is what takes the memory. Counting "<" is quick and
    // never too low for tags; closing tags count too, so "<a></a>" makes two.
    if (text.size() > kLargestXfdf || std::ranges::count(text, '<') > kMostTags) return Fail(kTooLarge, error);
    const std::optional<XmlElement> root = base::ParseImportedXml(text, &error);
    if (!root) return Fail(error.empty() ? u"not XML" : error, error);
    if (root->name != "xfdf") return Fail(u"it is no file of comments (XFDF)", error);
    const XmlElement* annots = base::FindXmlChild(*root, "annots");
    if (!annots) return Fail(u"the file holds no comments", error);
    if (pages) *pages = ReadPages(*root);
    return annots->children.size() > kMostComments ? Fail(kTooLarge, error) : ReadComments(*annots, leftOut);
}

}  // namespace rireriredor::comments
