#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/ui/registry.h"

// The user's settings. Every call reads or writes one value and keeps nothing in memory; a value that is missing or of
// another type reads as the default.
namespace rireriredor {

inline constexpr char16_t kSettingsKey[] = u"Software\\RirerIredor";

// An open settings key, or one below it. Converts to false when it cannot be had.
class SettingsKey {
  public:
    enum class Access { Read, Write };  // writing creates the key
    explicit SettingsKey(Access access, const std::u16string& subkey = {});
    SettingsKey(Access access, HKEY root, const std::u16string& path);  // one that is not the reader's own
    ~SettingsKey();
    SettingsKey(const SettingsKey&) = delete;
    SettingsKey& operator=(const SettingsKey&) = delete;
    explicit operator bool() const { return key_ != nullptr; }

    bool ReadString(const std::u16string& name, std::u16string& text) const;
    bool WriteString(const std::u16string& name, const std::u16string& text);
    bool ReadNumber(const std::u16string& name, int32_t& value) const;
    bool WriteNumber(const std::u16string& name, int32_t value);
    bool ReadStrings(const std::u16string& name, std::vector<std::u16string>& list) const;
    bool WriteStrings(const std::u16string& name, const std::vector<std::u16string>& list);
    void Delete(const std::u16string& name);
    std::vector<std::u16string> ValueNames() const;

  private:
    bool Read(const std::u16string& name, DWORD type, std::u16string& units) const;
    HKEY key_ = nullptr;
};

bool ReadSettingBool(const std::u16string& name, bool otherwise);
void WriteSettingBool(const std::u16string& name, bool value);
int32_t ReadSettingDword(const std::u16string& name, int32_t otherwise);
bool WriteSettingDword(const std::u16string& name, int32_t value);
std::u16string ReadSettingString(const std::u16string& subkey, const std::u16string& name,
                                 const std::u16string& otherwise);
std::u16string ReadSettingString(const std::u16string& name, const std::u16string& otherwise);
bool WriteSettingString(const std::u16string& subkey, const std::u16string& name, const std::u16string& text);
bool WriteSettingString(const std::u16string& name, const std::u16string& text);
std::vector<std::u16string> ReadSettingStringList(const std::u16string& name);
bool WriteSettingStringList(const std::u16string& name, const std::vector<std::u16string>& list);

// Under any key. An empty name is the key's own value; a missing one reads as empty.
std::u16string ReadRegistryString(HKEY root, const std::u16string& path, const std::u16string& name);
bool WriteRegistryString(HKEY root, const std::u16string& path, const std::u16string& name, const std::u16string& text);

// Items 0 to 8 of the quick-access bar.
bool ReadQatItemHidden(int32_t item);
void WriteQatItemHidden(int32_t item, bool hidden);

void WriteMouseMode(bool touch);
bool IsTouchMode();

constexpr int32_t kCustomTheme = 10;
int32_t ReadThemeIndex();  // 0 to 10
void WriteThemeIndex(int32_t index);
int32_t ReadThemeCustomColor();  // 0x00BBGGRR, as the window uses it
void WriteThemeCustomColor(int32_t colour);
int32_t ReadThemeCustomRawColor();  // as the user picked it
void WriteThemeCustomRawColor(int32_t colour);

// The pages that the user marked in a document, ascending.
std::u16string ReadingBookmarkKey(const std::u16string& path);
std::vector<int32_t> ReadReadingBookmarks(const std::u16string& path);
bool WriteReadingBookmarks(const std::u16string& path, std::vector<int32_t> pages);
bool HasReadingBookmark(const std::u16string& path, int32_t page);
bool ToggleReadingBookmark(const std::u16string& path, int32_t page);  // whether the page is marked now

}  // namespace rireriredor
