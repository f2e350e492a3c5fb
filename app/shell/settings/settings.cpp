#include "app/shell/settings/settings.h"

#include <algorithm>
#include <charconv>

#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

constexpr char16_t kBookmarks[] = u"ReadingBookmarks";
constexpr int32_t kQatItems = 9;
constexpr int32_t kQatHiddenAtFirst = 0b111000000;
constexpr int32_t kColourBits = 0xFFFFFF;
constexpr int32_t kFirstCustomColour = 0x0047CB;

}  // namespace

SettingsKey::SettingsKey(Access access, const std::u16string& subkey)
    : SettingsKey(access, HKEY_CURRENT_USER, subkey.empty() ? kSettingsKey : kSettingsKey + (u"\\" + subkey)) {}

SettingsKey::SettingsKey(Access access, HKEY root, const std::u16string& path) {
    const LSTATUS status = access == Access::Write ? RegCreateKeyExW(root, path.c_str(), 0, nullptr, 0,
                                                                     KEY_READ | KEY_WRITE, nullptr, &key_, nullptr)
                                                   : RegOpenKeyExW(root, path.c_str(), 0, KEY_READ, &key_);
    if (status != ERROR_SUCCESS) key_ = nullptr;
}

SettingsKey::~SettingsKey() {
    if (key_) RegCloseKey(key_);
}

// The value's units, its zeros included.
bool SettingsKey::Read(const std::u16string& name, DWORD type, std::u16string& units) const {
    DWORD found = 0, size = 0;
    if (!key_ || RegQueryValueExW(key_, name.c_str(), nullptr, &found, nullptr, &size) != ERROR_SUCCESS) return false;
    if (found != type) return false;
    units.assign(size / 2, 0);
    size = static_cast<DWORD>(units.size() * 2);
    return units.empty() || RegQueryValueExW(key_, name.c_str(), nullptr, &found, reinterpret_cast<BYTE*>(units.data()),
                                             &size) == ERROR_SUCCESS;
}

bool SettingsKey::ReadString(const std::u16string& name, std::u16string& text) const {
    std::u16string units;
    if (!Read(name, REG_SZ, units) || units.empty()) return false;
    while (!units.empty() && !units.back()) units.pop_back();
    text = std::move(units);
    return true;
}

bool SettingsKey::WriteString(const std::u16string& name, const std::u16string& text) {
    return key_ && RegSetValueExW(key_, name.c_str(), 0, REG_SZ, reinterpret_cast<const BYTE*>(text.c_str()),
                                  static_cast<DWORD>((text.size() + 1) * 2)) == ERROR_SUCCESS;
}

bool SettingsKey::ReadNumber(const std::u16string& name, int32_t& value) const {
    DWORD type = 0, size = sizeof value;
    int32_t stored = 0;
    if (!key_ || RegQueryValueExW(key_, name.c_str(), nullptr, &type, reinterpret_cast<BYTE*>(&stored), &size) !=
                     ERROR_SUCCESS) {
        return false;
    }
    if (type != REG_DWORD) return false;
    value = stored;
    return true;
}

bool SettingsKey::WriteNumber(const std::u16string& name, int32_t value) {
    return key_ && RegSetValueExW(key_, name.c_str(), 0, REG_DWORD, reinterpret_cast<const BYTE*>(&value),
                                  sizeof value) == ERROR_SUCCESS;
}

bool SettingsKey::ReadStrings(const std::u16string& name, std::vector<std::u16string>& list) const {
    std::u16string units;
    if (!Read(name, REG_MULTI_SZ, units)) return false;
    list.clear();
    for (size_t begin = 0; begin < units.size() && units[begin];) {
        const size_t end = std::min(units.find(u'\0', begin), units.size());
        list.push_back(units.substr(begin, end - begin));
        begin = end + 1;
    }
    return true;
}

bool SettingsKey::WriteStrings(const std::u16string& name, const std::vector<std::u16string>& list) {
    std::u16string units;
    for (const std::u16string& text : list) (units += text) += u'\0';
    units += u'\0';
    return key_ && RegSetValueExW(key_, name.c_str(), 0, REG_MULTI_SZ, reinterpret_cast<const BYTE*>(units.data()),
                                  static_cast<DWORD>(units.size() * 2)) == ERROR_SUCCESS;
}

void SettingsKey::Delete(const std::u16string& name) {
    if (key_) RegDeleteValueW(key_, name.c_str());
}

std::vector<std::u16string> SettingsKey::ValueNames() const {
    std::vector<std::u16string> names;
    std::u16string name(4096, 0);  // longer than any path
    for (DWORD index = 0; key_; ++index) {
        DWORD length = static_cast<DWORD>(name.size());
        const LSTATUS status = RegEnumValueW(key_, index, name.data(), &length, nullptr, nullptr, nullptr, nullptr);
        if (status == ERROR_SUCCESS) names.push_back(name.substr(0, length));
        if (status != ERROR_SUCCESS && status != ERROR_MORE_DATA) break;
    }
    return names;
}

bool ReadSettingBool(const std::u16string& name, bool otherwise) {
    return ReadSettingDword(name, otherwise) != 0;
}

void WriteSettingBool(const std::u16string& name, bool value) {
    WriteSettingDword(name, value);
}

int32_t ReadSettingDword(const std::u16string& name, int32_t otherwise) {
    SettingsKey(SettingsKey::Access::Read).ReadNumber(name, otherwise);
    return otherwise;
}

bool WriteSettingDword(const std::u16string& name, int32_t value) {
    return SettingsKey(SettingsKey::Access::Write).WriteNumber(name, value);
}

std::u16string ReadSettingString(const std::u16string& subkey, const std::u16string& name,
                                 const std::u16string& otherwise) {
    std::u16string text = otherwise;
    SettingsKey(SettingsKey::Access::Read, subkey).ReadString(name, text);
    return text;
}

std::u16string ReadSettingString(const std::u16string& name, const std::u16string& otherwise) {
    return ReadSettingString({}, name, otherwise);
}

bool WriteSettingString(const std::u16string& subkey, const std::u16string& name, const std::u16string& text) {
    return SettingsKey(SettingsKey::Access::Write, subkey).WriteString(name, text);
}

bool WriteSettingString(const std::u16string& name, const std::u16string& text) {
    return WriteSettingString({}, name, text);
}

std::vector<std::u16string> ReadSettingStringList(const std::u16string& name) {
    std::vector<std::u16string> list;
    SettingsKey(SettingsKey::Access::Read).ReadStrings(name, list);
    return list;
}

bool WriteSettingStringList(const std::u16string& name, const std::vector<std::u16string>& list) {
    return SettingsKey(SettingsKey::Access::Write).WriteStrings(name, list);
}

std::u16string ReadRegistryString(HKEY root, const std::u16string& path, const std::u16string& name) {
    std::u16string text;
    SettingsKey(SettingsKey::Access::Read, root, path).ReadString(name, text);
    return text;
}

bool WriteRegistryString(HKEY root, const std::u16string& path, const std::u16string& name,
                         const std::u16string& text) {
    return SettingsKey(SettingsKey::Access::Write, root, path).WriteString(name, text);
}

bool ReadQatItemHidden(int32_t item) {
    return item >= 0 && item < kQatItems && (ReadSettingDword(u"QatHidden", kQatHiddenAtFirst) >> item & 1);
}

void WriteQatItemHidden(int32_t item, bool hidden) {
    if (item < 0 || item >= kQatItems) return;
    const int32_t others = ReadSettingDword(u"QatHidden", kQatHiddenAtFirst) & ~(1 << item);
    WriteSettingDword(u"QatHidden", others | hidden << item);
}

void WriteMouseMode(bool touch) {
    WriteSettingDword(u"MouseMode", touch);
}

bool IsTouchMode() {
    return ReadSettingDword(u"MouseMode", 0) == 1;
}

int32_t ReadThemeIndex() {
    const int32_t index = ReadSettingDword(u"ThemeIndex", 0);
    return index < 0 || index > kCustomTheme ? 0 : index;
}

void WriteThemeIndex(int32_t index) {
    WriteSettingDword(u"ThemeIndex", index < 0 || index > kCustomTheme ? 0 : index);
}

int32_t ReadThemeCustomColor() {
    return ReadSettingDword(u"ThemeCustomColor", kFirstCustomColour) & kColourBits;
}

void WriteThemeCustomColor(int32_t colour) {
    WriteSettingDword(u"ThemeCustomColor", colour & kColourBits);
}

int32_t ReadThemeCustomRawColor() {
    return ReadSettingDword(u"ThemeCustomRawColor", ReadThemeCustomColor()) & kColourBits;
}

void WriteThemeCustomRawColor(int32_t colour) {
    WriteSettingDword(u"ThemeCustomRawColor", colour & kColourBits);
}

std::u16string ReadingBookmarkKey(const std::u16string& path) {
    uint64_t hash = 0x14650FB0739D0383;
    for (char16_t unit : path) {
        if (unit >= u'A' && unit <= u'Z') unit = static_cast<char16_t>(unit + 32);
        if (unit == u'/') unit = u'\\';
        hash = (hash ^ unit) * 0x100000001B3;
    }
    std::u16string key(16, u'0');
    for (size_t i = 16; i-- > 0; hash >>= 4) key[i] = u"0123456789abcdef"[hash & 15];
    return key;
}

std::vector<int32_t> ReadReadingBookmarks(const std::u16string& path) {
    const std::string text = base::EncodeUtf8(ReadSettingString(kBookmarks, ReadingBookmarkKey(path), {}));
    std::vector<int32_t> pages;
    for (size_t begin = 0; begin < text.size();) {
        const size_t end = std::min(text.find(',', begin), text.size());
        int32_t page = 0;
        std::from_chars(text.data() + std::min(text.find_first_not_of(" \t+", begin), end), text.data() + end, page);
        if (page > 0) pages.push_back(page);
        begin = end + 1;
    }
    std::ranges::sort(pages);
    pages.erase(std::unique(pages.begin(), pages.end()), pages.end());
    return pages;
}

bool WriteReadingBookmarks(const std::u16string& path, std::vector<int32_t> pages) {
    std::ranges::sort(pages);
    pages.erase(std::unique(pages.begin(), pages.end()), pages.end());
    const std::u16string key = ReadingBookmarkKey(path);
    if (pages.empty()) {
        SettingsKey(SettingsKey::Access::Read, kBookmarks).Delete(key);
        return false;
    }
    std::string text;
    for (const int32_t page : pages) text += (text.empty() ? "" : ",") + base::FormatInt(page);
    return WriteSettingString(kBookmarks, key, base::DecodeUtf8(text));
}

bool HasReadingBookmark(const std::u16string& path, int32_t page) {
    return std::ranges::count(ReadReadingBookmarks(path), page) > 0;
}

bool ToggleReadingBookmark(const std::u16string& path, int32_t page) {
    std::vector<int32_t> pages = ReadReadingBookmarks(path);
    const bool marked = std::erase(pages, page) == 0;
    if (marked) pages.push_back(page);
    WriteReadingBookmarks(path, std::move(pages));
    return marked;
}

}  // namespace rireriredor
