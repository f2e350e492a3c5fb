/*
 * Turns the entries of a free text annotation into a style, runs of differently styled words and a
 * text box that may be turned, and writes them back. Style is read in layers, of which the later
 * wins: the /DA operators, /Q, the CSS of /DS, then the first styles in the XHTML of /RC. Writers
 * bring the layers into line, since a stale one would overrule the new look. Runs count UTF-16
 * units of /Contents and hold only while /RC says the same. Box and angle are handled apart from
 * that, through the rectangles, /Rotate, kTextBoxKey and the callout line /CL.
 */
#include "engine/annots/free_text_entries.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <numbers>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/appearance_text.h"
#include "engine/content/operators/cached_values.h"
#include "engine/content/operators/content_ops.h"
#include "engine/content/operators/text_state.h"
#include "engine/cos/number_format.h"
#include "engine/document/new_objects.h"
#include "engine/document/values/values.h"
#include "platform/base/rich_text.h"
#include "platform/base/text.h"
#include "platform/base/text_fields.h"
#include "platform/base/xml.h"

namespace tavro {
namespace {

using Declarations = std::map<std::string, std::string, std::less<>>;

// One level of indent is 18 points of margin-left. A parsed number beyond kLargest either way is
// treated as unreadable.
constexpr double kIndentStep = 18, kLargest = 10000;
// In this table and the next two the position of a word is the numeric value of its enumerator, so
// the order must follow the enums. Position 0 is the default, which DeclarationsOf leaves out.
constexpr std::string_view kAlignments[] = {"left", "center", "right", "justify"};
constexpr std::string_view kScripts[] = {"baseline", "super", "sub"};
constexpr std::string_view kLists[] = {"none", "disc", "decimal"};
// HeBo and HeBO differ by case alone, so names must be compared with their case.
constexpr std::string_view kHelveticaFaces[] = {"Helv", "HeBo", "HeOb", "HeBO"};  // bold counts 1, italic 2

// Numeric CSS properties of /DS, which are written only when they differ from the default.
constexpr struct {
    const char* name;
    // The member pointer lets reading and writing share this table, so a new numeric property
    // needs just one more row.
    double TFreeTextStyle::*field;
    const char* unit;
} kNumbers[] = {
    {"letter-spacing", &TFreeTextStyle::charSpacing, "pt"}, {"word-spacing", &TFreeTextStyle::wordSpacing, "pt"},
    {"margin-top", &TFreeTextStyle::spaceBefore, "pt"},     {"margin-bottom", &TFreeTextStyle::spaceAfter, "pt"},
    {"baseline-shift", &TFreeTextStyle::rise, "pt"},        {"font-stretch", &TFreeTextStyle::horizontalScale, "%"},
    {"line-height", &TFreeTextStyle::lineSpacing, ""}};

// A text of nothing but `around` gives an empty view: the prefix removal takes it whole, and npos
// + 1 wraps to 0. The result points into the caller's characters and must not outlive them.
std::string_view Trimmed(std::string_view text, std::string_view around = " \t\r\n") {
    text.remove_prefix(std::min(text.find_first_not_of(around), text.size()));
    return text.substr(0, text.find_last_not_of(around) + 1);
}

// Callers count on `text` being left with what follows the separator; their loops end when nothing
// is left.
std::string_view TakeTrimmed(std::string_view& text, char separator) {
    return Trimmed(base::TakeUpTo(text, {&separator, 1}));
}

// Reads "12pt" as 12, as what follows the number is ignored. When nothing can be read, from_chars
// leaves the NaN in place, and since a comparison with NaN is false, the same test that rejects
// huge numbers also picks the fallback.
double LeadingNumber(std::string_view text, double fallback) {
    double number = NAN;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return std::abs(number) <= kLargest ? number : fallback;
}

// "font: italic bold 'Some Family',serif 12pt", whose parts come in any order.
void ExpandFont(std::string_view font, Declarations& declarations) {
    // Words that are no weight, slant or size gather here, because a family name may itself
    // contain blanks. The example above leaves "'Some Family',serif" once the last blank is
    // trimmed.
    std::string family;
    while (!font.empty()) {
        const std::string_view word = TakeTrimmed(font, ' ');
        if (word == "bold" || word == "italic") {
            declarations[word == "bold" ? "font-weight" : "font-style"] = word;
        } else if (word.ends_with("pt") && LeadingNumber(word, 0) > 0) {
            declarations["font-size"] = word;
        } else if (word != "normal") {
            family.append(word).append(" ");
        }
    }
    declarations["font-family"] = Trimmed(family);
}

// The styles that hold for the first words of a rich text, each behind those that it overrules.
std::string LeadingStyles(const std::u16string& richText) {
    const std::optional<base::XmlElement> body = base::ParseXml(base::EncodeUtf8(richText));
    std::string css;
    for (const base::XmlElement* element = body ? &*body : nullptr; element;) {
        // The semicolon in front keeps a style apart from one before it that does not end with its
        // own.
        if (const std::string* style = base::FindXmlAttribute(*element, "style")) css += ";" + *style;
        // Goes down through first children and stops at an element with text of its own, since
        // what lies deeper does not hold for that text.
        element = element->children.empty() || !Trimmed(element->text).empty() ? nullptr : &element->children[0];
    }
    return css;
}

// A later declaration replaces an earlier one of the same name, which is why callers join styles
// from the weakest to the strongest. The font shorthand is expanded at its place in that order:
// "font:bold 12pt;font-size:9pt" ends with 9pt.
Declarations ParseDeclarations(const std::string& css) {
    Declarations declarations;
    for (std::string_view rest = css; !rest.empty();) {
        std::string_view value = TakeTrimmed(rest, ';');
        // Takes the name off the front, so that `value` keeps just what stands behind the colon.
        const std::string name(TakeTrimmed(value, ':'));
        if (name == "font") {
            ExpandFont(value, declarations);
        } else if (!name.empty()) {
            declarations[name] = Trimmed(value);
        }
    }
    return declarations;
}

Declarations ReadDeclarations(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    std::string css = base::EncodeUtf8(AnnotTextEntry(source, annotation, "DS"));
    // Comes behind /DS so that the rich text wins where both set a property.
    if (annotation->Has("RC")) css += LeadingStyles(AnnotTextEntry(source, annotation, "RC"));
    return ParseDeclarations(css);
}

std::u16string DeclarationsText(const Declarations& declarations) {
    std::string css;
    for (const auto& [name, value] : declarations) css += (css.empty() ? "" : "; ") + name + ":" + value;
    return base::DecodeUtf8(css);
}

void WriteDeclarations(const IPtr<IPdfDict>& annotation, const Declarations& declarations) {
    annotation->Set("DS", NewTextString(DeclarationsText(declarations)));
}

// The packed colour has red in its lowest byte, while CSS writes red first: 0x0000FF becomes
// "#FF0000".
std::string CssColor(int32_t color) {
    std::string text = "#";
    for (const int shift : {0, 8, 16}) AppendHex(text, static_cast<uint32_t>(color) >> shift, 2);
    return text;
}

// Takes just the form of a sign and six hex digits. Colour names and short forms such as "#F00"
// give the fallback, as does an empty value.
int32_t ParseCssColor(std::string_view text, int32_t fallback) {
    uint32_t rgb = 0;
    if (text.size() != 7 || std::from_chars(text.data() + 1, text.data() + 7, rgb, 16).ptr != text.data() + 7)
        return fallback;
    // Swaps red and blue into the packed order: "#FF8000" becomes 0x0080FF.
    return static_cast<int32_t>(rgb >> 16 | (rgb & 0xFF00) | (rgb & 0xFF) << 16);
}

// An unknown or missing word leaves `code` alone, so what an earlier layer has set, such as the
// alignment from /Q, stays.
template <class Code>
void ReadKeyword(std::string_view value, std::span<const std::string_view> names, Code& code) {
    if (const auto found = std::ranges::find(names, value); found != names.end()) {
        code = static_cast<Code>(found - names.begin());
    }
}

// Lays declarations over a style that already holds the weaker layers. Most properties that are
// missing keep their value. `css` is a copy because looking up a missing name with [] adds it as
// an empty string.
void ApplyDeclarations(Declarations css, TFreeTextStyle& style) {
    if (std::string_view families = css["font-family"]; !Trimmed(families).empty()) {
        // Of a list of families the first counts, without its quotes: "'Some Family',serif" gives
        // Some Family.
        const std::string_view family = Trimmed(TakeTrimmed(families, ','), "'\"");
        // An empty font name stands for Helvetica in a style; DeclarationsOf turns it back.
        style.font = family == "Helvetica" ? u"" : base::DecodeUtf8(family);
    }
    if (const double size = LeadingNumber(css["font-size"], 0); size > 0) style.size = size;
    // Numeric weights from 600 count as bold. "normal" has no number, reads as 0 and so switches
    // off a bold that came from /DA.
    if (const std::string& weight = css["font-weight"]; !weight.empty())
        style.bold = weight == "bold" || LeadingNumber(weight, 0) >= 600;
    if (const std::string& slant = css["font-style"]; !slant.empty()) style.italic = slant != "normal";
    style.color = ParseCssColor(css["color"], style.color);
    // Unlike weight or slant, a missing text-decoration clears both lines.
    style.underline = css["text-decoration"].find("underline") != std::string::npos;
    style.strikeOut = css["text-decoration"].find("line-through") != std::string::npos;
    ReadKeyword(css["text-align"], kAlignments, style.alignment);
    ReadKeyword(css["vertical-align"], kScripts, style.script);
    ReadKeyword(css["list-style-type"], kLists, style.list);
    // Rounds to whole levels: 36pt is level 2 and 25pt is level 1. A negative or missing margin
    // gives 0.
    style.indent = static_cast<int32_t>(std::lround(std::max(0.0, LeadingNumber(css["margin-left"], 0)) / kIndentStep));
    for (const auto& number : kNumbers) style.*number.field = LeadingNumber(css[number.name], style.*number.field);
    // Line spacing is kept as a multiple of the font size, so "18pt" at size 12 becomes 1.5, and
    // so does "150%" below. This relies on the size having been applied further up.
    if (css["line-height"].ends_with("pt")) style.lineSpacing /= style.size;
    if (css["line-height"].ends_with("%")) style.lineSpacing /= 100;
}

// The counterpart of ApplyDeclarations. Family, size and colour are written in each case, the
// other properties only where they differ from the default.
Declarations DeclarationsOf(const TFreeTextStyle& style) {
    Declarations css;
    std::string family = base::EncodeUtf8(style.font);
    // These characters would end the declaration, the family or the quotes around it when the text
    // is parsed again.
    std::erase_if(family, [](char c) { return c == ';' || c == ',' || c == '\''; });
    css["font-family"] = family.empty() ? "Helvetica" : "'" + family + "'";
    css["font-size"] = FormatReal(style.size) + "pt";
    css["color"] = CssColor(style.color);
    if (style.bold) css["font-weight"] = "bold";
    if (style.italic) css["font-style"] = "italic";
    if (style.underline) css["text-decoration"] = "underline";
    if (style.strikeOut) css["text-decoration"] += style.underline ? " line-through" : "line-through";
    const auto keyword = [&](const char* name, std::span<const std::string_view> names, size_t code) {
        // A negative code becomes huge as size_t, so the upper bound also keeps it out of the
        // table.
        if (code > 0 && code < names.size()) css[name] = names[code];
    };
    keyword("text-align", kAlignments, static_cast<size_t>(style.alignment));
    keyword("vertical-align", kScripts, static_cast<size_t>(style.script));
    keyword("list-style-type", kLists, static_cast<size_t>(style.list));
    if (style.indent > 0) css["margin-left"] = FormatReal(style.indent * kIndentStep) + "pt";
    for (const auto& number : kNumbers) {
        const double value = style.*number.field;
        if (value != TFreeTextStyle().*number.field) css[number.name] = FormatReal(value) + number.unit;
    }
    return css;
}

// The colour that a default appearance sets for stroking; kNoColor when it sets none.
int32_t StrokeColorOf(const std::string& defaultAppearance) {
    int32_t color = kNoColor;
    const std::shared_ptr<const PsrContent> content = ParseContentOps(defaultAppearance);
    // Goes through the whole content so that the last RGB stroking colour wins. Operands that are
    // missing count as 0.
    for (const PsrOp& op : content->ops) {
        if (op.op != PsrOperator::StrokeRgb) continue;
        color = *PackedColor({OperandNumberOr(op, 0, 0), OperandNumberOr(op, 1, 0), OperandNumberOr(op, 2, 0)});
    }
    return color;
}

// The stroking colour in /DA carries the colour of the border, as /C is taken by the fill;
// StrokeColorOf reads it back. With kNoColor no stroking operator is written.
void WriteDefaultAppearance(const IPtr<IPdfDict>& annotation, DefaultAppearance text, int32_t color, int32_t border) {
    text.color = ColorComponents(color);
    // Written this way round, the test also replaces a NaN, besides zero and negative sizes.
    if (!(text.size > 0)) text.size = TFreeTextStyle().size;
    const std::string stroking = border == kNoColor ? "" : ColorOperation(ColorComponents(border), true);
    annotation->Set("DA", NewPdfLitStr(std::string(Trimmed(stroking)) + (stroking.empty() ? "" : " ") + text.Text()));
}

// ---- Rich text

// Visits those parts of a style that single words can have for themselves.
template <class Visit>
void ForEachLookOfWords(Visit visit) {
    // The members have different types, so `visit` must be generic. The list must match the
    // properties that CssOfWords writes, or a look would be changed in the parts and lost in /RC.
    visit(&TFreeTextStyle::font);
    visit(&TFreeTextStyle::size);
    visit(&TFreeTextStyle::color);
    visit(&TFreeTextStyle::bold);
    visit(&TFreeTextStyle::italic);
    visit(&TFreeTextStyle::underline);
    visit(&TFreeTextStyle::strikeOut);
    visit(&TFreeTextStyle::script);
}

// Writes defaults too, unlike DeclarationsOf. A span inherits from the body and /DS, so plain
// words beside bold ones need an explicit "normal" to stay plain.
std::string CssOfWords(const TFreeTextStyle& style) {
    const Declarations all = DeclarationsOf(style);
    const auto value = [&](const char* name, const char* otherwise) {
        const auto found = all.find(name);
        return std::string(name) + ":" + (found == all.end() ? otherwise : found->second) + ";";
    };
    return value("font-family", "Helvetica") + value("font-size", "12pt") + value("color", "#000000") +
           value("font-weight", "normal") + value("font-style", "normal") + value("text-decoration", "none") +
           value("vertical-align", "baseline");
}

using StyleOfElement = std::map<const base::XmlElement*, TFreeTextStyle>;

// `css` gathers the declarations from the root down to this element. It is passed by value, so
// what one child adds does not reach its siblings.
void AddStyles(const base::XmlElement& element, std::string css, const TFreeTextStyle& plain, StyleOfElement& styles) {
    constexpr std::pair<std::string_view, std::string_view> kMeanings[] = {{"b", ";font-weight:bold"},
                                                                           {"i", ";font-style:italic"},
                                                                           {"u", ";text-decoration:underline"},
                                                                           {"sup", ";vertical-align:super"},
                                                                           {"sub", ";vertical-align:sub"}};
    for (const auto& [name, meaning] : kMeanings) {
        if (element.name == name) css += meaning;
    }
    // Behind the meaning of the tag, so that the element's own style can overrule it.
    if (const std::string* own = base::FindXmlAttribute(element, "style")) css += ";" + *own;
    // Starts from `plain` and not from the parent's style, because `css` already holds what the
    // parents declare.
    TFreeTextStyle& style = styles[&element] = plain;
    ApplyDeclarations(ParseDeclarations(css), style);
    for (const base::XmlElement& child : element.children) AddStyles(child, css, plain, styles);
}

bool IsBlank(char16_t c) {
    return c <= u' ' || c == 0xA0;
}

// A style for each unit of `text`, which the rich text has but for its blanks; none when it says something else.
std::vector<TFreeTextStyle> StylesOf(const base::XmlElement& body, const StyleOfElement& styles,
                                     std::u16string_view text) {
    const base::OwnedText rich = base::TextWithOwners(body);
    std::vector<TFreeTextStyle> result;
    TFreeTextStyle last = styles.at(&body);
    size_t at = 0;
    constexpr std::string_view kNoBreakSpace = "\u00A0";
    const auto blankAt = [&](size_t place) -> size_t {  // its length; 0 for other characters
        const std::string_view rest = std::string_view(rich.text).substr(place);
        return rest.starts_with(kNoBreakSpace) ? kNoBreakSpace.size()
                                               : !rest.empty() && IsBlank(static_cast<uint8_t>(rest[0]));
    };
    const auto skipBlanks = [&] {
        while (const size_t length = blankAt(at)) at += length;
    };
    for (size_t place = 0; place < text.size();) {
        const size_t start = place;
        const char32_t character = base::NextCodePoint(text, place);
        if (!IsBlank(static_cast<char16_t>(character))) {
            skipBlanks();
            std::u16string units;
            base::AppendCodePoint(units, character);
            const std::string wanted = base::EncodeUtf8(units);
            // Different words mean that /Contents was changed without the rich text, whose styles
            // can then no longer be assigned.
            if (!std::string_view(rich.text).substr(at).starts_with(wanted)) return {};
            last = styles.at(rich.owners[at]);
            at += wanted.size();
        } else if (const size_t length = blankAt(at)) {
            // A blank may belong to no element; it then looks like what precedes it.
            if (rich.owners[at]) last = styles.at(rich.owners[at]);
            at += length;
        }
        // A character outside the basic plane takes two units and gets two entries, which keeps
        // the result as long as `text`.
        result.insert(result.end(), place - start, last);
    }
    skipBlanks();
    // Rich text left over says more than `text`, so it counts as different too.
    return at == rich.text.size() ? result : std::vector<TFreeTextStyle>();
}

// Joins equal neighbours into runs whose `end` is exclusive: styles A, A, B give ends 2 and 3. A
// single run comes back as an empty list, since the annotation's own style can describe it.
std::vector<FreeTextPart> PartsOf(const std::vector<TFreeTextStyle>& styles) {
    std::vector<FreeTextPart> parts;
    for (size_t i = 0; i < styles.size(); ++i) {
        if (parts.empty() || parts.back().style != styles[i]) parts.push_back({0, styles[i]});
        parts.back().end = i + 1;
    }
    return parts.size() > 1 ? parts : std::vector<FreeTextPart>();
}

// Paragraphs as XHTML, in which only a no-break space keeps a blank beside another.
std::u16string RichText(std::u16string_view text, const std::vector<FreeTextPart>& parts) {
    // `parts` must not be empty, as the body takes the look of the first one.
    std::string xml = "<?xml version=\"1.0\"?><body xmlns=\"http://www.w3.org/1999/xhtml\" style=\"" +
                      CssOfWords(parts.front().style) + "\"><p>";
    // True at the start and after a line end, as a blank that opens a paragraph would be lost like
    // one behind another. "a  b" becomes "a &#160;b".
    bool isBehindBlank = true;
    size_t start = 0;
    for (const FreeTextPart& part : parts) {
        const std::string span = "<span style=\"" + CssOfWords(part.style) + "\">";
        xml += span;
        for (; start < std::min(part.end, text.size()); ++start) {
            const char16_t c = text[start];
            // The line feed that follows ends the paragraph; counting both would add an empty one.
            if (c == u'\r' && start + 1 < text.size() && text[start + 1] == u'\n') continue;
            const bool endsLine = c == u'\r' || c == u'\n';
            if (endsLine) {
                // A span cannot reach across paragraphs, so it is closed and opened again with the
                // same look.
                xml += "</span></p><p>" + span;
            } else if (c == u' ' && isBehindBlank) {
                xml += "&#160;";
            } else if ((c & 0xFC00) == 0xD800 && start + 1 < text.size()) {
                // Both halves of a surrogate pair must be converted together; the increment here
                // takes the second one.
                xml += base::XmlEscape(text.substr(start++, 2));
            } else {
                xml += base::XmlEscape(text.substr(start, 1));
            }
            isBehindBlank = c == u' ' || endsLine;
        }
        xml += "</span>";
    }
    return base::DecodeUtf8(xml + "</p></body>");
}

TFreeTextStyle ReadStyle(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Declarations& css) {
    TFreeTextStyle style;
    const std::string operations = GetStringBytes(source.ResolveKey(annotation, "DA"));
    const DefaultAppearance text = ParseDefaultAppearance(operations);
    if (const auto face = std::ranges::find(kHelveticaFaces, text.font); face != std::end(kHelveticaFaces)) {
        // The position in the table holds the two flags as bits: 3, HeBO, is bold and italic.
        style.bold = (face - kHelveticaFaces) & 1;
        style.italic = (face - kHelveticaFaces) & 2;
    } else {
        style.font = base::DecodeUtf8(text.font);
    }
    if (text.size > 0 && text.size <= kLargest) style.size = text.size;
    // Keeps the colour of /DA before the CSS can replace it, since a border without a stroking
    // colour falls back to it.
    const int32_t color = style.color = PackedColor(text.color).value_or(0);
    // /Q knows left, centre and right. Justified text comes from text-align in the declarations,
    // which are applied next.
    style.alignment = static_cast<TFreeTextAlign>(std::clamp<int64_t>(source.IntKey(annotation, "Q", 0), 0, 2));
    ApplyDeclarations(css, style);

    style.fillColor = ColorEntry(source, annotation, "C");
    const AnnotBorder border = ReadAnnotBorder(source, annotation);
    if (border.width > 0) {
        const int32_t stroking = StrokeColorOf(operations);
        style.borderColor = stroking == kNoColor ? color : stroking;
        style.borderWidth = border.width;
    }
    style.dashes.assign(border.dashes.begin(), border.dashes.end());
    style.cloudIntensity = border.cloudIntensity;
    return style;
}

bool IsSlanted(double angle) {
    return std::fmod(angle, 90) != 0;
}

bool IsSideways(double angle) {
    return std::fmod(angle, 180) != 0;
}

// Leads from the first text that a form shows, itself or by a form within it, to where the form stands.
std::optional<Matrix> FirstTextPlace(const ObjectSource& source, const IPtr<IPdfStreamObj>& form, int depth = 0) {
    // Bounds the descent, as a form can contain itself.
    constexpr int kDeepest = 4;
    const IPtr<IPdfDict> forms = source.ResolveKeyDict(source.ResolveKeyDict(form, "Resources"), "XObject");
    TextStateTracker tracker;
    tracker.state.ctm = ReadMatrix(source, form);
    const std::shared_ptr<const PsrContent> content = ParseContentOps(source.GetDecodedStream(form));
    for (const PsrOp& op : content->ops) {
        // The operator is examined before the tracker follows it, so the matrices are those in
        // force when the text is shown.
        if (ShowsText(op.op)) return tracker.matrices.tm * tracker.state.ctm;
        const bool showsForm = op.op == PsrOperator::XObject && forms && depth < kDeepest;
        const IPtr<IPdfStreamObj> inner =
            showsForm ? AsStream(source.Resolve(forms->Get(std::string(OperandText(op, 0))))) : IPtr<IPdfStreamObj>();
        if (inner && source.NameKey(inner, "Subtype") == "Form") {
            // A form without text does not end the search; the operators behind it are examined
            // next.
            if (const std::optional<Matrix> place = FirstTextPlace(source, inner, depth + 1))
                return *place * tracker.state.ctm;
        }
        tracker.Follow(op);
    }
    return std::nullopt;
}

// How the text stands that another program has drawn.
double AngleOfPicture(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    constexpr double kTolerance = 0.5;
    const IPtr<IPdfStreamObj> form = AsStream(source.Resolve(ShownAppearance(source, annotation)));
    // An appearance marked with kGeneratedKey counts as unturned.
    if (!form || form->Has(kGeneratedKey)) return 0;
    const Point way = FirstTextPlace(source, form).value_or(ReadMatrix(source, form)).ApplyVector({1, 0});
    // Takes the direction in which the text's x axis points and snaps it to a near quarter turn:
    // 89.7 becomes exactly 90, while 45 stays. IsSlanted compares exactly and would take 89.7 for
    // slanted.
    const double angle = std::atan2(way.y, way.x) * 180 / std::numbers::pi, quarter = 90 * std::round(angle / 90);
    return std::abs(angle - quarter) < kTolerance ? quarter : angle;
}

}  // namespace

TFreeTextStyle ReadFreeTextStyle(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    return ReadStyle(source, annotation, ReadDeclarations(source, annotation));
}

void WriteFreeTextStyle(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const TFreeTextStyle& style) {
    // Readers that regenerate the text know these font names without any resources.
    DefaultAppearance text;
    text.font = kHelveticaFaces[(style.bold ? 1 : 0) + (style.italic ? 2 : 0)];
    text.size = style.size;
    const bool hasBorder = style.borderColor != kNoColor && style.borderWidth > 0;
    // Parts and old style must be read before the entries that they come from are overwritten.
    std::vector<FreeTextPart> parts = ReadFreeTextParts(source, annotation);
    const TFreeTextStyle old = parts.empty() ? style : ReadFreeTextStyle(source, annotation);
    for (FreeTextPart& part : parts) {
        ForEachLookOfWords([&](auto look) {
            // Only what differs from the old style reaches the parts. A new colour thus recolours
            // all words, and a single bold word stays bold.
            if (old.*look != style.*look) part.style.*look = style.*look;
        });
    }
    WriteDefaultAppearance(annotation, text, style.color, hasBorder ? style.borderColor : kNoColor);
    WriteFreeTextParts(source, annotation, parts);
    // Must follow WriteFreeTextParts, which may put the old styles of /RC into /DS and would
    // otherwise overrule the new ones.
    WriteDeclarations(annotation, DeclarationsOf(style));
    // /Q has no code for justified text; text-align in /DS keeps it and wins when read.
    annotation->Set("Q", NewPdfInt(style.alignment == kFreeTextJustified ? kFreeTextLeft : style.alignment));

    SetColorEntry(annotation, "C", style.fillColor);
    SetBorderEntry(source, annotation, "W", NewPdfReal(hasBorder ? style.borderWidth : 0));
    SetBorderEntry(source, annotation, "S", NewPdfName(style.dashes.empty() ? "S" : "D"));
    SetBorderEntry(source, annotation, "D", style.dashes.empty() ? nullptr : MakeRealArray(style.dashes));
    SetBorderEffect(annotation, style.cloudIntensity);
}

std::u16string DefaultStyleText(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    return DeclarationsText(ReadDeclarations(source, annotation));
}

std::vector<FreeTextPart> ReadFreeTextParts(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    if (!annotation->Has("RC")) return {};
    const std::optional<base::XmlElement> body =
        base::ParseXml(base::EncodeUtf8(AnnotTextEntry(source, annotation, "RC")));
    if (!body) return {};
    StyleOfElement styles;
    // Uses /DS alone. ReadDeclarations would add the look of the first words, which would then
    // spread to words without a style of their own.
    const std::string css = base::EncodeUtf8(AnnotTextEntry(source, annotation, "DS"));
    AddStyles(*body, css, ReadStyle(source, annotation, ParseDeclarations(css)), styles);
    return PartsOf(StylesOf(*body, styles, AnnotTextEntry(source, annotation, "Contents")));
}

// Foresees the runs for a new text, so it needs /Contents to hold the old one still.
std::vector<FreeTextPart> FreeTextPartsFor(const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                                           std::u16string_view text) {
    const std::vector<FreeTextPart> parts = ReadFreeTextParts(source, annotation);
    const std::u16string old = AnnotTextEntry(source, annotation, "Contents");
    if (parts.empty() || old == text) return parts;
    std::vector<TFreeTextStyle> before;
    for (const FreeTextPart& part : parts) before.resize(part.end, part.style);
    // Finds what both texts share at the start and at the end, without counting a unit twice. From
    // "abcd" to "abXcd" both are 2, and X takes the style of b. Text put in at the very start
    // takes the style of the old first unit.
    const size_t least = std::min(old.size(), text.size());
    size_t same = 0, sameEnd = 0;
    while (same < least && old[same] == text[same]) ++same;
    while (sameEnd < least - same && old[old.size() - 1 - sameEnd] == text[text.size() - 1 - sameEnd]) ++sameEnd;
    // What is new looks like the letter before it.
    std::vector<TFreeTextStyle> styles(before.begin(), before.begin() + static_cast<ptrdiff_t>(same));
    styles.resize(text.size() - sameEnd, before[same > 0 ? same - 1 : 0]);
    styles.insert(styles.end(), before.end() - static_cast<ptrdiff_t>(sameEnd), before.end());
    return PartsOf(styles);
}

void WriteFreeTextParts(const ObjectSource& source, const IPtr<IPdfDict>& annotation,
                        const std::vector<FreeTextPart>& parts) {
    // An annotation without rich text gets none here, whatever `parts` says.
    if (!annotation->Has("RC")) return;
    // Parts can have become equal since they were read, for instance when one colour was set on
    // all of them.
    const bool differ = std::ranges::adjacent_find(parts, [](const FreeTextPart& one, const FreeTextPart& other) {
                            return one.style != other.style;
                        }) != parts.end();
    if (differ) {
        // The runs are laid over /Contents as it stands, so a new text must have been written
        // before.
        annotation->Set("RC", NewTextString(RichText(AnnotTextEntry(source, annotation, "Contents"), parts)));
        return;
    }
    // Saves the look of the first words in /DS, which has to happen while /RC is still there to be
    // read.
    if (const Declarations css = ReadDeclarations(source, annotation); !css.empty()) WriteDeclarations(annotation, css);
    annotation->Remove("RC");
}

void SetFreeTextColor(const ObjectSource& source, const IPtr<IPdfDict>& annotation, int32_t color) {
    // Read first, because WriteFreeTextParts may remove the /RC that some of the declarations come
    // from.
    Declarations css = ReadDeclarations(source, annotation);
    std::vector<FreeTextPart> parts = ReadFreeTextParts(source, annotation);
    for (FreeTextPart& part : parts) part.style.color = color;
    WriteFreeTextParts(source, annotation, parts);
    const std::string old = GetStringBytes(source.ResolveKey(annotation, "DA"));
    // Passes the old stroking colour on, so the border keeps it. A border without one takes the
    // colour of the text and changes along with it.
    WriteDefaultAppearance(annotation, ParseDefaultAppearance(old), color, StrokeColorOf(old));
    if (css.empty()) return;
    // The declarations overrule /DA, so the old colour must not stay in them.
    css["color"] = CssColor(color);
    WriteDeclarations(annotation, css);
}

// `box` lies along the page axes, while width and height of a frame follow its text, so a sideways
// page swaps them. A box of 200 by 100 with page rotation 90 and rotation 30 gives width 100,
// height 200 and angle 120.
TextFrame TextFrame::OfBox(const Rect& box, int pageRotation, double rotation) {
    const double angle =
        std::fmod(pageRotation + (std::abs(rotation) > 1e-6 && std::isfinite(rotation) ? rotation : 0), 360);
    return {{(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2},
            IsSideways(pageRotation) ? box.Height() : box.Width(),
            IsSideways(pageRotation) ? box.Width() : box.Height(),
            angle < 0 ? angle + 360 : angle};
}

// Undoes OfBox: turned by the page rotation alone, the frame of 100 by 200 covers 200 by 100
// again.
Rect TextFrame::Box(int pageRotation) const {
    return TextFrame{centre, width, height, static_cast<double>(pageRotation)}.Bounds();
}

// Gives the turn as the reader of the page sees it, above -180 and up to 180: angle 350 on a page
// turned by 90 is -100.
double TextFrame::ShownRotation(int pageRotation) const {
    const double rotation = std::remainder(angle - pageRotation, 360);
    return rotation == -180 ? 180 : rotation;
}

// Maps a space whose origin is a corner of the box to the page. The centre goes to the origin
// first, so that the turn is about the centre.
Matrix TextFrame::ToPage() const {
    return Matrix::Translate(-width / 2, -height / 2) * Rotation(angle) * Matrix::Translate(centre.x, centre.y);
}

// Works in the frame's own space, where the sides are upright. The line meets the middle of the
// side that the tip is farthest beyond: for a box of 100 by 40 and a tip at (-30, 20) that is the
// left one, at (0, 20).
std::array<Point, 3> TextFrame::CalloutLine(Point tip, double kneeOffset) const {
    const Matrix toPage = ToPage();
    const Point at = toPage.Inverted().Apply(tip);
    const struct {
        double distance;
        Point end, way;
    } sides[] = {{-at.x, {0, height / 2}, {-1, 0}},
                 {at.x - width, {width, height / 2}, {1, 0}},
                 {at.y - height, {width / 2, height}, {0, 1}},
                 {-at.y, {width / 2, 0}, {0, -1}}};
    const auto& [distance, end, way] =
        *std::ranges::max_element(sides, {}, [](const auto& side) { return side.distance; });
    // At most half way to the tip, so the knee cannot pass it: with an offset of 20 and a distance
    // of 30 it stands 15 out.
    const double knee = distance > 0 ? std::min(kneeOffset, distance / 2) : kneeOffset;
    return {tip, toPage.Apply(Point{end.x + knee * way.x, end.y + knee * way.y}), toPage.Apply(end)};
}

double TextAngle(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const bool isText = source.NameKey(annotation, "Subtype") == "FreeText";
    // Only some programs write the key.
    const double angle = isText && !annotation->Has("Rotate") ? AngleOfPicture(source, annotation)
                                                              : source.RealKey(annotation, "Rotate", 0);
    return std::fmod(angle, 360);
}

TextFrame ReadTextFrame(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const double angle = TextAngle(source, annotation);
    // For a quarter turn the angle passes as a page rotation, which swaps the sides. For a slanted
    // box the frame first holds the plain rectangle around it.
    TextFrame frame =
        TextFrame::OfBox(AnnotInnerRect(source, annotation), IsSlanted(angle) ? 0 : static_cast<int>(angle), 0);
    if (!IsSlanted(angle)) return frame;
    // A rectangle around a slanted box does not always tell its sides. What the key says counts as long as nobody who
    // does not know it has given the box another size.
    constexpr double kTolerance = 1;
    const std::vector<double> sides = source.Numbers(source.ResolveKey(annotation, kTextBoxKey));
    if (sides.size() == 2 && sides[0] > 0 && sides[1] > 0) {
        const TextFrame known{frame.centre, sides[0], sides[1], angle};
        const double across = frame.width - known.Bounds().Width(), down = frame.height - known.Bounds().Height();
        // One direction has to match within a point and the other may have room to spare, as after
        // ScaleSlantedTextBox with unequal factors.
        if (std::min(across, down) > -kTolerance && std::min(across, down) < kTolerance) return known;
    }
    const Matrix turn = Rotation(angle);
    // Solves W = c·w + s·h and H = s·w + c·h for the sides. At 30 degrees a rectangle of about
    // 106.6 by 84.6 gives back 100 by 40.
    const double c = std::abs(turn.a), s = std::abs(turn.b), determinant = c * c - s * s;
    // Near 45 degrees both equations say almost the same and small errors would grow huge, so the
    // plain rectangle is returned.
    if (std::abs(determinant) < 0.1) return frame;
    const double width = (c * frame.width - s * frame.height) / determinant;
    const double height = (c * frame.height - s * frame.width) / determinant;
    return width > 0 && height > 0 ? TextFrame{frame.centre, width, height, angle} : frame;
}

void WriteTextFrame(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const TextFrame& frame) {
    // Needed for the callout line below, and must be read before the rectangles change.
    const TextFrame old = ReadTextFrame(source, annotation);
    std::vector<Point> line = PointsOf(source, annotation->Get("CL"));
    if (line.size() >= 2 && frame.angle != old.angle) {
        // Turned with its box, the line would run across the text.
        const Point knee = line[line.size() - 2], end = line.back();
        const double offset = line.size() > 2 ? std::hypot(knee.x - end.x, knee.y - end.y) : 0;
        const std::array<Point, 3> turned = frame.CalloutLine(line[0], offset);
        // The tip stays where it points. A line of two points has offset 0, which puts the knee on
        // the end, so its first two points suffice.
        annotation->Set("CL", MakePointArray(std::span(turned).first(std::min(line.size(), turned.size()))));
    } else if (line.size() >= 2 && old.width > 0 && old.height > 0) {
        const Point end = old.ToPage().Inverted().Apply(line.back());
        // Moves the line so that its end keeps its relative place on the box: at (100, 20) of a
        // box widened from 100 to 150 it goes to (150, 20). The loop starts at 1 to leave the tip
        // alone.
        const Matrix follow =
            old.ToPage().Inverted() *
            Matrix::Translate(end.x * (frame.width / old.width - 1), end.y * (frame.height / old.height - 1)) *
            frame.ToPage();
        for (size_t i = 1; i < line.size(); ++i) line[i] = follow.Apply(line[i]);
        annotation->Set("CL", MakePointArray(line));
    }
    SetAnnotRects(annotation, frame.Bounds(), frame.Bounds());
    const IPtr<IPdfObj> angle = IsSlanted(frame.angle) ? NewPdfReal(frame.angle) : NewPdfInt(RoundToInt(frame.angle));
    // With the key gone, TextAngle answers from the appearance. If that shows turned text, an
    // explicit 0 has to be written, or the old angle would be read again.
    annotation->Remove("Rotate");
    if (frame.angle != 0 || TextAngle(source, annotation) != 0) annotation->Set("Rotate", angle);
    SetOrRemove(annotation, kTextBoxKey, IsSlanted(frame.angle) ? MakeRealArray({frame.width, frame.height}) : nullptr);
}

// Must run before the rectangle is stretched, since ReadTextFrame checks the stored sides against
// it. The smaller factor serves both sides, so the box keeps its proportions and fits: 100 by 40
// stretched by 2 and 1.5 becomes 150 by 60.
void ScaleSlantedTextBox(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Matrix& stretch) {
    const TextFrame frame = ReadTextFrame(source, annotation);
    const double scale = std::min(stretch.a, stretch.d);
    if (IsSlanted(frame.angle))
        annotation->Set(kTextBoxKey, MakeRealArray({frame.width * scale, frame.height * scale}));
}

}  // namespace tavro
