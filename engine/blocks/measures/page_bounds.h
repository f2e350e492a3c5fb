#pragma once

#include <array>
#include <cmath>
#include <vector>

#include "engine/blocks/measures/document_measures.h"

namespace tavro {

// What a page has between its head and its foot.
struct TextOnPage {
    double top = 0, bottom = 0;
    bool goesOn = false;     // its text, on the next page
    double next = HUGE_VAL;  // then a further line would have ended here, and had no room
};

// Sets where text begins and ends on pages of each kind, and on all.
void SetBounds(const std::array<std::vector<TextOnPage>, 4>& pages, DocumentMeasures& measures);

}  // namespace tavro
