#pragma once

#include <cstdint>
#include <string>

// Message boxes, over the innermost open dialog or else over the main window.
namespace rireriredor {

inline constexpr char16_t kMessageTitle[] = u"RirerIredor";
void Inform(const std::u16string& text, const std::u16string& title = kMessageTitle);
void Warn(const std::u16string& text, const std::u16string& title = kMessageTitle);
void ReportError(const std::u16string& text, const std::u16string& title = kMessageTitle);
bool Ask(const std::u16string& question, const std::u16string& title = kMessageTitle);  // Yes or No
enum class Answer { Yes, No, Cancel };
Answer AskOrCancel(const std::u16string& question, const std::u16string& title = kMessageTitle);
// For any other buttons and icon: `type` holds MB_ flags, and the result is the id of the button.
int ShowMessage(const std::u16string& text, const std::u16string& title, uint32_t type);

}  // namespace rireriredor
