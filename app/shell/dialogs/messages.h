#pragma once

#include <cstdint>
#include <string>

// Message boxes, over the innermost open dialog or else over the main window.
namespace rireriredor {

inline constexpr char16_t kMessageTitle[] = u"RirerIredor";
void Inform(const std::u16string& text, const std::u16string& title = kMessageTitle);
void Warn(const std::u16string& text, const std::u16string& title = kMessageTitle);
void ReportError(const std::u16string& text, const std::u16string& title = kMessageTitle);

enum class Tone : uint8_t { Question, Information, Warning };
enum class Enter : uint8_t { Agrees, Declines };  // what the key answers before another button is chosen
// Yes or No.
bool Ask(const std::u16string& question, const std::u16string& title = kMessageTitle, Tone tone = Tone::Question,
         Enter enter = Enter::Agrees);
// OK or Cancel.
bool Confirm(const std::u16string& text, const std::u16string& title, Tone tone = Tone::Warning,
             Enter enter = Enter::Agrees);
enum class Answer { Yes, No, Cancel };
Answer AskOrCancel(const std::u16string& question, const std::u16string& title = kMessageTitle);

}  // namespace rireriredor
