#pragma once

#include <cstdint>
#include <string>

namespace rireriredor {

// Asks one question; false when the user gave up. A masked answer shows dots.
bool RunPromptDialog(const std::u16string& title, const std::u16string& prompt, bool masked, std::u16string& answer);

// The question for the password of a document (PasswordHook).
bool PromptOpenPassword(const std::u16string& path, int32_t attempt, std::string& password);

}  // namespace rireriredor
