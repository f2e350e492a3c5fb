#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/export/office/cell_numbers.h"

namespace rireriredor::exports {

// "A" for the first column, which is 0.
std::string ColumnLetters(int32_t column);

// Cells that stay texts within columns of numbers. A sum passes over them, which nobody would notice.
class LeftTexts {
  public:
    void AddPage(int32_t page, const PageTextLayout& layout, const NumberReader& numbers);
    // Words for the user that name them; nothing where there are none.
    std::u16string Advice() const;

  private:
    struct Cell {
        int32_t page;
        std::string name;  // "C5"
    };
    std::vector<Cell> cells_;  // the first of them
    size_t count_ = 0;
};

}  // namespace rireriredor::exports
