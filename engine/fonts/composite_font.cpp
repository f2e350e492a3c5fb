/*
 * Turns the bytes of strings set in a Type0 font into codes with CID, glyph, metrics and text, and
 * turns text back into bytes. The constructor reads the encoding first, because the collection and
 * the writing direction depend on it. Decoding goes from bytes to a code, a CID and a glyph, with
 * CodeOf as the shared step. Text is parsed when first asked for, under once flags, so that const
 * methods may fill the mutable members. Encoding works by trial: it gathers CIDs for a character
 * and takes the first whose bytes decode to it again and show something.
 */
#include "engine/fonts/composite_font.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/fonts/cff/cff_font.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "engine/fonts/sfnt/sfnt_font.h"
#include "engine/fonts/sfnt/vertical_forms.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

constexpr uint32_t kLargestCid = 0xFFFF;
// Ends a chain of /UseCMap that leads back to itself: a CMap at depth 8 is parsed without its
// parent.
constexpr int kMaxParentCMaps = 8;
constexpr int64_t kMaxRangeSteps = 1 << 20;  // ranges may cover all CIDs any number of times

// Gives codes from 1 on the character of the same number, as 0x0041 the letter A. Code 0 stays
// without text.
constexpr std::string_view kIdentityToUnicode = "beginbfrange <0001> <FFFF> <0001> endbfrange";

std::shared_ptr<const CMap> ReadCMapObject(const ObjectSource& source, const IPtr<IPdfObj>& object, int depth = 0) {
    const IPtr<IPdfStreamObj> stream = AsStream(object);
    if (!stream) return LoadCMap(GetNameStr(object));
    std::shared_ptr<const CMap> parent;
    if (depth < kMaxParentCMaps) parent = ReadCMapObject(source, source.ResolveKey(stream, "UseCMap"), depth + 1);
    return ParseCMap(source.GetDecodedStream(stream), std::move(parent));
}

// Walks the arrays /W and /W2: "first [v v ...]" gives `count` values to each CID from the first, "first last v ..."
// the same ones to a whole range.
template <class Store>
void WalkCidValues(const ObjectSource& source, const IPtr<IPdfArray>& array, size_t count, Store store) {
    const uint32_t size = array ? static_cast<uint32_t>(array->Size()) : 0;
    const auto number = [&](uint32_t i) { return GetRealOr(source.Resolve(array->Get(i)), 0); };
    int64_t steps = 0;
    for (uint32_t i = 0; i + 1 < size && steps < kMaxRangeSteps;) {
        // Stays a double, so that a negative or huge number can be compared with the limits before
        // it is cast.
        const double first = std::nearbyint(number(i));
        if (const IPtr<IPdfArray> list = source.ResolveArray(array->Get(i + 1))) {
            const std::vector<double> values = source.Numbers(list);
            // A group that is cut short at the end is dropped: of seven values for /W2 the first
            // six serve two CIDs.
            for (size_t k = 0; k + count <= values.size(); k += count) {
                const double cid = first + static_cast<double>(k / count);
                if (cid >= 0 && cid <= kLargestCid) store(static_cast<uint32_t>(cid), &values[k]);
            }
            steps += static_cast<int64_t>(values.size());
            i += 2;
            continue;
        }
        if (i + 2 + count > size) break;
        // Both ends are clipped to valid CIDs, so a range costs at most 65,536 steps. One that
        // runs backwards stores nothing, but its values are still skipped.
        const double last = std::min<double>(std::nearbyint(number(i + 1)), kLargestCid);
        std::vector<double> values;
        for (uint32_t k = 0; k < count; ++k) values.push_back(number(i + 2 + k));
        for (double cid = std::max(first, 0.0); cid <= last; ++cid, ++steps)
            store(static_cast<uint32_t>(cid), values.data());
        i += 2 + static_cast<uint32_t>(count);
    }
}

// The array is left out by some writers.
IPtr<IPdfDict> DescendantOf(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    const IPtr<IPdfObj> descendants = source.ResolveKey(font, "DescendantFonts");
    const IPtr<IPdfArray> list = AsArray(descendants);
    const IPtr<IPdfDict> descendant = source.ResolveDict(list ? list->Get(0) : descendants);
    // Without a descendant the font stands in for it, so that /W, /DW and /CIDSystemInfo are
    // looked up in its own dictionary.
    return descendant ? descendant : font;
}

// Places of signs in code pages, such as 0x80 for the euro: control codes that no text has.
constexpr char16_t kFirstPlace = 0x80, kLastPlace = 0x9F;
bool IsPlaceInCodePage(std::u16string_view text) {
    return text.size() == 1 && text[0] >= kFirstPlace && text[0] <= kLastPlace;
}

bool IsCollection(std::string_view ordering) {
    return ordering == "GB1" || ordering == "CNS1" || ordering == "Japan1" || ordering == "Korea1";
}

}  // namespace

CompositeFont::CompositeFont(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    const IPtr<IPdfDict> descendant = DescendantOf(source, font);
    // Has to come first: encodingCMap_ may overrule the ordering below, and vertical_ decides
    // whether /W2 is read at all.
    ReadEncoding(source, source.ResolveKey(font, "Encoding"));
    // The CIDs are those that the encoding gives, whatever the font claims to have.
    ordering_ = NameOrString(source.ResolveKey(source.ResolveKeyDict(descendant, "CIDSystemInfo"), "Ordering")).c_str();
    if (encodingCMap_ && IsCollection(encodingCMap_->ordering)) ordering_ = encodingCMap_->ordering;

    // The descriptor is taken from the Type0 dictionary only if the descendant has none.
    const bool isDescribedHere =
        !source.ResolveKeyDict(descendant, "FontDescriptor") && source.ResolveKeyDict(font, "FontDescriptor");
    description_ = FontDescription(source, isDescribedHere ? font : descendant, ordering_);
    if (!description_.program) glyphOrder_ = GlyphOrderOf(description_.baseName);

    const IPtr<IPdfObj> toUnicode = source.ResolveKey(font, "ToUnicode");
    // A stream is only decoded here; LoadedTexts parses it. The identity map is not used with a
    // known collection, because TextOf asks /ToUnicode first and would then never reach the
    // collection's own text.
    if (AsStream(toUnicode)) {
        toUnicodeText_ = source.GetDecodedStream(toUnicode);
    } else if (!IsCollection(ordering_) && (GetNameStr(toUnicode).starts_with("Identity") || ordering_ == "UCS")) {
        toUnicodeText_ = kIdentityToUnicode;
    }
    // A name in this place leaves cidToGid_ empty, and MappedCid then gives the CID back
    // unchanged.
    if (const IPtr<IPdfStreamObj> map = AsStream(source.ResolveKey(descendant, "CIDToGIDMap"))) {
        cidToGid_ = source.GetDecodedStream(map);
    }
    ReadWidths(source, descendant);
    if (vertical_) ReadVerticalMetrics(source, descendant);
}

void CompositeFont::ReadEncoding(const ObjectSource& source, const IPtr<IPdfObj>& encoding) {
    encodingCMap_ = ReadCMapObject(source, encoding);
    vertical_ = encodingCMap_ ? encodingCMap_->IsVertical() : GetNameStr(encoding).ends_with("-V");
    // /WMode can turn vertical writing on, but a 0 does not turn off what the CMap or the name
    // said.
    vertical_ |= source.IntKey(AsDict(encoding), "WMode", 0) == 1;
}

void CompositeFont::ReadWidths(const ObjectSource& source, const IPtr<IPdfDict>& descendant) {
    defaultWidth_ = source.RealKey(descendant, "DW", 1000) / 1000;
    WalkCidValues(source, source.ResolveKeyArray(descendant, "W"), 1, [&](uint32_t cid, const double* width) {
        // CIDs that are skipped get -1, which CodeOf takes for the default width. That is why a
        // negative width is raised to 0 below. If CID 3 comes first, 0 to 2 are filled with -1.
        if (cid >= widths_.size()) widths_.resize(cid + size_t{1}, -1);
        widths_[cid] = static_cast<float>(std::max(*width, 0.0) / 1000);
    });
}

void CompositeFont::ReadVerticalMetrics(const ObjectSource& source, const IPtr<IPdfDict>& descendant) {
    const std::vector<double> defaults = source.Numbers(source.ResolveKey(descendant, "DW2"));
    if (defaults.size() >= 2) {
        defaultOriginY_ = defaults[0] / 1000;
        defaultAdvance_ = defaults[1] / 1000;
    }
    // The three values are the advance and the origin's x and y: -1000 500 880 becomes -1, 0.5 and
    // 0.88. A later entry for a CID replaces an earlier one.
    WalkCidValues(source, source.ResolveKeyArray(descendant, "W2"), 3, [&](uint32_t cid, const double* v) {
        verticalMetrics_[cid] = {v[0] / 1000, v[1] / 1000, v[2] / 1000};
    });
}

const CompositeFont::Texts& CompositeFont::LoadedTexts() const {
    std::call_once(textsOnce_, [this] {
        // The exchange leaves toUnicodeText_ empty, so the raw text does not stay in memory beside
        // the parsed map.
        texts_.toUnicode = ParseToUnicodeText(std::exchange(toUnicodeText_, {}));
        texts_.cidToUnicode = LoadToUnicodeCMap(ordering_);
        // Some printers write these. The program knows what it draws there.
        for (char16_t place = kFirstPlace; description_.program && place <= kLastPlace; ++place) {
            // Nothing called here may ask for LoadedTexts, which would wait for itself. CodeOf and
            // TextOfGlyph do not. If the program has no text for the glyph, Replace changes
            // nothing.
            for (const uint32_t code : texts_.toUnicode.CodesOf({&place, 1}))
                texts_.toUnicode.Replace(code, TextOfGlyph(CodeOf(code, 2).cid));
        }
    });
    return texts_;
}

std::u16string_view CompositeFont::TextOf(uint32_t code, uint32_t cid) const {
    const Texts& texts = LoadedTexts();
    const std::u16string_view text = texts.toUnicode.Text(code);
    if (!text.empty()) return text;
    if (texts.cidToUnicode) return texts.cidToUnicode->Text(cid);
    if (!description_.program) return TextOfUsualGlyph(glyphOrder_, MappedCid(cid));
    // A /ToUnicode map that has entries, but none for this code, is believed: the code has no
    // text. The program is asked only when the map is empty.
    return texts.toUnicode.Empty() ? TextOfGlyph(cid) : text;
}

// A collection says what a glyph looks like; /ToUnicode only says how to read it.
std::u16string_view CompositeFont::ShownText(uint32_t code, uint32_t cid) const {
    const ToUnicodeMap* collection = LoadedTexts().cidToUnicode.get();
    const std::u16string_view text = collection && cid != 0 ? collection->Text(cid) : std::u16string_view();
    return text.empty() ? TextOf(code, cid) : text;
}

// Needs an embedded program; both callers check for one. The views stay valid, since glyphTexts_
// is not changed after it is filled.
std::u16string_view CompositeFont::TextOfGlyph(uint32_t cid) const {
    std::call_once(glyphTextsOnce_, [this] {
        const auto add = [this](uint32_t glyph, char32_t character) {
            std::u16string text;
            base::AppendCodePoint(text, character);
            const auto [known, isNew] = glyphTexts_.emplace(glyph, text);
            // The first character found for a glyph stays, unless it is a mere place in a code
            // page. A glyph met at U+0080 and then at U+20AC ends up as the euro.
            if (!isNew && IsPlaceInCodePage(known->second)) known->second = text;
        };
        const SfntFont* sfnt = description_.program->AsSfnt();
        if (sfnt && sfnt->UnicodeCmap()) {
            sfnt->UnicodeCmap()->ForEach([&](uint32_t code, uint32_t glyph) { add(glyph, code); });
            return;
        }
        for (uint32_t glyph = 0; glyph < description_.program->GlyphCount(); ++glyph) {
            if (const uint32_t c = GlyphNameToUnicode(description_.program->GlyphName(glyph))) add(glyph, c);
        }
    });
    const auto found = glyphTexts_.find(GlyphOfCid(cid));
    return found == glyphTexts_.end() ? std::u16string_view() : found->second;
}

uint32_t CompositeFont::MappedCid(uint32_t cid) const {
    // CID 3 is read from bytes 6 and 7. The offset is computed in 64 bits, so that a large CID
    // cannot wrap around.
    return cidToGid_.size() < 2 ? cid : base::BigEndianReader(cidToGid_, uint64_t{cid} * 2).U16();
}

uint32_t CompositeFont::GlyphOfCid(uint32_t cid) const {
    const FontProgram* program = description_.program.get();
    if (!program) return kNoGlyph;
    // A map counts the glyphs of an OpenType font, but leads to the CIDs of a bare CFF program.
    const CffFont* cff = program->AsCff();
    if (!cff || !cff->IsCidKeyed() || (program->AsSfnt() && cidToGid_.size() >= 2)) return MappedCid(cid);
    // A CID that the program lacks gives a negative number, which becomes glyph 0, the one for
    // missing characters.
    return static_cast<uint32_t>(std::max(cff->CidToGlyph(MappedCid(cid)), 0));
}

TextCode CompositeFont::CodeOf(uint32_t value, int byteCount) const {
    TextCode code;
    code.code = value;
    code.byteCount = static_cast<uint8_t>(byteCount);
    code.cid = encodingCMap_ ? static_cast<uint32_t>(std::max(encodingCMap_->CodeToCid(value), 0)) : value;
    code.glyph = GlyphOfCid(code.cid);
    code.width = code.cid < widths_.size() && widths_[code.cid] >= 0 ? widths_[code.cid] : defaultWidth_;
    // Word spacing in PDF applies to the one-byte code 32, not to a two-byte code with the same
    // value.
    code.isSpace = byteCount == 1 && value == 32;
    if (vertical_) {
        const auto own = verticalMetrics_.find(code.cid);
        // Without an entry in /W2 the origin lies at half the width: a width of 1 with the initial
        // defaults gives (0.5, 0.88) and an advance of -1.
        const VerticalMetrics metrics = own != verticalMetrics_.end()
                                            ? own->second
                                            : VerticalMetrics{defaultAdvance_, code.width / 2, defaultOriginY_};
        code.verticalAdvance = metrics.advance;
        code.originX = metrics.originX;
        code.originY = metrics.originY;
    }
    return code;
}

void CompositeFont::Decode(std::string_view bytes, std::vector<TextCode>& codes) const {
    // The caller's vector may hold codes already; only those added here get a text.
    const size_t first = codes.size();
    DecodeGlyphs(bytes, codes);
    for (size_t i = first; i < codes.size(); ++i) codes[i].text = TextOf(codes[i].code, codes[i].cid);
}

void CompositeFont::DecodeGlyphs(std::string_view bytes, std::vector<TextCode>& codes) const {
    for (size_t position = 0; position < bytes.size();) {
        if (encodingCMap_) {
            const CMap::Code code = encodingCMap_->NextCode(bytes, position);
            codes.push_back(CodeOf(code.value, code.byteCount));
        } else {
            // A byte that is left over at the end counts as a high one.
            base::BigEndianReader reader(bytes, position);
            // Read in a statement of its own, since C++ does not fix the order of two reads within
            // one expression.
            const uint32_t high = reader.U8();
            codes.push_back(CodeOf(high << 8 | reader.U8(), 2));
            position += 2;
        }
    }
}

bool CompositeFont::Outline(const TextCode& code, base::GlyphOutline& outline) const {
    if (description_.program) return description_.program->GlyphOutline(code.glyph, outline);
    const std::u16string_view text = ShownText(code.code, code.cid);
    if (text.empty()) return false;
    const VerticalForm form = VerticalFormOf(ordering_, code.cid, text[0], vertical_);
    if (!description_.substitute->Outline(text, form == VerticalForm::Same ? code.width : 0, outline)) return false;
    ApplyVerticalForm(form, outline);
    return true;
}

// Collections have a character in several shapes, of which an encoding or a subset has only some.
std::vector<uint32_t> CompositeFont::CidsOf(std::u16string_view character) const {
    const auto& [toUnicode, collection] = LoadedTexts();
    std::vector<uint32_t> cids = toUnicode.CodesOf(character);
    // The byte count matters only for isSpace, so 2 does for codes of any length here.
    for (uint32_t& each : cids) each = CodeOf(each, 2).cid;
    if (collection) {
        const std::vector<uint32_t> more = collection->CodesOf(character);
        cids.insert(cids.end(), more.begin(), more.end());
    } else if (toUnicode.Empty()) {
        // With neither map nor collection each CID has to be tried. It can pass as its own code,
        // because TextOf finds nothing under a code in an empty map.
        for (uint32_t cid = 1; cid <= kLargestCid; ++cid) {
            if (TextOf(cid, cid) == character) cids.push_back(cid);
        }
    }
    return cids;
}

// Whether the first glyph is the letter of this CID. It stands for all that a font lacks, but some subsets begin with a
// letter: then no other character leads there.
bool CompositeFont::HasFirstGlyph(uint32_t cid) const {
    constexpr uint32_t kLargestCode = 0xFFFF;
    if (cid >= cidToGid_.size() / 2) return false;
    for (uint32_t code = 0; code <= kLargestCode; ++code) {
        // Codes without text are passed over, since they too may lead to glyph 0 and would prove
        // nothing.
        if (LoadedTexts().toUnicode.Text(code).empty()) continue;
        const TextCode other = CodeOf(code, 2);
        if (other.glyph == 0 && other.cid != cid) return false;
    }
    return true;
}

bool CompositeFont::Shows(std::string_view bytes, std::u16string_view character) const {
    std::vector<TextCode> codes;
    Decode(bytes, codes);
    // Fails as well if no code was found for the CID, as empty bytes decode to nothing, or if the
    // bytes fall apart into several codes.
    if (codes.size() != 1 || codes[0].text != character) return false;
    if (codes[0].glyph == 0 && !HasFirstGlyph(codes[0].cid)) return false;
    base::GlyphOutline outline;
    // The two blanks are let through without an outline, because they have nothing to draw.
    return character == u" " || character == u"\u3000" || (Outline(codes[0], outline) && !outline.verbs.empty());
}

bool CompositeFont::AppendCodeFor(std::u16string_view character, std::string& bytes) const {
    for (const uint32_t cid : CidsOf(character)) {
        std::string code;
        if (encodingCMap_) {
            encodingCMap_->AppendCodeOf(cid, code);
        } else {
            base::AppendBigEndian(code, cid, 2);
        }
        if (!Shows(code, character)) continue;
        // Bytes are added only once a code has passed, so a failed candidate leaves no trace.
        bytes += code;
        return true;
    }
    return false;
}

bool CompositeFont::Encode(std::u16string_view text, std::string& bytes) const {
    bytes.clear();
    for (size_t position = 0; position < text.size();) {
        const size_t start = position;
        // Moves past a whole character, so the two halves of a surrogate pair are looked up
        // together. On failure, bytes keeps the codes of the characters before.
        base::NextCodePoint(text, position);
        if (!AppendCodeFor(text.substr(start, position - start), bytes)) return false;
    }
    return true;
}

}  // namespace tavro
