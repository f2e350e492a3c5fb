#include "app/comments/exchange/moved_pages.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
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

// What a comment is known by on whatever page. One without a name is known by its place there.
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

// Comments by what they are known by; null where that is true of several, as on copied pages.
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

// How far the pages have moved that have a comment which the document knows.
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

    // How far the page has moved: as far as both have, since one page may have moved by itself.
    int32_t Shift() const {
        if (one > 0 && other > 0) return std::min(one, other);
        return one < 0 && other < 0 ? std::max(one, other) : 0;
    }
};

// What the pages around one tell of it. Nothing comes before the first page. Behind the last known one the two before
// it have to do.
Guess GuessOf(const Shifts& shifts, int32_t page) {
    const auto next = shifts.lower_bound(page);
    if (next != shifts.end() && next->first == page) return {next->second, next->second, true};
    const int32_t before = next == shifts.begin() ? 0 : std::prev(next)->second;
    if (next != shifts.end()) return {before, next->second, before == next->second};
    return {before, shifts.size() < 2 ? 0 : std::prev(next, 2)->second, false};
}

// How far a page has moved. Behind the last known page only that one tells anything. When it stands further on, pages
// have nearly always come in before it, and all others went along; unless the last page would then be none.
int32_t ShiftOf(const Shifts& shifts, int32_t page, int32_t lastPage) {
    const int32_t further = shifts.empty() || page <= shifts.rbegin()->first ? 0 : shifts.rbegin()->second;
    return further > 0 && lastPage + further <= PageCount() ? further : GuessOf(shifts, page).Shift();
}

// Where pages of the file stand now.
class KnownPages {
  public:
    // Compares both documents' pages like two versions of a text, which proves where they are.
    void Compare(const std::vector<tavro::TPageFingerprint>& theirs, const std::vector<tavro::TPageFingerprint>& ours) {
        Tie(theirs, ours, &tavro::TPageFingerprint::content, theirs.size());
        Tie(theirs, ours, &tavro::TPageFingerprint::pictures, 1);
        const auto end = static_cast<int32_t>(theirs.size()) + 1;
        shifts[end] = static_cast<int32_t>(ours.size()) + 1 - end;
    }
    void Prove(int32_t theirs, int32_t ours) {
        shifts[theirs] = ours - theirs;
        proved_.insert(theirs);
        taken_.insert(ours);
    }
    bool IsProved(int32_t theirs) const { return proved_.contains(theirs); }
    bool IsFree(int32_t ours) const { return !taken_.contains(ours); }

    Shifts shifts;

  private:
    using Fingerprints = std::vector<tavro::TPageFingerprint>;

    // Pages that are alike are told apart by their order, unless one has come or gone. What many have in common, such
    // as the ground that slides lie on, ties none of them: `most` of one kind count.
    void Tie(const Fingerprints& theirs, const Fingerprints& ours, std::string tavro::TPageFingerprint::*trait,
             size_t most) {
        std::map<std::string_view, std::array<std::vector<int32_t>, 2>> kinds;
        for (const bool isOurs : {false, true}) {
            int32_t number = 0;
            for (const tavro::TPageFingerprint& page : isOurs ? ours : theirs)
                kinds[page.*trait][isOurs].push_back(++number);
        }
        kinds.erase("");
        for (const auto& [kind, pages] : kinds) {
            const auto& [there, here] = pages;
            if (there.size() != here.size() || there.size() > most) continue;
            for (size_t i = 0; i < there.size(); ++i) {
                if (!IsProved(there[i]) && IsFree(here[i])) Prove(there[i], here[i]);
            }
        }
    }

    std::set<int32_t> proved_, taken_;
};

// What the file says of one of its pages.
struct TheirPage {
    std::string sum;
    const CommentSpec* mark = nullptr;  // that with the most words
};

// Finds pages of the file among those of the document by their text.
class PageFinder {
  public:
    PageFinder(tavro::Handle document, const KnownPages& known, Progress& progress)
        : words_(document), pageCount_(tavro::pdfPageCount(document)), known_(known), progress_(progress) {}

    // The one page that has its text. What several have proves nothing of any of them.
    std::optional<int32_t> FindText(const TheirPage& page) {
        if (page.sum.empty()) return std::nullopt;
        const Test isSame = [&](int32_t candidate) { return SumOf(candidate) == page.sum; };
        std::optional<int32_t> found;
        for (const bool isFree : {true, false}) {
            for (int32_t candidate = 1; candidate <= pageCount_; ++candidate) {
                if (known_.IsFree(candidate) != isFree || !IsAt(candidate, isSame)) continue;
                if (found || !isFree) return std::nullopt;
                found = candidate;
            }
            if (!found) break;
        }
        return found;
    }

    // Finds a page by a text that was changed, or the words of a mark.
    std::optional<int32_t> FindLikeness(const TheirPage& page, int32_t number, const Guess& guess) {
        const Test isLike = [&](int32_t candidate) { return AreAlike(SumOf(candidate), page.sum); };
        const Test hasWords = [&](int32_t candidate) {
            AnnotInfo there = *page.mark;
            there.page = candidate;
            return AreSameWords(words_.Of(there), page.mark->markedWords);
        };
        std::vector<int32_t> found;
        if (page.mark) found = Near(number, guess, hasWords);
        if (found.empty() && !page.sum.empty()) found = Near(number, guess, isLike);
        constexpr size_t kTellingWords = 12;  // letters; fewer may stand in the same place on any page
        if (found.empty() && page.mark && page.mark->markedWords.size() >= kTellingWords)
            found = Elsewhere(number, hasWords);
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
        for (int32_t page = std::max(number + least, 1); page <= std::min(number + most, pageCount_); ++page) {
            if (known_.IsFree(page) && IsAt(page, test)) found.push_back(page);
        }
        return found;
    }

    // The nearest place, whatever the pages around it say.
    std::vector<int32_t> Elsewhere(int32_t number, const Test& test) {
        constexpr int32_t kFarthest = 20;  // all of these pages are read anew for each mark
        const int32_t first = std::max(0, number - pageCount_);
        for (int32_t distance = first; distance <= first + kFarthest && !progress_.Cancelled(); ++distance) {
            for (const int32_t page : {number + distance, number - distance}) {
                if (known_.IsFree(page) && IsAt(page, test)) return {page};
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
    const KnownPages& known_;
    Progress& progress_;
    std::map<int32_t, std::string> sums_;
};

// The pages of comments by their numbers.
std::map<int32_t, TheirPage> PagesOf(const std::vector<CommentSpec>& specs) {
    std::map<int32_t, TheirPage> pages;
    for (const CommentSpec& spec : specs) {
        if (!IsPageNumber(spec.page)) continue;
        TheirPage& page = pages[spec.page];
        if (page.sum.empty()) page.sum = spec.pageSum;
        if (!spec.markedWords.empty() && (!page.mark || page.mark->markedWords.size() < spec.markedWords.size()))
            page.mark = &spec;
    }
    return pages;
}

}  // namespace

std::vector<tavro::TPageFingerprint> ReadFingerprints(tavro::Handle document, Progress& progress) {
    std::vector<tavro::TPageFingerprint> pages;
    for (int32_t page = 1; page <= tavro::pdfPageCount(document) && !progress.Cancelled(); ++page) {
        progress.Report(u"Reading page " + base::IntToWide(page), page - 1, tavro::pdfPageCount(document));
        pages.push_back(tavro::pdfGetPageFingerprint(document, page));
    }
    return pages;
}

bool FollowMovedPages(std::vector<CommentSpec>& specs, const std::vector<tavro::TPageFingerprint>& theirs) {
    const std::map<int32_t, TheirPage> pages = PagesOf(specs);
    if (pages.empty()) return true;
    KnownPages known;
    Shifts byComments = ShiftsOfKnownPages(specs);
    const auto find = [&, document = ActiveDocument()](Progress& progress) {
        if (!theirs.empty()) known.Compare(theirs, ReadFingerprints(document, progress));
        PageFinder finder(document, known, progress);
        const auto forEachOther = [&](const auto& look) {
            int64_t done = 0;
            for (const auto& [number, page] : pages) {
                progress.Report(u"Looking for page " + base::IntToWide(number), done++, std::ssize(pages));
                if (known.IsProved(number)) continue;
                if (const std::optional<int32_t> found = look(number, page)) known.Prove(number, *found);
            }
        };
        forEachOther([&](int32_t, const TheirPage& page) { return finder.FindText(page); });
        known.shifts.merge(byComments);
        forEachOther([&](int32_t number, const TheirPage& page) {
            return known.shifts.contains(number) ? std::nullopt
                                                 : finder.FindLikeness(page, number, GuessOf(known.shifts, number));
        });
    };
    if (!RunWithProgress(u"Import", u"Looking for the pages", find, Appears::WhenItTakesLong)) return false;
    const int32_t lastPage = pages.rbegin()->first;
    const bool haveMoved = lastPage > PageCount() ||
                           std::ranges::any_of(known.shifts, [](const auto& shift) { return shift.second != 0; });
    for (CommentSpec& spec : specs) {
        if (!IsPageNumber(spec.page)) continue;
        const int32_t page = spec.page + ShiftOf(known.shifts, spec.page, lastPage);
        const bool isSure =
            known.IsProved(spec.page) || (GuessOf(known.shifts, spec.page).isSure && known.IsFree(page));
        spec.isPageUnsure = haveMoved && !isSure;
        spec.page = std::clamp(page, 1, PageCount());
    }
    return true;
}

}  // namespace rireriredor::comments
