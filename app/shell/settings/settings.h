#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The user's settings. Every call reads or writes one value and keeps nothing in memory; a value that is missing or of
// another type reads as the default.
namespace rireriredor {

// The reader's own settings, or those of one subject. What is written is on disk when the group goes out of scope.
class SettingsGroup {
  public:
    explicit SettingsGroup(const std::u16string& subject = {});
    ~SettingsGroup();
    SettingsGroup(const SettingsGroup&) = delete;
    SettingsGroup& operator=(const SettingsGroup&) = delete;

    // False leaves the variable as it is.
    bool ReadString(const std::u16string& name, std::u16string& text) const;
    bool ReadNumber(const std::u16string& name, int32_t& value) const;
    bool ReadStrings(const std::u16string& name, std::vector<std::u16string>& list) const;
    void WriteString(const std::u16string& name, const std::u16string& text);
    void WriteBool(const std::u16string& name, bool value);
    void WriteNumber(const std::u16string& name, int32_t value);
    void WriteStrings(const std::u16string& name, const std::vector<std::u16string>& list);
    void Delete(const std::u16string& name);
    std::vector<std::u16string> Names() const;

  private:
    template <class T>
    void Write(const std::u16string& name, const T& value);

    const std::u16string path_;
    bool changed_ = false;
};

bool ReadSettingBool(const std::u16string& name, bool otherwise);
void WriteSettingBool(const std::u16string& name, bool value);
int32_t ReadSettingDword(const std::u16string& name, int32_t otherwise);
void WriteSettingDword(const std::u16string& name, int32_t value);
std::u16string ReadSettingString(const std::u16string& subject, const std::u16string& name,
                                 const std::u16string& otherwise);
std::u16string ReadSettingString(const std::u16string& name, const std::u16string& otherwise);
void WriteSettingString(const std::u16string& subject, const std::u16string& name, const std::u16string& text);
void WriteSettingString(const std::u16string& name, const std::u16string& text);
// A path whose file's name is not UTF-8 comes back as it was, too.
std::u16string ReadSettingPath(const std::u16string& name);
void WriteSettingPath(const std::u16string& name, const std::u16string& path);
std::vector<std::u16string> ReadSettingStringList(const std::u16string& name);
void WriteSettingStringList(const std::u16string& name, const std::vector<std::u16string>& list);

// What another program has left in the user's settings. An empty name is the group's own value; a missing one reads as
// empty.
std::u16string ReadProgramSetting(const std::u16string& group, const std::u16string& name);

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
void WriteReadingBookmarks(const std::u16string& path, std::vector<int32_t> pages);
bool HasReadingBookmark(const std::u16string& path, int32_t page);
bool ToggleReadingBookmark(const std::u16string& path, int32_t page);  // whether the page is marked now

}  // namespace rireriredor
