/*
 * Chooses a font for the text of an appearance, then measures the text and writes it as content
 * stream operators. The constructor settles which of two ways a text goes: `font_` with a ready
 * code for each character, or `documentFont_`, an index into the fonts of a document, whose text
 * is cut into pieces. Width, Show and MissingFrom branch on whether `font_` is set. Fonts with
 * programs are reached through FontDocument, which picks the caller's document or a shared one
 * under a lock. Show records each font it uses in `shownFonts_`, so Resources is to be called
 * after it.
 */
#include "engine/annots/appearance_text.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "engine/annots/annotation_entries.h"
#include "engine/content/operators/cached_values.h"
#include "engine/cos/number_format.h"
#include "engine/document/records/conformance_records.h"
#include "engine/document/records/font_records.h"
#include "engine/document/records/form_records.h"
#include "engine/fonts/system/standard_fonts.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/font_objects.h"
#include "engine/generate/text_pieces.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// The names under which forms have always had the standard fonts.
constexpr struct {
    std::string_view name, baseFont;
} kFormFontNames[] = {
    {"Helv", "Helvetica"},         {"HeBo", "Helvetica-Bold"},
    {"HeOb", "Helvetica-Oblique"}, {"HeBO", "Helvetica-BoldOblique"},
    {"TiRo", "Times-Roman"},       {"TiBo", "Times-Bold"},
    {"TiIt", "Times-Italic"},      {"TiBI", "Times-BoldItalic"},
    {"Cour", "Courier"},           {"CoBo", "Courier-Bold"},
    {"CoOb", "Courier-Oblique"},   {"CoBO", "Courier-BoldOblique"},
};

// A name boiled down to one of three families and two flags, enough to find either a standard font
// or an installed one.
struct Face {
    std::string family;  // Arial, Times New Roman or Courier New
    bool bold = false, italic = false;
    bool isExact = false;  // the name meant this face, and not one that is like it

    // Bit 0 is bold and bit 1 italic, so a bold italic face passes 3.
    std::string StandardName() const { return MapToBase14Name(family, (bold ? 1 : 0) | (italic ? 2 : 0)); }
};

// Anything unrecognised ends as plain Arial with `isExact` false, so a face always comes back.
Face NearestFace(std::string_view name) {
    for (const auto& known : kFormFontNames) {
        // The short names must be replaced before the words are searched: "HeBo" does not contain
        // "bold", but "Helvetica-Bold" does.
        if (name == known.name) name = known.baseFont;
    }
    Face face{"Arial", ContainsIgnoreCase(name, {"bold", "black"}), SaysItalic(name),
              IsBase14Name(name) || IsBase14Name(MapToBase14Name(name, 0))};
    // The order decides names that match twice. "DejaVu Sans Mono" is Courier New because "mono"
    // is looked for first, and "MS Sans Serif" stays Arial because "sans" rules out the test for
    // "serif".
    if (ContainsIgnoreCase(name, {"cour", "mono", "consol"})) {
        face.family = "Courier New";
    } else if (!ContainsIgnoreCase(name, {"sans"}) &&
               ContainsIgnoreCase(name, {"times", "serif", "georgia", "roman"})) {
        face.family = "Times New Roman";
    }
    return face;
}

// A null encoding leaves the key out, and the font then keeps its built-in one. There is no font
// program in the dictionary, so it won't do where fonts must be embedded.
IPtr<IPdfDict> NewStandardFont(const std::string& baseFont, const IPtr<IPdfObj>& encoding) {
    const IPtr<IPdfDict> font = NewPdfDict();
    font->Set("Type", NewPdfName("Font"));
    font->Set("Subtype", NewPdfName("Type1"));
    font->Set("BaseFont", NewPdfName(baseFont));
    if (encoding) font->Set("Encoding", encoding);
    return font;
}

// The object table is empty, so the dictionary must hold its values directly and not by reference.
std::shared_ptr<const PageFont> LoadDirectFont(const IPtr<IPdfDict>& font) {
    const ObjectTable noObjects;
    return PageFont::Load(ObjectSource(&noObjects), font);
}

struct StandardFont {
    IPtr<IPdfDict> dict;
    std::shared_ptr<const PageFont> font;
};

// Most texts share a font, which is then loaded once for all fields of a form.
const StandardFont& SharedStandardFont(const std::string& baseFont) {
    // Guards the map and the loading; a second thread that wants the same font waits until it is
    // complete.
    static std::mutex mutex;
    static std::map<std::string, StandardFont> fonts;
    const std::lock_guard lock(mutex);
    // Elements of a std::map stay in place when others are added, and none is removed here, so the
    // reference remains good after the lock is released.
    StandardFont& known = fonts[baseFont];
    if (!known.dict) {
        // These two have symbols in place of letters, and WinAnsiEncoding would name characters
        // that they don't contain.
        const bool hasOwnEncoding = baseFont == "Symbol" || baseFont == "ZapfDingbats";
        known.dict = NewStandardFont(baseFont, hasOwnEncoding ? nullptr : NewPdfName("WinAnsiEncoding"));
        known.font = LoadDirectFont(known.dict);
    }
    return known;
}

// Control characters are shown as blanks.
char32_t Shown(char32_t character) {
    // Codes are stored under the character that this returns, so each lookup in `codes_` by code
    // point has to pass through it as well.
    return character < U' ' || character == 0x2028 || character == 0x2029 ? U' ' : character;
}

// Each character once, in ascending order: "a\tb b" gives a blank, "a" and "b". Sorting comes
// first because std::unique only drops equal neighbours.
std::u32string DifferentCharacters(std::u16string_view text) {
    std::u32string characters;
    // NextCodePoint moves `place` on, by two units for a surrogate pair.
    for (size_t place = 0; place < text.size();) characters += Shown(base::NextCodePoint(text, place));
    std::ranges::sort(characters);
    characters.erase(std::unique(characters.begin(), characters.end()), characters.end());
    return characters;
}

// Gives the entry as it stands, often a reference, so that it can be put into another resource
// dictionary unchanged. Null means that neither place has the name.
IPtr<IPdfObj> FormFont(const TextFonts& fonts, const std::string& name, const IPtr<IPdfDict>& ownResources) {
    const IPtr<IPdfDict> own = fonts.source.ResolveKeyDict(ownResources, "Font");
    if (own && own->Has(name)) return own->Get(name);
    return fonts.ofForm ? fonts.ofForm->Get(name) : nullptr;
}

// Fonts for appearances that are only looked at. They may not be added to their document, which other threads are
// reading, and so go into this one.
struct SharedFonts {
    // Recursive, because each AppearanceText that uses these fonts keeps the lock until it is
    // destroyed, and one thread may have two of them alive. Such a text must be destroyed on the
    // thread that used it.
    std::recursive_mutex lock;
    TTavroPdfDoc doc;
    // Font dictionaries without references, which would lead elsewhere in the file that shows them.
    struct Loose {
        // Kept to tell whether `copy` still belongs to the object that now has this number.
        IPtr<IPdfObj> original;
        IPtr<IPdfObj> copy;
    };
    std::map<int32_t, Loose> loose;  // by the number of the object
};

SharedFonts& FontsToLookAt() {
    static SharedFonts& fonts = *new SharedFonts;  // threads may still be drawing when the process ends
    return fonts;
}

// Streams and all arrays but /DescendantFonts hold no references.
IPtr<IPdfObj> WithoutReferences(const ObjectSource& table, const IPtr<IPdfObj>& value) {
    const IPtr<IPdfObj> object = table.Resolve(value);
    // An array of one element is taken for /DescendantFonts and copied; a longer one, such as
    // /Widths, is passed on as it is.
    if (const IPtr<IPdfArray> array = AsArray(object); array && array->Size() == 1) {
        const IPtr<IPdfArray> copy = NewPdfArray();
        copy->Append(WithoutReferences(table, array->Get(0)));
        return copy;
    }
    // Streams are shared with the original and not copied, so a font program is not duplicated.
    const IPtr<IPdfDict> dict = AsStream(object) ? nullptr : AsDict(object);
    if (!dict) return object;
    const IPtr<IPdfDict> copy = NewPdfDict();
    for (uint32_t i = 0; i < dict->Count(); ++i) copy->Set(dict->KeyAt(i), WithoutReferences(table, dict->ValueAt(i)));
    return copy;
}

// The caller must hold the lock of `fonts`. Repeated calls give the same copy, which matters to
// Show: a copy has no object number, so only its identity tells that the font is already among the
// resources.
IPtr<IPdfObj> LooseFont(SharedFonts& fonts, int32_t object) {
    SharedFonts::Loose& loose = fonts.loose[object];
    const IPtr<IPdfObj> original = fonts.doc.objects.Get(static_cast<uint32_t>(object));
    // True on the first call for a number, and again when the document has since put another
    // object there.
    if (loose.original != original) {
        loose = {original, WithoutReferences(ObjectSource(&fonts.doc.objects), original)};
    }
    return loose.copy;
}

// A composite font that the file does not bring shows nothing where it isn't installed.
bool ShowsEverywhere(const PageFont& font) {
    // A simple font passes without a program. Type 3 and vertical fonts are refused even with one,
    // since the text here is laid out along a horizontal baseline.
    return !font.AsType3() && !font.IsVertical() && (font.Description().program || !font.IsComposite());
}

// Two references count as one font when they have the same object number; numbers of 0 or less
// prove nothing.
bool IsSameFont(const IPtr<IPdfObj>& one, const IPtr<IPdfObj>& other) {
    return one == other || (RefObjNum(one) > 0 && RefObjNum(one) == RefObjNum(other));
}

// Accepts what can stand in a PDF name without escaping. Bytes above 127 fail whether char is
// signed or not: they are either negative or greater than '~'.
bool IsPlainName(std::string_view name) {
    return !name.empty() && std::ranges::all_of(name, [](char c) {
        return c > ' ' && c <= '~' && std::string_view("#%()/<>[]{}").find(c) == std::string_view::npos;
    });
}

}  // namespace

std::string DefaultAppearance::FillColor() const {
    return ColorOperation(color, false);
}

std::string DefaultAppearance::StrokeColor() const {
    return ColorOperation(color, true);
}

std::string DefaultAppearance::Text() const {
    std::string text = "/";
    for (const char c : font) {
        // The test is made byte by byte, so that a font called "My Font" becomes "/My#20Font".
        if (IsPlainName({&c, 1})) {
            text += c;
        } else {
            AppendHex(text += '#', static_cast<uint8_t>(c), 2);
        }
    }
    text += " " + FormatReal(size) + " Tf " + FillColor();
    // Takes off the line end that FillColor brings.
    text.pop_back();
    return text;
}

// Reads the string as content operators. The last colour and the last font win, and whatever is
// not mentioned keeps the defaults of the struct.
DefaultAppearance ParseDefaultAppearance(std::string_view text) {
    DefaultAppearance style;
    const std::shared_ptr<const PsrContent> content = ParseContentOps(std::string(text));
    for (const PsrOp& op : content->ops) {
        const int components = op.op == PsrOperator::FillGray   ? 1
                               : op.op == PsrOperator::FillRgb  ? 3
                               : op.op == PsrOperator::FillCmyk ? 4
                                                                : 0;
        if (components) {
            // The number of components tells the colour space, so the default grey has to go
            // first: "1 0 0 rg" would otherwise leave 0 1 0 0, which reads as CMYK.
            style.color.clear();
            for (int i = 0; i < components; ++i) style.color.push_back(OperandNumberOr(op, i, 0));
        } else if (op.op == PsrOperator::Font) {
            style.hasFont = true;
            style.font = OperandText(op, 0);
            // A negative size counts by its magnitude, and a missing one is 0, which means as
            // large as fits.
            style.size = std::abs(OperandNumberOr(op, 1, 0));
        }
    }
    return style;
}

IPtr<IPdfDict> StandardFontDictionary(const std::string& baseFont) {
    return SharedStandardFont(baseFont).dict;
}

// Everything here points into the document or shares its objects, so the document must outlive
// this object and each text made with it.
TextFonts::TextFonts(TTavroPdfDoc& document)
    : source(&document.objects), ofForm(document.forms->defaults.fonts), cache(&document.cache), doc(&document) {}

// Goes through the candidates in order and stops at the first that serves: the form's font for all
// characters, the form's font for part of them, an installed family of that name, a standard font,
// the nearest face with a program, the fallback font. A failed TryFont changes nothing, so the
// next attempt starts clean.
AppearanceText::AppearanceText(const TextFonts& fonts, const std::string& font, std::u16string_view text,
                               const IPtr<IPdfDict>& ownResources)
    : fonts_(fonts), name_(IsPlainName(font) ? font : "Text") {
    const IPtr<IPdfObj> object = FormFont(fonts, font, ownResources);
    const IPtr<IPdfDict> dict = fonts.source.ResolveDict(object);
    std::shared_ptr<const PageFont> own;
    if (dict) own = fonts.cache ? LoadedFont(*fonts.cache, fonts.source, dict) : PageFont::Load(fonts.source, dict);
    // Letters that join or run from right to left need the rules in a whole font program.
    const bool isPlain = !NeedsFontRules(text), mustEmbed = fonts.doc && fonts.doc->conformance->ConformanceLevel >= 0;
    // Where fonts must be embedded, even a form font that has all the characters is passed over if
    // it has no program.
    const bool mayUseOwn = own && ShowsEverywhere(*own) && (own->Description().program || !mustEmbed);
    if (isPlain && mayUseOwn && TryFont(object, *own, text)) return;
    if (isPlain && mayUseOwn && font == fonts.kept && TryMost(object, *own, text)) return;

    // The base name of a font that was found says more than its resource name, which may be as
    // bare as "F1".
    const Face face = NearestFace(own ? own->BaseName() : font);
    if (!own && !face.isExact) documentFont_ = AddFontByFamily(FontDocument(), font, false, false);
    if (documentFont_ >= 0) return;
    // The form's font was found but not taken, so its name must not stand for the one that
    // replaces it.
    if (own) name_ = "Text";
    // Standard fonts come without a program, which rules them out for text that needs font rules
    // and for documents that must embed.
    if (isPlain && !mustEmbed && TryStandardFont(face.StandardName(), text)) return;
    documentFont_ = AddFontByFamily(FontDocument(), face.family, face.bold, face.italic);
    if (documentFont_ < 0) documentFont_ = EnsureDefaultFallbackFont(FontDocument());
}

// Prefers a real bold or italic face. The form's font with a made-up style is used only if no
// installed font of that name has the style.
AppearanceText AppearanceText::InStyle(const TextFonts& fonts, const std::string& font, std::u16string_view text,
                                       bool bold, bool italic) {
    if (!bold && !italic) return AppearanceText(fonts, font, text);
    Face face = NearestFace(font);
    if (const IPtr<IPdfObj> ofForm = face.isExact ? nullptr : FormFont(fonts, font, {})) {
        AppearanceText result(fonts, font, text);
        // `font_` equals the form's entry only if the constructor chose that font, for all or part
        // of the characters. Otherwise this result is dropped and the text is made anew below.
        if (result.font_ == ofForm && !base::FindSystemFont(font, bold, italic, true)) {
            const Face own = NearestFace(PageFont::Load(fonts.source, fonts.source.ResolveDict(ofForm))->BaseName());
            result.strokesBold_ = bold;
            // A form font that is bold already is not thickened a second time; the same goes for
            // the slant.
            result.madeUp_.bold = bold && !own.bold;
            result.madeUp_.italic = italic && !own.italic;
            return result;
        }
    }
    // Styles add up: "HeBo" asked for in italic becomes bold and italic.
    face.bold |= bold;
    face.italic |= italic;
    AppearanceText result(fonts, face.StandardName(), text);
    result.strokesBold_ = bold;
    const int32_t own = face.isExact ? -1 : AddFontByFamily(result.FontDocument(), font, bold, italic);
    if (own >= 0) {
        // Width and Show look at `font_` first, so `documentFont_` has no effect until this is
        // cleared. Nothing has been measured yet, so no remembered width comes from the earlier
        // font.
        result.font_ = nullptr;
        result.documentFont_ = own;
    }
    return result;
}

// Fonts with programs must be reached through here, since the first call takes the lock for shared
// fonts and resets the fallbacks. Later calls of the same text only return the document.
TTavroPdfDoc& AppearanceText::FontDocument() {
    TTavroPdfDoc& doc = fonts_.doc ? *fonts_.doc : FontsToLookAt().doc;
    if (!isFirstUse_) return doc;
    isFirstUse_ = false;
    if (!fonts_.doc) sharedFonts_ = std::unique_lock(FontsToLookAt().lock);
    // Else a text would look different after others that needed fonts for single characters.
    doc.fonts->fallbacks.clear();
    return doc;
}

// All or nothing: one character without a usable code gives an empty optional. An empty text gives
// an empty map, which counts as success.
std::optional<AppearanceText::Codes> AppearanceText::CodesIn(const PageFont& font, std::u16string_view text) {
    Codes codes;
    for (const char32_t character : DifferentCharacters(text)) {
        std::u16string units;
        base::AppendCodePoint(units, character);
        Code& code = codes[character];
        std::vector<TextCode> decoded;
        if (!font.Encode(units, code.bytes)) return {};
        // The bytes are decoded again as a check. They must come back as exactly one code with a
        // positive width, so a mark of zero width is refused too.
        font.DecodeGlyphs(code.bytes, decoded);
        // A subset may have kept a character's code, and neither its glyph nor its width.
        if (decoded.size() != 1 || decoded[0].width <= 0) return {};
        // Glyph 0 is the "missing character" box. It is only looked for when there is a program to
        // draw from.
        if (font.Description().program && (decoded[0].glyph == 0 || decoded[0].glyph == kNoGlyph)) return {};
        code.width = decoded[0].width;
    }
    return codes;
}

bool AppearanceText::TryFont(const IPtr<IPdfObj>& object, const PageFont& font, std::u16string_view text) {
    std::optional<Codes> codes = CodesIn(font, text);
    if (!codes) return false;
    codes_ = std::move(*codes);
    font_ = object;
    return true;
}

// Accepts the font however few letters it has; ServesMost is where the share is counted. TryFont
// has failed before, so at least one character goes to `others_`.
bool AppearanceText::TryMost(const IPtr<IPdfObj>& object, const PageFont& font, std::u16string_view text) {
    std::u16string others;
    for (const char32_t character : DifferentCharacters(text)) {
        std::u16string units;
        base::AppendCodePoint(units, character);
        if (std::optional<Codes> codes = CodesIn(font, units)) {
            codes_.merge(*codes);
        } else {
            others += units;
        }
    }
    TextFonts fonts = fonts_;
    // With `kept` empty, the text for the remaining characters cannot come back here and split
    // again.
    fonts.kept.clear();
    others_ = std::make_unique<AppearanceText>(fonts, NearestFace(font.BaseName()).StandardName(), others);
    // Both texts then enter their fonts in one dictionary, so that a name taken by one is seen by
    // the other.
    others_->ShareResources(*this);
    font_ = object;
    return true;
}

// Counts different characters, not occurrences, and leaves out blanks. Half is enough: 3 of 6
// pass, 3 of 7 don't. A text of blanks alone passes, as 0 >= 0.
bool AppearanceText::ServesMost(const PageFont& font, std::u16string_view text) {
    if (!font.Description().program || !ShowsEverywhere(font) || NeedsFontRules(text)) return false;
    size_t own = 0, all = 0;
    for (const char32_t character : DifferentCharacters(text)) {
        std::u16string units;
        base::AppendCodePoint(units, character);
        if (character == U' ') continue;
        ++all;
        own += CodesIn(font, units).has_value();
    }
    return 2 * own >= all;
}

// The dictionary itself is shared, not copied. Call this before anything is shown, since fonts
// entered earlier stay behind in the old one.
void AppearanceText::ShareResources(const AppearanceText& other) {
    shownFonts_ = other.shownFonts_;
    if (others_) others_->ShareResources(other);
}

// A line that is not empty gives at least one character, so callers that cut off the stretch
// always get on. `isOwn` is left alone for an empty line.
std::u16string_view AppearanceText::FirstStretch(std::u16string_view line, bool& isOwn) const {
    size_t end = 0;
    // `end` follows `next` only after a character has been accepted, so a break leaves it in front
    // of the first one that differs.
    for (size_t next = 0; next < line.size(); end = next) {
        const bool has = codes_.contains(Shown(base::NextCodePoint(line, next)));
        if (end == 0) isOwn = has;
        if (has != isOwn) break;
    }
    return line.substr(0, end);
}

bool AppearanceText::TryStandardFont(const std::string& baseFont, std::u16string_view text) {
    const StandardFont& standard = SharedStandardFont(baseFont);
    return TryFont(standard.dict, *standard.font, text);
}

// A character without a code gets no bytes and no width, so it is neither written nor measured.
const AppearanceText::Code& AppearanceText::CodeOf(char32_t character) const {
    static const Code kNothing;
    const auto found = codes_.find(Shown(character));
    return found == codes_.end() ? kNothing : found->second;
}

// Breaking lines measures each word many times, and joining Arabic letters is slow. No letter joins across a blank.
double AppearanceText::WidthByWords(std::u16string_view line) {
    double width = 0;
    while (!line.empty()) {
        // The minimum of 1 makes each blank a word of its own and keeps the loop moving: "ab cd"
        // is measured as "ab", " " and "cd".
        const std::u16string_view word = line.substr(0, std::max<size_t>(line.find(u' '), 1));
        const auto [known, isNew] = wordWidths_.try_emplace(std::u16string(word));
        if (isNew) known->second = WidthOf(CutIntoPieces(FontDocument(), word, documentFont_), 1);
        width += known->second;
        line.remove_prefix(word.size());
    }
    return width;
}

// Leaves out letter and word spacing, which Show adds itself. Widths are summed for a size of 1
// and scaled at the end.
double AppearanceText::Width(std::u16string_view line, double size) {
    if (!font_) return WidthByWords(line) * size;
    double width = 0;
    // Runs only for a text with two fonts, and then uses up the whole line, leaving nothing for
    // the last loop.
    for (bool isOwn = true; others_ && !line.empty();) {
        const std::u16string_view stretch = FirstStretch(line, isOwn);
        if (isOwn) {
            for (size_t place = 0; place < stretch.size();) width += CodeOf(base::NextCodePoint(stretch, place)).width;
        } else {
            width += others_->Width(stretch, 1);
        }
        line.remove_prefix(stretch.size());
    }
    for (size_t place = 0; place < line.size();) width += CodeOf(base::NextCodePoint(line, place)).width;
    return width * size;
}

std::vector<TextLine> AppearanceText::Wrap(std::u16string_view text, double size, double width, size_t mostLines) {
    const auto measure = [&](std::u16string_view line) { return Width(line, size); };
    return BreakIntoLines(text, width, measure, mostLines);
}

void AppearanceText::Show(ContentStreamWriter& content, std::u16string_view line, double size, double x, double y,
                          double wordSpacing, std::span<const uint8_t> levels) {
    // Written this way round, the test also turns away a size that is not a number.
    if (line.empty() || !(size > 0)) return;
    bool isOwn = true;
    // A line of mixed fonts is shown stretch by stretch: the first one here, the rest by calling
    // Show again from where it ended. A stretch that fills the line and is in `font_` falls
    // through to the code below.
    if (const std::u16string_view first = others_ ? FirstStretch(line, isOwn) : line; !isOwn || first != line) {
        if (isOwn) {
            Show(content, first, size, x, y, wordSpacing);
        } else {
            // Passed on each time, because the style and the spacing may have been set after
            // `others_` was made.
            others_->strokesBold_ = strokesBold_;
            others_->SetLetterSpacing(charSpacing_, horizontalScale_);
            others_->Show(content, first, size, x, y, wordSpacing);
        }
        double spacing = wordSpacing * static_cast<double>(std::ranges::count(first, u' '));
        for (size_t place = 0; place < first.size(); spacing += charSpacing_) base::NextCodePoint(first, place);
        // For a width of 30, three characters with a letter spacing of 1 and one blank with a word
        // spacing of 2, the next stretch starts 35 further on, or 17.5 at a horizontal scale of
        // 0.5.
        const double behind = x + horizontalScale_ * (Width(first, size) + spacing);
        return Show(content, line.substr(first.size()), size, behind, y, wordSpacing);
    }
    // Ends the hex string, moves, and starts the next one. TJ subtracts thousandths of the font
    // size, so a spacing of 2 at size 10 needs -200. Tw would not do, as it acts only on the
    // single-byte code 32.
    const std::string afterBlank =
        wordSpacing == 0 ? "" : "> " + FormatRealDecimals(-1000 * wordSpacing / size, 2) + " <";
    // A name already taken by a different font gets a "1" added until it is free, as in "Text1";
    // the same font keeps its entry.
    const auto setFont = [&](std::string name, const IPtr<IPdfObj>& font) {
        while (shownFonts_->Has(name) && !IsSameFont(shownFonts_->Get(name), font)) name += '1';
        shownFonts_->Set(name, font);
        content.text += "/" + name + " ";
        content({size}, "Tf");
    };
    bool wasMadeUp = false;
    // Tm replaces the whole text matrix, so it needs the absolute position. It is also written for
    // the first normal piece after a made-up one, which would otherwise go on leaning.
    const auto makeUp = [&](const MadeUpStyle& style, double at) {
        const bool isMadeUp = style.italic || (style.bold && strokesBold_);
        if (isMadeUp || wasMadeUp) {
            content({1, 0, style.italic ? MadeUpStyle::kLean : 0, 1, at, y}, "Tm");
            if (strokesBold_) content({style.bold ? 2.0 : 0.0}, "Tr")({size * MadeUpStyle::kBoldWidth}, "w");
        }
        wasMadeUp = isMadeUp;
    };
    const std::vector<TextPiece> pieces =
        font_ ? std::vector<TextPiece>() : CutIntoPieces(FontDocument(), line, documentFont_, levels);
    const std::string_view mark = BeginMixedLine(pieces);
    content.text += mark;
    content({}, "BT")({x, y}, "Td");
    if (font_) {
        makeUp(madeUp_, x);
        std::string hex;
        for (size_t place = 0; place < line.size();) {
            const char32_t character = base::NextCodePoint(line, place);
            for (const char byte : CodeOf(character).bytes) AppendHex(hex, static_cast<uint8_t>(byte), 2);
            // Looks at the character itself, so a tab is drawn as a blank but gets no word
            // spacing, just as in the count of blanks above.
            if (character == U' ') hex += afterBlank;
        }
        setFont(name_, font_);
        content.text += "[<" + hex + ">] TJ\n";
    } else {
        TTavroPdfDoc& doc = FontDocument();
        double at = x;
        for (const TextPiece& piece : pieces) {
            FontObject(doc, piece.font);
            MarkGlyphsUsed(doc, piece);
            const FontRecord& record = doc.fonts->fonts[static_cast<size_t>(piece.font)];
            makeUp(MadeUpStyle(record.fontName), at);
            double spacing = 0;
            for (const TextPiece::Glyph& glyph : piece.glyphs)
                spacing += charSpacing_ + (glyph.IsBlank() ? wordSpacing : 0);
            // `at` follows the pen by calculation, for the next Tm; pieces without one simply
            // continue where the last ended.
            at += horizontalScale_ * (piece.Width(size) + spacing);
            const IPtr<IPdfObj> font =
                fonts_.doc ? NewPdfRef(record.object, 0) : LooseFont(FontsToLookAt(), record.object);
            setFont("F" + std::to_string(record.id), font);
            content.text += ShownGlyphs(record, piece, size, wordSpacing);
        }
    }
    // The rendering mode outlasts ET, so text that follows would be stroked as well.
    if (wasMadeUp && strokesBold_) content({0}, "Tr");
    content({}, "ET");
    if (!mark.empty()) content({}, "EMC");
}

// Writes no operators. The values only help Show work out positions, and have to match the Tc and
// Tz that the caller has set.
void AppearanceText::SetLetterSpacing(double charSpacing, double horizontalScale) {
    charSpacing_ = charSpacing;
    horizontalScale_ = horizontalScale;
}

std::u16string AppearanceText::MissingFrom(std::u16string_view text) {
    std::u16string missing;
    if (others_)
        std::ranges::copy_if(text, std::back_inserter(missing), [&](char16_t c) { return !codes_.contains(c); });
    // A font without `others_` was accepted for the whole text, so nothing is missing. Otherwise
    // only what `font_` lacks is asked of the second text.
    if (font_) return others_ ? others_->MissingFrom(missing) : missing;
    TTavroPdfDoc& doc = FontDocument();
    for (const char32_t character : DifferentCharacters(text)) {
        // Joiners, variation selectors and skin tones change the letter before them.
        const bool isPart = character <= U' ' || (character >= 0x2000 && character < 0x2070) ||
                            (character >= 0xFE00 && character < 0xFE10) ||
                            (character >= 0x1F3FB && character < 0x1F400);
        if (!isPart && !FontHasGlyph(doc, FontCoveringChar(doc, character, documentFont_), character))
            base::AppendCodePoint(missing, character);
    }
    return missing;
}

// Without any shown text there is no /Font entry. Otherwise the entry is the live dictionary, to
// which a later Show still adds.
IPtr<IPdfDict> AppearanceText::Resources() const {
    const IPtr<IPdfDict> resources = NewPdfDict();
    if (shownFonts_->Count()) resources->Set("Font", shownFonts_);
    return resources;
}

}  // namespace tavro
