/*
 * Turns the text between two points, which may lie on different pages, into the boxes of its
 * lines. SelectionRects walks the pages: a page that one of the points cuts asks a PageText for
 * its part, while a page taken whole goes through PageLineBoxes. Both keep their results in one
 * SelectionCache, which serves a single document at a time. Asking about another document, or
 * calling ForgetPageText, drops the lines and deletes the text contexts.
 */
#include <algorithm>
#include <cmath>
#include <map>

#include "app/view/page_selection.h"

namespace rireriredor {

namespace {

// A point whose x or y reaches this size counts as no point, and the selection then runs to that
// end of the page.
constexpr float kBeyondPages = 1e6f;
constexpr float kThinnest = 0.5f;

// The text of one page. It keeps every text that it hands out, so it is made anew after a while.
class PageText {
  public:
    PageText(tavro::Handle document, int32_t page) : context_(tavro::pdfCreatePSRContext(document, 0, 0)) {
        tavro::PsrCommandList objects;
        tavro::pdfPSRLoadPage(document, context_, 0, nullptr, page, 0, 0, &objects);
    }
    ~PageText() { tavro::pdfDeletePSRContext(&context_); }
    PageText(const PageText&) = delete;
    PageText& operator=(const PageText&) = delete;

    bool IsWornOut() const { return selections_ > 200; }

    // Null points stand for the beginning and the end.
    std::vector<LineBox> Select(const float* from, const float* to) {
        std::vector<LineBox> lines;
        tavro::PsrFindResult match{};
        ++selections_;
        if (!tavro::pdfPSRSelectText(context_, from, to, &match)) return lines;
        tavro::TTextQuad quad;
        for (int32_t line = 0; tavro::pdfPSRMatchLineQuad(&match, line, &quad); ++line) {
            const float* p = quad.points;
            // The quad may be slanted or turned, so its box comes from the extremes of all four
            // corners.
            const auto [minX, maxX] = std::minmax({p[0], p[2], p[4], p[6]});
            const auto [minY, maxY] = std::minmax({p[1], p[3], p[5], p[7]});
            // The longer side decides: a quad of 50 by 0.2 stays, one of 0.4 by 0.3 is dropped.
            if (std::max(maxX - minX, maxY - minY) > kThinnest) lines.push_back({minX, minY, maxX, maxY});
        }
        return lines;
    }

  private:
    tavro::Handle context_;
    int32_t selections_ = 0;
};

struct SelectionCache {
    tavro::Handle document = nullptr;
    std::map<int32_t, std::vector<LineBox>> lines;  // whole pages
    std::map<int32_t, PageText> texts;              // of the pages that a selection begins and ends on

    PageText& TextOf(int32_t page) {
        constexpr size_t kMostTexts = 8;
        const auto known = texts.find(page);
        // The size is checked before the new text goes in, so up to nine are held. A reference
        // from an earlier call may dangle after this.
        if (texts.size() > kMostTexts || (known != texts.end() && known->second.IsWornOut())) texts.clear();
        return texts.try_emplace(page, document, page).first->second;
    }
};

SelectionCache& CacheFor(tavro::Handle document) {
    static SelectionCache cache;
    if (cache.document != document) {
        cache.lines.clear();
        cache.texts.clear();
        cache.document = document;
    }
    return cache;
}

}  // namespace

void ForgetPageText() {
    CacheFor(nullptr);
}

const std::vector<LineBox>& PageLineBoxes(tavro::Handle document, int32_t page) {
    SelectionCache& cache = CacheFor(document);
    // The reference given back lasts until the cache turns to another document.
    const auto [lines, isNew] = cache.lines.try_emplace(page);
    if (isNew && document) lines->second = PageText(document, page).Select(nullptr, nullptr);
    return lines->second;
}

bool SelectionRects(tavro::Handle document, int32_t startPage, float startX, float startY, int32_t endPage, float endX,
                    float endY, std::vector<SelectionRect>* rects) {
    if (!document || !rects || startPage < 1) return false;
    const size_t before = rects->size();
    const float start[2] = {startX, startY}, end[2] = {endX, endY};
    const auto isOnPage = [](const float* point) {
        return std::abs(point[0]) < kBeyondPages && std::abs(point[1]) < kBeyondPages;
    };
    // From page 2 to 4, page 2 runs from the start point, page 3 is whole and page 4 stops at the
    // end point.
    for (int32_t page = startPage; page <= std::min(endPage, tavro::pdfPageCount(document)); ++page) {
        const float* from = page == startPage && isOnPage(start) ? start : nullptr;
        const float* to = page == endPage && isOnPage(end) ? end : nullptr;
        const std::vector<LineBox> lines =
            from || to ? CacheFor(document).TextOf(page).Select(from, to) : PageLineBoxes(document, page);
        for (const LineBox& line : lines) rects->push_back({page, line.minX, line.minY, line.maxX, line.maxY});
    }
    // The boxes are added behind those already in the list, so only growth counts as success.
    return rects->size() > before;
}

}  // namespace rireriredor
