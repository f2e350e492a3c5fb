#include "engine/fonts/composite_font.h"

#include <algorithm>
#include <cmath>

#include "engine/fonts/cff_font.h"
#include "engine/fonts/glyph_encodings.h"
#include "engine/fonts/glyph_names.h"
#include "engine/fonts/sfnt_font.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

constexpr uint32_t kLargestCid = 0xFFFF;
constexpr int kMaxParentCMaps = 8;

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
    for (uint32_t i = 0; i + 1 < size;) {
        const double first = std::nearbyint(number(i));
        if (const IPtr<IPdfArray> list = source.ResolveArray(array->Get(i + 1))) {
            const std::vector<double> values = source.Numbers(list);
            for (size_t k = 0; k + count <= values.size(); k += count) {
                const double cid = first + static_cast<double>(k / count);
                if (cid >= 0 && cid <= kLargestCid) store(static_cast<uint32_t>(cid), &values[k]);
            }
            i += 2;
            continue;
        }
        if (i + 2 + count > size) break;
        const double last = std::min<double>(std::nearbyint(number(i + 1)), kLargestCid);
        std::vector<double> values;
        for (uint32_t k = 0; k < count; ++k) values.push_back(number(i + 2 + k));
        for (double cid = std::max(first, 0.0); cid <= last; ++cid) store(static_cast<uint32_t>(cid), values.data());
        i += 2 + static_cast<uint32_t>(count);
    }
}

// The usual fonts of Windows number their glyphs alike: first the post table's names but for two, then the letters of
// other languages. It is all that is known of a font that a file names glyphs of without bringing it along.
std::u16string_view TextOfUsualGlyph(uint32_t glyph) {
    constexpr uint32_t kFirstLacking = 226, kLacking = 2, kCentralEuropean = 258, kCyrillic = 570;
    static const std::vector<std::u16string> texts = [] {
        std::vector<std::u16string> made;
        for (uint32_t i = 0; !MacGlyphName(i).empty(); ++i) {
            if (i < kFirstLacking || i >= kFirstLacking + kLacking) made.push_back(GlyphNameToText(MacGlyphName(i)));
        }
        made.resize(kCentralEuropean);
        constexpr std::u16string_view kLetters = u"ĂăĄąĎďĐĘęĚěĹĺĽľĿŀŃńŇňŐőŔŕŘřŚśŢţŤťŮůŰűŹźŻż";
        for (char16_t letter : kLetters) made.emplace_back(1, letter);
        made.resize(kCyrillic);
        for (char16_t letter = u'А'; letter <= u'я'; ++letter) made.emplace_back(1, letter);
        return made;
    }();
    return glyph < texts.size() ? std::u16string_view(texts[glyph]) : std::u16string_view();
}

}  // namespace

CompositeFont::CompositeFont(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    const IPtr<IPdfArray> descendants = source.ResolveKeyArray(font, "DescendantFonts");
    const IPtr<IPdfDict> descendant = descendants ? source.ResolveDict(descendants->Get(0)) : IPtr<IPdfDict>();
    description_ = FontDescription(source, descendant ? descendant : font);

    ReadEncoding(source, source.ResolveKey(font, "Encoding"));
    if (const IPtr<IPdfStreamObj> map = AsStream(source.ResolveKey(font, "ToUnicode"))) {
        toUnicode_ = ParseToUnicodeText(source.GetDecodedStream(map));
    }
    const IPtr<IPdfDict> collection = source.ResolveKeyDict(descendant, "CIDSystemInfo");
    collection_ = LoadToUnicodeCMap(GetStringBytes(source.ResolveKey(collection, "Ordering")));
    if (!collection_ && cmap_) collection_ = LoadToUnicodeCMap(cmap_->ordering);

    if (const IPtr<IPdfStreamObj> map = AsStream(source.ResolveKey(descendant, "CIDToGIDMap"))) {
        glyphMap_ = source.GetDecodedStream(map);
        hasGlyphMap_ = glyphMap_.size() >= 2;
    }
    ReadWidths(source, descendant);
    if (vertical_) ReadVerticalMetrics(source, descendant);
}

void CompositeFont::ReadEncoding(const ObjectSource& source, const IPtr<IPdfObj>& encoding) {
    cmap_ = ReadCMapObject(source, encoding);
    vertical_ = cmap_ ? cmap_->IsVertical() : GetNameStr(encoding) == "Identity-V";
}

void CompositeFont::ReadWidths(const ObjectSource& source, const IPtr<IPdfDict>& descendant) {
    defaultWidth_ = source.RealKey(descendant, "DW", 1000) / 1000;
    WalkCidValues(source, source.ResolveKeyArray(descendant, "W"), 1, [&](uint32_t cid, const double* width) {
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
    WalkCidValues(source, source.ResolveKeyArray(descendant, "W2"), 3, [&](uint32_t cid, const double* v) {
        verticalMetrics_[cid] = {v[0] / 1000, v[1] / 1000, v[2] / 1000};
    });
}

std::u16string_view CompositeFont::TextOf(uint32_t code, uint32_t cid) const {
    std::u16string_view text = toUnicode_.Text(code);
    if (text.empty() && collection_) text = collection_->Text(cid);
    if (text.empty() && toUnicode_.Empty() && !collection_) {
        text = description_.program ? TextOfGlyph(cid) : TextOfUsualGlyph(cid);
    }
    return text;
}

std::u16string_view CompositeFont::TextOfGlyph(uint32_t cid) const {
    std::call_once(glyphTextsOnce_, [this] {
        const auto add = [this](uint32_t glyph, char32_t character) {
            std::u16string text;
            base::AppendCodePoint(text, character);
            glyphTexts_.emplace(glyph, text);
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
    const auto found = glyphTexts_.find(GlyphOfCid(cid, {}));
    return found == glyphTexts_.end() ? std::u16string_view() : found->second;
}

// Substitutes take characters in place of glyphs.
uint32_t CompositeFont::GlyphOfCid(uint32_t cid, std::u16string_view text) const {
    size_t start = 0;
    if (!description_.program) return text.empty() ? kNoGlyph : base::NextCodePoint(text, start);
    if (hasGlyphMap_) return base::BigEndianReader(glyphMap_, uint64_t{cid} * 2).U16();
    const CffFont* cff = description_.program->AsCff();
    if (!cff || !cff->IsCidKeyed()) return cid;
    return static_cast<uint32_t>(std::max(cff->CidToGlyph(cid), 0));
}

TextCode CompositeFont::CodeOf(uint32_t value, int byteCount) const {
    TextCode code;
    code.code = value;
    code.byteCount = static_cast<uint8_t>(byteCount);
    code.cid = cmap_ ? static_cast<uint32_t>(std::max(cmap_->CodeToCid(value), 0)) : value;
    code.text = TextOf(value, code.cid);
    code.glyph = GlyphOfCid(code.cid, code.text);
    code.width = code.cid < widths_.size() && widths_[code.cid] >= 0 ? widths_[code.cid] : defaultWidth_;
    code.isSpace = byteCount == 1 && value == 32;
    if (vertical_) {
        const auto own = verticalMetrics_.find(code.cid);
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
    codes.reserve(codes.size() + bytes.size() / 2);
    for (size_t position = 0; position < bytes.size();) {
        if (cmap_) {
            const CMap::Code code = cmap_->NextCode(bytes, position);
            codes.push_back(CodeOf(code.value, code.byteCount));
        } else {
            // A byte that is left over at the end counts as a high one.
            codes.push_back(CodeOf(base::BigEndianReader(std::string(bytes.substr(position, 2)) + '\0').U16(), 2));
            position += 2;
        }
    }
}

bool CompositeFont::Outline(const TextCode& code, base::GlyphOutline& outline) const {
    if (code.glyph == kNoGlyph) return false;
    return description_.program ? description_.program->Outline(code.glyph, outline)
                                : description_.substitute->Outline(code.glyph, code.width, outline);
}

bool CompositeFont::AppendCodeFor(std::u16string_view character, std::string& bytes) const {
    std::string code;
    const auto appendCid = [&](uint32_t cid) {
        if (cmap_) return cmap_->AppendCodeOf(cid, code);
        code = {static_cast<char>(cid >> 8), static_cast<char>(cid)};
        return cid <= kLargestCid;
    };
    if (const std::optional<uint32_t> value = toUnicode_.CodeOf(character)) {
        if (!appendCid(cmap_ ? static_cast<uint32_t>(std::max(cmap_->CodeToCid(*value), 0)) : *value)) return false;
    } else if (const std::optional<uint32_t> cid = collection_ ? collection_->CodeOf(character) : std::nullopt) {
        if (!appendCid(*cid)) return false;
    } else {
        return false;
    }
    std::vector<TextCode> codes;
    Decode(code, codes);
    base::GlyphOutline outline;
    const bool missing = description_.program && codes.size() == 1 && codes[0].glyph == 0;
    if (codes.size() != 1 || codes[0].text != character || missing) return false;
    if (character != u" " && !(Outline(codes[0], outline) && !outline.verbs.empty())) return false;
    bytes += code;
    return true;
}

bool CompositeFont::Encode(std::u16string_view text, std::string& bytes) const {
    bytes.clear();
    for (size_t position = 0; position < text.size();) {
        const size_t start = position;
        base::NextCodePoint(text, position);
        if (!AppendCodeFor(text.substr(start, position - start), bytes)) return false;
    }
    return true;
}

}  // namespace tavro
