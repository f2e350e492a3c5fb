/*
 * Finds a text on the pages and returns each match as corner points for a highlight. FindTextBoxes
 * starts the search over the active document, with a progress dialog when it has more than 64
 * pages. FindEverywhere goes through the pages, leaps over stretches without the text and drops
 * the places that its caller knows. FindTextOnPage searches a single page with an engine context
 * of its own.
 */
#include "app/comments/editing/text_places.h"

#include <algorithm>
#include <utility>

#include "app/comments/records/comment_spec.h"
#include "app/comments/records/comment_texts.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "engine/api/page_objects.h"
#include "engine/api/pages.h"
#include "engine/api/text.h"
#include "platform/base/numbers.h"

namespace rireriredor::comments {
namespace {

using namespace tavro;

// Bounds the search loop of one page. As FindEverywhere still begins a page when it has exactly
// 20,000 places, it returns at most 24,000.
constexpr size_t kMostOnPage = 4000;
constexpr int32_t kPagesAtATime = 64;

std::vector<float> QuadPointsOf(const PsrFindResult& match) {
    std::vector<float> points;
    TTextQuad quad;
    for (int32_t line = 0; pdfPSRMatchLineQuad(&match, line, &quad); ++line) {
        const float* p = quad.points;
        // The last two corners change places: corners 1, 2, 3, 4 of the engine become 1, 2, 4, 3.
        // Lines whose box is empty add nothing, and a match of such lines alone is dropped by
        // FindTextOnPage.
        if (!BoxAroundPoints(quad.points).IsEmpty())
            points.insert(points.end(), {p[0], p[1], p[2], p[3], p[6], p[7], p[4], p[5]});
    }
    return points;
}

using IsKnown = std::function<bool(const TextPlace&)>;

std::vector<TextPlace> FindEverywhere(Handle document, const std::u16string& text, const IsKnown& isKnown,
                                      Progress& progress) {
    std::vector<TextPlace> places;
    const int32_t pageCount = pdfPageCount(document), length = static_cast<int32_t>(text.size());
    bool hadSome = false;
    for (int32_t page = 1; page <= pageCount && places.size() <= kMostPlaces && !progress.Cancelled(); ++page) {
        progress.Report(u"Searching page " + base::IntToWide(page) + u" of " + base::IntToWide(pageCount), page,
                        pageCount);
        // The engine passes over pages without the text much faster than they could be loaded one by one.
        if (!hadSome) {
            // Asks about 64 pages at once. From page 1 without a hit, `page` becomes 64 and the
            // loop goes on with 65; a hit on page 40 is searched in this same round.
            const int32_t next =
                pdfFindPageWithText(document, page, kFindIgnoreCase, text.data(), length, kPagesAtATime);
            page = next ? next : page + kPagesAtATime - 1;
            if (!next) continue;
        }
        std::vector<TextPlace> found = FindTextOnPage(document, page, text);
        // Set before the known places are erased, so that a page whose matches are all highlighted
        // still counts as one with the text. After such a page the next is searched directly.
        hadSome = !found.empty();
        std::erase_if(found, isKnown);
        std::ranges::move(found, std::back_inserter(places));
    }
    return places;
}

}  // namespace

std::vector<TextPlace> FindTextOnPage(Handle document, int32_t page, const std::u16string& text) {
    std::vector<TextPlace> places;
    Handle context = pdfCreatePSRContext(document, 0, 0);
    PsrCommandList unused{};
    if (context && pdfPSRLoadPage(document, context, 0, nullptr, page, kPsrLoadNoPathBounds, 0, &unused)) {
        PsrFindResult match{};
        match.recordSize = sizeof match;
        // Null asks for the first match. From then on `previous` points to `match` itself, which
        // is both where the engine continues and where it writes the next result.
        for (const PsrFindResult* previous = nullptr;
             places.size() < kMostOnPage && pdfPSRFindText(document, context, 0, kFindIgnoreCase, previous, text.data(),
                                                           static_cast<int32_t>(text.size()), &match);
             previous = &match) {
            if (std::vector<float> quads = QuadPointsOf(match); !quads.empty())
                places.push_back({page, std::move(quads)});
        }
    }
    pdfDeletePSRContext(&context);
    return places;
}

bool FindTextBoxes(const std::u16string& title, const std::u16string& text, const IsKnown& isKnown,
                   std::vector<TextPlace>& places) {
    // The document is read here, on the calling thread, and copied into the lambda: the search may
    // run on another thread.
    const auto find = [&, document = ActiveDocument()](Progress& progress) {
        places = FindEverywhere(document, text, isKnown, progress);
    };
    // Up to 64 pages the search runs right here behind a wait cursor. It cannot be cancelled then,
    // so the result is true.
    if (PageCount() > kPagesAtATime) return RunWithProgress(title, u"Searching", find);
    const WaitCursor wait;
    Progress unseen;
    find(unseen);
    return true;
}

}  // namespace rireriredor::comments
