/*
 * Reads the text of a page through an engine context, to tell which words a mark covers and to sum
 * up the page. Both answers go through Load first, which holds one page at a time, so that calls
 * which stay on one page read it once.
 */
#include "app/comments/records/marked_words.h"

#include <algorithm>
#include <array>

#include "app/comments/records/page_sum.h"
#include "engine/api/marked_text.h"
#include "engine/api/page_objects.h"
#include "engine/api/text.h"

namespace rireriredor::comments {

using namespace tavro;

MarkedWords::MarkedWords(Handle document) : document_(document), context_(pdfCreatePSRContext(document, 0, 0)) {}

MarkedWords::~MarkedWords() {
    pdfDeletePSRContext(&context_);
}

void MarkedWords::Load(int32_t page) {
    if (page_ == page) return;
    PsrCommandList unused{};
    // A failed load leaves 0, so the next call tries again instead of answering from the page
    // before.
    page_ = pdfPSRLoadPage(document_, context_, 0, nullptr, page, kPsrLoadNoPathBounds, 0, &unused) ? page : 0;
    sum_.reset();
}

std::u16string MarkedWords::Of(const AnnotInfo& mark) {
    Load(mark.page);
    if (page_ == 0) return {};
    if (!mark.quadPoints.empty()) return pdfPSRMarkedText(context_, mark.quadPoints);
    const auto side = [](double value) { return static_cast<float>(value); };
    const float left = side(mark.rect.x0), low = side(mark.rect.y0), right = side(mark.rect.x1),
                top = side(mark.rect.y1);
    // Without quads the whole rectangle serves as one, in the order upper left, upper right, lower
    // left, lower right.
    return pdfPSRMarkedText(context_, std::array{left, top, right, top, left, low, right, low});
}

const std::string& MarkedWords::SumOfPage(int32_t page) {
    Load(page);
    // An empty sum is kept too. The reference holds until another page is loaded.
    if (sum_) return *sum_;
    PsrFindResult text{};
    text.recordSize = sizeof text;
    const bool hasText = page_ != 0 && pdfPSRSelectText(context_, nullptr, nullptr, &text, true) && text.matchText;
    return sum_.emplace(hasText ? PageSumOf({text.matchText, static_cast<size_t>(text.matchLength)}) : "");
}

bool AreSameWords(std::u16string_view words, std::u16string_view others) {
    const auto letters = [](std::u16string_view text) {
        std::u16string without(text);
        std::erase_if(without, [](char16_t unit) { return unit <= u' '; });
        return without;
    };
    return letters(words) == letters(others);
}

}  // namespace rireriredor::comments
