/*
 * Asks the engine for the text of pages and turns it into pieces: the characters, the quads to
 * paint and a box for each line. A PageText holds one engine context for one page, which its
 * methods query anew at each call. The functions for selections walk from page to page and take
 * the pieces from one static cache for one document. There the pages passed over are kept as
 * finished pieces, those at the ends as PageText objects, so a moving end needs no new load.
 */
#include "app/rendering/page_text.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/api/page_objects.h"
#include "engine/api/pages.h"
#include "platform/base/text_fields.h"

namespace rireriredor {
namespace {

constexpr size_t kMatchesOnPage = 4000;
constexpr float kThinnest = 0.5f, kLevel = 1;
constexpr float kSpaceApart = 0.4f, kAlwaysApart = 4;  // in heights of a line

tavro::PsrFindResult NewResult() {
    tavro::PsrFindResult result{};
    result.recordSize = sizeof result;
    return result;
}

struct SelectionCache {
    tavro::Handle document = nullptr;
    std::map<int32_t, TextPiece> wholePages, draggedPages;  // the latter without what comments and fields show
    std::map<int32_t, PageText> ends;                       // the pages that a selection begins and ends on

    const TextPiece& WholePage(int32_t page) {
        const auto [piece, isNew] = wholePages.try_emplace(page);
        // The PageText lives just for this line: a page kept here costs its text and quads, but no
        // engine context.
        if (isNew) piece->second = PageText(document, page).Between(nullptr, nullptr);
        return piece->second;
    }

    const TextPiece& DraggedPage(int32_t page) {
        const auto [piece, isNew] = draggedPages.try_emplace(page);
        if (isNew) piece->second = PageText(document, page).RunningText();
        return piece->second;
    }

    TextPiece PartOf(int32_t page, const PagePoint& start, const PagePoint& end) {
        const auto isOnPage = [&](const PagePoint& point) {
            return point.page == page && std::abs(point.x) < kBeyondPage && std::abs(point.y) < kBeyondPage;
        };
        // Coordinates of kBeyondPage or more don't count as points on the page. So a selection
        // within one page with both ends beyond it takes all that the page shows, while a page
        // passed over in a longer selection gives its running text.
        if (!isOnPage(start) && !isOnPage(end)) return start.page < end.page ? DraggedPage(page) : WholePage(page);
        // Leaves at most two PageText objects alive; those of former ends delete their contexts
        // here.
        std::erase_if(ends, [&](const auto& known) { return known.first != start.page && known.first != end.page; });
        const float from[] = {start.x, start.y}, to[] = {end.x, end.y};
        const PageText& text = ends.try_emplace(page, document, page).first->second;
        return text.Between(isOnPage(start) ? from : nullptr, isOnPage(end) ? to : nullptr);
    }
};

SelectionCache& CacheFor(tavro::Handle document) {
    static SelectionCache cache;
    if (cache.document != document) {
        cache.wholePages.clear();
        cache.draggedPages.clear();
        cache.ends.clear();
        cache.document = document;
    }
    return cache;
}

template <class Visit>
void ForEachPart(tavro::Handle document, const PagePoint& start, const PagePoint& end, const Visit& visit) {
    if (!document || start.page < 1) return;
    const int32_t last = std::min(end.page, tavro::pdfPageCount(document));
    for (int32_t page = start.page; page <= last; ++page) visit(CacheFor(document).PartOf(page, start, end));
}

}  // namespace

// Takes the edge between the first two corners. From (0, 0) to (80, 60) the smaller extent is 60,
// so the line leans; to (80, 0.5) it is 0.5, so it doesn't. Without a quad, as in
// TextPiece::boxes, the answer is false.
bool SelectionRect::Leans() const {
    const float* p = quad ? quad->points : nullptr;
    return p && std::min(std::abs(p[2] - p[0]), std::abs(p[3] - p[1])) > kLevel;
}

PageText::PageText(tavro::Handle document, int32_t page)
    : document_(document), context_(tavro::pdfCreatePSRContext(document, 0, 0)), page_(page) {
    tavro::PsrCommandList unused{};
    loaded_ = context_ &&
              tavro::pdfPSRLoadPage(document, context_, 0, nullptr, page, tavro::kPsrLoadNoPathBounds, 0, &unused);
}

PageText::~PageText() {
    tavro::pdfDeletePSRContext(&context_);
}

TextPiece PageText::PieceOf(const tavro::PsrFindResult& match) const {
    TextPiece piece;
    if (match.matchText) piece.text.assign(match.matchText, static_cast<size_t>(match.matchLength));
    tavro::TTextQuad quad;
    for (int32_t line = 0; tavro::pdfPSRMatchLineQuad(&match, line, &quad); ++line) {
        const float* p = quad.points;
        const auto [minX, maxX] = std::minmax({p[0], p[2], p[4], p[6]});
        const auto [minY, maxY] = std::minmax({p[1], p[3], p[5], p[7]});
        if (std::max(maxX - minX, maxY - minY) <= kThinnest) continue;
        piece.lines.push_back({page_, minX, minY, maxX, maxY, quad});
    }
    return piece;
}

TextPiece PageText::Select(const float* from, const float* to, bool isDragged) const {
    tavro::PsrFindResult match = NewResult();
    if (!loaded_ || !tavro::pdfPSRSelectText(context_, from, to, &match, isDragged)) return {};
    TextPiece piece = PieceOf(match);
    const auto f = [](double value) { return static_cast<float>(value); };
    tavro::Rect box;
    int32_t goesOn = 0;
    // The lines are asked of the context, not of the match, so this has to follow
    // pdfPSRSelectText.
    for (int32_t line = 0; tavro::pdfPSRSelectedLine(context_, line, &box, &goesOn); ++line)
        piece.boxes.push_back({page_, f(box.x0), f(box.y0), f(box.x1), f(box.y1), {}, goesOn != 0});
    return piece;
}

TextPiece PageText::Between(const float* from, const float* to) const {
    return Select(from, to, false);
}

TextPiece PageText::RunningText() const {
    return Select(nullptr, nullptr, true);
}

std::vector<TextPiece> PageText::FindAll(const std::u16string& text, bool matchCase) const {
    std::vector<TextPiece> pieces;
    tavro::PsrFindResult match = NewResult();
    const tavro::PsrFindResult* previous = nullptr;
    while (loaded_ && pieces.size() < kMatchesOnPage &&
           tavro::pdfPSRFindText(document_, context_, 0, matchCase ? 0 : tavro::kFindIgnoreCase, previous, text.data(),
                                 static_cast<int32_t>(text.size()), &match)) {
        pieces.push_back(PieceOf(match));
        // The next search goes on from this match and writes into the same record, which is why
        // the piece is copied out first.
        previous = &match;
    }
    return pieces;
}

std::vector<tavro::TTextQuad> PageText::LineQuads() const {
    std::vector<tavro::TTextQuad> quads;
    tavro::PsrFindResult all = NewResult();
    if (!loaded_ || !tavro::pdfPSRSelectText(context_, nullptr, nullptr, &all)) return quads;
    tavro::TTextQuad quad;
    for (int32_t line = 0; tavro::pdfPSRMatchLineQuad(&all, line, &quad); ++line) quads.push_back(quad);
    return quads;
}

std::u16string PageText::Blocks() const {
    const std::vector<tavro::TTextQuad> quads = LineQuads();
    std::u16string_view text;
    tavro::PsrFindResult all = NewResult();
    if (loaded_ && tavro::pdfPSRSelectText(context_, nullptr, nullptr, &all))
        text = {all.matchText, static_cast<size_t>(all.matchLength)};
    // Spaces can be matched to lines only when each line has its quad. This also catches a page
    // that wasn't loaded: no line feeds and no quads give 1 against 0. Below there is at least one
    // quad.
    if (std::ranges::count(text, u'\n') + 1 != std::ssize(quads)) return PageTextOf(document_, page_);

    // The space above each line, in heights of a line. Most lines of a page have the usual one.
    std::vector<float> spaces;
    for (size_t i = 1; i < quads.size(); ++i) {
        const float *above = quads[i - 1].points, *line = quads[i].points;
        const float upX = line[0] - line[6], upY = line[1] - line[7];
        const float height = std::max(std::hypot(upX, upY), kThinnest);
        // The gap is measured along the line's own up direction, so turned text works too. With a
        // height of 10 and a gap of 4 it is 4 * 10 / 100 = 0.4.
        spaces.push_back(((above[6] - line[0]) * upX + (above[7] - line[1]) * upY) / (height * height));
    }
    std::vector<float> sorted = spaces;
    const auto middle = sorted.begin() + std::ssize(sorted) / 2;
    std::ranges::nth_element(sorted, middle);
    // The median stands for the usual space: 0.2 sets the limit at 0.6, and 5 is cut to 4. A line
    // that starts higher than the one above, as in a next column, has a negative space and gets no
    // blank line.
    const float apart = sorted.empty() ? 0 : std::min(std::max(*middle, 0.0f) + kSpaceApart, kAlwaysApart);
    std::u16string blocks(base::TakeUpTo(text, u"\n"));
    for (const float space : spaces) {
        blocks += space > apart ? u"\n\n" : u"\n";
        blocks += base::TakeUpTo(text, u"\n");
    }
    return blocks;
}

std::u16string PageTextOf(tavro::Handle document, int32_t page) {
    const char16_t* text = nullptr;
    uint32_t length = 0;
    tavro::ExtractPageTextArea(document, page, 0, nullptr, &text, &length);
    return text ? std::u16string(text, length) : u"";
}

bool SelectionRects(tavro::Handle document, const PagePoint& start, const PagePoint& end,
                    std::vector<SelectionRect>* rects) {
    if (!rects) return false;
    const size_t before = rects->size();
    ForEachPart(document, start, end,
                [&](const TextPiece& part) { rects->insert(rects->end(), part.lines.begin(), part.lines.end()); });
    return rects->size() > before;
}

std::u16string TextBetween(tavro::Handle document, const PagePoint& start, const PagePoint& end,
                           std::vector<SelectionRect>* boxes) {
    std::u16string text;
    ForEachPart(document, start, end, [&](const TextPiece& part) {
        if (part.text.empty()) return;
        // Pages are joined by one line break, unless the text already ends with one: "a\n"
        // followed by "b" becomes a, CR LF, b.
        const bool isNewLine = !text.empty() && text.back() != u'\n';
        if (isNewLine) text += u"\r\n";
        if (boxes) {
            if (!isNewLine && !boxes->empty()) boxes->pop_back();  // of the empty line that this goes on
            boxes->insert(boxes->end(), part.boxes.begin(), part.boxes.end());
        }
        for (const char16_t unit : part.text) {
            if (unit == u'\n') text += u'\r';
            // A zero, which is what some fonts say of their letters, would end the text on the clipboard.
            if (unit && unit != u'\r') text += unit;
        }
    });
    return text;
}

// The reference points into the cache. It ends with ForgetPageText or a call for another document,
// but not when further pages are read, as a map keeps its entries in place.
const std::vector<SelectionRect>& PageLineBoxes(tavro::Handle document, int32_t page) {
    return CacheFor(document).WholePage(page).lines;
}

void ForgetPageText() {
    // A null document differs from that of a filled cache, so CacheFor clears everything, the
    // contexts of the end pages included.
    CacheFor(nullptr);
}

}  // namespace rireriredor
