#pragma once

// The user's settings, in a file that only the user can read. A group is a path with "\". Names count with their case,
// because some of them are paths of files.

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace desktop {

using SettingValue = std::variant<bool, int32_t, std::u16string, std::vector<std::u16string>>;

std::optional<SettingValue> ReadSetting(const std::u16string& group, const std::u16string& name);
void WriteSetting(const std::u16string& group, const std::u16string& name, const SettingValue& value);
void RemoveSetting(const std::u16string& group, const std::u16string& name);
void RemoveSettings(const std::u16string& group);  // and the groups below it
std::vector<std::u16string> SettingNames(const std::u16string& group);
bool SaveSettings();  // false when what was changed can't be kept: it holds until the program ends

}  // namespace desktop
