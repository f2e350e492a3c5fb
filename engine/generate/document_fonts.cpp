/*
 * Turns a request for a family, a file or a character into an entry of the document's font
 * records, and makes it the current font where the caller selects it. A record points by index to
 * a parsed program, and several records may share one program, for example a regular face and a
 * bold one made from it. Lookups go from known records and cached searches to files and then to
 * fonts inside the engine, and failures are remembered so that text with many odd characters does
 * not repeat them. Functions here pass indexes from 0 with -1 for none, while Select gives the id,
 * which is one more. Pointers from FontAt last only until the next font is added, because the
 * records lie in a vector.
 */
#include "engine/generate/document_fonts.h"

#include <algorithm>
#include <utility>

#include "engine/data/builtin_fonts.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/font_records.h"
#include "engine/fonts/sfnt/sfnt_font.h"
#include "engine/fonts/sfnt/sfnt_writer.h"
#include "engine/fonts/system/standard_fonts.h"
#include "engine/fonts/system/system_font_lookup.h"
#include "platform/base/files.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// These suffixes in a record's name are the only mark that a style is made up: FontOfFile appends
// them and MadeUpStyle looks for them.
constexpr char kSyntheticBold[] = "-SynBold", kSyntheticItalic[] = "-SynItal";

// The families to try first for the characters of a script.
constexpr struct {
    // Both ends belong to the range. The ranges do not overlap, so a character matches one row at
    // most, and its families are tried in the order given.
    char32_t first, last;
    const char* families[2];
} kScriptFamilies[] = {
    {0x0900, 0x0DFF, {"Nirmala UI", "Mangal"}},   {0x0E00, 0x0E7F, {"Leelawadee UI", "Tahoma"}},
    {0x1100, 0x11FF, {"Malgun Gothic", "Gulim"}}, {0x1200, 0x139F, {"Ebrima", "Nyala"}},
    {0x3040, 0x30FF, {"MS Gothic", "Yu Gothic"}}, {0x3130, 0x318F, {"Malgun Gothic", "Gulim"}},
    {0x4E00, 0x9FFF, {"MS Gothic", "Yu Gothic"}}, {0xA960, 0xA97F, {"Malgun Gothic", "Gulim"}},
    {0xAC00, 0xD7FF, {"Malgun Gothic", "Gulim"}},
};

// Tried in this order, both for the default fallback font and for styled text.
constexpr const char* kUsualFamilies[] = {"Arial", "Segoe UI", "Tahoma"};

// Null for any index out of range, so the -1 of a failed search can be passed straight in.
FontRecord* FontAt(TTavroPdfDoc& doc, int32_t index) {
    std::vector<FontRecord>& fonts = doc.fonts->fonts;
    return index >= 0 && static_cast<size_t>(index) < fonts.size() ? &fonts[static_cast<size_t>(index)] : nullptr;
}

// The index of the first record that matches, or -1. Functions that add fonts ask here first, to
// reuse a record instead of adding a twin.
template <class Matches>
int32_t FindFont(const TTavroPdfDoc& doc, Matches matches) {
    const std::vector<FontRecord>& fonts = doc.fonts->fonts;
    const auto found = std::find_if(fonts.begin(), fonts.end(), matches);
    return found == fonts.end() ? -1 : static_cast<int32_t>(found - fonts.begin());
}

int32_t AddFont(TTavroPdfDoc& doc, FontRecord font) {
    // The id is the index plus one, which leaves 0 free to mean failure. It must be taken before
    // the push, while the size is still the new font's index.
    font.id = static_cast<int32_t>(doc.fonts->fonts.size()) + 1;
    doc.fonts->fonts.push_back(std::move(font));
    return doc.fonts->fonts.back().id - 1;
}

// A font file in a PDF has a "glyf" or a "CFF " table. Text in a font of bitmaps, or in a variable one with a "CFF2"
// table, would be saved and show nothing.
bool HasEmbeddableOutlines(const TrueTypeFontInfo& program) {
    // The kind of outlines decides which table is needed: for CFF the parsed length tells,
    // otherwise the table directory is searched for "glyf".
    return program.isCff ? program.cffLength > 0 : SfntHasGlyf(SfntTables(program.fontData));
}

// Whether a program is bold, as its tables "head" and "OS/2" say.
bool IsBold(const TrueTypeFontInfo& program) {
    constexpr uint16_t kMacBold = 1, kBold = 1 << 5;
    return (program.macStyle & kMacBold) || (program.fsSelection & kBold);
}
bool IsItalic(const TrueTypeFontInfo& program) {
    constexpr uint16_t kMacItalic = 1 << 1, kItalic = 1, kOblique = 1 << 9;
    // A slant angle counts even when neither table sets its style bit.
    return (program.macStyle & kMacItalic) || (program.fsSelection & (kItalic | kOblique)) || program.italicAngle != 0;
}

// The index of the program with this key, which is read when the document doesn't have it yet; -1 when it can't be
// used.
template <class Read>
int32_t Program(TTavroPdfDoc& doc, const std::string& key, Read read) {
    std::deque<TrueTypeFontInfo>& programs = doc.fonts->programs;
    const std::u16string sourceKey = base::DecodeUtf8(key);
    const auto known =
        std::find_if(programs.begin(), programs.end(), [&](const auto& p) { return p.sourceKey == sourceKey; });
    // A known program returns before `read` is called, so a file or a built-in font is loaded once
    // however many records use it.
    if (known != programs.end()) return static_cast<int32_t>(known - programs.begin());
    TrueTypeFontInfo program;
    // A program that fails is not stored, so the same key would be read again; FontOfFoundFile
    // prevents that for files that were searched for.
    if (!ParseTrueTypeFont(read(), program) || !HasEmbeddableOutlines(program)) return -1;
    program.sourceKey = sourceKey;
    programs.push_back(std::move(program));
    return static_cast<int32_t>(programs.size()) - 1;
}

int32_t ProgramFont(TTavroPdfDoc& doc, int32_t program, const std::string& source, const std::string& suffix,
                    const std::string& file) {
    std::string name = base::EncodeUtf8(doc.fonts->programs[static_cast<size_t>(program)].postScriptName);
    // A program may lack a PostScript name; the file's stem or the built-in key then stands in, so
    // that the name is not just a suffix.
    if (name.empty()) name = source;
    name += suffix;
    // Program and full name together identify a record, so a regular face and its "-SynBold" twin
    // stay apart while sharing the program. Vertical records carry the same name as the level ones
    // and must be left out, or level text would be set from the top down.
    const int32_t known = FindFont(
        doc, [&](const FontRecord& f) { return f.programIndex == program && f.fontName == name && !f.vertical; });
    if (known >= 0) return known;
    FontRecord font;
    font.fontName = name;
    font.programIndex = program;
    font.fontFile = file;
    return AddFont(doc, std::move(font));
}

std::string FileStem(const std::string& path) {
    const std::string name = base::FileName(path);
    return name.substr(0, name.size() - base::Extension(name).size());
}

// `style` is what was asked for: a face that lacks it is made bold or slanted when text is drawn.
int32_t FontOfFile(TTavroPdfDoc& doc, const base::FontFile& file, int style) {
    // The upper half of the face index selects a named instance of a variable font, whose program draws only the
    // default instance.
    const auto face = static_cast<uint32_t>(file.faceIndex) & 0xFFFF;
    // A bold named instance still draws with the default outlines, so its bold flag does not count
    // and the weight is made up. Index 0x00030001 means face 1 and instance 3, which is not bold
    // here.
    const bool isBold = file.bold && file.faceIndex >> 16 == 0;
    // Each face of a collection is a program of its own: face 0 goes by the bare path, and face 2
    // by the path with "#2".
    const std::string key = face == 0 ? file.path : file.path + "#" + std::to_string(face);
    const int32_t program = Program(
        doc, key, [&] { return FontOfCollection(base::ReadWholeFile(file.path).value_or(std::string()), face); });
    if (program < 0) return -1;
    // Only what was asked for and is missing is made up. With style 0, as LoadFontFile passes it,
    // there is no suffix whatever the face looks like.
    std::string suffix;
    if (style & kStyleBold && !isBold) suffix += kSyntheticBold;
    if (style & kStyleItalic && !file.italic) suffix += kSyntheticItalic;
    return ProgramFont(doc, program, FileStem(file.path), suffix, file.path);
}

// A file that was searched for, and not named by the caller, is not read again once it has failed.
int32_t FontOfFoundFile(TTavroPdfDoc& doc, const base::FontFile& file, int style) {
    // An empty path is how a search says that it found nothing.
    if (file.path.empty() || doc.fonts->unusableFiles.contains(file.path)) return -1;
    const int32_t font = FontOfFile(doc, file, style);
    if (font < 0) doc.fonts->unusableFiles.insert(file.path);
    return font;
}

int32_t BuiltinFont(TTavroPdfDoc& doc, const std::string& family, int style) {
    // An empty key means that no built-in font fits. Unlike a file's face, a built-in one gets no
    // suffix, so no style is made up for it.
    const std::string key(PickBuiltinFontKey(family, style));
    if (key.empty()) return -1;
    const int32_t program = Program(doc, key, [&] { return std::string(LoadBuiltinFallbackFont(key)); });
    return program < 0 ? -1 : ProgramFont(doc, program, key, "", "");
}

int32_t FontOfFamily(TTavroPdfDoc& doc, const std::string& family, int style) {
    // The document's own directories win over the system, and the system over the engine. A later
    // step also runs when the earlier one found a file that could not be used.
    int32_t font = FontOfFoundFile(doc, FindFontInDirectories(doc.fonts->extraDirectories, family, style), style);
    if (font < 0) font = FontOfFoundFile(doc, FindFontFileCached(doc, family, style), style);
    return font < 0 ? BuiltinFont(doc, family, style) : font;
}

// The name of a family may mean anything: where there is a program, it knows.
int StyleOf(const TTavroPdfDoc& doc, const FontRecord& font) {
    // Without a program the name is all there is to go by.
    if (!font.HasProgram()) {
        return (ContainsIgnoreCase(font.fontName, {"bold", "black"}) ? kStyleBold : 0) |
               (SaysItalic(font.fontName) ? kStyleItalic : 0);
    }
    const TrueTypeFontInfo& program = doc.fonts->programs[static_cast<size_t>(font.programIndex)];
    // The suffix counts as well as the tables: a regular program drawn with made-up bold is bold
    // to the fallback search.
    const MadeUpStyle madeUp(font.fontName);
    return (madeUp.bold || IsBold(program) ? kStyleBold : 0) | (madeUp.italic || IsItalic(program) ? kStyleItalic : 0);
}

// Any font that has a character. Those that have helped out before come first, so that a text does not change its face
// from letter to letter.
int32_t AnyFontWith(TTavroPdfDoc& doc, char32_t character, int style) {
    FontRecords& records = *doc.fonts;
    // A font is taken only when its style is exactly the one wanted, so a bold font does not help
    // out in regular text.
    for (const int32_t font : records.fallbacks) {
        if (StyleOf(doc, *FontAt(doc, font)) == style && FontHasGlyph(doc, font, character)) return font;
    }
    // Unicode ends at 0x10FFFF, which fits in 21 bits, so the style can sit above bit 24 without
    // touching the character. U+1F600 with style 1 gives 0x0101F600.
    constexpr int kCharacterBits = 24;
    const char32_t key = character | static_cast<char32_t>(style) << kCharacterBits;
    // The entry starts at -1 and stays so when no font is found. A second request for the same
    // character and style then ends at once, without asking the system.
    const auto [known, isNew] = records.systemFonts.try_emplace(key, -1);
    if (isNew) {
        const std::optional<base::FontFile> file =
            base::FindSystemFontFor(character, "", style & kStyleBold, style & kStyleItalic);
        int32_t font = FontOfFoundFile(doc, file.value_or(base::FontFile()), style);
        // The first choice for an emoji is a font of coloured pictures. Another one may have its outline.
        for (const base::FontFile& other : base::ListSystemFontsWith(character)) {
            // FontHasGlyph is false for -1, so the search also goes on after a file that could not
            // be used. Once a font has the character, the files that remain are not opened.
            if (!FontHasGlyph(doc, font, character)) font = FontOfFoundFile(doc, other, style);
        }
        if (FontHasGlyph(doc, font, character)) known->second = font;
    }
    // Later characters try this font first, through the loop at the top.
    if (known->second >= 0) records.fallbacks.push_back(known->second);
    return known->second;
}

// `font` must be a valid index, as its record is read without a check. A size of 0 or less still
// becomes the drawing size, while the record keeps the size it had.
int32_t Select(TTavroPdfDoc& doc, int32_t font, double size) {
    doc.drawing->fontSize = size;
    SetFontRecordSize(doc, font, size);
    doc.fonts->current = font;
    return FontAt(doc, font)->id;
}

}  // namespace

uint32_t DescriptorFlags(const std::string& name, const TrueTypeFontInfo* program) {
    enum : uint32_t {
        kFixedPitch = 1,
        kSerif = 2,
        kSymbolic = 4,
        kNonsymbolic = 32,
        kItalic = 64,
        kForceBold = 0x40000
    };
    const bool isSymbolic = program ? program->isSymbolFont : ContainsIgnoreCase(name, {"symbol", "dingbat"});
    const bool isFixed = program ? program->isFixedPitch : ContainsIgnoreCase(name, {"courier", "mono", "consol"});
    // "MS Sans Serif" contains "serif" too, so "sans" has to rule that flag out.
    const bool isSans = ContainsIgnoreCase(name, {"sans"});
    uint32_t flags = isSymbolic ? kSymbolic : kNonsymbolic;
    if (isFixed) flags |= kFixedPitch;
    if (!isSans && ContainsIgnoreCase(name, {"times", "serif", "georgia", "roman"})) flags |= kSerif;
    // A slant that is made up appears only in the name, never in the program's tables.
    if (program ? IsItalic(*program) || MadeUpStyle(name).italic : SaysItalic(name)) flags |= kItalic;
    // This also matches the "-SynBold" suffix, so a weight that is made up sets the flag as well.
    if (ContainsIgnoreCase(name, {"bold"})) flags |= kForceBold;
    return flags;
}

// Works in two stages: a standard name that need not be embedded skips the search for a program,
// and anything else looks for one first. A standard name that is to be embedded but has no program
// falls back to its standard record; another name is reported.
int32_t SetFont(TTavroPdfDoc& doc, const std::string& name, int style, double size, bool embed) {
    constexpr int32_t kNotFoundCode = 352;
    constexpr uint32_t kNotFoundFlags = 0x2000000;
    if (!doc.isOpen) return 0;
    // Size and requested name are stored before the search, so they change even when the font is
    // not found.
    doc.drawing->fontSize = size;
    doc.fonts->requestedName = name;
    const std::string standardName = MapToBase14Name(name, style);
    const bool isStandard = IsBase14Name(standardName);
    int32_t font = isStandard && !embed ? -1 : FontOfFamily(doc, name, style);
    if (font >= 0) {
        // The record may be one that an earlier call received, so the latest choice holds for it.
        FontAt(doc, font)->embed = embed;
    } else if (isStandard) {
        font = AddStandardFont(doc, standardName);
    } else {
        doc.messages.ReportMessage(kNotFoundCode, kNotFoundFlags, "SetFont: Font \"" + name + "\" not found!");
        return -1;
    }
    FontAt(doc, font)->requestedName = name;
    return Select(doc, font, size);
}

int32_t LoadFontFile(TTavroPdfDoc& doc, const std::string& path, double size) {
    constexpr uint32_t kFileFlags = 0x10000000;
    if (!doc.isOpen) return 0;
    if (!base::FileExists(path)) {
        doc.messages.ReportMessage(0, kFileFlags, "Font file not found: " + path);
        return 0;
    }
    const std::string extension = base::Extension(path);
    // Type 1 files have their own loader and list, and do not go through Program.
    if (extension == ".pfb" || extension == ".pfa") return AddType1Font(doc, path, size);
    doc.drawing->fontSize = size;
    // Face 0 with no style wanted: the file is taken as it is. It does not pass through
    // FontOfFoundFile, so a file that failed before is tried again when the caller names it.
    const int32_t font = FontOfFile(doc, {path, 0, "", false, false}, 0);
    if (font < 0) {
        doc.messages.ReportMessage(0, kFileFlags, "Invalid or unsupported font: " + path);
        return 0;
    }
    return Select(doc, font, size);
}

int32_t AddType1Font(TTavroPdfDoc& doc, const std::string& path, double size) {
    std::optional<Type1FontInfo> info = LoadType1FontFile(path);
    if (!info) return 0;
    FontRecord font;
    font.fontName = info->fontName;
    font.fontFile = path;
    // The index is the size before the push, so these two lines must keep their order.
    font.type1Index = static_cast<int32_t>(doc.fonts->type1Fonts.size());
    doc.fonts->type1Fonts.push_back(std::move(*info));
    return Select(doc, AddFont(doc, std::move(font)), size);
}

int32_t SetVerticalFont(TTavroPdfDoc& doc, const std::string& family, int style, double size) {
    // This finds or adds the level record first, then makes a vertical twin that shares its
    // program. A closed document and an unknown family both end as null here.
    const FontRecord* level = doc.isOpen ? FontAt(doc, FontOfFamily(doc, family, style)) : nullptr;
    if (!level) return 0;
    const int32_t known = FindFont(doc, [&](const FontRecord& f) {
        return f.vertical && f.programIndex == level->programIndex && f.fontName == level->fontName;
    });
    if (known >= 0) return Select(doc, known, size);
    // Everything needed from `level` is copied before AddFont, whose push may move the records and
    // leave the pointer dangling.
    FontRecord font;
    font.fontName = level->fontName;
    font.fontFile = level->fontFile;
    font.programIndex = level->programIndex;
    font.vertical = font.embed = true;
    return Select(doc, AddFont(doc, std::move(font)), size);
}

int32_t SetCMapFont(TTavroPdfDoc& doc, const std::string& family, const std::string& cmapName, double size,
                    bool embed) {
    CMapFontRecord codes;
    codes.cmapName = cmapName;
    // A null CMap means that the name is not a known one; nothing has been added to the document
    // by then.
    codes.cmap = LoadCMap(cmapName);
    if (!doc.isOpen || !codes.cmap) return 0;
    // Family, CMap and embedding must all agree. The comparison uses requestedName because
    // fontName has lost its spaces.
    const int32_t known = FindFont(doc, [&](const FontRecord& f) {
        return f.cmapIndex >= 0 && f.requestedName == family && f.embed == embed &&
               doc.fonts->cmapFonts[static_cast<size_t>(f.cmapIndex)].cmapName == cmapName;
    });
    if (known >= 0) return Select(doc, known, size);
    codes.codesAreUtf16 = ContainsIgnoreCase(cmapName, {"-ucs2", "-utf16"});
    FontRecord font;
    font.fontName = font.requestedName = family;
    // "MS Gothic" becomes "MSGothic".
    std::erase(font.fontName, ' ');
    font.embed = embed;
    // The family may be missing, which leaves `codes` without a program and is no error. When it
    // is there, FontOfFamily gives only records with a program, so the index below is valid. CFF
    // programs are passed over here.
    const FontRecord* face = FontAt(doc, FontOfFamily(doc, family, 0));
    if (face && !doc.fonts->programs[static_cast<size_t>(face->programIndex)].isCff)
        codes.programIndex = face->programIndex;
    // Taken before the push, so that it is the index of the entry added next.
    font.cmapIndex = static_cast<int32_t>(doc.fonts->cmapFonts.size());
    doc.fonts->cmapFonts.push_back(std::move(codes));
    return Select(doc, AddFont(doc, std::move(font)), size);
}

int32_t FindFontRecord(const TTavroPdfDoc& doc, std::string_view fontName) {
    return FindFont(doc, [&](const FontRecord& font) { return font.fontName == fontName; });
}

void SetFontRecordSize(TTavroPdfDoc& doc, int32_t font, double size) {
    // An index out of range is ignored without a message.
    if (FontRecord* record = FontAt(doc, font); record && size > 0) record->size = size;
}

const base::FontFile& FindFontFileCached(TTavroPdfDoc& doc, const std::string& family, int style) {
    // The style is cut down to its bold and italic bits, so that other bits do not make separate
    // entries. A search that finds nothing is kept as well, and is not repeated.
    const auto [known, isNew] = doc.fonts->fileOfFamily.try_emplace({family, style & (kStyleBold | kStyleItalic)});
    if (isNew) known->second = FindSystemFontFile(family, style);
    return known->second;
}

int32_t AddStandardFont(TTavroPdfDoc& doc, const std::string& name) {
    // IsStandard keeps out a font with a program that happens to have the same name.
    const int32_t known = FindFont(doc, [&](const FontRecord& f) { return f.IsStandard() && f.fontName == name; });
    if (known >= 0) return known;
    FontRecord font;
    font.fontName = name;
    return AddFont(doc, std::move(font));
}

int32_t AddFontByFamily(TTavroPdfDoc& doc, const std::string& family, bool bold, bool italic) {
    return FontOfFamily(doc, family, (bold ? kStyleBold : 0) | (italic ? kStyleItalic : 0));
}

int32_t EnsureDefaultFallbackFont(TTavroPdfDoc& doc) {
    // A reference to the document's own field, so the first font found is kept and later calls
    // skip the search.
    int32_t& font = doc.fonts->defaultFallback;
    for (const char* family : kUsualFamilies) {
        if (font < 0) font = FontOfFoundFile(doc, FindFontFileCached(doc, family, 0), 0);
    }
    // Reached only when no usual family gave a usable file.
    if (font < 0) font = BuiltinFont(doc, "Arial", 0);
    return font;
}

int32_t TryFallbackFamily(TTavroPdfDoc& doc, const std::string& family, char32_t character, int style) {
    // The font stays in the records even when it lacks the character, so the next character finds
    // it there.
    const int32_t font = FontOfFoundFile(doc, FindFontFileCached(doc, family, style), style);
    return FontHasGlyph(doc, font, character) ? font : -1;
}

int32_t FallbackFontForScript(TTavroPdfDoc& doc, char32_t character) {
    if (FontHasGlyph(doc, doc.fonts->current, character)) return doc.fonts->current;
    const FontRecord* current = FontAt(doc, doc.fonts->current);
    // Without a current font, the search is for a regular face.
    const int style = current ? StyleOf(doc, *current) : 0;
    for (const auto& script : kScriptFamilies) {
        if (character < script.first || character > script.last) continue;
        for (const char* family : script.families) {
            if (const int32_t font = TryFallbackFamily(doc, family, character, style); font >= 0) return font;
        }
    }
    for (const char* family : kUsualFamilies) {
        // Regular text skips this loop, because EnsureDefaultFallbackFont goes through the same
        // families. For a bold U+0E01 the order is Leelawadee UI, Tahoma, then Arial, Segoe UI and
        // Tahoma, all bold, and last any font of the system.
        if (style == 0) break;
        if (const int32_t font = TryFallbackFamily(doc, family, character, style); font >= 0) return font;
    }
    // The default fallback font was looked up without a style, so styled text does not use it
    // here.
    if (const int32_t font = style ? -1 : EnsureDefaultFallbackFont(doc); FontHasGlyph(doc, font, character))
        return font;
    const int32_t font = AnyFontWith(doc, character, style);
    // The result is the current font again when nothing has the character, so it does not prove
    // that the glyph exists; FontHasGlyph tells.
    return font < 0 ? doc.fonts->current : font;
}

int32_t FontCoveringChar(TTavroPdfDoc& doc, char32_t character, int32_t font) {
    // FallbackFontForScript works from the current font, so `font` takes that place for the length
    // of the call. The old one must be put back, or the lookup would change the font of the text
    // that follows.
    const int32_t current = std::exchange(doc.fonts->current, font);
    const int32_t covering = FallbackFontForScript(doc, character);
    doc.fonts->current = current;
    return covering;
}

MadeUpStyle::MadeUpStyle(const std::string& fontName)
    : bold(fontName.find(kSyntheticBold) != fontName.npos), italic(fontName.find(kSyntheticItalic) != fontName.npos) {}

bool IsVerticalFont(const TTavroPdfDoc& doc, int32_t font) {
    // The index is not checked here, so it must be a valid one.
    const FontRecord& record = doc.fonts->fonts[static_cast<size_t>(font)];
    // A font with a CMap takes its direction from the CMap, whatever the record's own flag says.
    return record.cmapIndex < 0 ? record.vertical
                                : doc.fonts->cmapFonts[static_cast<size_t>(record.cmapIndex)].cmap->IsVertical();
}

bool FontHasGlyph(const TTavroPdfDoc& doc, int32_t font, char32_t character) {
    const FontRecords& records = *doc.fonts;
    if (font < 0 || static_cast<size_t>(font) >= records.fonts.size()) return false;
    const int32_t program = records.fonts[static_cast<size_t>(font)].programIndex;
    // Glyph 0 is the one for missing characters, so it counts as not having the character.
    return program >= 0 && records.programs[static_cast<size_t>(program)].GlyphForCharacter(character) != 0;
}

bool ClassifyFontName(const TTavroPdfDoc& doc, int32_t id, DocumentFontDescription& description) {
    const FontRecords& records = *doc.fonts;
    // Takes an id, from 1 up to and including the number of fonts. The description is left
    // untouched on failure.
    if (id < 1 || static_cast<size_t>(id) > records.fonts.size()) return false;
    const FontRecord& record = records.fonts[static_cast<size_t>(id - 1)];
    const TrueTypeFontInfo* program =
        record.HasProgram() ? &records.programs[static_cast<size_t>(record.programIndex)] : nullptr;
    // The record's name fills all three first, and the program then replaces what it knows: the
    // full name comes from its full name, else from its family name, else from the record.
    description.baseName = description.familyName = description.fullName = record.fontName;
    if (program && !program->familyName.empty()) {
        description.familyName = description.fullName = base::EncodeUtf8(program->familyName);
    }
    if (program && !program->fullName.empty()) description.fullName = base::EncodeUtf8(program->fullName);
    description.filePath = record.fontFile;
    description.descriptorFlags = DescriptorFlags(record.fontName, program);
    description.hasProgram = program != nullptr;
    description.embed = record.embed;
    return true;
}

}  // namespace tavro
