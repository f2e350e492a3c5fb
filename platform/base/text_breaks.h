#pragma once

#include <cstddef>
#include <memory>
#include <string_view>

namespace base {

// The places of a text between its words, or at which a line may end, by the Unicode algorithms (UAX #29 and #14): for
// lines behind blanks and hyphens and between the characters of Chinese and Japanese. Thai, Khmer and their like have
// dictionaries for both.
class TextBreaks {
  public:
    enum class Kind { Word, Line };
    TextBreaks(std::u16string_view text, Kind kind);  // the text has to outlive it
    ~TextBreaks();

    // The last one up to a place, which may be it; 0 when there is none.
    size_t LastUpTo(size_t place) const;
    // The first one from a place on; the end of the text when there is none.
    size_t FirstFrom(size_t place) const;

  private:
    struct State;
    std::unique_ptr<State> state_;
};

// Whether a letter is of a script that has no blanks between its words, such as Thai, Chinese and Japanese.
bool IsOfUnspacedWords(char16_t unit);

}  // namespace base
