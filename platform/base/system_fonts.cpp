/*
 * Finds and lists the installed fonts through fontconfig. Searches build a pattern of wishes, let
 * fontconfig fill it in and pick the nearest font, and Describe copies the answer into a FontFile.
 * Two sets of fonts feed them: all that the system has, and a subset kept for good with only
 * TrueType and OpenType files. As a match gives the nearest font rather than none, callers that
 * need a certain family or character check the result again.
 */
#include "platform/base/system_fonts.h"

#include <fontconfig/fontconfig.h>

#include <fstream>
#include <set>

#include "platform/base/files.h"
#include "platform/base/numbers.h"

namespace base {
namespace {

struct PatternDeleter {
    void operator()(FcPattern* pattern) const { FcPatternDestroy(pattern); }
};
using Pattern = std::unique_ptr<FcPattern, PatternDeleter>;

// Read once for the life of the program: it takes some milliseconds, and fontconfig may be asked from any thread.
FcConfig* Configuration() {
    // Null when fontconfig cannot load its configuration; AllFonts then gives null too, and the
    // searches find nothing.
    static FcConfig* const configuration = FcInitLoadConfigAndFonts();
    return configuration;
}

const FcChar8* Bytes(const char* text) {
    return reinterpret_cast<const FcChar8*>(text);
}

Pattern NewPattern(std::string_view family, bool bold, bool italic, std::string_view language) {
    Pattern pattern(FcPatternCreate());
    // Fontconfig copies the string, so the temporary may go at the end of the line. It is needed
    // because a string_view need not end with a zero.
    if (!family.empty()) FcPatternAddString(pattern.get(), FC_FAMILY, Bytes(std::string(family).c_str()));
    if (!language.empty()) FcPatternAddString(pattern.get(), FC_LANG, Bytes(std::string(language).c_str()));
    FcPatternAddInteger(pattern.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(pattern.get(), FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    // Bitmap fonts have no outlines.
    FcPatternAddBool(pattern.get(), FC_OUTLINE, FcTrue);
    // In a match these are wishes and not filters: a coloured font can still come back when
    // nothing else fits better.
    FcPatternAddBool(pattern.get(), FC_COLOR, FcFalse);
    return pattern;
}

FcFontSet* AllFonts() {
    // The set belongs to the configuration and must not be destroyed by callers.
    return Configuration() ? FcConfigGetFonts(Configuration(), FcSetSystem) : nullptr;
}

// Whether a font file is TrueType or OpenType, by its name, since fontconfig calls the format of a packed web font
// "TrueType" too.
bool IsSfntFile(FcPattern* font) {
    FcChar8* path = nullptr;
    if (FcPatternGetString(font, FC_FILE, 0, &path) != FcResultMatch) return false;
    const std::string extension = Extension(reinterpret_cast<char*>(path));
    return extension == ".ttf" || extension == ".otf" || extension == ".ttc" || extension == ".otc";
}

// Many families are installed as Type 1, web or bitmap fonts as well, and fontconfig takes whichever it finds.
FcFontSet* SfntFonts() {
    // Built at the first call and never freed, so its patterns can be used without a lock or a
    // copy. It is empty, not null, when there are no fonts.
    static FcFontSet* const chosen = [] {
        FcFontSet *all = AllFonts(), *fonts = FcFontSetCreate();
        for (int i = 0; all && i < all->nfont; ++i) {
            if (!IsSfntFile(all->fonts[i])) continue;
            // FcFontSetAdd takes over a reference instead of adding one, so the pattern needs
            // another for this second set.
            FcPatternReference(all->fonts[i]);
            FcFontSetAdd(fonts, all->fonts[i]);
        }
        return fonts;
    }();
    return chosen;
}

// Picks the nearest font of a set, or null when the set is missing or empty. The result is a new
// pattern that the caller owns; it joins the font's properties with what the configuration adds.
Pattern Match(FcPattern* wanted, FcFontSet* fonts) {
    if (!fonts || fonts->nfont == 0) return nullptr;
    // Matching expects both substitutions to have been made: the first applies the user's rules,
    // such as aliases of families, the second fills in what is still open. Both change `wanted`.
    FcConfigSubstitute(Configuration(), wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result;
    return Pattern(FcFontSetMatch(Configuration(), &fonts, 1, wanted, &result));
}

// A font has its family's name in several languages; the English one comes first.
std::string FamilyName(FcPattern* font) {
    FcChar8 *name = nullptr, *language = nullptr;
    // The lists of names and of their languages run side by side, so the index of "en" is also
    // that of the English name.
    for (int i = 0; FcPatternGetString(font, FC_FAMILYLANG, i, &language) == FcResultMatch; ++i) {
        const bool isEnglish = std::string_view(reinterpret_cast<char*>(language)) == "en";
        if (isEnglish && FcPatternGetString(font, FC_FAMILY, i, &name) == FcResultMatch) {
            return reinterpret_cast<char*>(name);
        }
    }
    // Without an English name the first one serves, and an empty string when the font has none.
    return FcPatternGetString(font, FC_FAMILY, 0, &name) == FcResultMatch ? reinterpret_cast<char*>(name) : "";
}

// Compares with each name of the font, so a family asked for by its Japanese name is found as
// well.
bool HasFamily(FcPattern* font, std::string_view family) {
    FcChar8* name = nullptr;
    for (int i = 0; FcPatternGetString(font, FC_FAMILY, i, &name) == FcResultMatch; ++i) {
        if (EqualsNoCaseAsciiCStr(reinterpret_cast<char*>(name), family)) return true;
    }
    return false;
}

bool HasCharacter(FcPattern* font, char32_t character) {
    // Stays the property of the pattern and must not be destroyed here.
    FcCharSet* covered = nullptr;
    return FcPatternGetCharSet(font, FC_CHARSET, 0, &covered) == FcResultMatch && FcCharSetHasChar(covered, character);
}

// Far quicker than a match, which counts in a text of thousands of characters that no font has.
bool AnyFontHas(const FcFontSet* fonts, char32_t character) {
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        if (HasCharacter(fonts->fonts[i], character)) return true;
    }
    return false;
}

// Whether a font has plain outlines, not coloured pictures, nor the "CFF2" table of many variable fonts.
bool HasPlainOutlines(FcPattern* font) {
    // These defaults stand for properties that the font does not state.
    FcBool isOutline = FcTrue, isColoured = FcFalse, isVariable = FcFalse;
    FcPatternGetBool(font, FC_OUTLINE, 0, &isOutline);
    FcPatternGetBool(font, FC_COLOR, 0, &isColoured);
    FcPatternGetBool(font, FC_VARIABLE, 0, &isVariable);
    FcChar8 *path = nullptr, *format = nullptr;
    FcPatternGetString(font, FC_FONTFORMAT, 0, &format);
    // A variable font in TrueType format keeps its outlines in another table. One of another or an
    // unknown format has to be looked into.
    const bool mayBeCff2 = isVariable && (!format || std::string_view(reinterpret_cast<char*>(format)) != "TrueType");
    if (!isOutline || isColoured) return false;
    if (!mayBeCff2 || FcPatternGetString(font, FC_FILE, 0, &path) != FcResultMatch) return true;
    // The directory has 12 bytes of header and 16 for each table, so 1024 bytes hold (1024 - 12) /
    // 16, that is 63 tables.
    constexpr size_t kTableDirectory = 1024;
    std::string head(kTableDirectory, '\0');
    // A short file leaves zeros at the end, and one that cannot be opened leaves nothing but
    // zeros. The tag is not found in those, so such a font counts as plain.
    std::ifstream(reinterpret_cast<char*>(path), std::ios::binary).read(head.data(), kTableDirectory);
    return head.find("CFF2") == head.npos;
}

std::optional<FontFile> Describe(FcPattern* font) {
    FcChar8* path = nullptr;
    if (!font || FcPatternGetString(font, FC_FILE, 0, &path) != FcResultMatch) return std::nullopt;
    // Taken when the font does not state them, so it then counts as neither bold nor italic.
    int weight = FC_WEIGHT_REGULAR, slant = FC_SLANT_ROMAN;
    FontFile file;
    file.path = reinterpret_cast<char*>(path);
    file.family = FamilyName(font);
    FcPatternGetInteger(font, FC_INDEX, 0, &file.faceIndex);
    FcPatternGetInteger(font, FC_WEIGHT, 0, &weight);
    FcPatternGetInteger(font, FC_SLANT, 0, &slant);
    // Semi-bold, 180, counts as bold, and medium, 100, does not. The slant below takes in oblique,
    // 110, as well as italic, 100.
    file.bold = weight >= FC_WEIGHT_DEMIBOLD;
    file.italic = slant >= FC_SLANT_ITALIC;
    // For a family without such a face, fontconfig says how to make it of the plain one.
    FcBool embolden = FcFalse;
    FcMatrix* matrix = nullptr;
    // The weight may already claim the style that is to be made, but the file holds only the plain
    // letters. False tells the caller that the boldness is missing.
    if (FcPatternGetBool(font, FC_EMBOLDEN, 0, &embolden) == FcResultMatch && embolden) file.bold = false;
    // A matrix with an xy part slants upright letters, so the face itself is not italic.
    if (FcPatternGetMatrix(font, FC_MATRIX, 0, &matrix) == FcResultMatch && matrix->xy != 0) file.italic = false;
    return file;
}

}  // namespace

std::optional<FontFile> FindSystemFont(std::string_view family, bool bold, bool italic, bool exact,
                                       std::string_view language) {
    const Pattern found = Match(NewPattern(family, bold, italic, language).get(), exact ? SfntFonts() : AllFonts());
    // A match for a missing family is some other font, which this test turns into no result. Only
    // the name is tested: the face may still lack the bold or italic that was asked for.
    if (!found || (exact && !HasFamily(found.get(), family))) return std::nullopt;
    return Describe(found.get());
}

std::optional<FontFile> FindSystemFontFor(char32_t character, std::string_view family, bool bold, bool italic,
                                          std::string_view language) {
    // The larger set is tried only when no TrueType or OpenType font has the character, and
    // without any font that has it the slow match is spared.
    FcFontSet* fonts = SfntFonts();
    if (!AnyFontHas(fonts, character)) fonts = AllFonts();
    if (!AnyFontHas(fonts, character)) return std::nullopt;
    const Pattern wanted = NewPattern(family, bold, italic, language);
    FcCharSet* characters = FcCharSetCreate();
    FcCharSetAddChar(characters, character);
    FcPatternAddCharSet(wanted.get(), FC_CHARSET, characters);  // weighs more than the family
    // The pattern holds its own reference by now.
    FcCharSetDestroy(characters);
    const Pattern found = Match(wanted.get(), fonts);
    // Even the strong wish for the character is no promise, so the found font is asked once more.
    return found && HasCharacter(found.get(), character) ? Describe(found.get()) : std::nullopt;
}

std::vector<FontFile> ListSystemFontsWith(char32_t character) {
    std::vector<FontFile> result;
    const FcFontSet* fonts = SfntFonts();
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        if (!HasCharacter(fonts->fonts[i], character)) continue;
        if (std::optional<FontFile> file = Describe(fonts->fonts[i])) result.push_back(std::move(*file));
    }
    return result;
}

std::vector<std::string> ListTextFamilies() {
    // Keeps the names sorted and once each: the regular, bold and italic files of a family give
    // one entry.
    std::set<std::string> families;
    const FcFontSet* fonts = SfntFonts();
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        if (HasPlainOutlines(fonts->fonts[i])) families.insert(FamilyName(fonts->fonts[i]));
    }
    // FamilyName gives an empty string for fonts without a name, which nobody could choose.
    families.erase("");
    return {families.begin(), families.end()};
}

// Unlike the other lists this one takes outline fonts of every file format.
std::vector<FontFile> ListSystemFonts() {
    std::vector<FontFile> result;
    if (!Configuration()) return result;
    const Pattern wanted(FcPatternCreate());
    FcPatternAddBool(wanted.get(), FC_OUTLINE, FcTrue);
    FcObjectSet* properties = FcObjectSetCreate();
    // The listed patterns carry these properties and no others, and they are the ones that
    // Describe reads from a font. Without FC_WEIGHT, for instance, every font would come out as
    // not bold.
    for (const char* name : {FC_FILE, FC_INDEX, FC_FAMILY, FC_FAMILYLANG, FC_WEIGHT, FC_SLANT}) {
        FcObjectSetAdd(properties, name);
    }
    FcFontSet* fonts = FcFontList(Configuration(), wanted.get(), properties);
    FcObjectSetDestroy(properties);
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        if (auto file = Describe(fonts->fonts[i])) result.push_back(std::move(*file));
    }
    // This set was made for the caller, unlike that of AllFonts. Describe has copied the strings,
    // so it can go.
    if (fonts) FcFontSetDestroy(fonts);
    return result;
}

}  // namespace base
