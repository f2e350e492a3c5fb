/*
 * Splits text by script and turns it into placed glyphs with HarfBuzz. FirstScriptPart needs no
 * font: it measures how far one script reaches and tells whether its letters need shaping.
 * TextShaper sets up the font once, and Shape fills a new buffer for each call. Both rely on the
 * list of plain scripts, the one to report what is shaped, the other to choose which ligatures
 * stay on.
 */
#include "platform/base/text_shaping.h"

#include <harfbuzz/hb.h>

#include <algorithm>

#include "platform/base/text.h"

namespace base {
namespace {

// Scripts in which one glyph shows one character, from left to right.
constexpr hb_script_t kPlainScripts[] = {HB_SCRIPT_COMMON,   HB_SCRIPT_INHERITED, HB_SCRIPT_LATIN,    HB_SCRIPT_GREEK,
                                         HB_SCRIPT_CYRILLIC, HB_SCRIPT_ARMENIAN,  HB_SCRIPT_GEORGIAN, HB_SCRIPT_HAN,
                                         HB_SCRIPT_HIRAGANA, HB_SCRIPT_KATAKANA,  HB_SCRIPT_BOPOMOFO, HB_SCRIPT_HANGUL,
                                         HB_SCRIPT_ETHIOPIC, HB_SCRIPT_CHEROKEE,  HB_SCRIPT_UNKNOWN};

hb_script_t ScriptOf(char32_t character) {
    return hb_unicode_script(hb_unicode_funcs_get_default(), character);
}

bool IsPlain(hb_script_t script) {
    return std::ranges::count(kPlainScripts, script) > 0;
}

// Whether a character before U+0300 is a Latin letter.
bool IsLatin(char32_t character) {
    return (character >= U'A' && character <= U'Z') || (character >= U'a' && character <= U'z') || character >= 0xC0;
}

// Marks that stand over or under the letter before them, and the letters that make up a Korean syllable.
bool JoinsCharacterBefore(char32_t character) {
    // Variation selectors have the category of non-spacing marks as well, but they choose a form
    // of the character before them and don't stand on it. The Korean vowels and final consonants
    // are letters by category, so they have to be named by range.
    const bool isVariationSelector = character >= 0xFE00 && character <= 0xFE0F;
    const bool isJamo = (character >= 0x1160 && character <= 0x11FF) || (character >= 0xD7B0 && character <= 0xD7FF);
    return isJamo || (!isVariationSelector && hb_unicode_general_category(hb_unicode_funcs_get_default(), character) ==
                                                  HB_UNICODE_GENERAL_CATEGORY_NON_SPACING_MARK);
}

template <class T, void (*Destroy)(T*)>
struct Destroyer {
    void operator()(T* object) const { Destroy(object); }
};
template <class T, void (*Destroy)(T*)>
using Owned = std::unique_ptr<T, Destroyer<T, Destroy>>;

}  // namespace

// Blanks, digits and marks never end a part, and those at the start go to the first script found.
// In "ab 12 где" the Cyrillic letter ends the Latin part at length 6. The first character can't
// end it, so text that isn't empty gives a length above 0 and a loop over the parts moves on.
ScriptPart FirstScriptPart(std::u16string_view text) {
    constexpr char16_t kFirstMark = 0x300;  // all before it is Latin or shared by all scripts
    ScriptPart part;
    hb_script_t script = HB_SCRIPT_COMMON;
    for (size_t next = 0; next < text.size(); part.length = next) {
        const char32_t character = NextCodePoint(text, next);
        const bool mayBeMark = character >= kFirstMark;
        const hb_script_t each = mayBeMark            ? ScriptOf(character)
                                 : IsLatin(character) ? HB_SCRIPT_LATIN
                                                      : HB_SCRIPT_COMMON;
        const bool isShared = each == HB_SCRIPT_COMMON || each == HB_SCRIPT_INHERITED;
        // Leaving here skips the step that sets `part.length`, so the character of the other
        // script is not counted although `next` is already behind it.
        if (!isShared && script != HB_SCRIPT_COMMON && each != script) break;
        if (!isShared) script = each;
        part.isShaped |= !IsPlain(each) || (mayBeMark && JoinsCharacterBefore(character));
        // Devanagari sets this, for its vowel signs can stand before the consonant they follow in
        // reading. Arabic is shaped but runs from right to left, so it does not.
        part.isReordered |= !IsPlain(each) && hb_script_get_horizontal_direction(each) == HB_DIRECTION_LTR;
    }
    return part;
}

// Members are destroyed from the last to the first, so the font goes before its face and the face
// before the bytes.
struct TextShaper::Font {
    Owned<hb_blob_t, hb_blob_destroy> file;
    Owned<hb_face_t, hb_face_destroy> face;
    Owned<hb_font_t, hb_font_destroy> scaled;  // to the units of the font
};

TextShaper::TextShaper(std::string_view font) : font_(std::make_unique<Font>()) {
    // In read-only mode HarfBuzz points into the caller's bytes and copies nothing, which is why
    // they must outlive the shaper.
    font_->file.reset(
        hb_blob_create(font.data(), static_cast<unsigned>(font.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    font_->face.reset(hb_face_create(font_->file.get(), 0));
    // A new font has the units per em of its face as its scale, so advances and offsets come out
    // in font units.
    font_->scaled.reset(hb_font_create(font_->face.get()));
}
// Defined here, where Font is complete, as unique_ptr needs for deleting it. A shaper that has
// been moved from has no Font: it may be destroyed, but not asked for glyphs.
TextShaper::~TextShaper() = default;
TextShaper::TextShaper(TextShaper&&) noexcept = default;

std::vector<ShapedGlyph> TextShaper::Shape(std::u16string_view text, bool rightToLeft) const {
    const Owned<hb_buffer_t, hb_buffer_destroy> buffer(hb_buffer_create());
    const int length = static_cast<int>(text.size());
    hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const uint16_t*>(text.data()), length, 0, length);
    hb_buffer_set_direction(buffer.get(), rightToLeft ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    // Fills in what is still unset, such as the script, from the text. It has to come after the
    // text is added, and it leaves the direction set above alone.
    hb_buffer_guess_segment_properties(buffer.get());
    // Marks keep a cluster of their own at this level and are not merged with their letter, so
    // `start` can point at the unit of the mark itself.
    hb_buffer_set_cluster_level(buffer.get(), HB_BUFFER_CLUSTER_LEVEL_MONOTONE_CHARACTERS);
    // Pages have no kerning in any script, and ligatures only where letters need them.
    const auto off = [](hb_tag_t tag) { return hb_feature_t{tag, 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END}; };
    const hb_feature_t features[] = {off(HB_TAG('k', 'e', 'r', 'n')), off(HB_TAG('l', 'i', 'g', 'a')),
                                     off(HB_TAG('c', 'l', 'i', 'g'))};
    // The order of the array matters: plain scripts turn off all three features, others only the
    // first, kerning, and keep their ligatures.
    hb_shape(font_->scaled.get(), buffer.get(), features, IsPlain(hb_buffer_get_script(buffer.get())) ? 3 : 1);

    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
    std::vector<ShapedGlyph> glyphs;
    for (unsigned i = 0; i < count; ++i) {
        // After shaping, `codepoint` holds the index of a glyph and no longer a character. Glyphs
        // come in the order seen, so `start` falls from one to the next where the text runs from
        // right to left.
        glyphs.push_back({static_cast<uint16_t>(infos[i].codepoint), infos[i].cluster,
                          static_cast<double>(places[i].x_advance), static_cast<double>(places[i].x_offset),
                          static_cast<double>(places[i].y_offset)});
    }
    return glyphs;
}

uint16_t TextShaper::InvisibleGlyph() const {
    hb_font_t* font = font_->scaled.get();
    // Having one of these characters is not enough, since a font may draw a box for it. The glyph
    // must have no advance and empty extents. Glyph 0 is the one for missing characters, so it can
    // stand for "none".
    for (const hb_codepoint_t character : {0x200C, 0x200D, 0x200B, 0x2060, 0xFEFF, 0x200E, 0x200F}) {
        hb_codepoint_t glyph = 0;
        hb_glyph_extents_t extents{};
        if (hb_font_get_nominal_glyph(font, character, &glyph) && hb_font_get_glyph_h_advance(font, glyph) == 0 &&
            hb_font_get_glyph_extents(font, glyph, &extents) && extents.width == 0 && extents.height == 0)
            return static_cast<uint16_t>(glyph);
    }
    return 0;
}

}  // namespace base
