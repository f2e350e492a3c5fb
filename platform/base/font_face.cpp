/*
 * Reads glyph numbers, widths, outlines and metrics through FreeType, from a font file or from
 * bytes in memory. Open and FromMemory store the source and then read the metrics, so a font that
 * cannot be opened or has no scalable outlines gives null instead of an object. Later questions to
 * FreeType go through State::With, which takes an idle face, runs a lambda on it and puts it back.
 * The plain metrics are copies, answered without a face or a lock.
 */
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <iterator>
#include <mutex>
#include <utility>

#include "platform/base/system_fonts.h"

namespace base {
namespace {

// FreeType lets threads use different faces of one library, but only one at a time may open or close them.
std::mutex libraryLock;

FT_Library Library() {
    // Set once, by whichever thread comes first. A failed start is kept as null too, and then no
    // face can be opened.
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        return FT_Init_FreeType(&made) == 0 ? made : nullptr;
    }();
    return library;
}

// With these flags FreeType answers in whole font units, whatever size a face has been set to.
constexpr FT_Int32 kUnscaled = FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP;

GlyphOutline& Target(void* user) {
    return *static_cast<GlyphOutline*>(user);
}

// Appends one step of an outline: the verb, then x and y of each point, so Quad adds four numbers
// and Cubic six. The 0 tells FT_Outline_Decompose to go on.
template <class... Points>
int Add(void* user, OutlineVerb verb, Points... points) {
    Target(user).verbs.push_back(verb);
    for (const FT_Vector* point : {points...}) {
        Target(user).points.push_back(static_cast<double>(point->x));
        Target(user).points.push_back(static_cast<double>(point->y));
    }
    return 0;
}

const FT_Outline_Funcs kOutlineSteps = {
    .move_to = [](const FT_Vector* to, void* user) { return Add(user, OutlineVerb::Move, to); },
    .line_to = [](const FT_Vector* to, void* user) { return Add(user, OutlineVerb::Line, to); },
    .conic_to = [](const FT_Vector* control, const FT_Vector* to,
                   void* user) { return Add(user, OutlineVerb::Quad, control, to); },
    .cubic_to = [](const FT_Vector* first, const FT_Vector* second, const FT_Vector* to,
                   void* user) { return Add(user, OutlineVerb::Cubic, first, second, to); },
    .shift = 0,
    .delta = 0,
};

}  // namespace

// A FreeType face serves one thread at a time. Each call borrows one that is idle, and opens another on the same data
// only when all are busy, so that threads never wait while a glyph is loaded.
struct FontFace::State {
    // FT_New_Memory_Face does not copy the bytes, so `data` must stay unchanged for as long as a
    // face is open.
    std::string path, data;  // one of them
    int faceIndex = 0;
    // Written by ReadMetrics before the object is handed out and only read after that, which is
    // why the getters need no lock.
    double unitsPerEm = 0, ascent = 0, descent = 0, lineHeight = 0;
    uint32_t glyphCount = 0;
    bool needsInstructions = false;
    std::mutex lock;
    std::vector<FT_Face> idle;

    // This body runs before the members are destroyed, so the faces are closed while `data` still
    // exists. It reaches only idle faces; none may be in use by then.
    ~State() {
        std::lock_guard guard(libraryLock);
        for (FT_Face face : idle) FT_Done_Face(face);
    }

    FT_Face OpenFace() {
        std::lock_guard guard(libraryLock);
        FT_Face face = nullptr;
        if (!Library()) return nullptr;
        // An empty path means that the font is in `data`.
        const FT_Error error = path.empty()
                                   ? FT_New_Memory_Face(Library(), reinterpret_cast<const FT_Byte*>(data.data()),
                                                        static_cast<FT_Long>(data.size()), faceIndex, &face)
                                   : FT_New_Face(Library(), path.c_str(), faceIndex, &face);
        if (error != 0) return nullptr;
        // Without a Unicode table FreeType selects none.
        if (!face->charmap && face->num_charmaps > 0) FT_Set_Charmap(face, face->charmaps[0]);
        // Instructions need a size: with a pixel for each unit they shape the glyph and round nothing away.
        if (FT_IS_TRICKY(face)) FT_Set_Pixel_Sizes(face, 0, face->units_per_EM);
        return face;
    }

    FT_Face Take() {
        {
            std::lock_guard guard(lock);
            if (!idle.empty()) {
                FT_Face face = idle.back();
                idle.pop_back();
                return face;
            }
        }
        // `lock` is free again here, so other threads can take and return faces while this one
        // opens its own.
        return OpenFace();
    }

    // Faces stay open until the State goes: three calls at the same time can leave three of them
    // for later use.
    void Return(FT_Face face) {
        std::lock_guard guard(lock);
        idle.push_back(face);
    }

    // Gives `otherwise` when no face can be had. What `use` returns must not point into the face,
    // since another thread may load the next glyph as soon as it is back.
    template <class Result, class Use>
    Result With(Result otherwise, Use&& use) {
        FT_Face face = Take();
        if (!face) return otherwise;
        Result result = use(face);
        Return(face);
        return result;
    }

    // The face opened here goes to the idle ones, so the first call after it need not open
    // another.
    bool ReadMetrics() {
        return With(false, [&](FT_Face face) {
            if (!FT_IS_SCALABLE(face) || face->units_per_EM == 0) return false;
            unitsPerEm = face->units_per_EM;
            ascent = face->ascender;
            descent = face->descender;
            lineHeight = face->height;
            glyphCount = static_cast<uint32_t>(face->num_glyphs);
            needsInstructions = FT_IS_TRICKY(face);
            return true;
        });
    }
};

FontFace::FontFace() : state_(std::make_unique<State>()) {}
FontFace::~FontFace() = default;

// An empty path is refused before the metrics are read, since OpenFace would take it for a font in
// memory.
std::shared_ptr<FontFace> FontFace::Open(const FontFile& file) {
    std::shared_ptr<FontFace> result(new FontFace);
    result->state_->path = file.path;
    result->state_->faceIndex = file.faceIndex;
    return !file.path.empty() && result->state_->ReadMetrics() ? result : nullptr;
}

std::shared_ptr<FontFace> FontFace::FromMemory(std::string data, int faceIndex) {
    std::shared_ptr<FontFace> result(new FontFace);
    result->state_->data = std::move(data);
    result->state_->faceIndex = faceIndex;
    return result->state_->ReadMetrics() ? result : nullptr;
}

uint32_t FontFace::GlyphForCharacter(char32_t character) const {
    return state_->With(uint32_t{0}, [&](FT_Face face) {
        uint32_t glyph = FT_Get_Char_Index(face, character);
        const bool isSymbol = face->charmap && face->charmap->encoding == FT_ENCODING_MS_SYMBOL;
        // Symbol fonts often keep their signs from U+F000 on: when 0x41 has no glyph, 0xF041 is
        // tried. If that fails too, the result is 0, the glyph for missing characters.
        if (glyph == 0 && isSymbol && character < 0x100) glyph = FT_Get_Char_Index(face, 0xF000 + character);
        return glyph;
    });
}

uint32_t FontFace::GlyphForName(const std::string& name) const {
    return state_->With(uint32_t{0}, [&](FT_Face face) { return FT_Get_Name_Index(face, name.c_str()); });
}

// In font units. A failure gives 0, just as a glyph without width does.
double FontFace::Advance(uint32_t glyph) const {
    return state_->With(0.0, [&](FT_Face face) {
        FT_Fixed advance = 0;
        return FT_Get_Advance(face, glyph, kUnscaled, &advance) == 0 ? static_cast<double>(advance) : 0.0;
    });
}

bool FontFace::Outline(uint32_t glyph, GlyphOutline& outline, bool heavier) const {
    constexpr double kBoldStroke = 1 / 30.0;  // of the em
    outline.verbs.clear();
    outline.points.clear();
    // A glyph shaped by its instructions comes in 64ths of a pixel, and OpenFace has made a pixel
    // one unit.
    const double steps = state_->needsInstructions ? 64 : 1;  // to a font unit
    // For an em of 1000 and one step to a unit this is 33. A stem from 0 to 500 then grows to 533,
    // and moving it back by half the stroke leaves -16.5 to 516.5.
    const auto stroke = static_cast<FT_Pos>(heavier ? state_->unitsPerEm * steps * kBoldStroke : 0);
    const bool isRead = state_->With(false, [&](FT_Face face) {
        // FT_LOAD_NO_AUTOHINT keeps FreeType's own hinter from taking the place of the font's
        // instructions.
        const FT_Int32 flags = state_->needsInstructions ? FT_LOAD_NO_BITMAP | FT_LOAD_NO_AUTOHINT : kUnscaled;
        if (FT_Load_Glyph(face, glyph, flags) != 0 || face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return false;
        // This changes only the glyph slot, which the next FT_Load_Glyph fills anew, so nothing of
        // it stays with the returned face.
        if (heavier) FT_Outline_EmboldenXY(&face->glyph->outline, stroke, stroke);
        return FT_Outline_Decompose(&face->glyph->outline, &kOutlineSteps, &outline) == 0;
    });
    // A heavier glyph has grown to the right and upwards only.
    for (double& value : outline.points) value = (value - static_cast<double>(stroke) / 2) / steps;
    return isRead;
}

uint32_t FontFace::GlyphCount() const {
    return state_->glyphCount;
}
bool FontFace::NeedsInstructions() const {
    return state_->needsInstructions;
}
double FontFace::UnitsPerEm() const {
    return state_->unitsPerEm;
}
// Two hexadecimal digits for each byte, the high half first: 11 becomes "0B". Empty when the font
// has no OS/2 table.
std::string FontFace::Panose() const {
    return state_->With(std::string(), [](FT_Face face) {
        std::string digits;
        const auto* table = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
        for (size_t i = 0; table && i < std::size(table->panose); ++i) {
            for (const int half : {table->panose[i] >> 4, table->panose[i] & 15}) digits += "0123456789ABCDEF"[half];
        }
        return digits;
    });
}

double FontFace::Ascent() const {
    return state_->ascent;
}
double FontFace::Descent() const {
    return state_->descent;
}
double FontFace::LineHeight() const {
    return state_->lineHeight;
}

}  // namespace base
