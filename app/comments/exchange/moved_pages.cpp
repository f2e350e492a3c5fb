#include "app/comments/exchange/moved_pages.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>

#include "app/comments/records/marked_words.h"
#include "app/comments/records/page_sum.h"
#include "app/comments/state.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "engine/api/annotation_names.h"
#include "engine/api/pages.h"
#include "platform/base/numbers.h"

namespace rireriredor::comments {
namespace {

// What the comment is known by on whatever page. One without a name is known by its place there.
std::u16string KeyOf(const AnnotInfo& record) {
    if (!record.name.empty() && !tavro::IsStandInName(record.name)) return record.name;
    tavro::TAnnotationInfo anywhere;
    anywhere.type = record.type;
    anywhere.rect = record.rect;
    anywhere.author = record.author;
    anywhere.creationDate = record.creationDate;
    return tavro::StandInName(anywhere);
}

// A file may claim any number.
bool IsPageNumber(int32_t page) {
    constexpr int32_t kMostPages = 10'000'000;
    return page >= 1 && page <= kMostPages;
}

using Shifts = std::map<int32_t, int32_t>;  // by pages of the file: how many pages further on each stands now

// By what they are known by; null where that is true of several, as on copied pages.
template <class Comments>
auto OnlyOnes(const Comments& comments) {
    std::unordered_map<std::u16string, const AnnotInfo*> known;
    for (const AnnotInfo& comment : comments) {
        const auto [place, isNew] = known.try_emplace(KeyOf(comment), &comment);
        if (!isNew) place->second = nullptr;
    }
    return known;
}

// A comment that was dragged to another page says nothing of the page that it was on.
bool HaveOnePlace(const AnnotInfo& a, const AnnotInfo& b) {
    constexpr double kRounding = 0.5;
    return std::abs(a.rect.x0 - b.rect.x0) <= kRounding && std::abs(a.rect.y0 - b.rect.y0) <= kRounding;
}

// Of the pages with a comment that the document knows.
Shifts ShiftsOfKnownPages(const std::vector<CommentSpec>& specs) {
    const auto ours = OnlyOnes(AllComments()), theirs = OnlyOnes(specs);
    std::map<int32_t, std::map<int32_t, int>> votes;
    for (const auto& [key, spec] : theirs) {
        const auto found = spec && IsPageNumber(spec->page) ? ours.find(key) : ours.end();
        const AnnotInfo* record = found == ours.end() ? nullptr : found->second;
        if (record && record->type == spec->type && HaveOnePlace(*record, *spec))
            ++votes[spec->page][record->page - spec->page];
    }
    Shifts shifts;
    for (const auto& [page, counts] : votes) {
        const auto isWeaker = [](const auto& a, const auto& b) {
            return a.second != b.second ? a.second < b.second : std::abs(a.first) > std::abs(b.first);
        };
        shifts[page] = std::ranges::max_element(counts, isWeaker)->first;
    }
    return shifts;
}

// What is known of a page by those around it.
struct Guess {
    int32_t one = 0, other = 0;  // it may have moved as far as either of these pages
    bool isSure = false;         // it stands between them, and they have moved by as much

    // As far as both have, since one page may have moved by itself.
    int32_t Shift() const {
        if (one > 0 && other > 0) return std::min(one, other);
        return one < 0 && other < 0 ? std::max(one, other) : 0;
    }
};

// Nothing comes before the first page. Behind the last known one the two before it have to do.
Guess GuessOf(const Shifts& shifts, int32_t page) {
    const auto next = shifts.lower_bound(page);
    if (next != shifts.end() && next->first == page) return {next->second, next->second, true};
    const int32_t before = next == shifts.begin() ? 0 : std::prev(next)->second;
    if (next != shifts.end()) return {before, next->second, before == next->second};
    return {before, shifts.size() < 2 ? 0 : std::prev(next, 2)->second, false};
}

// Behind the last known page only that one tells anything. When it stands further on, pages have nearly always come in
// before it, as a cover does, and all others went along; unless the last page would then be none.
int32_t ShiftOf(const Shifts& shifts, int32_t page, int32_t lastPage) {
    const int32_t further = shifts.empty() || page <= shifts.rbegin()->first ? 0 : shifts.rbegin()->second;
    return further > 0 && lastPage + further <= PageCount() ? further : GuessOf(shifts, page).Shift();
}

// Finds pages of the file among those of the document.
class PageFinder {
  public:
    PageFinder(tavro::Handle document, Progress& progress)
        : words_(document), pageCount_(tavro::pdfPageCount(document)), progress_(progress) {}

    // What the file says of one of its pages.
    struct Page {
        std::string sum;
        const CommentSpec* mark = nullptr;  // that with the most words
    };

    // How far it has moved; nothing when it is not found, or may be one of several.
    std::optional<int32_t> Find(const Page& page, int32_t number, const Guess& guess) {
        const Test isSame = [&](int32_t candidate) { return SumOf(candidate) == page.sum; };
        const Test isLike = [&](int32_t candidate) { return AreAlike(SumOf(candidate), page.sum); };
        const Test hasWords = [&](int32_t candidate) {
            AnnotInfo there = *page.mark;
            there.page = candidate;
            return AreSameWords(words_.Of(there), page.mark->markedWords);
        };
        std::vector<int32_t> found;
        if (!page.sum.empty()) {
            found = Near(number, guess, isSame);
            if (found.empty()) found = Elsewhere(number, pageCount_, isSame);
        }
        if (found.empty() && page.mark) found = Near(number, guess, hasWords);
        if (found.empty() && !page.sum.empty()) found = Near(number, guess, isLike);
        constexpr size_t kTellingWords = 12;  // letters; fewer may stand in the same place on any page
        if (found.empty() && page.mark && page.mark->markedWords.size() >= kTellingWords) {
            constexpr int32_t kFarthest = 20;  // all of these pages are read anew for each mark
            found = Elsewhere(number, kFarthest, hasWords);
        }
        return found.size() == 1 ? std::optional(found[0]) : std::nullopt;
    }

  private:
    using Test = std::function<bool(int32_t candidate)>;

    bool IsAt(int32_t candidate, const Test& test) {
        return candidate >= 1 && candidate <= pageCount_ && !progress_.Cancelled() && test(candidate);
    }

    // All places where the pages around it say that it may be.
    std::vector<int32_t> Near(int32_t number, const Guess& guess, const Test& test) {
        const auto [least, most] = std::minmax(guess.one, guess.other);
        std::vector<int32_t> found;
        for (int32_t shift = std::max(least, 1 - number); shift <= std::min(most, pageCount_ - number); ++shift) {
            if (IsAt(number + shift, test)) found.push_back(shift);
        }
        return found;
    }

    // The nearest place, whatever the pages around it say.
    std::vector<int32_t> Elsewhere(int32_t number, int32_t farthest, const Test& test) {
        const int32_t first = std::max(0, number - pageCount_);
        for (int32_t distance = first; distance <= first + farthest && !progress_.Cancelled(); ++distance) {
            for (const int32_t shift : {distance, -distance}) {
                if (IsAt(number + shift, test)) return {shift};
            }
        }
        return {};
    }

    const std::string& SumOf(int32_t page) {
        const auto [place, isNew] = sums_.try_emplace(page);
        if (isNew) place->second = words_.SumOfPage(page);
        return place->second;
    }

    MarkedWords words_;
    int32_t pageCount_;
    Progress& progress_;
    std::map<int32_t, std::string> sums_;
};

}  // namespace

bool FollowMovedPages(std::vector<CommentSpec>& specs) {
    std::map<int32_t, PageFinder::Page> pages;
    for (const CommentSpec& spec : specs) {
        if (!IsPageNumber(spec.page)) continue;
        PageFinder::Page& page = pages[spec.page];
        if (page.sum.empty()) page.sum = spec.pageSum;
        if (!spec.markedWords.empty() && (!page.mark || page.mark->markedWords.size() < spec.markedWords.size()))
            page.mark = &spec;
    }
    Shifts shifts = ShiftsOfKnownPages(specs);
    std::set<int32_t> lost;
    const auto find = [&, document = ActiveDocument()](Progress& progress) {
        PageFinder finder(document, progress);
        int64_t done = 0;
        for (const auto& [number, page] : pages) {
            progress.Report(u"Looking for page " + base::IntToWide(number), done++, std::ssize(pages));
            if (page.sum.empty() && (!page.mark || shifts.contains(number))) continue;
            if (const std::optional<int32_t> shift = finder.Find(page, number, GuessOf(shifts, number))) {
                shifts[number] = *shift;
            } else if (!shifts.contains(number)) {
                lost.insert(number);
            }
        }
    };
    if (!RunWithProgress(u"Import", u"Looking for the pages", find, Appears::WhenItTakesLong)) return false;
    const bool haveMoved = std::ranges::any_of(shifts, [](const auto& shift) { return shift.second != 0; });
    for (CommentSpec& spec : specs) {
        if (!IsPageNumber(spec.page)) continue;
        const bool isSure = GuessOf(shifts, spec.page).isSure;
        spec.isPageUnsure = !isSure && (haveMoved || (lost.contains(spec.page) && PageCount() > 1));
        spec.page += ShiftOf(shifts, spec.page, pages.rbegin()->first);
    }
    return true;
}

}  // namespace rireriredor::comments
