/*
 * Draws the appearance of a form field's widget as a form XObject: background, border, then text.
 * FieldText works out from the field's entries what is to be read, and WriteText sets it with the
 * style from /DA and a font whose codes are made for that text. Drawing happens in an upright box
 * with its corner at 0, 0, and the form's matrix turns it. Entries missing in the widget are
 * looked up in the fields above it.
 */
#include "engine/annots/text_appearance.h"

#include <algorithm>
#include <numeric>

#include "engine/annots/annotation_entries.h"
#include "engine/content/content_ops.h"
#include "engine/document/values/pdf_text.h"
#include "engine/fonts/page_font.h"
#include "engine/generate/templates.h"

namespace tavro {

namespace {

// Bits of /Ff. The standard counts them from 1, so multiline, its bit 13, is 1 << 12.
constexpr int64_t kMultiline = 1 << 12, kPassword = 1 << 13, kPushButton = 1 << 16, kComb = 1 << 24;
// Lines are 1.15 font sizes apart, 11.5 at size 10; the padding is kept free on the left and on
// the right.
constexpr double kLeading = 1.15, kPadding = 2;
constexpr const char* kFontNames[] = {"Helvetica", "Times-Roman", "Courier"};
constexpr char kHexDigits[] = "0123456789ABCDEF";

struct TextBox {
    std::u16string text;
    std::string style;      // /DA
    int64_t alignment = 0;  // 0 left, 1 middle, 2 right
    bool wraps = false;
    int64_t cells = 0;  // of a comb
};

// What /DA says.
struct TextStyle {
    size_t font = 0;  // in kFontNames
    double size = 0;  // 0: as large as fits
    std::string fillColor = "0 g\n", strokeColor = "0 G\n";
};

// Later operators replace earlier ones. "/TiRo 0 Tf 1 0 0 rg" gives Times-Roman, a size that is
// fitted, and red; a font name that begins with neither "Co" nor "Ti" gives Helvetica.
TextStyle ReadStyle(const std::string& text) {
    TextStyle style;
    const std::shared_ptr<const PsrContent> content = ParseContentOps(text);
    for (const PsrOp& op : content->ops) {
        if (op.op == PsrOperator::FillGray || op.op == PsrOperator::FillRgb || op.op == PsrOperator::FillCmyk) {
            style.fillColor = style.strokeColor = std::string(content->Source(op)) + '\n';
            for (char& c : style.strokeColor) c = c == 'r' ? 'R' : c == 'g' ? 'G' : c == 'k' ? 'K' : c;
        } else if (op.op == PsrOperator::Font) {
            const std::string_view name = OperandText(op, 0);
            style.font = name.starts_with("Co") ? 2 : name.starts_with("Ti") ? 1 : 0;
            style.size = std::abs(OperandNumberOr(op, 1, 0));
        }
    }
    return style;
}

// A standard font with a code for each character of one text; a few hundred different ones fit.
class TextFont {
  public:
    TextFont(const char* name, std::u16string_view text) : dict(NewPdfDict()) {
        const IPtr<IPdfArray> differences = NewPdfArray();
        // The names that follow take the codes from 0 upwards, so a character's code is its index
        // in characters_.
        differences->Append(NewPdfInt(0));
        for (char16_t c : text) {
            // Codes have one byte. Characters beyond the 256th different one get none, and are
            // then neither measured nor shown.
            if (characters_.size() == 256 || characters_.find(c) != std::u16string::npos) continue;
            characters_ += c;
            std::string glyph = "uni";
            // "A" is named uni0041. Control characters take the name of the space, uni0020.
            for (int shift : {12, 8, 4, 0}) glyph += kHexDigits[std::max(c, u' ') >> shift & 15];
            differences->Append(NewPdfName(glyph));
        }
        const IPtr<IPdfDict> encoding = NewPdfDict();
        encoding->Set("Differences", differences);
        dict->Set("Subtype", NewPdfName("Type1"));
        dict->Set("BaseFont", NewPdfName(name));
        dict->Set("Encoding", encoding);
        // Decoding a string with each code once, in order, gives the widths in the order of the
        // codes. The dictionary refers to no other objects, so an empty table is enough to load
        // it.
        std::string codes(characters_.size(), 0);
        std::iota(codes.begin(), codes.end(), '\0');
        std::vector<TextCode> decoded;
        const ObjectTable noObjects;
        PageFont::Load(ObjectSource(&noObjects), dict)->Decode(codes, decoded);
        for (const TextCode& code : decoded) widths_.push_back(code.width);
    }

    double Width(std::u16string_view text) const {  // in parts of the font size
        double width = 0;
        for (char16_t c : text) {
            // An unknown character gives npos, which is no index into widths_, and adds nothing.
            if (const size_t code = characters_.find(c); code < widths_.size()) width += widths_[code];
        }
        return width;
    }
    // The text as a hexadecimal string of codes. In a font made for "Ωa", "Ωa" is <0001>; in one
    // with all Latin codes, "AB" is <4142>.
    std::string Operand(std::u16string_view text) const {
        std::string hex = "<";
        for (char16_t c : text) {
            if (const size_t code = characters_.find(c); code < 256)
                hex += {kHexDigits[code >> 4], kHexDigits[code & 15]};
        }
        return hex + '>';
    }

    const IPtr<IPdfDict> dict;

  private:
    std::u16string characters_;
    std::vector<double> widths_;
};

// Most texts share a font, which is then loaded once for all fields of a form.
TextFont FontFor(size_t font, std::u16string_view text) {
    static const std::vector<TextFont> kLatin = [] {
        // All 256 codes are taken in order, so each code equals its character.
        std::u16string all(256, 0);
        std::iota(all.begin(), all.end(), u'\0');
        std::vector<TextFont> fonts;
        for (const char* name : kFontNames) fonts.emplace_back(name, all);
        return fonts;
    }();
    // The text must not be empty, as it would have no greatest character; WriteText returns before
    // that. Copies of a Latin font share one dictionary among all forms, so it must not be changed
    // afterwards.
    return std::ranges::max(text) < 256 ? kLatin[font] : TextFont(kFontNames[font], text);
}

// Takes the next line off the text. It ends behind a blank where it can.
std::u16string_view TakeLine(std::u16string_view& text, const TextFont& font, double room) {
    // The room is in parts of the font size, as Width gives it. With equal widths and room for
    // four characters, "ab cd" overruns at "d", gives "ab" and leaves "cd"; the blank between them
    // is dropped.
    size_t end = 0, blank = 0;
    for (double width = 0; end < text.size() && text[end] != '\r' && text[end] != '\n'; ++end) {
        // Noted before the width is checked, so a blank that no longer fits itself ends the line.
        if (text[end] == ' ') blank = end;
        width += font.Width(text.substr(end, 1));
        // The first character is taken even if it is too wide; otherwise the text would never get
        // shorter.
        if (width <= room || end == 0) continue;
        const std::u16string_view line = text.substr(0, blank ? blank : end);
        text.remove_prefix(blank ? blank + 1 : end);
        return line;
    }
    const std::u16string_view line = text.substr(0, end);
    // "\r\n" counts as one break. At the end of the text there is none to take, hence the limit.
    text.remove_prefix(std::min(text.size(), end + (text.substr(end).starts_with(u"\r\n") ? 2 : 1)));
    return line;
}

// Gives the resources that the text needs.
IPtr<IPdfDict> WriteText(ContentStreamWriter& content, const TextBox& box, const Rect& area) {
    const IPtr<IPdfDict> resources = NewPdfDict(), fonts = NewPdfDict();
    if (box.text.empty() || area.IsEmpty()) return resources;
    const TextStyle style = ReadStyle(box.style);
    const TextFont font = FontFor(style.font, box.text);
    // Kept at 1 or more, so that a narrow field still gives a positive size.
    const double room = std::max(area.Width() - 2 * kPadding, 1.0);
    // The size when /DA gives 0. In an area of 100 by 23, a text of width 4 could have 20 by
    // height and 96 / 4 = 24 by width, so it gets 20. The lower bound of 0.5 avoids dividing by
    // zero.
    const double fitting =
        box.wraps ? 12 : std::min(area.Height() / kLeading, room / std::max(font.Width(box.text), 0.5));
    const double size = style.size > 0 ? style.size : fitting;
    content.text += "BT " + style.fillColor + "/Text ";
    content({size}, "Tf");
    const auto show = [&](std::u16string_view text, double left, double width, double share, double y) {
        // Tm sets the position anew instead of adding to the last one, so the pieces do not depend
        // on each other. The share is the part of the free width left of the text: 0.5 with 40 of
        // 100 used moves it by 30.
        content({1, 0, 0, 1, left + (width - font.Width(text) * size) * share, y}, "Tm");
        content.text += font.Operand(text) + " Tj\n";
    };
    const double share = static_cast<double>(std::clamp<int64_t>(box.alignment, 0, 2)) / 2;
    // The baseline is below the middle, because letters stand mostly above it.
    const double middleLine = (area.y0 + area.y1) / 2 - 0.33 * size;
    std::u16string_view text = box.text;
    if (box.wraps) {
        // A line is drawn as long as its top is inside the area, so the last one may reach below
        // the lower edge.
        for (double y = area.y1 - size; !text.empty() && y > area.y0 - size; y -= size * kLeading) {
            show(TakeLine(text, font, room / size), area.x0 + kPadding, room, share, y);
        }
    } else if (box.cells > 0) {
        const double cell = area.Width() / static_cast<double>(box.cells);
        for (size_t i = 0; i < text.size(); ++i) {
            // Characters of a comb stand in the middle of their cells, whatever the alignment is.
            show(text.substr(i, 1), area.x0 + cell * static_cast<double>(i), cell, 0.5, middleLine);
        }
    } else {
        show(text, area.x0 + kPadding, room, share, middleLine);
    }
    content({}, "ET");
    // The name has to be the one that Tf uses above.
    fonts->Set("Text", font.dict);
    resources->Set("Font", fonts);
    return resources;
}

// An entry of the widget or of the nearest field above it.
IPtr<IPdfObj> Inherited(const ObjectSource& source, IPtr<IPdfDict> field, const char* key) {
    // The limit ends the search where /Parent entries form a ring.
    constexpr int kMaxDepth = 32;
    for (int depth = 0; field && depth < kMaxDepth; ++depth, field = source.ResolveKeyDict(field, "Parent")) {
        if (field->Has(key)) return source.ResolveKey(field, key);
    }
    return {};
}

std::u16string TextOf(const ObjectSource& source, const IPtr<IPdfObj>& value) {
    return PdfTextToWide(AsStream(value) ? source.GetDecodedStream(value) : GetStringBytes(value));
}

// Choices may show another text than the value that they stand for.
std::u16string ChoiceText(const ObjectSource& source, const IPtr<IPdfDict>& widget, const IPtr<IPdfObj>& value) {
    // /V may hold one value or an array of them; one value is treated as a list of one.
    const IPtr<IPdfArray> options = AsArray(Inherited(source, widget, "Opt")), several = AsArray(value);
    std::u16string all;
    for (uint32_t i = 0; i < (several ? several->Size() : 1); ++i) {
        std::u16string text = TextOf(source, several ? source.Resolve(several->Get(i)) : value);
        for (uint32_t k = 0; options && k < options->Size(); ++k) {
            const IPtr<IPdfArray> pair = source.ResolveArray(options->Get(k));
            // Options without a pair have no other text to show, so the value stays as it is. With
            // the pair (de) (Germany), the value "de" shows "Germany".
            if (!pair || TextOf(source, source.Resolve(pair->Get(0))) != text) continue;
            text = TextOf(source, source.Resolve(pair->Get(1)));
            break;
        }
        // FieldText takes the line break as the sign that the lines have to be set one below the
        // other.
        all += (i ? u"\n" : u"") + text;
    }
    return all;
}

TextBox FieldText(const ObjectSource& source, const IPtr<IPdfDict>& widget) {
    const auto entry = [&](const char* key) { return Inherited(source, widget, key); };
    const std::string type = GetNameStr(entry("FT"));
    const int64_t flags = GetIntOr(entry("Ff"), 0);
    TextBox box{{}, GetStringBytes(entry("DA")), GetIntOr(entry("Q"), 0)};
    if (type == "Tx") {
        box.text = TextOf(source, entry("V"));
        if (flags & kPassword) box.text.assign(box.text.size(), u'*');
        box.wraps = flags & kMultiline;
        // Without /MaxLen there are no cells, and the text is set as a plain line. In a multiline
        // field WriteText looks at `wraps` first and ignores the cells.
        if (flags & kComb) box.cells = GetIntOr(entry("MaxLen"), 0);
    } else if (type == "Ch") {
        box.text = ChoiceText(source, widget, entry("V"));
        box.wraps = box.text.find('\n') != std::u16string::npos;
    } else if (type == "Btn") {
        // A widget without /T is one of several of a field, whose /V need not speak of this one,
        // so only its own /AS counts.
        const std::string state =
            widget->Has("AS") || !widget->Has("T") ? source.NameKey(widget, "AS") : GetNameStr(entry("V"));
        if (!state.empty() && state != "Off") box.text = u"X";
        // A push button has no state to show; its caption takes the place of the mark.
        if (flags & kPushButton)
            box.text = TextOf(source, source.ResolveKey(source.ResolveKeyDict(widget, "MK"), "CA"));
        box.alignment = 1;
    }
    return box;
}

}  // namespace

// Gives null for anything but a widget, without a rectangle, and when there is nothing to draw.
IPtr<IPdfStreamObj> GenerateTextAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const std::string subtype = source.NameKey(annotation, "Subtype");
    const std::optional<Rect> rect = AnnotRect(source, annotation);
    if (!rect || subtype != "Widget") return {};

    const IPtr<IPdfDict> look = source.ResolveKeyDict(annotation, "MK");
    const int64_t turn = source.IntKey(look, "R", 0);
    // The mask brings turns into 0 to 3: -90 gives -1 and then 3, the same as 270.
    const auto quarters = static_cast<size_t>(turn / 90 & 3);
    // At an odd number of quarters the sides change places: a rectangle of 100 by 20 is drawn as
    // 20 by 100 and then turned.
    const Rect box{0, 0, quarters % 2 ? rect->Height() : rect->Width(), quarters % 2 ? rect->Width() : rect->Height()};
    const std::string ground = ColorOperation(source.Numbers(source.ResolveKey(look, "BG")), false);
    const TextBox text = FieldText(source, annotation);
    const std::string border = ColorOperation(source.Numbers(source.ResolveKey(look, "BC")), true);
    // Without a border colour no border is drawn, and it takes no room from the text either.
    const double width = border.empty() ? 0 : ReadAnnotBorder(source, annotation).width;
    ContentStreamWriter content;
    if (!ground.empty()) {
        content.text += ground;
        content({0, 0, box.x1, box.y1}, "re")({}, "f");
    }
    if (width > 0) {
        content.text += border;
        // A line is painted half to each side of its path. With width 2 in a box 100 wide, the
        // path runs from 1 to 99 and the paint from 0 to 100.
        content({width}, "w")({width / 2, width / 2, box.x1 - width, box.y1 - width}, "re")({}, "S");
    }
    const IPtr<IPdfDict> resources = WriteText(content, text, {width, width, box.x1 - width, box.y1 - width});
    if (content.text.empty()) return {};

    constexpr int kCosines[] = {1, 0, -1, 0};
    // The sine is the cosine three quarters further on: one quarter gives cosine 0 and sine 1. The
    // matrix needs no shift, as viewers fit the turned box into the annotation's /Rect.
    const int cosine = kCosines[quarters], sine = kCosines[(quarters + 3) % 4];
    const IPtr<IPdfArray> matrix = NewPdfArray();
    for (int number : {cosine, sine, -sine, cosine, 0, 0}) matrix->Append(NewPdfInt(number));
    const IPtr<IPdfStreamObj> form = NewFormXObject(content.text, box, resources);
    form->Set("Matrix", matrix);
    return form;
}

}  // namespace tavro
