/*
 * Reads and writes typed values in the desktop's settings store. SettingsGroup stands for one
 * group there, notes whether anything was changed and saves when it is destroyed. The free
 * functions make a group for a single call, so each write by them is saved at once; many values
 * are better written through one group. On top of these are settings with rules of their own: the
 * hidden items of the quick-access bar, the theme, and the bookmarks, which are kept by a hash of
 * the document's path.
 */
#include "app/shell/settings/settings.h"

#include <algorithm>
#include <charconv>

#include "app/shell/paths.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/settings.h"

namespace rireriredor {
namespace {

constexpr char16_t kOwnSettings[] = u"Software\\RirerIredor";
constexpr char16_t kBookmarks[] = u"ReadingBookmarks";
constexpr int32_t kQatItems = 9;
// One bit for each item, item 0 lowest: until the user chooses otherwise, items 6, 7 and 8 are
// hidden.
constexpr int32_t kQatHiddenAtFirst = 0b111000000;
constexpr int32_t kColourBits = 0xFFFFFF;
constexpr int32_t kFirstCustomColour = 0x0047CB;

// A value of another type counts as missing. The variable is changed only on success, which lets
// callers put their default in it beforehand.
template <class T>
bool Read(const std::u16string& group, const std::u16string& name, T& value) {
    std::optional<desktop::SettingValue> stored = desktop::ReadSetting(group, name);
    T* typed = stored ? std::get_if<T>(&*stored) : nullptr;
    if (typed) value = std::move(*typed);
    return typed;
}

}  // namespace

// An empty subject is the reader's own group; "Docs" is the group of that name below it.
SettingsGroup::SettingsGroup(const std::u16string& subject)
    : path_(subject.empty() ? kOwnSettings : kOwnSettings + (u"\\" + subject)) {}

// A group that was only read saves nothing. A failure to save can't be reported from here.
SettingsGroup::~SettingsGroup() {
    if (changed_) desktop::SaveSettings();
}

bool SettingsGroup::ReadString(const std::u16string& name, std::u16string& text) const {
    return Read(path_, name, text);
}

// Yes and no are numbers too, as which earlier versions kept them.
bool SettingsGroup::ReadNumber(const std::u16string& name, int32_t& value) const {
    // Read wants the exact type, so both are tried. A stored yes gives 1, and the variable stays
    // as it is if neither is found.
    bool yes = false;
    if (!Read(path_, name, yes)) return Read(path_, name, value);
    value = yes;
    return true;
}

bool SettingsGroup::ReadStrings(const std::u16string& name, std::vector<std::u16string>& list) const {
    return Read(path_, name, list);
}

// Can be defined here because it is private and used only by the four public methods below. It
// counts as a change even if the value is the same as before.
template <class T>
void SettingsGroup::Write(const std::u16string& name, const T& value) {
    desktop::WriteSetting(path_, name, value);
    changed_ = true;
}

void SettingsGroup::WriteString(const std::u16string& name, const std::u16string& text) {
    Write(name, text);
}

void SettingsGroup::WriteBool(const std::u16string& name, bool value) {
    Write(name, value);
}

void SettingsGroup::WriteNumber(const std::u16string& name, int32_t value) {
    Write(name, value);
}

void SettingsGroup::WriteStrings(const std::u16string& name, const std::vector<std::u16string>& list) {
    Write(name, list);
}

void SettingsGroup::Delete(const std::u16string& name) {
    desktop::RemoveSetting(path_, name);
    // Without this the removal wouldn't be saved by the destructor.
    changed_ = true;
}

std::vector<std::u16string> SettingsGroup::Names() const {
    return desktop::SettingNames(path_);
}

// Goes through ReadNumber, which takes stored booleans as well as numbers; any number but 0 is
// yes.
bool ReadSettingBool(const std::u16string& name, bool otherwise) {
    return ReadSettingDword(name, otherwise) != 0;
}

void WriteSettingBool(const std::u16string& name, bool value) {
    SettingsGroup().WriteBool(name, value);
}

int32_t ReadSettingDword(const std::u16string& name, int32_t otherwise) {
    // The parameter holds the default and is overwritten only if there is a value, so the result
    // needn't be checked.
    SettingsGroup().ReadNumber(name, otherwise);
    return otherwise;
}

void WriteSettingDword(const std::u16string& name, int32_t value) {
    SettingsGroup().WriteNumber(name, value);
}

std::u16string ReadSettingString(const std::u16string& subject, const std::u16string& name,
                                 const std::u16string& otherwise) {
    std::u16string text = otherwise;
    SettingsGroup(subject).ReadString(name, text);
    return text;
}

std::u16string ReadSettingString(const std::u16string& name, const std::u16string& otherwise) {
    return ReadSettingString({}, name, otherwise);
}

void WriteSettingString(const std::u16string& subject, const std::u16string& name, const std::u16string& text) {
    SettingsGroup(subject).WriteString(name, text);
}

void WriteSettingString(const std::u16string& name, const std::u16string& text) {
    WriteSettingString({}, name, text);
}

std::u16string ReadSettingPath(const std::u16string& name) {
    return PathFromSettings(ReadSettingString(name, {}));
}

void WriteSettingPath(const std::u16string& name, const std::u16string& path) {
    WriteSettingString(name, PathForSettings(path));
}

std::vector<std::u16string> ReadSettingStringList(const std::u16string& name) {
    std::vector<std::u16string> list;
    SettingsGroup().ReadStrings(name, list);
    return list;
}

void WriteSettingStringList(const std::u16string& name, const std::vector<std::u16string>& list) {
    SettingsGroup().WriteStrings(name, list);
}

std::u16string ReadProgramSetting(const std::u16string& group, const std::u16string& name) {
    std::u16string text;
    // The group is a full path here and isn't put below the reader's own.
    Read(group, name, text);
    return text;
}

// The range is checked first, as shifting by a negative count is undefined. The shift binds
// tighter than the &: 0b111000000 >> 6 & 1 is 1, so item 6 is hidden at first.
bool ReadQatItemHidden(int32_t item) {
    return item >= 0 && item < kQatItems && (ReadSettingDword(u"QatHidden", kQatHiddenAtFirst) >> item & 1);
}

void WriteQatItemHidden(int32_t item, bool hidden) {
    if (item < 0 || item >= kQatItems) return;
    // Clears the item's bit, then the next line sets it again if it is to be hidden. From
    // 0b111000000, showing item 6 leaves 0b110000000, and hiding item 0 gives 0b111000001.
    const int32_t others = ReadSettingDword(u"QatHidden", kQatHiddenAtFirst) & ~(1 << item);
    WriteSettingDword(u"QatHidden", others | hidden << item);
}

void WriteMouseMode(bool touch) {
    WriteSettingDword(u"MouseMode", touch);
}

bool IsTouchMode() {
    return ReadSettingDword(u"MouseMode", 0) == 1;
}

// The index is checked on reading as well as on writing, since the store may hold any number. 10,
// the custom theme, is still valid; 11 becomes 0.
int32_t ReadThemeIndex() {
    const int32_t index = ReadSettingDword(u"ThemeIndex", 0);
    return index < 0 || index > kCustomTheme ? 0 : index;
}

void WriteThemeIndex(int32_t index) {
    WriteSettingDword(u"ThemeIndex", index < 0 || index > kCustomTheme ? 0 : index);
}

int32_t ReadThemeCustomColor() {
    // The mask drops the highest byte, so the result is never negative.
    return ReadSettingDword(u"ThemeCustomColor", kFirstCustomColour) & kColourBits;
}

void WriteThemeCustomColor(int32_t colour) {
    WriteSettingDword(u"ThemeCustomColor", colour & kColourBits);
}

int32_t ReadThemeCustomRawColor() {
    // Until a raw colour is stored, it is the same as the custom colour.
    return ReadSettingDword(u"ThemeCustomRawColor", ReadThemeCustomColor()) & kColourBits;
}

void WriteThemeCustomRawColor(int32_t colour) {
    WriteSettingDword(u"ThemeCustomRawColor", colour & kColourBits);
}

// Hashes the path one UTF-16 unit at a time, xor first and then the multiplication, as FNV-1a
// does; overflow just wraps. "C:/Docs/A.pdf" and "c:\docs\a.pdf" get the same key, but only the
// letters A to Z are folded. Stored bookmarks are found by this key alone, so a change to the
// constants or the folding would lose them.
std::u16string ReadingBookmarkKey(const std::u16string& path) {
    uint64_t hash = 0x14650FB0739D0383;
    for (char16_t unit : path) {
        if (unit >= u'A' && unit <= u'Z') unit = static_cast<char16_t>(unit + 32);
        if (unit == u'/') unit = u'\\';
        hash = (hash ^ unit) * 0x100000001B3;
    }
    std::u16string key(16, u'0');
    // Fills in the digits from the last to the first, four bits each, so that leading zeros stay
    // and the key always has 16.
    for (size_t i = 16; i-- > 0; hash >>= 4) key[i] = u"0123456789abcdef"[hash & 15];
    return key;
}

// Takes what it can from a list with commas: "3, 7,x,0,3" gives 3 and 7. Parts that are no number,
// too large, zero or negative are left out.
std::vector<int32_t> ReadReadingBookmarks(const std::u16string& path) {
    const std::string text = base::EncodeUtf8(ReadSettingString(kBookmarks, ReadingBookmarkKey(path), {}));
    std::vector<int32_t> pages;
    for (size_t begin = 0; begin < text.size();) {
        const size_t end = std::min(text.find(',', begin), text.size());
        int32_t page = 0;
        // from_chars skips neither blanks nor a plus, so they are passed over first, but not
        // beyond the comma. On failure it leaves the page at 0, which the next line drops.
        std::from_chars(text.data() + std::min(text.find_first_not_of(" \t+", begin), end), text.data() + end, page);
        if (page > 0) pages.push_back(page);
        begin = end + 1;
    }
    // unique removes only neighbours that are equal, so the sorting has to come first.
    std::ranges::sort(pages);
    pages.erase(std::unique(pages.begin(), pages.end()), pages.end());
    return pages;
}

void WriteReadingBookmarks(const std::u16string& path, std::vector<int32_t> pages) {
    std::ranges::sort(pages);
    pages.erase(std::unique(pages.begin(), pages.end()), pages.end());
    const std::u16string key = ReadingBookmarkKey(path);
    // A document without marks keeps no entry, rather than an empty one.
    if (pages.empty()) return SettingsGroup(kBookmarks).Delete(key);
    std::string text;
    for (const int32_t page : pages) text += (text.empty() ? "" : ",") + base::FormatInt(page);
    WriteSettingString(kBookmarks, key, base::DecodeUtf8(text));
}

bool HasReadingBookmark(const std::u16string& path, int32_t page) {
    return std::ranges::count(ReadReadingBookmarks(path), page) > 0;
}

bool ToggleReadingBookmark(const std::u16string& path, int32_t page) {
    std::vector<int32_t> pages = ReadReadingBookmarks(path);
    // Nothing erased means that the page wasn't marked, so it is added now. It can go at the end,
    // because WriteReadingBookmarks sorts the pages.
    const bool marked = std::erase(pages, page) == 0;
    if (marked) pages.push_back(page);
    WriteReadingBookmarks(path, std::move(pages));
    return marked;
}

}  // namespace rireriredor
