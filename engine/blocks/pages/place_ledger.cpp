#include "engine/blocks/pages/place_ledger.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "engine/blocks/tables/cell_lines.h"
#include "engine/blocks/tables/cell_tables.h"
#include "engine/content/reading/amounts.h"

namespace tavro {
namespace {

// Where a word went.
struct Place {
    size_t band = SIZE_MAX, column = 0;
    const FlowBlock* block = nullptr;
    size_t row = 0, rows = 1;  // of a table

    bool IsKnown() const { return band != SIZE_MAX; }
    bool SharesRow(const Place& other) const { return row < other.row + other.rows && other.row < row + rows; }
};

class PlaceLedger {
  public:
    PlaceLedger(const PageSheet& sheet, const std::vector<FlowBand>& bands)
        : sheet_(sheet), bands_(bands), places_(sheet.words.size()) {
        for (size_t band = 0; band < bands.size(); ++band) {
            for (size_t column = 0; column < bands[band].columns.size(); ++column) {
                for (const FlowBlock& block : bands[band].columns[column].blocks) Book({band, column, &block});
            }
        }
    }

    PartsByLine FindFaults() {
        for (const SheetLine& line : sheet_.lines) CheckLine(line);
        for (size_t band = 0; band < bands_.size(); ++band) {
            if (IsListInColumns(bands_[band])) faults_.bands.insert(band);
            for (size_t column = 0; column < bands_[band].columns.size(); ++column) {
                const FlowColumn& own = bands_[band].columns[column];
                const auto isWrong = [&](const FlowBlock& block) {
                    // No text begins so far behind its other lines, or before them.
                    constexpr double kFarthest = 0.3, kFarthestBefore = 0.5;  // of its column
                    if (block.IsOwnText()) {
                        const double indent = block.Text()->block.indent / own.sides.Width();
                        return block.Text()->lines > 1 && (indent > kFarthest || -indent > kFarthestBefore);
                    }
                    return block.Table() && block.Table()->grid && AreRowsJoined(*block.Table()->grid);
                };
                if (std::ranges::any_of(own.blocks, isWrong) || HaveCommonGap(own) || AreReadAcross(own) ||
                    AreCellsApart(own) || AreEntriesJoined(own))
                    faults_.columns.insert({band, column});
            }
        }
        return std::move(faults_);
    }

  private:
    void Book(Place place) {
        const FlowBlock& block = *place.block;
        if (block.IsOwnText()) {
            for (const uint32_t word : block.Text()->words) places_[word] = place;
        } else if (block.Table() && block.Table()->grid) {
            BookCells(*block.Table()->grid, place);
        }
    }
    // What stands in a table within a cell belongs to the row of that cell.
    void BookCells(const CellGrid& grid, Place place, bool isInner = false) {
        for (const CellGrid::Cell& cell : grid.cells) {
            if (!isInner) place.row = cell.row, place.rows = cell.rows;
            for (const uint32_t word : cell.words) places_[word] = place;
            for (const CellGrid& inner : cell.inner) BookCells(inner, place, true);
        }
    }

    // Neighbours on one line stay together, or stand in two columns of the page.
    void CheckLine(const SheetLine& line) {
        WordIndices words = line.words;
        std::ranges::sort(words, {}, [&](uint32_t word) { return sheet_.words[word].left; });
        const Place* before = nullptr;
        for (const uint32_t word : words) {
            const Place& place = places_[word];
            if (!place.IsKnown()) continue;
            if (before && before->band != place.band) {
                faults_.isPage = true;
                faults_.hasAmountsApart |= HasCents(TextOfWord(sheet_, word));
            } else if (before && before->column == place.column &&
                       (before->block == place.block ? !before->SharesRow(place) : !RunsBeside(*before, place))) {
                faults_.columns.insert({place.band, place.column});
            }
            before = &place;
        }
    }

    // Whether running text stands beside a table: then headings and short texts may do so, too.
    bool RunsBeside(const Place& one, const Place& other) const {
        const FlowBlock& table = one.block->Table() ? *one.block : *other.block;
        const auto runs = [&](const FlowBlock& block) { return block.IsOwnText() && RunsBeside(*block.Text(), table); };
        return table.Table() && std::ranges::any_of(bands_[one.band].columns[one.column].blocks, runs);
    }
    bool RunsBeside(const PlacedParagraph& text, const FlowBlock& table) const {
        constexpr size_t kLeast = 3;
        if (text.lines < kLeast) return false;
        std::vector<SheetLine> lines = LinesOfWords(sheet_, text.words);
        std::erase_if(lines, [&](const SheetLine& line) { return line.y < table.top || line.y > table.bottom; });
        const auto mayAll = [](const SheetLine&, const SheetLine&) { return true; };
        return lines.size() > 1 && CountGoingOn(sheet_, lines, mayAll) == lines.size() - 1;
    }

    // Whether a column of the page is none: it has numbers below one another, which belong to what stands beside them,
    // or nothing but a line or two further down.
    bool IsListInColumns(const FlowBand& band) const {
        constexpr size_t kLeastNumbers = 3, kLeastPart = 3, kFewLines = 2;
        if (band.columns.size() < 2 || band.isParted) return false;
        const double top = HeightsOf(band).left;
        return std::ranges::any_of(band.columns, [&](const FlowColumn& column) {
            size_t numbers = 0, all = 0;
            bool hasTextAlone = true;
            for (const FlowBlock& block : column.blocks) {
                hasTextAlone &= block.IsOwnText();
                if (!block.IsOwnText()) continue;
                for (const SheetLine& line : LinesOfWords(sheet_, block.Text()->words)) {
                    ++all;
                    numbers += IsNumber(sheet_, line.words);
                }
            }
            // The end of a text stands at the top of its column.
            const bool isFurtherDown = all > 0 && hasTextAlone &&
                                       column.blocks.back().bottom >
                                           top + static_cast<double>(all) * kToNextLine * column.blocks[0].Text()->size;
            return (numbers >= kLeastNumbers && kLeastPart * numbers > all) || (all <= kFewLines && isFurtherDown);
        });
    }

    // The gaps within texts of several lines. What hangs has one behind its first words, and the entry of a list of
    // contents before its number.
    void AddGaps(const PlacedParagraph& text, std::vector<Span>& gaps, bool& hasAmounts) const {
        const std::vector<SheetLine> lines = LinesOfWords(sheet_, text.words);
        if (lines.size() < 2) return;
        for (size_t i = 0; i < lines.size(); ++i) {
            for (const Span& gap : GapsIn(sheet_, lines[i])) {
                const auto isBehind = [&](uint32_t word) { return sheet_.words[word].left > gap.right - kAtOnePlace; };
                const bool isBehindNumber = WordAt(sheet_, lines[i], 0).right > gap.left - kAtOnePlace;
                if (i == 0 &&
                    (AreAtOnePlace(gap.right, lines[1].left) || (isBehindNumber && GapsIn(sheet_, lines[1]).empty())))
                    continue;
                WordIndices behind;
                std::ranges::copy_if(lines[i].words, std::back_inserter(behind), isBehind);
                if (i + 1 < lines.size() || !IsNumber(sheet_, behind)) gaps.push_back(gap);
                // No text has an amount at the end of a line, and goes on.
                if (i + 1 < lines.size() && IsNumber(sheet_, behind) && HasCents(TextOfWord(sheet_, behind.back())))
                    hasAmounts = true;
            }
        }
    }

    // Whether several lines of texts have a gap at one place, as those of a table do. That of a justified line with few
    // words is anywhere.
    bool HaveCommonGap(const FlowColumn& column) const {
        constexpr ptrdiff_t kLeast = 3;
        std::vector<Span> gaps;
        bool hasAmounts = false;
        for (const FlowBlock& block : column.blocks) {
            if (block.IsOwnText()) AddGaps(*block.Text(), gaps, hasAmounts);
        }
        return hasAmounts || std::ranges::any_of(gaps, [&](const Span& one) {
                   return std::ranges::count_if(
                              gaps, [&](const Span& gap) { return AreAtOnePlace(gap.right, one.right); }) >= kLeast;
               });
    }

    // Whether texts stand beside each other, one lower by less than a line, as cells in the middle of their rows do.
    bool AreCellsApart(const FlowColumn& column) const {
        constexpr double kMost = 0.8;  // of the size of letters
        const PlacedParagraph* above = nullptr;
        for (const FlowBlock& block : column.blocks) {
            const PlacedParagraph* text = block.IsOwnText() && !block.Text()->words.empty() ? block.Text() : nullptr;
            if (above && text && text->top - above->bottom < kMost * text->size) {
                const SheetLine line = LinesOfWords(sheet_, text->words)[0],
                                before = LinesOfWords(sheet_, above->words).back();
                if (std::max(line.left - before.right, before.left - line.right) > text->size) return true;
            }
            above = text;
        }
        return false;
    }

    // Whether lines of a list are one text: they end with numbers, as others above or below them do at the same place.
    // What goes on behind them may be a name that left its own number no room.
    bool AreEntriesJoined(const FlowColumn& column) const {
        std::vector<SheetLine> ends;  // of texts and cells, with numbers
        std::vector<std::vector<SheetLine>> texts;
        const auto add = [&](const WordIndices& words, bool isText) {
            const bool hasNumber = EndsWithNumber(sheet_, words);
            if (words.empty() || (!isText && !hasNumber)) return;
            std::vector<SheetLine> lines = LinesOfWords(sheet_, words);
            if (hasNumber) ends.push_back(lines.back());
            if (isText && lines.size() > 1) texts.push_back(std::move(lines));
        };
        for (const FlowBlock& block : column.blocks) {
            if (block.IsOwnText()) {
                add(block.Text()->words, true);
            } else if (block.Table() && block.Table()->grid) {
                for (const CellGrid::Cell& cell : block.Table()->grid->cells) add(cell.words, false);
            }
        }
        return std::ranges::any_of(texts, [&](const std::vector<SheetLine>& lines) {
            const auto isListed = [&](const SheetLine& end) { return AreListed(sheet_, std::vector{lines[0], end}); };
            return (AreListed(sheet_, lines) && std::ranges::count_if(ends, isListed) > 1) ||
                   std::any_of(lines.begin(), lines.end() - 1,
                               [&](const SheetLine& line) { return IsWithinList(sheet_, line, ends); });
        });
    }

    // Whether texts side by side are read across: both go on in the next line.
    bool AreReadAcross(const FlowColumn& column) const {
        constexpr size_t kLeast = 2;
        std::vector<std::pair<SheetLine, double>> run;  // lines, and where the gap of each ends
        const auto areTexts = [&] {
            std::vector<std::pair<WordIndices, WordIndices>> sides;
            double left = 0, right = 0;
            for (const auto& [line, gap] : run) {
                auto& [before, behind] = sides.emplace_back();
                Span first = kNowhere, second = kNowhere;
                for (const uint32_t i : line.words) {
                    const SheetWord& word = sheet_.words[i];
                    const bool isBehind = word.left > gap - kAtOnePlace;
                    (isBehind ? behind : before).push_back(i);
                    (isBehind ? second : first) = (isBehind ? second : first).United({word.left, word.right});
                }
                left = std::max(left, first.Width());
                right = std::max(right, second.Width());
            }
            size_t both = 0;
            for (size_t i = 1; i < sides.size(); ++i) {
                both += sides[i - 1].first.size() > kLeast && sides[i - 1].second.size() > kLeast &&
                        GoesOnBelow(sheet_, sides[i - 1].first, sides[i].first, left) &&
                        GoesOnBelow(sheet_, sides[i - 1].second, sides[i].second, right);
            }
            run.clear();
            return both >= kLeast;
        };
        for (const FlowBlock& block : column.blocks) {
            std::vector<Span> gaps;
            if (block.IsOwnText() && block.Text()->lines == 1 && !block.Text()->words.empty())
                gaps = GapsIn(sheet_, LineOfWords(sheet_, block.Text()->words));
            const bool goesOn = !run.empty() && gaps.size() == 1 && AreAtOnePlace(run.back().second, gaps[0].right);
            if (!goesOn && areTexts()) return true;
            if (gaps.size() == 1) run.emplace_back(LineOfWords(sheet_, block.Text()->words), gaps[0].right);
        }
        return areTexts();
    }

    // Whether what stood in several rows is one, where no lines are drawn.
    bool AreRowsJoined(const CellGrid& grid) const {
        if (grid.texts.empty() || grid.tag) return false;
        std::vector<double> widest(grid.texts.size());
        std::vector<std::vector<SheetLine>> cells;
        for (const CellGrid::Cell& cell : grid.cells) {
            cells.push_back(cell.words.empty() ? std::vector<SheetLine>() : LinesOfWords(sheet_, cell.words));
            for (const SheetLine& line : cells.back()) {
                if (!GapsIn(sheet_, line).empty()) return true;
                if (cell.columns == 1) widest[cell.column] = std::max(widest[cell.column], line.Width());
            }
        }
        std::vector<std::vector<WordIndices>> texts;
        for (const std::vector<SheetLine>& lines : cells) {
            if (lines.empty()) continue;
            std::vector<WordIndices>& own = texts.emplace_back();
            for (const SheetLine& line : lines) own.push_back(line.words);
        }
        if (AreLinesOfLabels(sheet_, texts)) return false;
        for (size_t i = 0; i < cells.size(); ++i) {
            if (grid.cells[i].columns > 1) continue;
            for (size_t k = 1; k < cells[i].size(); ++k) {
                if (!GoesOnBelow(sheet_, cells[i][k - 1].words, cells[i][k].words, widest[grid.cells[i].column]))
                    return true;
            }
        }
        return false;
    }

    const PageSheet& sheet_;
    const std::vector<FlowBand>& bands_;
    std::vector<Place> places_;  // of the sheet's words
    PartsByLine faults_;
};

}  // namespace

void PartsByLine::Add(const PartsByLine& other) {
    isPage |= other.isPage;
    bands.insert(other.bands.begin(), other.bands.end());
    columns.insert(other.columns.begin(), other.columns.end());
}

void PartsByLine::Remove(const PartsByLine& other) {
    isPage = isPage && (hasAmountsApart || !other.isPage);
    std::erase_if(bands, [&](size_t band) { return other.bands.contains(band); });
    std::erase_if(columns, [&](const std::pair<size_t, size_t>& column) {
        return other.bands.contains(column.first) || other.columns.contains(column);
    });
}

PartsByLine FindMisplaced(const PageSheet& sheet, const std::vector<FlowBand>& bands) {
    return PlaceLedger(sheet, bands).FindFaults();
}

}  // namespace tavro
