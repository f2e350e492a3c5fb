/*
 * Finds where a page draws a stretch of text again, as for shadows or bold letters, and which
 * operations or parts of strings do so. Each run of the page is first compared as a whole with the
 * runs of the stretch, and failing that, slid along its letters until characters and positions
 * agree. Matches are gathered in copies, which have one place for each place of the stretch. From
 * these, operations that show nothing else are told apart from those of which only parts are
 * copies.
 */
#include "engine/content/editing/text_copies.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <unordered_set>

#include "engine/content/editing/line_shift.h"
#include "engine/content/reading/characters.h"

namespace tavro {
namespace {

// How far copies may lie from their text, by the size of its letters
constexpr double kAcross = 0.3;    // how far a shadow lies below its text
constexpr double kStrict = 0.15;   // how far a single letter may be off: the next one may be the same
constexpr double kLargestOff = 2;  // another font makes longer lines

class CopyFinder {
  public:
    CopyFinder(const PageText& page, const TextFlow& flow, TextStretch stretch)
        : page_(page), flow_(flow), stretch_(stretch) {
        for (size_t place = stretch.start; place < stretch.end; ++place) {
            if (flow.places[place].run < 0) continue;
            own_.insert(flow.places[place].run);
            // Blanks are left out of the comparison, since one drawing may show a blank where
            // another only moves on.
            if (!IsBlank(flow.text[place])) letters_.push_back(place);
            isRightToLeft_ |= IsRightToLeft(flow.text[place]);
        }
    }

    std::vector<TextCopy> Find() {
        for (int32_t i = 0; !letters_.empty() && i < static_cast<int32_t>(page_.runs.size()); ++i) {
            const TextRun& run = page_.Run(i);
            if (run.opIndex < 0 || run.isHidden || run.text.empty()) continue;
            // A run of the text itself is looked at again only if it holds a letter the text
            // lacks. For other runs AddRepeated does its work within the condition, and aligning
            // is tried only when it fails. Text with letters that read from right to left is never
            // aligned with other runs.
            if (own_.contains(i) ? HasLetterLeftOut(i) : !AddRepeated(i) && !isRightToLeft_) AddAligned(i);
        }
        return std::move(copies_);
    }

  private:
    const TextRun& RunAt(size_t place) const { return page_.Run(flow_.places[place].run); }

    // LaTeX makes Chinese bold by showing each letter three times, the last one in the string of the next.
    bool HasLetterLeftOut(int32_t index) const {
        std::u16string_view text = page_.Run(index).text;
        const auto isOfRun = [&](size_t place) { return flow_.places[place].run == index; };
        return text.size() == 2 && std::ranges::all_of(text, IsIdeographic) &&
               std::ranges::count_if(letters_, isOfRun) == 1;
    }

    // Adds a run that draws a string of the text once more.
    bool AddRepeated(int32_t index) {
        const TextRun& run = page_.Run(index);
        const auto original = std::ranges::find_if(own_, [&](int32_t own) { return IsRepeated(run, page_.Run(own)); });
        if (original == own_.end()) return false;
        // The repeat shows the same string, so its units have the numbers of the original's.
        // Places of the original outside the stretch are not taken.
        std::vector<std::pair<size_t, int32_t>> units;
        for (size_t place = stretch_.start; place < stretch_.end; ++place) {
            if (flow_.places[place].run == *original) units.emplace_back(place, flow_.places[place].unit);
        }
        Add(index, units);
        return true;
    }

    // Adds a run that shows the text again, but is cut in other places.
    void AddAligned(int32_t index) {
        const TextRun& run = page_.Run(index);
        const TextRun& line = RunAt(letters_.front());
        if (!ShareBaseline(line, run, kAcross)) return;
        std::vector<int32_t> units;
        for (size_t unit = 0; unit < run.text.size(); ++unit) {
            if (!IsBlank(run.text[unit])) units.push_back(static_cast<int32_t>(unit));
        }
        if (units.empty()) return;
        const auto count = static_cast<ptrdiff_t>(units.size()), length = std::ssize(letters_);
        double least = HUGE_VAL;
        ptrdiff_t best = 0;
        // Letter i of the run is laid on letter i + shift of the text, with at least one pair in
        // common. For the run "CDE" and the text "ABCDE", shifts go from -2 to 4, and 2 pairs all
        // three letters. Negative shifts let the run begin before the stretch.
        for (ptrdiff_t shift = 1 - count; shift < length; ++shift) {
            const ptrdiff_t from = std::max<ptrdiff_t>(0, -shift), to = std::min(count, length - shift);
            // Only the first common pair is measured, as later ones drift apart when the widths of
            // the fonts differ.
            const double off =
                Off(line, run, units[static_cast<size_t>(from)], letters_[static_cast<size_t>(from + shift)]);
            // More matching letters allow a larger distance, in parts of the size: 0.15 for one or
            // two, 0.75 for three, 1 for four, and 2 from eight on.
            const double most =
                to - from < 3 ? kStrict : std::min<double>(kLargestOff, static_cast<double>(to - from) / 4);
            // The characters are compared last, and only for a shift that is nearer than the best
            // so far; of equally near ones the first stays.
            if (off > most * run.size || off >= least || !Agree(run, units, from, to, shift)) continue;
            least = off;
            best = shift;
        }
        if (least == HUGE_VAL) return;
        std::vector<std::pair<size_t, int32_t>> found;
        for (ptrdiff_t i = std::max<ptrdiff_t>(0, -best); i < std::min(count, length - best); ++i) {
            const size_t place = letters_[static_cast<size_t>(i + best)];
            const int32_t unit = units[static_cast<size_t>(i)];
            // With the blank between two words
            const bool followsBlank =
                !found.empty() && found.back().first + 1 < place && found.back().second + 1 < unit;
            if (followsBlank) found.emplace_back(place - 1, unit - 1);
            // A run of the stretch also matches its own letter, which is the original and no copy.
            const bool isOwn = flow_.places[place].run == index && flow_.places[place].unit == unit;
            if (!isOwn) found.emplace_back(place, unit);
        }
        Add(index, found);
    }

    // How far a letter of the run is from one of the text, along the line.
    double Off(const TextRun& line, const TextRun& run, int32_t unit, size_t place) const {
        const TextRun& other = RunAt(place);
        const double one = PlaceAlong(line, run, CharOffsetInRun(run, static_cast<size_t>(unit)).start);
        return std::abs(
            one - PlaceAlong(line, other, CharOffsetInRun(other, static_cast<size_t>(flow_.places[place].unit)).start));
    }

    bool Agree(const TextRun& run, const std::vector<int32_t>& units, ptrdiff_t from, ptrdiff_t to,
               ptrdiff_t shift) const {
        for (ptrdiff_t i = from; i < to; ++i) {
            const auto unit = static_cast<size_t>(units[static_cast<size_t>(i)]);
            if (run.text[unit] != flow_.text[letters_[static_cast<size_t>(i + shift)]]) return false;
        }
        return true;
    }

    // Adds the units of a run to the first copy that has room for them.
    void Add(int32_t run, const std::vector<std::pair<size_t, int32_t>>& units) {
        const auto isFree = [&](const TextCopy& copy) {
            return std::ranges::all_of(units,
                                       [&](const auto& unit) { return copy[unit.first - stretch_.start].run < 0; });
        };
        // Runs that cover different places thus fill one copy together, while a further drawing of
        // a place already taken opens the next copy.
        auto copy = std::ranges::find_if(copies_, isFree);
        if (copy == copies_.end()) copy = copies_.insert(copy, TextCopy(stretch_.end - stretch_.start));
        for (const auto& [place, unit] : units) {
            // Starts from the place in the flow, so that all but run and unit, such as the reading
            // direction, stays as in the text.
            TextPlace& same = (*copy)[place - stretch_.start] = flow_.places[place];
            same.run = run;
            same.unit = unit;
        }
    }

    const PageText& page_;
    const TextFlow& flow_;
    const TextStretch stretch_;
    std::unordered_set<int32_t> own_;  // runs
    std::vector<size_t> letters_;      // places of the flow
    bool isRightToLeft_ = false;
    std::vector<TextCopy> copies_;
};

}  // namespace

std::vector<TextCopy> CopiesOf(const PageText& page, const TextFlow& flow, TextStretch stretch) {
    return CopyFinder(page, flow, stretch).Find();
}

// Sorts the copies into whole operations and parts of strings. An operation listed in `ops` has
// none of its parts in `parts`, so nothing is named twice.
CopyingStrings StringsThatCopy(const PageText& page, const TextFlow& flow, TextStretch stretch) {
    std::vector<RunPart> parts;
    std::map<int32_t, ptrdiff_t> letters;  // that each operation shows beside the copies
    const auto lettersIn = [&](const RunPart& part) {
        const auto count = static_cast<size_t>(part.to - part.from);
        const std::u16string_view text = page.Run(part.run).text.substr(static_cast<size_t>(part.from), count);
        return std::ssize(text) - std::ranges::count_if(text, IsBlank);
    };
    for (const TextCopy& copy : CopiesOf(page, flow, stretch)) {
        for (const RunPart& part : RunPartsOf(copy)) {
            parts.push_back(part);
            // The count goes below zero here, and the loop over all runs adds every letter the
            // operation shows. With 2 letters copied of 5 it ends at 3, so only parts are
            // reported; with 5 of 5 it ends at 0.
            letters[page.Run(part.run).opIndex] -= lettersIn(part);
        }
    }
    if (parts.empty()) return {};
    for (int32_t i = 0; i < static_cast<int32_t>(page.runs.size()); ++i) {
        const auto op = letters.find(page.Run(i).opIndex);
        if (op != letters.end()) op->second += lettersIn({i, 0, static_cast<int32_t>(page.Run(i).text.size())});
    }
    CopyingStrings found;
    for (const auto& [op, others] : letters) {
        // Blanks are not counted, so an operation that shows only blanks beside its copies still
        // goes as a whole.
        if (others == 0) found.ops.push_back(op);
    }
    std::ranges::copy_if(parts, std::back_inserter(found.parts),
                         [&](const RunPart& part) { return letters[page.Run(part.run).opIndex] != 0; });
    return found;
}

}  // namespace tavro
