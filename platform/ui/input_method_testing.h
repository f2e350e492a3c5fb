#pragma once

#include <string_view>

// For tests: an input method, as Chinese, Japanese and Korean are typed with it.
namespace desktop::testing {

// Shows a text that is being composed to whatever has the focus; an empty one gives it up.
void Compose(std::u16string_view text);
// Puts the composed text into the text that has the focus.
void Commit(std::u16string_view text);

}  // namespace desktop::testing
