#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

// Text as searches see it. Ligatures and other special forms are their letters, accents marks behind them, blanks and
// line ends single spaces (none beside Chinese and Japanese), typographic quotes and dashes plain ones; a word that is
// divided at the end of a line is one word, with a soft hyphen that a search may pass over or match with a hyphen.
// `origins` receives, for each unit, the index of the unit of `text` that it comes from.
std::u16string PrepareForSearch(std::u16string_view text, std::vector<uint32_t>* origins = nullptr);

struct SearchOptions {
    bool matchCase = false;
    bool wholeWords = false;
};

class SearchPattern {
  public:
    SearchPattern(std::u16string_view text, const SearchOptions& options);

    struct Match {
        size_t start, end;
    };
    // The first match in a prepared text that begins at `from` or behind it.
    std::optional<Match> Find(std::u16string_view prepared, size_t from) const;

  private:
    size_t MatchEnd(std::u16string_view prepared, size_t start) const;  // 0: no match there

    const SearchOptions options_;
    std::u16string pattern_;
};

}  // namespace tavro
