/*
 * Turns a family name and style bits into file names that may hold the font, and tests for them in
 * folders. Both family lookups share one ranked list of candidates: the file of the wanted style,
 * then the plain face. FindSystemFontFile tries the Windows font folder before it asks the system;
 * FindFontInDirectories searches the given folders, then the trees below them. ReadWindowsFontFile
 * needs no candidates, as it starts from a file name and returns bytes.
 */
#include "engine/fonts/system/system_font_lookup.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "engine/data/builtin_fonts.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"

namespace tavro {
namespace {

// Families whose files are not named after them, by style.
constexpr struct {
    // The stems are indexed by the style bits, so their order is fixed: plain, bold, italic, both.
    // A style without a file of its own repeats another stem.
    std::string_view family, stems[4];
} kFamilyFiles[] = {
    {"Arial", {"arial", "arialbd", "ariali", "arialbi"}},
    {"Arial Narrow", {"arialn", "arialnb", "arialni", "arialnbi"}},
    {"Calibri", {"calibri", "calibrib", "calibrii", "calibriz"}},
    {"Cambria", {"cambria", "cambriab", "cambriai", "cambriaz"}},
    {"Comic Sans MS", {"comic", "comicbd", "comic", "comicbd"}},
    {"Courier New", {"cour", "courbd", "couri", "courbi"}},
    {"Georgia", {"georgia", "georgiab", "georgiai", "georgiaz"}},
    {"Tahoma", {"tahoma", "tahomabd", "tahoma", "tahomabd"}},
    {"Times New Roman", {"times", "timesbd", "timesi", "timesbi"}},
    {"Trebuchet MS", {"trebuc", "trebucbd", "trebucit", "trebucbi"}},
    {"Verdana", {"verdana", "verdanab", "verdanai", "verdanaz"}},
    {"Segoe UI", {"segoeui", "segoeuib", "segoeuii", "segoeuiz"}},
    {"Consolas", {"consola", "consolab", "consolai", "consolaz"}},
    {"Impact", {"impact", "impact", "impact", "impact"}},
};

// The TrueType spellings must stay in front, since kTrueTypeExtensions takes them as a prefix.
// Both cases are listed for file systems that tell them apart.
constexpr std::string_view kExtensions[] = {".ttf", ".TTF", ".otf", ".OTF", ".ttc", ".TTC"};
constexpr size_t kTrueTypeExtensions = 2;

// Names come out of documents too: none may lead out of its folder.
bool IsPlainFileName(std::string_view name) {
    // The explicit length 3 makes the zero byte part of the set; a plain literal would end before
    // it.
    return !name.empty() && name.find("..") == name.npos &&
           name.find_first_of(std::string_view("/\\\0", 3)) == name.npos;
}

// The files that may hold a family, the best first; each path is a file name without its extension.
std::vector<base::FontFile> Candidates(std::string_view family, int style) {
    // Other bits would index past the four stems.
    style &= kStyleBold | kStyleItalic;
    std::vector<base::FontFile> candidates;
    const auto add = [&](std::string_view stem, int bits) {
        candidates.push_back(
            {std::string(stem), 0, std::string(family), (bits & kStyleBold) != 0, (bits & kStyleItalic) != 0});
    };
    for (const auto& row : kFamilyFiles) {
        if (!base::EqualsNoCaseAsciiCStr(row.family, family)) continue;
        // Arial in bold gives "arialbd" marked bold, then "arial" marked plain. Where the style
        // shares the plain stem, only the plain entry is added.
        if (row.stems[style] != row.stems[0]) add(row.stems[style], style);
        add(row.stems[0], 0);
        return candidates;
    }
    // A family outside the table is guessed from its name: "Open Sans" becomes "opensans". The
    // style has no part in the guess, so the entry is marked plain.
    std::string stem = base::ToLowerAscii(family);
    std::erase(stem, ' ');
    if (IsPlainFileName(stem)) add(stem, 0);
    return candidates;
}

std::string ToUpperAscii(std::string text) {
    for (char& c : text) c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    return text;
}

base::FontFile FindInFolder(const std::string& folder, const std::vector<base::FontFile>& candidates,
                            std::span<const std::string_view> extensions) {
    if (folder.empty()) return {};
    // The candidate is the outermost loop, so a styled file with any extension wins over the plain
    // one. The stems are copied first because `file.path` is overwritten with each full path
    // tried.
    for (base::FontFile file : candidates) {
        const std::string stems[] = {file.path, ToUpperAscii(file.path)};
        for (std::string_view extension : extensions) {
            for (const std::string& stem : stems) {
                file.path = base::JoinPath(folder, stem + std::string(extension));
                if (base::FileExists(file.path)) return file;
            }
        }
    }
    return {};
}

base::FontFile FindBelowFolder(const std::string& folder, const std::vector<base::FontFile>& candidates) {
    namespace fs = std::filesystem;
    // `error` ends the walk, while a failed status query in `ignored` only skips that entry.
    std::error_code error, ignored;
    for (fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error), end;
         !error && entry != end; entry.increment(error)) {
        // The status of the link itself is asked for, so linked folders are not searched.
        if (!fs::is_directory(entry->symlink_status(ignored))) continue;
        base::FontFile file = FindInFolder(entry->path().string(), candidates, kExtensions);
        if (!file.path.empty()) return file;
    }
    return {};
}

// Empty when the variable is not set, as it is not on most desktops.
std::string FontsFolderUnder(const char* variable) {
    const char* root = std::getenv(variable);
    return root && *root ? base::JoinPath(root, "Fonts") : std::string();
}

}  // namespace

base::FontFile FindSystemFontFile(std::string_view family, int style) {
    if (family.empty()) return {};
    base::FontFile file = FindInFolder(FontsFolderUnder("WINDIR"), Candidates(family, style),
                                       std::span(kExtensions).first(kTrueTypeExtensions));
    if (!file.path.empty()) return file;
    constexpr bool kOnlyThisFamily = true;
    return base::FindSystemFont(family, style & kStyleBold, style & kStyleItalic, kOnlyThisFamily).value_or(file);
}

base::FontFile FindFontInDirectories(std::span<const std::string> directories, std::string_view family, int style) {
    const std::vector<base::FontFile> candidates = Candidates(family, style);
    base::FontFile file;
    for (const std::string& folder : directories) {
        // The first hit stays. All the folders are tried directly before any tree is walked, which
        // costs far more.
        if (file.path.empty()) file = FindInFolder(folder, candidates, kExtensions);
    }
    for (const std::string& folder : directories) {
        if (file.path.empty() && !candidates.empty()) file = FindBelowFolder(folder, candidates);
    }
    return file;
}

std::string ReadWindowsFontFile(std::string_view fileName) {
    if (!IsPlainFileName(fileName)) return {};
    const auto read = [](const std::string& path) { return base::ReadWholeFile(path).value_or(std::string()); };
    const std::string folder = FontsFolderUnder("SystemRoot");
    std::string data = folder.empty() ? std::string() : read(base::JoinPath(folder, fileName));
    if (!data.empty()) return data;
    for (const base::FontFile& file : base::ListSystemFonts()) {
        // A match that cannot be read leaves `data` empty, so a later file of the same name still
        // gets its turn.
        if (data.empty() && base::EqualsNoCaseAsciiCStr(base::FileName(file.path), fileName)) data = read(file.path);
    }
    return data.empty() ? std::string(LoadBuiltinFontFile(fileName)) : data;
}

}  // namespace tavro
