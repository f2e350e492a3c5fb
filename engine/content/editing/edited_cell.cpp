#include "engine/content/editing/edited_cell.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

// Parts of the size of the letters
constexpr double kWordGap = 0.125, kColumnGap = 0.8;
constexpr double kTimesWordGap = 2.5;  // behind a full stop justified lines have wider gaps than between other words
constexpr double kSameEdge = 0.1;
constexpr double kParagraph = 15;  // the least width of its lines

class CellFinder {
  public:
    CellFinder(const PageText& page, const TextFlow& flow, std::span<const TextCell> cells, size_t place)
        : page_(page), flow_(flow), cells_(cells), place_(place), line_(page.Run(flow.places[place].run)) {}

    EditedCell Find() {
        const TextCell* own = CellOf(place_);
        EditedCell result{.extent = PartAt(place_), .others = {}};
        if (IsSlanted()) {  // each of its words is a row by itself
            TextCell line;
            line.words = {LineAround()};
            TakePieces(line, result);
            return result;
        }
        if (!own) {
            result.isLeader = true;
            const TextCell* near = CellBefore();
            for (const TextCell& cell : cells_) {
                if (near && cell.row == near->row) result.others.push_back(ExtentOf(cell));
            }
            std::ranges::sort(result.others, {}, &LinePart::start);
            return result;
        }
        for (const TextCell& cell : cells_) {
            if (&cell != own && (cell.row == own->row || IsOnLine(cell))) result.others.push_back(ExtentOf(cell));
        }
        TakePieces(*own, result);
        result.kept = KeptEdgeOf(*own);
        if (result.kept == KeptEdge::Left && IsNumberAtMargin(*own, result)) result.kept = KeptEdge::Right;
        return result;
    }

  private:
    void TakePieces(const TextCell& own, EditedCell& result) const {
        const double middle = (result.extent.start + result.extent.end) / 2;
        for (const LinePart& piece : PiecesOf(own)) {
            if (piece.Contains(middle)) {
                result.extent = piece;
            } else {
                result.others.push_back(piece);
            }
        }
        std::ranges::sort(result.others, {}, &LinePart::start);
    }

    TextStretch LineAround() const {
        const auto ends = [&](size_t place) { return place >= flow_.text.size() || flow_.text[place] == u'\n'; };
        TextStretch line{place_, place_};
        while (!ends(line.start - 1)) --line.start;
        while (!ends(line.end)) ++line.end;
        return line;
    }
    bool IsSlanted() const {
        const double across = std::min(std::abs(line_.toPage.a), std::abs(line_.toPage.b));
        return across > kSteepestLine * line_.scale;
    }

    LinePart PartAt(size_t place) const {
        const TextPlace& at = flow_.places[place];
        const TextRun& run = page_.Run(at.run);
        const CharExtent extent = CharOffsetInRun(run, static_cast<size_t>(at.unit));
        return {PlaceAlong(line_, run, extent.start), PlaceAlong(line_, run, extent.end)};
    }

    LinePart ExtentOf(const TextCell& cell) const {
        LinePart extent{HUGE_VAL, -HUGE_VAL};
        for (const TextStretch& word : cell.words) {
            // "12-" in a Hebrew table is read "-12": its first and last letters stand side by side.
            for (size_t place = word.start; place < word.end; ++place) {
                if (flow_.places[place].run < 0) continue;
                const LinePart part = PartAt(place);
                extent = {std::min(extent.start, part.start), std::max(extent.end, part.end)};
            }
        }
        return extent;
    }

    // A box beside a text has rows of its own, and its letters may be hardly higher or lower.
    bool IsOnLine(const TextCell& cell) const {
        return std::ranges::any_of(cell.words, [&](const TextStretch& word) {
            const TextRun& run = page_.Run(flow_.places[word.start].run);
            return ShareBaseline(line_, run) && !IsBelow(line_, run);
        });
    }

    const TextCell* CellOf(size_t place) const {
        const auto found = std::ranges::find_if(cells_, [place](const TextCell& cell) {
            return std::ranges::any_of(
                cell.words, [place](const TextStretch& word) { return place >= word.start && place < word.end; });
        });
        return found == cells_.end() ? nullptr : &*found;
    }
    // The cell before the changed text, if it is on the same line.
    const TextCell* CellBefore() const {
        const TextCell* last = nullptr;
        size_t end = 0;
        for (const TextCell& cell : cells_) {
            for (const TextStretch& word : cell.words) {
                if (word.end <= end || word.end > place_) continue;
                end = word.end;
                last = &cell;
            }
        }
        return last && ShareBaseline(line_, page_.Run(flow_.places[end - 1].run)) ? last : nullptr;
    }

    // Also where there is but one row, a gap parts columns when it is much wider than those between its words.
    std::vector<LinePart> PiecesOf(const TextCell& cell) const {
        std::vector<LinePart> glyphs;
        for (const TextStretch& word : cell.words) {
            for (size_t place = word.start; place < word.end; ++place) {
                if (flow_.places[place].run >= 0) glyphs.push_back(PartAt(place));
            }
        }
        std::ranges::sort(glyphs, {}, &LinePart::start);
        double wordGap = kColumnGap * line_.size, reach = HUGE_VAL;
        for (const LinePart& glyph : glyphs) {
            if (glyph.start - reach > kWordGap * line_.size) wordGap = std::min(wordGap, glyph.start - reach);
            reach = reach == HUGE_VAL ? glyph.end : std::max(reach, glyph.end);
        }
        const bool hasWords = wordGap < kColumnGap * line_.size;
        const double columnGap = std::max(kColumnGap * line_.size, hasWords ? kTimesWordGap * wordGap : 0);
        std::vector<LinePart> pieces;
        for (const LinePart& glyph : glyphs) {
            if (pieces.empty() || glyph.start - pieces.back().end > columnGap) pieces.push_back(glyph);
            pieces.back().end = std::max(pieces.back().end, glyph.end);
        }
        return pieces;
    }

    std::u16string TextOf(const TextCell& cell) const {
        std::u16string text;
        for (const TextStretch& word : cell.words) text += flow_.text.substr(word.start, word.end - word.start);
        return text;
    }

    // Whether a text is a number, with or without its unit.
    static bool IsNumber(std::u16string_view text) {
        constexpr int64_t kLettersOfUnit = 4;
        const auto digits = std::ranges::count_if(text, base::IsDigit);
        return digits > 0 && std::ranges::count_if(text, base::IsLetterOrDigit) - digits <= kLettersOfUnit;
    }

    // Whether a text is a number alone, and no date.
    static bool IsAmount(std::u16string_view text) {
        const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(text);
        return number && (base::ReadDigits(number->digits, u'.') || base::ReadDigits(number->digits, u','));
    }

    // Whether a cell is a number behind a tab, up to the right margin, and not below or above something that begins
    // there.
    bool IsNumberAtMargin(const TextCell& own, const EditedCell& piece) const {
        const bool isBehind = !piece.others.empty() && piece.others[0].start < piece.extent.start;
        if (!isBehind) return false;
        std::u16string text;
        for (const TextStretch& word : own.words) {
            for (size_t place = word.start; place < word.end; ++place) {
                if (flow_.places[place].run < 0) continue;
                const LinePart part = PartAt(place);
                if (piece.extent.Contains((part.start + part.end) / 2)) text += flow_.text[place];
            }
        }
        const double near = kSameEdge * line_.size;
        return IsNumber(text) && std::ranges::none_of(cells_, [&](const TextCell& cell) {
                   const LinePart other = ExtentOf(cell);
                   return other.end > piece.extent.end + near ||
                          (&cell != &own && std::abs(other.start - piece.extent.start) <= near);
               });
    }

    // Texts of a column begin, end or have their middle below one another. Those that are equally wide say nothing.
    KeptEdge KeptEdgeOf(const TextCell& own) const {
        const std::u16string text = TextOf(own);
        const bool isNumber = IsNumber(text), isInTable = own.table >= 0;
        if (!isInTable && !isNumber) return KeptEdge::Left;
        const LinePart extent = ExtentOf(own);
        const double near = kSameEdge * line_.size;
        int64_t cells = 0, lefts = 0, middles = 0, rights = 0, others = 0;
        for (const TextCell& cell : cells_) {
            if (&cell == &own || cell.table != own.table || cell.column != own.column) continue;
            ++cells;
            const LinePart other = ExtentOf(cell);
            const double start = std::abs(other.start - extent.start), end = std::abs(other.end - extent.end);
            const double middle = std::abs(other.start + other.end - extent.start - extent.end) / 2;
            // The first line of a justified paragraph ends where the others do.
            const bool isParagraph = !isNumber && other.end - other.start > kParagraph * line_.size;
            others += start > near || end > near;
            lefts += start <= near && end > 2 * near;
            rights += end <= near && start > 2 * near && !isParagraph;
            middles += middle <= near && start > 2 * near && !isParagraph;
        }
        // Few words of a text may stand so by chance.
        const auto isEdge = [&](int64_t alike, int64_t rest) {
            return alike > rest && (isNumber || (alike > 1 && 2 * alike > others));
        };
        const bool isAmount = IsAmount(text);
        if (isInTable && isEdge(middles, std::max(lefts, rights))) return KeptEdge::Middle;
        if (isEdge(rights, lefts)) return KeptEdge::Right;
        // Amounts of one width end below one another. One alone begins where it did, like any text.
        return isInTable && isAmount && cells > 0 && lefts == 0 ? KeptEdge::Right : KeptEdge::Left;
    }

    const PageText& page_;
    const TextFlow& flow_;
    std::span<const TextCell> cells_;
    size_t place_;
    const TextRun& line_;
};

}  // namespace

double PlaceAlong(const TextRun& line, const TextRun& run, double along) {
    const Point point = run.At(along, 0);
    return line.scale > 0 ? (line.toPage.a * point.x + line.toPage.b * point.y) / line.scale : point.x;
}

EditedCell CellAround(const PageText& page, const TextFlow& flow, std::span<const TextCell> cells, size_t place) {
    return CellFinder(page, flow, cells, place).Find();
}

}  // namespace tavro
