#pragma once

#include <string>
#include <vector>

#include "app/shell/feature_hooks.h"
#include "engine/tavro.h"

namespace rireriredor {

// A piece of a page's text, with one rectangle for each line that it stands on.
struct TextPiece {
    std::u16string text;
    std::vector<PageSpaceRect> lines;
};

// The text of one page, read when the object is made.
class PageText {
  public:
    PageText(tavro::Handle document, int32_t page);
    ~PageText();
    PageText(const PageText&) = delete;
    PageText& operator=(const PageText&) = delete;

    // Between two points, each x and y in the page's user space. Null is the beginning and the end of the page.
    TextPiece Between(const float* from, const float* to) const;
    std::vector<TextPiece> FindAll(const std::u16string& text, bool matchCase) const;

  private:
    TextPiece PieceOf(const tavro::PsrFindResult& match) const;
    tavro::Handle document_, context_;
    int32_t page_;
    bool loaded_ = false;
};

}  // namespace rireriredor
