#include "app/export/office/copied_tables.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <span>
#include <string_view>

#include "app/export/office/cell_numbers.h"
#include "app/export/office/page_layout.h"
#include "engine/api/page_blocks.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

using Lines = std::span<const SelectionRect>;

std::vector<std::u16string_view> LinesOf(std::u16string_view text) {
    std::vector<std::u16string_view> lines;
    for (size_t start = 0, end = 0; start <= text.size(); start = end + 2) {
        end = std::min(text.find(u"\r\n", start), text.size());
        lines.push_back(text.substr(start, end - start));
    }
    return lines;
}

// Some producers write a whole row at once, with rows of blanks between its cells.
bool IsRow(std::u16string_view line) {
    const size_t last = line.find_last_of(u' ') + 1;
    const bool endsWithNumber = last > 3 && line.substr(last - 3, 3) == u"   " && last < line.size() &&
                                std::ranges::none_of(line.substr(last), base::IsLetter);
    return endsWithNumber || line.find(u'\t') != line.npos;
}

// "1.", "iv)", "•", "2.1": what is set apart in front of a point of a list, or of a heading.
bool IsMark(std::u16string_view cell) {
    constexpr size_t kLongest = 5;
    return cell.size() <= kLongest &&
           (cell.ends_with(u'.') || cell.ends_with(u')') || std::ranges::none_of(cell, base::IsLetter));
}

// Two cells may also be a point of a list, or a term and the text that explains it.
bool IsCertainRow(std::u16string_view line) {
    constexpr ptrdiff_t kMostBlanks = 6;  // in a cell of few words
    const size_t tab = line.find(u'\t');
    if (tab == line.npos || line.find(u'\t', tab + 1) != line.npos) return IsRow(line);
    const std::u16string_view first = line.substr(0, tab), second = line.substr(tab + 1);
    if (std::ranges::none_of(second, base::IsLetter)) return true;
    return !IsMark(first) && std::max(std::ranges::count(first, u' '), std::ranges::count(second, u' ')) <= kMostBlanks;
}

// Among other text two names may stand beside each other, or a title and the number of its page.
bool IsTable(std::span<const std::u16string_view> texts, bool isAll) {
    constexpr ptrdiff_t kLeastGaps = 3;
    ptrdiff_t rows = 0, certain = 0, gaps = 0;
    for (const std::u16string_view line : texts) {
        rows += IsRow(line);
        if (!IsCertainRow(line)) continue;
        ++certain;
        gaps += std::max<ptrdiff_t>(std::ranges::count(line, u'\t'), 1);
    }
    return (isAll ? certain > 0 : certain > 1 && gaps >= kLeastGaps) && 2 * certain > rows;
}

bool HasText(std::u16string_view line) {
    return line.find_first_not_of(u" \t\u00A0\u2002\u2003\u3000") != line.npos;
}

// Cells that have blanks behind them up to the next one come as lines of their own, though they stand in one.
bool HasCellsAsLines(std::span<const std::u16string_view> texts, Lines lines) {
    return !lines.empty() &&
           std::ranges::count_if(texts, HasText) >= 2 * std::ranges::count(lines, false, &SelectionRect::goesOn);
}

// How far a line stands from the one before it; negative where they overlap.
struct Distance {
    double along, across, height;
};
Distance DistanceOf(const SelectionRect& before, const SelectionRect& line) {
    const tavro::Rect one = before.Box(), other = line.Box();
    const double x = std::max(one.x0 - other.x1, other.x0 - one.x1);
    const double y = std::max(one.y0 - other.y1, other.y0 - one.y1);
    const bool isUpright = one.Width() + other.Width() > one.Height() + other.Height();
    return isUpright ? Distance{x, y, other.Height()} : Distance{y, x, other.Width()};
}

// The next cell of a row whose cells have several lines begins higher than the last line of the one before.
bool GoesUp(const SelectionRect& before, const SelectionRect& line) {
    const tavro::Rect one = before.Box(), other = line.Box();
    return other.y0 + other.y1 > one.y0 + one.y1 && other.x0 >= one.x1;
}

bool IsLong(const SelectionRect& line) {
    constexpr double kLong = 12;  // heights
    return line.Box().Width() > kLong * line.Box().Height();
}

// "569.74", "- €", "12.50 CR"
bool BeginsWithNumber(std::u16string_view line) {
    return std::ranges::none_of(line, base::IsLetter) || ParseNumberCell(line.substr(0, line.find(u'\t')));
}

// The end of the table that begins at a line. Some of its lines may have one cell only, such as a total at its end.
size_t EndOfTable(std::span<const std::u16string_view> texts, Lines lines, size_t first) {
    constexpr size_t kMostSingleCells = 4;
    constexpr double kNextRow = 2, kHighRow = 6;  // heights of a line
    size_t end = first + 1;
    tavro::Rect rows = lines[first].Box(), all = rows;  // the latter with the lines right below them
    for (size_t i = end, singles = 0; i < texts.size(); ++i) {
        const Distance distance = DistanceOf(lines[i - 1], lines[i]);
        const bool isNear = distance.across < kNextRow * distance.height;
        const tavro::Rect line = lines[i].Box();
        // Some cells are read behind their rows. The page's next column stands outside of the table, and texts below it
        // may stand beside each other.
        const bool isNumber = BeginsWithNumber(texts[i]);
        const bool isWithin = (isNumber ? all : rows).Contains({(line.x0 + line.x1) / 2, (line.y0 + line.y1) / 2});
        // The next row begins at the left again, and lower where its cells have several lines.
        const double middle = (line.x0 + line.x1) / 2, below = all.y0 - line.y1;
        const bool isNextRow = middle > all.x0 && middle < all.x1 && below > 0 && below < kHighRow * distance.height;
        // The next column of a text begins at the top again. Cells are shorter.
        const bool isNextColumn = distance.along > 0 && line.y0 - lines[i - 1].maxY > kHighRow * line.Height() &&
                                  IsLong(lines[i - 1]) && IsLong(lines[i]);
        if (lines[i].page != lines[first].page || isNextColumn ||
            (distance.along > 0 && !isNear && !isWithin && !isNextRow))
            break;
        const bool mayGoOn = singles < kMostSingleCells;
        const bool isRow = isWithin || (mayGoOn && (IsCertainRow(texts[i]) || (i == end && isNear && isNumber)));
        singles = isRow || (mayGoOn && GoesUp(lines[i - 1], lines[i])) ? 0 : singles + 1;
        if (isRow || all.y0 - line.y1 < kNextRow * distance.height) all = all.United(line);
        if (!isRow) continue;
        rows = rows.United(line);
        end = i + 1;
    }
    return end;
}

std::string CellHtml(std::u16string_view text, const std::optional<CellNumber>& number, const std::string& width) {
    // LibreOffice's way to say what number a text shows, in American English (1033). "@" keeps a text that looks like
    // one: it would become the number that it is in the country of the spreadsheet.
    const std::string value = number ? " sdval=\"" + number->value + "\"" : "";
    const std::string format = number ? number->format : std::ranges::any_of(text, base::IsDigit) ? "@" : "";
    const std::string shown =
        format.empty() ? "" : " sdnum=\"1033;0;" + base::XmlEscape(base::DecodeUtf8(format)) + "\"";
    return "<td" + value + shown + width + ">" + base::XmlEscape(text) + "</td>";
}

// Some lines of the selection that are one table, or none.
struct Part {
    size_t first, end;
    bool mayBeTable;
    std::vector<PageTextRow> rows = {};
    bool IsTable() const {
        return std::ranges::any_of(rows, [](const PageTextRow& row) { return row.cells.back().column > 0; });
    }
};

// Lays out all parts at once, each below the one before, so that a table that goes on on the next page or behind a line
// of text keeps its columns.
class Arranger {
  public:
    Arranger(tavro::Handle document, std::span<const std::u16string_view> texts, Lines lines, std::vector<Part>& parts)
        : texts_(texts),
          lines_(lines),
          parts_(parts),
          isInRow_(lines.size()),
          all_(document, DocumentNumbers::kFewPages) {
        std::vector<tavro::ContentTag> tags;
        tavro::pdfReadTags(document, &tags);
        for (size_t first = 0, end = 0; first < lines.size(); first = end) {
            end = first + 1;
            while (end < lines.size() && lines[end].page == lines[first].page) ++end;
            tavro::PageTextItems page;
            tavro::pdfReadTextItems(document, lines[first].page, &page, &tags);
            AddWords(page, first, end);
            all_.Add(ArrangeTextItems(std::move(page)));
        }
        DropColumnsBefore(words_.words);
        PageTextLayout layout = ArrangeTextItems(std::move(words_));
        numbers_.emplace(layout, &all_);
        for (PageTextRow& row : layout.rows) {
            for (const PageTextCell& cell : row.cells) {
                for (const int32_t word : cell.words) isInRow_[lineOfWord_[static_cast<size_t>(word)]] = true;
            }
            parts[static_cast<size_t>(std::lround(-row.y / kApart))].rows.push_back(std::move(row));
        }
    }

    // A spreadsheet lays the tables of a text over each other by how wide their columns are: all tables get the same
    // ones.
    void FindWidths() {
        constexpr size_t kLetter = 8, kSides = 16;  // pixels; with less, columns without text would be widened
        if (std::ranges::count_if(parts_, &Part::IsTable) < 2) return;
        for (const Part& part : parts_) {
            if (!part.IsTable()) continue;
            for (const PageTextRow& row : part.rows) {
                widths_.resize(std::max(widths_.size(), static_cast<size_t>(row.cells.back().column) + 1), kSides);
                for (const PageTextCell& cell : row.cells) {
                    size_t& width = widths_[static_cast<size_t>(cell.column)];
                    width = std::max(width, kSides + kLetter * cell.text.size());
                }
            }
        }
    }

    void AddPart(const Part& part) {
        const bool isTable = part.IsTable();
        if (isTable) AddTable(part);
        // Watermarks and text that is cut off stand in no row.
        for (size_t i = part.first; i < part.end; ++i) {
            if (!isTable || (!isInRow_[i] && HasText(texts_[i]))) AddLine(texts_[i]);
        }
    }

    TextWithTables Take() {
        result_.html = "<html><head><meta charset=\"utf-8\"></head><body>" + result_.html + "</body></html>";
        return std::move(result_);
    }

  private:
    static constexpr double kApart = 1e6;  // points: much more than a page is high
    static constexpr int32_t kMostTables = 10'000;

    void AddLine(std::u16string_view line) {
        AddText(line);
        result_.html += "<p style=\"margin:0\">" + base::XmlEscape(line) + "</p>";
    }

    void AddTable(const Part& part) {
        result_.html += "<table>";
        for (const PageTextRow& row : part.rows) AddRow(row);
        result_.html += "</table>";
    }

    // The line to which a word belongs: that of a row also covers what another line wrote between its cells, and may
    // end with blanks that cover more.
    std::optional<size_t> LineOf(const tavro::PageTextItem& word, size_t first, size_t end) const {
        std::optional<size_t> found;
        std::pair<bool, double> best;
        for (size_t i = first; i < end; ++i) {
            const tavro::Rect box = lines_[i].Box();
            if (!box.Contains(word.middle)) continue;
            const std::pair rank{texts_[i].find(word.text) == texts_[i].npos, box.Width() * box.Height()};
            if (found && rank >= best) continue;
            found = i;
            best = rank;
        }
        return found;
    }

    void AddWords(const tavro::PageTextItems& page, size_t first, size_t end) {
        for (tavro::PageTextItem word : page.words) {
            const std::optional<size_t> line = LineOf(word, first, end);
            if (!line) continue;
            const auto part = std::ranges::upper_bound(parts_, *line, {}, &Part::end);
            if (!part->mayBeTable) continue;
            lineOfWord_.push_back(*line);
            word.y -= kApart * static_cast<double>(part - parts_.begin());
            word.order = static_cast<int32_t>(words_.words.size());
            if (word.known.table) word.known.table += kMostTables * static_cast<int32_t>(part - parts_.begin() + 1);
            words_.words.push_back(std::move(word));
        }
        for (const Part& part : parts_) {
            if (!part.mayBeTable || part.first < first || part.first >= end) continue;
            const double down = kApart * static_cast<double>(&part - parts_.data());
            for (const tavro::UprightRule& rule : page.rules)
                words_.rules.push_back({rule.x, rule.bottom - down, rule.top - down});
        }
    }

    // Drops the columns before the copied ones, which would leave empty cells.
    static void DropColumnsBefore(std::vector<tavro::PageTextItem>& words) {
        std::map<int32_t, int32_t> firsts;  // of each table
        for (const tavro::PageTextItem& word : words) {
            int32_t& first = firsts.try_emplace(word.known.table, word.known.column).first->second;
            first = std::min(first, word.known.column);
        }
        for (tavro::PageTextItem& word : words) word.known.column -= firsts[word.known.table];
    }

    void AddText(std::u16string_view line) {
        if (!isFirst_) result_.text += u"\r\n";
        isFirst_ = false;
        result_.text += line;
    }

    std::string WidthOf(int32_t column) const {
        return widths_.empty() ? "" : " width=\"" + std::to_string(widths_[static_cast<size_t>(column)]) + "\"";
    }

    void AddRow(const PageTextRow& row) {
        std::u16string text;
        int32_t before = -1;
        result_.html += "<tr>";
        for (const PageTextCell& cell : row.cells) {
            const std::u16string_view shown = std::u16string_view(cell.text).substr(cell.text.find_first_not_of(u' '));
            text.append(static_cast<size_t>(cell.column - std::max(before, 0)), u'\t');
            for (int32_t empty = before + 1; empty < cell.column; ++empty)
                result_.html += "<td" + WidthOf(empty) + "></td>";
            before = cell.column;
            text += shown;
            result_.html += CellHtml(shown, numbers_->Read(row, cell), WidthOf(cell.column));
        }
        result_.html += "</tr>";
        AddText(text);
    }

    std::span<const std::u16string_view> texts_;
    Lines lines_;
    std::vector<Part>& parts_;
    std::vector<bool> isInRow_;  // whether a word of the line is
    tavro::PageTextItems words_;
    std::vector<size_t> lineOfWord_;
    std::vector<size_t> widths_;  // of the columns; none for a single table
    DocumentNumbers all_;
    std::optional<NumberReader> numbers_;
    TextWithTables result_;
    bool isFirst_ = true;
};

}  // namespace

TextWithTables ArrangeCopiedTables(tavro::Handle document, const std::u16string& text,
                                   const std::vector<SelectionRect>& lines) {
    const std::vector<std::u16string_view> texts = LinesOf(text);
    std::vector<Part> parts;
    if (texts.size() != lines.size()) return {};
    const bool hasCellsAsLines = HasCellsAsLines(texts, lines);
    for (size_t i = 0, end = 0; i < lines.size(); i = end) {
        if (hasCellsAsLines) {
            while (end < lines.size() && lines[end].page == lines[i].page) ++end;
        } else {
            end = IsCertainRow(texts[i]) ? EndOfTable(texts, lines, i) : i + 1;
        }
        parts.push_back(
            {i, end, hasCellsAsLines || IsTable(std::span(texts).subspan(i, end - i), end - i == texts.size())});
    }
    if (std::ranges::none_of(parts, &Part::mayBeTable)) return {};
    Arranger arranger(document, texts, lines, parts);
    // Words may stand no further apart than in a text.
    if (!(hasCellsAsLines ? std::ranges::all_of(parts, &Part::IsTable) : std::ranges::any_of(parts, &Part::IsTable)))
        return {};
    arranger.FindWidths();
    for (const Part& part : parts) arranger.AddPart(part);
    return arranger.Take();
}

}  // namespace rireriredor::exports
