#include "platform/base/text_shaping.h"

#include <harfbuzz/hb.h>

#include <algorithm>
#include <memory>

#include "platform/base/text.h"

namespace base {
namespace {

constexpr hb_script_t kComposedScripts[] = {
    HB_SCRIPT_DEVANAGARI, HB_SCRIPT_BENGALI, HB_SCRIPT_GURMUKHI, HB_SCRIPT_GUJARATI,  HB_SCRIPT_ORIYA,
    HB_SCRIPT_TAMIL,      HB_SCRIPT_TELUGU,  HB_SCRIPT_KANNADA,  HB_SCRIPT_MALAYALAM, HB_SCRIPT_SINHALA,
    HB_SCRIPT_THAI,       HB_SCRIPT_LAO,     HB_SCRIPT_TIBETAN,  HB_SCRIPT_MYANMAR,   HB_SCRIPT_KHMER};

hb_script_t ScriptOf(char32_t character) {
    return hb_unicode_script(hb_unicode_funcs_get_default(), character);
}

template <class T, void (*Destroy)(T*)>
struct Destroyer {
    void operator()(T* object) const { Destroy(object); }
};
template <class T, void (*Destroy)(T*)>
using Owned = std::unique_ptr<T, Destroyer<T, Destroy>>;

}  // namespace

size_t ComposedPart(std::u16string_view text) {
    size_t end = 0;
    hb_script_t script = HB_SCRIPT_INVALID;
    for (size_t next = 0; next < text.size(); end = next) {
        const hb_script_t each = ScriptOf(NextCodePoint(text, next));
        // Joiners and signs that several scripts share belong to the letters before them.
        const bool goesOn = script != HB_SCRIPT_INVALID && (each == HB_SCRIPT_INHERITED || each == HB_SCRIPT_COMMON);
        if (goesOn || each == script) continue;
        if (script != HB_SCRIPT_INVALID || !std::ranges::count(kComposedScripts, each)) break;
        script = each;
    }
    return end;
}

std::vector<ComposedGlyph> ComposeText(std::string_view font, std::u16string_view text) {
    const Owned<hb_blob_t, hb_blob_destroy> file(
        hb_blob_create(font.data(), static_cast<unsigned>(font.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    const Owned<hb_face_t, hb_face_destroy> face(hb_face_create(file.get(), 0));
    const Owned<hb_font_t, hb_font_destroy> scaled(hb_font_create(face.get()));
    const Owned<hb_buffer_t, hb_buffer_destroy> buffer(hb_buffer_create());
    const int length = static_cast<int>(text.size());
    hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const uint16_t*>(text.data()), length, 0, length);
    hb_buffer_guess_segment_properties(buffer.get());
    // Pages have no kerning in any script.
    const hb_feature_t unkerned{HB_TAG('k', 'e', 'r', 'n'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END};
    hb_shape(scaled.get(), buffer.get(), &unkerned, 1);

    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), nullptr);
    std::vector<ComposedGlyph> glyphs;
    for (unsigned i = 0; i < count; ++i) {
        glyphs.push_back({static_cast<uint16_t>(infos[i].codepoint), infos[i].cluster,
                          static_cast<double>(places[i].x_advance), static_cast<double>(places[i].x_offset),
                          static_cast<double>(places[i].y_offset)});
    }
    return glyphs;
}

}  // namespace base
