#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/annotwriters/document/annot_page.h"
#include "app/comments/records/annot_info.h"
#include "app/rendering/page_text.h"

namespace rireriredor::comments {

// The words of the pages that are highlighted, underlined or struck out. It keeps the text of the page that it read
// last.
class MarkedWords {
  public:
    explicit MarkedWords(tavro::Handle document) : document_(document) {}
    std::u16string Of(const AnnotInfo& mark);  // its lines joined by blanks

  private:
    tavro::Handle document_;
    std::optional<tools::AnnotPage> page_;
    std::optional<PageText> text_;
};

// Whether it says nothing itself, so that it is listed with the words that it marks.
inline bool IsBareMark(const AnnotInfo& record) {
    return tavro::IsTextMarkupType(record.type) && record.contents.empty();
}

}  // namespace rireriredor::comments
