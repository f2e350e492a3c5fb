#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "engine/api/handles.h"

namespace rireriredor::comments {

// One occurrence of a text: a quadrilateral for each line that it runs over, as pdfSetAnnotQuadPoints takes them.
struct TextPlace {
    int32_t page = 0;
    std::vector<float> quadPoints;
    friend bool operator==(const TextPlace&, const TextPlace&) = default;
};

// Searches the page's own text and that of its free text annotations, without regard to case. For any thread.
std::vector<TextPlace> FindTextOnPage(tavro::Handle document, int32_t page, const std::u16string& text);

// Searches all pages of the active document, but for places that are known, which another thread may ask. It ends with
// the first page that makes them more than kMostPlaces. False when the user has stopped a long search.
constexpr size_t kMostPlaces = 20'000;
bool FindTextBoxes(const std::u16string& title, const std::u16string& text,
                   const std::function<bool(const TextPlace&)>& isKnown, std::vector<TextPlace>& places);

}  // namespace rireriredor::comments
