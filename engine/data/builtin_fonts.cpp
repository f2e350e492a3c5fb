/*
 * Maps font names, keys and file names to the font programs packed into the engine. A family name
 * is first normalized, then matched with a style to give a key, and the key leads to the packed
 * file; a file name skips the first two steps. All lookups go through one table, and an unknown
 * name ends in an empty result, not an error.
 */
#include "engine/data/builtin_fonts.h"

#include "engine/data/packed_data.h"
#include "platform/base/numbers.h"
#include "platform/base/text_fields.h"

namespace tavro {
namespace {

// The style combines kStyleBold and kStyleItalic, so 3 is bold italic.
struct Program {
    std::string_view family;
    int style;
    std::string_view key, fileName, packedName;
};

// Families are compared exactly with normalized names, so they must be in lower case here.
constexpr Program kPrograms[] = {
    {"arial", 0, "TAVRO_FNT_ARIAL", "arial.ttf", "font/LiberationSans-Regular"},
    {"arial", 1, "TAVRO_FNT_ARIALBD", "arialbd.ttf", "font/LiberationSans-Bold"},
    {"arial", 2, "TAVRO_FNT_ARIALI", "ariali.ttf", "font/LiberationSans-Italic"},
    {"arial", 3, "TAVRO_FNT_ARIALBI", "arialbi.ttf", "font/LiberationSans-BoldItalic"},
    {"times new roman", 0, "TAVRO_FNT_TIMES", "times.ttf", "font/LiberationSerif-Regular"},
    {"times new roman", 1, "TAVRO_FNT_TIMESBD", "timesbd.ttf", "font/LiberationSerif-Bold"},
    {"times new roman", 2, "TAVRO_FNT_TIMESI", "timesi.ttf", "font/LiberationSerif-Italic"},
    {"times new roman", 3, "TAVRO_FNT_TIMESBI", "timesbi.ttf", "font/LiberationSerif-BoldItalic"},
    {"courier new", 0, "TAVRO_FNT_COUR", "cour.ttf", "font/LiberationMono-Regular"},
    {"courier new", 1, "TAVRO_FNT_COURBD", "courbd.ttf", "font/LiberationMono-Bold"},
    {"courier new", 2, "TAVRO_FNT_COURI", "couri.ttf", "font/LiberationMono-Italic"},
    {"courier new", 3, "TAVRO_FNT_COURBI", "courbi.ttf", "font/LiberationMono-BoldItalic"},
    {"calibri", 0, "TAVRO_FNT_CALIBRI", "calibri.ttf", "font/Carlito-Regular"},
    {"calibri", 1, "TAVRO_FNT_CALIBRIB", "calibrib.ttf", "font/Carlito-Bold"},
    {"calibri", 2, "TAVRO_FNT_CALIBRII", "calibrii.ttf", "font/Carlito-Italic"},
    {"calibri", 3, "TAVRO_FNT_CALIBRIZ", "calibriz.ttf", "font/Carlito-BoldItalic"},
};

// Applied once, after lowering the case and cutting off style words. An alias must therefore be in
// lower case and lead directly to a family of kPrograms, not to another alias.
constexpr struct {
    std::string_view alias, family;
} kAliases[] = {
    {"helvetica", "arial"},
    {"arial mt", "arial"},
    {"arialmt", "arial"},
    {"times", "times new roman"},
    {"timesnewroman", "times new roman"},
    {"times roman", "times new roman"},
    {"timesnewromanpsmt", "times new roman"},
    {"timesnewromanps", "times new roman"},
    {"courier", "courier new"},
    {"couriernew", "courier new"},
    {"courier std", "courier new"},
};

}  // namespace

// "Helvetica-BoldOblique" becomes "arial" and adds both style bits. "Times-Roman" becomes "times
// new roman" and adds none. A suffix without a known style word stays part of the name.
std::string NormalizeFontName(std::string_view name, int& style) {
    std::string family = base::ToLowerAscii(base::TrimString(name));
    if (const size_t dash = family.find('-'); dash != std::string::npos) {
        const std::string_view suffix = std::string_view(family).substr(dash + 1);
        auto has = [&](std::string_view word) { return suffix.find(word) != std::string_view::npos; };
        const int found = (has("bold") ? kStyleBold : 0) | (has("italic") || has("oblique") ? kStyleItalic : 0);
        // The suffix is a view into family, so it must not be read after this line shortens the
        // string.
        if (found || suffix == "roman") family.resize(dash);
        // Styles are only added: a "-Roman" name does not clear bits that the caller has set.
        style |= found;
    }
    for (const auto& row : kAliases) {
        if (family == row.alias) return std::string(row.family);
    }
    return family;
}

std::string_view PickBuiltinFontKey(std::string_view family, int style) {
    // Other bits would keep the style from matching a row. What the name itself says is added
    // afterwards, so "Arial-Bold" with italic gives style 3.
    style &= kStyleBold | kStyleItalic;
    const std::string name = NormalizeFontName(family, style);
    std::string_view regular;
    for (const Program& program : kPrograms) {
        if (program.family != name) continue;
        if (program.style == style) return program.key;
        // Kept as the answer for a family that lacks the wanted style.
        if (program.style == 0) regular = program.key;
    }
    return regular;
}

// An empty key, which PickBuiltinFontKey gives for an unknown family, matches no row and so yields
// an empty view.
std::string_view LoadBuiltinFallbackFont(std::string_view key) {
    for (const Program& program : kPrograms) {
        if (base::EqualsNoCaseAsciiCStr(program.key, key)) return PackedFile(program.packedName);
    }
    return {};
}

std::string_view LoadBuiltinFont(std::string_view family, int style) {
    return LoadBuiltinFallbackFont(PickBuiltinFontKey(family, style));
}

std::string_view LoadBuiltinFontFile(std::string_view path) {
    // Without a separator find_last_of gives npos, and adding 1 wraps to 0, so the whole path is
    // the name.
    const std::string_view name = path.substr(path.find_last_of("\\/:") + 1);
    for (const Program& program : kPrograms) {
        if (base::EqualsNoCaseAsciiCStr(program.fileName, name)) return PackedFile(program.packedName);
    }
    return {};
}

}  // namespace tavro
