#pragma once

#include <string>

namespace rireriredor {

// Message boxes of the main window.
inline constexpr char16_t kMessageTitle[] = u"RirerIredor";
void Inform(const std::u16string& text, const std::u16string& title = kMessageTitle);
void Warn(const std::u16string& text, const std::u16string& title = kMessageTitle);
bool Ask(const std::u16string& question);  // Yes or No
enum class Answer { Yes, No, Cancel };
Answer AskOrCancel(const std::u16string& question);

}  // namespace rireriredor
