#pragma once

#include <atomic>
#include <functional>
#include <string>
#include <string_view>

namespace rireriredor {

// Replaces the target whole or not at all. `error` says in the user's words which step failed, and why.
bool SafeSave(std::string_view bytes, const std::u16string& target, std::u16string* error = nullptr);

// Saves bytes that come in pieces. `produce` answers false when `write` does, or after a failure of its own, for which
// it has set the error. Once `cancelled` is set, a disk that does not answer is left to itself.
using PieceWriter = std::function<bool(std::string_view piece)>;
bool SafeSave(const std::function<bool(const PieceWriter& write)>& produce, const std::u16string& target,
              std::u16string* error = nullptr, const std::atomic<bool>* cancelled = nullptr);

// With TR_INJECT_SAVE_FAIL=1 every save fails at its last step. Then this is true and sets the error.
bool IsSaveFailureInjected(std::u16string* error);

}  // namespace rireriredor
