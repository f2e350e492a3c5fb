#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/comments/records/annot_info.h"

namespace rireriredor::comments {

// The words of the pages that are highlighted, underlined or struck out. It keeps the text of the page that it read
// last.
class MarkedWords {
  public:
    explicit MarkedWords(tavro::Handle document);
    ~MarkedWords();
    MarkedWords(const MarkedWords&) = delete;
    MarkedWords& operator=(const MarkedWords&) = delete;

    std::u16string Of(const AnnotInfo& mark);    // its lines joined by blanks
    const std::string& SumOfPage(int32_t page);  // see PageSumOf

  private:
    void Load(int32_t page);

    tavro::Handle document_, context_;
    int32_t page_ = 0;
    std::optional<std::string> sum_;
};

// Whether words are the same but for their blanks, which also depend on the program that read them.
bool AreSameWords(std::u16string_view words, std::u16string_view others);

// Whether a mark says nothing itself, so that it is listed with the words that it marks.
inline bool IsBareMark(const AnnotInfo& record) {
    return tavro::IsTextMarkupType(record.type) && record.contents.empty();
}

}  // namespace rireriredor::comments
