#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "engine/content/reading/text_layout.h"

namespace tavro {

// Whether a letter is of the Arabic script, in which letters change their form with their neighbours.
bool IsArabicLetter(char16_t unit);

// The forms in which a page shows the letters of a font. Files name them all by the same characters.
class JoinedLetters {
  public:
    JoinedLetters(const PageText& page, const TextFlow& flow, const RunFont& font);
    // The codes of letters between two others, as they stand on the line; nothing when the page lacks one in the form
    // that it needs.
    std::optional<std::string> Encode(std::u16string_view before, std::u16string_view letters,
                                      std::u16string_view behind) const;

  private:
    // The codes by letters and form. A sign that nobody sees may part letters, which then look like others; the usual
    // form counts.
    std::map<std::pair<std::u16string, int>, std::map<std::string, int>> codes_;
};

}  // namespace tavro
