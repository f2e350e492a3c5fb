/*
 * Keeps the places in documents, the recent files, a longer list of opened files and the window's
 * placement in the settings. Places and the placement are numbers joined by spaces, which are
 * checked on reading, as the text may hold anything. The longer list decides which places survive:
 * RememberOpenedFile returns it, and PruneDocStates deletes the places of files that aren't in the
 * list it is given. Each function that honours IsNoState asks it by itself; those that rewrite or
 * clear whole lists don't.
 */
#include "app/shell/settings/remembered.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "app/shell/paths.h"
#include "app/shell/settings/settings.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

constexpr char16_t kDocuments[] = u"Docs", kOpenedFiles[] = u"OpenedFiles";
constexpr size_t kRecentFiles = 10;

// Gives Recent00 to Recent09. There is room for one digit only, so kRecentFiles can't go above 10.
std::u16string RecentName(size_t index) {
    return u"Recent0" + std::u16string(1, static_cast<char16_t>(u'0' + index));
}

// One bad part makes the whole result empty, so that later numbers can't move into the wrong
// position. The limit of 1e9 keeps the callers' casts to 32-bit integers in range.
std::vector<double> Numbers(const std::u16string& text) {
    std::vector<double> numbers;
    const std::string bytes = base::EncodeUtf8(text);
    for (size_t begin = 0; begin < bytes.size();) {
        const size_t end = std::min(bytes.find(' ', begin), bytes.size());
        const auto number = base::ParseReal(std::string_view(bytes).substr(begin, end - begin));
        if (!number || !std::isfinite(*number) || std::abs(*number) > 1e9) return {};
        numbers.push_back(*number);
        begin = end + 1;
    }
    return numbers;
}

std::u16string Joined(const std::vector<std::string>& parts) {
    std::string text;
    for (const std::string& part : parts) text += (text.empty() ? "" : " ") + part;
    return base::DecodeUtf8(text);
}

}  // namespace

// The environment is read at the first call; the answer then holds for the whole run.
bool IsNoState() {
    static const bool set = std::getenv("TR_NOSTATE") != nullptr;
    return set;
}

// Page, zoom and rotation are required, while the other numbers may be missing and keep their
// defaults. "3 1.2500 90" is page 3 at 125 % with a quarter turn.
std::optional<DocumentPlace> LoadDocState(const std::u16string& path) {
    if (IsNoState()) return {};
    const std::vector<double> numbers = Numbers(ReadSettingString(kDocuments, path, {}));
    if (numbers.size() < 3 || numbers[0] < 1 || numbers[1] < 0.05 || numbers[1] > 10) return {};
    DocumentPlace place{static_cast<int32_t>(numbers[0]), static_cast<float>(numbers[1]), 0, 0};
    // Brings any angle to 0, 90, 180 or 270: -90 becomes 270, and 100 becomes 90. The added 360 is
    // needed because % keeps the sign.
    place.rotation = (static_cast<int32_t>(numbers[2]) % 360 + 360) % 360 / 90 * 90;
    if (numbers.size() > 3) place.intoPage = static_cast<float>(std::clamp(numbers[3], -1000.0, 1.0));
    if (numbers.size() > 4 && numbers[4] > 0) place.fit = numbers[4] > 1 ? Fit::Page : Fit::Width;
    if (numbers.size() > 5) place.acrossPage = static_cast<float>(std::clamp(numbers[5], -10.0, 10.0));
    return place;
}

void WriteDocState(const std::u16string& path, const DocumentPlace& place) {
    if (path.empty() || IsNoState()) return;
    // 0 is no fit, 1 the width and 2 the page, as LoadDocState reads them.
    const int fit = !place.fit ? 0 : place.fit == Fit::Width ? 1 : 2;
    std::vector<std::string> numbers = {base::FormatInt(place.page), base::FormatFixed(place.zoom, 4),
                                        base::FormatInt(place.rotation), base::FormatFixed(place.intoPage, 5),
                                        base::FormatInt(fit)};
    // Numbers are known by their position alone, so the one that can be left out has to be the
    // last.
    if (place.acrossPage) numbers.push_back(base::FormatFixed(*place.acrossPage, 5));
    WriteSettingString(kDocuments, path, Joined(numbers));
}

// Names are compared as exact text, so the files have to be spelt as they were for WriteDocState.
// An empty list deletes every place.
void PruneDocStates(const std::vector<std::u16string>& files) {
    SettingsGroup places(kDocuments);
    for (const std::u16string& name : places.Names()) {
        if (!std::ranges::count(files, name)) places.Delete(name);
    }
}

std::vector<std::u16string> ReadRecentFiles() {
    const SettingsGroup settings;
    std::vector<std::u16string> files;
    for (size_t i = 0; i < kRecentFiles; ++i) {
        std::u16string path;
        // Empty or missing entries are skipped, so a gap doesn't end the list.
        if (settings.ReadString(RecentName(i), path) && !path.empty()) files.push_back(PathFromSettings(path));
    }
    return files;
}

void WriteRecentFiles(const std::vector<std::u16string>& files) {
    // One group for all the entries saves once, when it goes out of scope, and not after each of
    // them.
    SettingsGroup settings;
    for (size_t i = 0; i < kRecentFiles; ++i) {
        if (i < files.size()) {
            settings.WriteString(RecentName(i), PathForSettings(files[i]));
        } else {
            // Without this, a shorter list would leave old files behind it.
            settings.Delete(RecentName(i));
        }
    }
}

void AddRecentFile(const std::u16string& path) {
    if (IsNoState() || IsMadeByProgram(path)) return;
    std::vector<std::u16string> files = ReadRecentFiles();
    // Another spelling of the same file goes too, so that the file moves to the front instead of
    // being listed twice.
    std::erase_if(files, [&](const std::u16string& file) { return SameFile(file, path); });
    files.insert(files.begin(), path);
    files.resize(std::min(files.size(), kRecentFiles));
    WriteRecentFiles(files);
}

// Puts the path first and keeps the others in their order, up to 200 in all; the oldest drop out.
// Unlike AddRecentFile it compares the text of the paths, as PruneDocStates does.
std::vector<std::u16string> RememberOpenedFile(const std::u16string& path) {
    constexpr size_t kMostFiles = 200;
    if (IsNoState()) return {};
    std::vector<std::u16string> files{path};
    for (const std::u16string& kept : ReadSettingStringList(kOpenedFiles)) {
        const std::u16string file = PathFromSettings(kept);
        if (file != path && files.size() < kMostFiles) files.push_back(file);
    }
    std::vector<std::u16string> kept;
    for (const std::u16string& file : files) kept.push_back(PathForSettings(file));
    WriteSettingStringList(kOpenedFiles, kept);
    return files;
}

// Writing empty lists clears the entries, and this works with TR_NOSTATE set, too.
void ForgetFiles() {
    WriteRecentFiles({});
    WriteSettingStringList(kOpenedFiles, {});
    PruneDocStates({});
}

std::optional<int> RestoreWindowPlacement(HWND window) {
    if (IsNoState()) return {};
    const std::vector<double> numbers = Numbers(ReadSettingString(u"Window", {}));
    // SaveWindowPlacement writes four edges and whether the window is maximised; any other count
    // is not a placement.
    if (numbers.size() != 5) return {};
    const auto number = [&](size_t i) { return static_cast<LONG>(numbers[i]); };
    RECT rect{number(0), number(1), number(2), number(3)};
    // Also turns down a rectangle whose edges are swapped, as its width or height is negative.
    if (rect.right - rect.left < 200 || rect.bottom - rect.top < 150) return {};
    // Asked before the rectangle is moved: one that touches no monitor is dropped, not brought
    // back.
    if (!MonitorFromRect(&rect, MONITOR_DEFAULTTONULL)) return {};
    FitIntoWorkArea(&rect);  // the monitor may be another one now
    WINDOWPLACEMENT placement;
    placement.rcNormalPosition = rect;
    placement.showCmd = number(4) ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
    if (!SetWindowPlacement(window, &placement)) return {};
    return static_cast<int>(placement.showCmd);
}

// The rectangle is restored as the window's normal position, so for a maximised window it has to
// be the one it returns to.
void SaveWindowPlacement(const RECT& rect, bool isMaximized) {
    if (IsNoState()) return;
    WriteSettingString(u"Window",
                       Joined({base::FormatInt(rect.left), base::FormatInt(rect.top), base::FormatInt(rect.right),
                               base::FormatInt(rect.bottom), base::FormatInt(isMaximized)}));
}

}  // namespace rireriredor
