#pragma once

#include <vector>

#include "engine/blocks/sheet/sheet_lines.h"

namespace tavro {

constexpr double kSameTitle = 0.3;  // points, of the sizes of titles

// Titles of chapters stand at the tops of pages, and no other line is as large. So they begin a page, whatever room the
// one before has left.
class ChapterTitles {
  public:
    void Add(const std::vector<SheetLine>& linesOfPage);
    std::vector<double> Sizes(double least) const;  // of their letters

  private:
    struct Places {
        double size;
        size_t atTop = 0, elsewhere = 0;
    };
    Places& Of(double size);

    std::vector<Places> places_;
};

}  // namespace tavro
