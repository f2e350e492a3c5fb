#pragma once

#include <string>

namespace rireriredor {

// Message boxes of the main window.
void Inform(const std::u16string& text);
void Warn(const std::u16string& text);
bool Ask(const std::u16string& question);  // Yes or No
enum class Answer { Yes, No, Cancel };
Answer AskOrCancel(const std::u16string& question);

}  // namespace rireriredor
