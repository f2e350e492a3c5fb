#include "app/pages/ocr/read_words.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

enum Column : size_t {
    kLevel = 0,
    kBlock = 2,
    kParagraph,
    kLine,
    kLeft = 6,
    kTop,
    kWidth,
    kHeight,
    kConfidence,
    kText,
    kColumns
};
constexpr std::string_view kWordLevel = "5";

std::vector<std::string_view> Split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    for (size_t start = 0, end = 0; start <= text.size(); start = end + 1) {
        end = std::min(text.find(separator, start), text.size());
        parts.push_back(text.substr(start, end - start));
    }
    return parts;
}

tavro::Point MiddleOf(const tavro::Rect& box) {
    return {(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
}

bool AreInOnePlace(const ReadWord& one, const ReadWord& other) {
    return one.box.Contains(MiddleOf(other.box)) || other.box.Contains(MiddleOf(one.box));
}

// Across a wider gap it may be another column.
bool AreNear(const ReadWord& one, const ReadWord& other) {
    constexpr double kNear = 1.2;  // of the height
    const double gap = std::max(one.box.x0, other.box.x0) - std::min(one.box.x1, other.box.x1);
    return gap < kNear * std::max(one.box.Height(), other.box.Height());
}

bool IsKnown(const std::vector<ReadLine>& lines, const ReadWord& word) {
    return std::ranges::any_of(lines, [&](const ReadLine& line) {
        return std::ranges::any_of(line, [&](const ReadWord& one) { return one.IsSure() && AreInOnePlace(one, word); });
    });
}

// The line that has a word right before or behind these, or the count of lines.
size_t LineBeside(const std::vector<ReadLine>& lines, const std::vector<ReadWord>& words) {
    const auto isBeside = [&](const ReadWord& one) {
        return one.IsSure() && std::ranges::any_of(words, [&](const ReadWord& word) {
                   const double middle = MiddleOf(word.box).y;
                   return one.box.y0 < middle && middle < one.box.y1 && AreNear(one, word);
               });
    };
    return static_cast<size_t>(
        std::ranges::find_if(lines, [&](const ReadLine& line) { return std::ranges::any_of(line, isBeside); }) -
        lines.begin());
}

// Whether two words have half of the lower one's height and of the narrower one's width in common.
bool Overlap(const ReadWord& one, const ReadWord& other) {
    const tavro::Rect common = one.box.Intersected(other.box);
    return 2 * common.Width() > std::min(one.box.Width(), other.box.Width()) &&
           2 * common.Height() > std::min(one.box.Height(), other.box.Height());
}

// Unclear words give way to those that stand in their place. What has read a small part of one goes.
void GiveWay(std::vector<ReadLine>& lines, std::vector<ReadLine>& missing) {
    constexpr double kWhole = 0.5, kHigher = 1.6;  // what is higher was read out of several lines
    for (ReadLine& line : lines) {
        std::erase_if(line, [&](const ReadWord& unclear) {
            if (unclear.IsSure()) return false;
            double covered = 0;  // of its width
            for (const ReadLine& part : missing) {
                for (const ReadWord& word : part) {
                    if (!Overlap(unclear, word)) continue;
                    if (unclear.box.Height() > kHigher * word.box.Height()) return true;
                    covered += unclear.box.Intersected(word.box).Width();
                }
            }
            if (covered > kWhole * unclear.box.Width()) return true;
            if (covered > 0) {
                for (ReadLine& part : missing)
                    std::erase_if(part, [&](const ReadWord& word) { return Overlap(unclear, word); });
            }
            return false;
        });
    }
}

// Where a line of its own is read: behind what stands before it in its row, or above it, or else in front of what
// stands below it.
std::vector<ReadLine>::iterator PlaceFor(std::vector<ReadLine>& lines, const ReadWord& word) {
    const double middle = MiddleOf(word.box).y;
    auto before = lines.end(), above = lines.end(), below = lines.end();
    double gap = 0, lowest = 0;
    for (auto line = lines.begin(); line != lines.end(); ++line) {
        if (line->empty()) continue;
        tavro::Rect box = line->front().box;
        for (const ReadWord& one : *line) box = box.United(one.box);
        if (box.y0 < middle && middle < box.y1 && box.x0 < word.box.x0) {
            if (before != lines.end() && word.box.x0 - box.x1 >= gap) continue;
            before = line;
            gap = word.box.x0 - box.x1;
        } else if (box.y1 <= middle && box.x0 < word.box.x1 && word.box.x0 < box.x1) {
            if (above != lines.end() && box.y1 <= lowest) continue;
            above = line;
            lowest = box.y1;
        } else if (box.y0 >= middle && below == lines.end()) {
            below = line;
        }
    }
    if (before != lines.end()) return std::next(before);
    return above != lines.end() ? std::next(above) : below;
}

// Whether a number goes on in the next word: where all signs are equally wide, a column may have been taken to end
// behind the decimal point.
bool GoesOnAsNumber(const ReadWord& before, const ReadWord& word) {
    constexpr double kNear = 0.5;  // of the height
    const std::u16string& text = before.text;
    return text.size() > 1 && (text.back() == u'.' || text.back() == u',') && base::IsDigit(text[text.size() - 2]) &&
           base::IsDigit(word.text[0]) && std::abs(word.box.x0 - before.box.x1) < kNear * word.box.Height();
}

void Insert(std::vector<ReadLine>& lines, ReadLine missing) {
    const size_t beside = LineBeside(lines, missing);
    ReadLine& line = beside < lines.size() ? lines[beside] : *lines.emplace(PlaceFor(lines, missing.front()));
    const bool readsLeft = !line.empty() && line.back().box.x0 < line.front().box.x0;
    for (ReadWord& word : missing) {
        const auto place =
            std::ranges::find_if(line, [&](const ReadWord& one) { return (one.box.x0 > word.box.x0) != readsLeft; });
        if (place != line.begin() && GoesOnAsNumber(*std::prev(place), word)) {
            ReadWord& before = *std::prev(place);
            before.text += word.text;
            before.box = before.box.United(word.box);
        } else {
            line.insert(place, std::move(word));
        }
    }
}

}  // namespace

std::vector<ReadLine> ReadTsvLines(std::string_view table) {
    std::vector<ReadLine> lines;
    std::array<std::string_view, 3> lineNumber;
    for (std::string_view row : Split(table, '\n')) {
        if (row.ends_with('\r')) row.remove_suffix(1);
        const std::vector<std::string_view> fields = Split(row, '\t');
        if (fields.size() < kColumns || fields[kLevel] != kWordLevel) continue;
        const auto number = [&](Column column) { return base::ParseReal(fields[column]).value_or(0); };
        const tavro::Rect box{number(kLeft), number(kTop), number(kLeft) + number(kWidth),
                              number(kTop) + number(kHeight)};
        // Rules and pictures come as words that are a blank.
        if (box.IsEmpty() || number(kConfidence) < 0 || fields[kText].find_first_not_of(' ') == row.npos) continue;
        const std::array ownLine = {fields[kBlock], fields[kParagraph], fields[kLine]};
        if (lineNumber != ownLine) lines.emplace_back();
        lineNumber = ownLine;
        lines.back().push_back({box, base::DecodeUtf8(fields[kText]), number(kConfidence)});
    }
    return lines;
}

void AddMissingWords(std::vector<ReadLine>& lines, const std::vector<ReadLine>& other) {
    std::vector<ReadLine> missing;  // without wide gaps
    for (const ReadLine& line : other) {
        const ReadWord* last = nullptr;
        for (const ReadWord& word : line) {
            if (!word.IsSure() || std::ranges::none_of(word.text, base::IsLetterOrDigit) || IsKnown(lines, word))
                continue;
            if (!last || !AreNear(*last, word)) missing.emplace_back();
            missing.back().push_back(word);
            last = &word;
        }
    }
    GiveWay(lines, missing);
    for (ReadLine& part : missing) {
        if (!part.empty()) Insert(lines, std::move(part));
    }
    std::erase_if(lines, [](const ReadLine& line) { return line.empty(); });
}

}  // namespace rireriredor::pages
