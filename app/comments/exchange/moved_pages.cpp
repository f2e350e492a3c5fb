#include "app/comments/exchange/moved_pages.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <string>
#include <unordered_map>

#include "app/comments/records/marked_words.h"
#include "app/comments/state.h"
#include "app/shell/package.h"
#include "engine/api/annotation_names.h"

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

// Of the pages with a comment that the document knows.
Shifts ShiftsOfKnownPages(const std::vector<CommentSpec>& specs) {
    const auto ours = OnlyOnes(AllComments()), theirs = OnlyOnes(specs);
    std::map<int32_t, std::map<int32_t, int>> votes;
    for (const auto& [key, spec] : theirs) {
        const auto found = spec && IsPageNumber(spec->page) ? ours.find(key) : ours.end();
        const AnnotInfo* record = found == ours.end() ? nullptr : found->second;
        if (record && record->type == spec->type) ++votes[spec->page][record->page - spec->page];
    }
    Shifts shifts;
    for (const auto& [page, counts] : votes) {
        // One comment may have been moved to another page by itself.
        const auto isWeaker = [](const auto& a, const auto& b) {
            return a.second != b.second ? a.second < b.second : std::abs(a.first) > std::abs(b.first);
        };
        shifts[page] = std::ranges::max_element(counts, isWeaker)->first;
    }
    return shifts;
}

struct Shift {
    int32_t pages, otherwise;

    bool IsSure() const { return pages == otherwise; }
};

// Between two known pages that have moved by as much, all have. Nothing comes before the first page.
Shift ShiftOf(const Shifts& shifts, int32_t page) {
    const auto next = shifts.lower_bound(page);
    if (next != shifts.end() && next->first == page) return {next->second, next->second};
    const auto [before, shiftBefore] = next == shifts.begin() ? Shifts::value_type(0, 0) : *std::prev(next);
    if (next == shifts.end() || next->second == shiftBefore) return {shiftBefore, shiftBefore};
    if (page - before <= next->first - page) return {shiftBefore, next->second};
    return {next->second, shiftBefore};
}

// Where it is not sure how far a page has moved, the words tell that were marked on it, when they lie under their mark
// on only one of the pages that it may be.
void AddPagesKnownByWords(const std::vector<CommentSpec>& specs, Shifts& shifts) {
    std::map<int32_t, const CommentSpec*> marks;  // by pages, with the most words
    for (const CommentSpec& spec : specs) {
        if (spec.markedWords.empty() || !IsPageNumber(spec.page)) continue;
        const CommentSpec*& most = marks[spec.page];
        if (!most || most->markedWords.size() < spec.markedWords.size()) most = &spec;
    }
    int32_t pagesToRead = 300;  // the user waits
    MarkedWords words(ActiveDocument());
    for (const auto& [page, mark] : marks) {
        const Shift guess = ShiftOf(shifts, page);
        if (guess.IsSure()) continue;
        const auto [least, most] = std::minmax({guess.pages, guess.otherwise});
        pagesToRead -= most - least + 1;
        if (pagesToRead < 0) return;
        std::vector<int32_t> found;
        AnnotInfo there = *mark;
        for (int32_t shift = least; shift <= most; ++shift) {
            there.page = page + shift;
            if (there.page >= 1 && there.page <= PageCount() && words.Of(there) == mark->markedWords)
                found.push_back(shift);
        }
        if (found.size() == 1) shifts[page] = found[0];
    }
}

}  // namespace

void FollowMovedPages(std::vector<CommentSpec>& specs) {
    Shifts shifts = ShiftsOfKnownPages(specs);
    if (std::ranges::all_of(shifts, [](const auto& shift) { return shift.second == 0; })) return;
    AddPagesKnownByWords(specs, shifts);
    for (CommentSpec& spec : specs) {
        if (!IsPageNumber(spec.page)) continue;
        const Shift shift = ShiftOf(shifts, spec.page);
        spec.page += shift.pages;
        spec.isPageUnsure = !shift.IsSure();
    }
}

}  // namespace rireriredor::comments
