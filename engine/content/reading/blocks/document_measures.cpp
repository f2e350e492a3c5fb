#include "engine/content/reading/blocks/document_measures.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

#include "platform/base/text.h"

namespace tavro {

DocumentMeasures MeasureLetters(const std::vector<PageSheet>& sheets) {
    DocumentMeasures measures;
    measures.pages = static_cast<size_t>(std::ranges::count_if(
        sheets, [](const PageSheet& sheet) { return !sheet.words.empty() || !sheet.pictures.empty(); }));
    std::map<double, double> sizes;
    const size_t step = std::max<size_t>(sheets.size() / 300, 1);
    for (size_t i = 0; i < sheets.size(); i += step) {
        WordIndices words(sheets[i].words.size());
        std::iota(words.begin(), words.end(), 0u);
        if (words.empty()) continue;
        measures.pitches.Add(LinesOfWords(sheets[i], std::move(words)));
        for (const SheetWord& word : sheets[i].words) sizes[std::round(word.size * 2) / 2] += word.end - word.start;
    }
    measures.pitches.Finish();
    if (!sizes.empty())
        measures.bodySize = std::ranges::max_element(sizes, {}, [](const auto& entry) { return entry.second; })->first;
    return measures;
}

namespace {

double At(std::vector<double>& values, double part) {
    const auto place = values.begin() + static_cast<ptrdiff_t>(part * static_cast<double>(values.size() - 1));
    std::nth_element(values.begin(), place, values.end());
    return *place;
}

// Between which sides the text of a paper runs, with the lines of all its pages.
TextColumn SidesOfText(const std::vector<TextColumn>& lines, double paperWidth, double letters) {
    std::vector<double> lefts, rights;
    for (const TextColumn& line : lines) {
        lefts.push_back(line.left);
        rights.push_back(line.right);
    }
    TextColumn sides{At(lefts, lefts.size() > 100 ? 0.01 : 0), At(rights, rights.size() > 100 ? 0.99 : 1)};
    // Short lines don't tell how far the text may go, and uneven ones hardly ever reach their side. Most papers have
    // the same margin at both.
    const double word = 3 * letters, shortest = 15 * letters, hair = 1.2;
    const double missing = paperWidth - sides.left - sides.right;
    const auto reaching = std::ranges::count_if(rights, [&](double right) { return right > sides.right - word; });
    const bool areShort = reaching < 2 || sides.right - sides.left < shortest;
    const bool isEvenPaper = missing > 0 && (missing < letters / 2 || (areShort && missing > word));
    sides.right += std::max(isEvenPaper ? missing : 0, hair);
    return sides;
}

// Where the text of pages begins and ends that are of one kind or another.
void SetRooms(std::array<std::vector<double>, 3>& tops, std::array<std::vector<double>, 3>& bottoms,
              DocumentMeasures& measures) {
    constexpr size_t kMany = 10;
    const double pitch = measures.pitches.Of(measures.bodySize);
    std::array<bool, 3> areFull{};
    measures.top = measures.height;
    for (size_t kind = 0; kind < measures.rooms.size(); ++kind) {
        PageRoom& room = measures.rooms[kind];
        if (tops[kind].empty()) continue;
        room = {At(tops[kind], tops[kind].size() > kMany ? 0.1 : 0), At(bottoms[kind], 1)};
        // One of many pages may reach into its margin.
        const double next = bottoms[kind].size() > kMany ? At(bottoms[kind], 0.98) : room.bottom;
        if (room.bottom > next + pitch) room.bottom = next;
        areFull[kind] = std::ranges::count_if(bottoms[kind], [&](double y) { return y > room.bottom - pitch; }) > 1;
        measures.top = std::min(measures.top, room.top);
        measures.bottom = std::max(measures.bottom, room.bottom);
    }
    // No page must flow over for a hair, and none take a line of the next one. When hardly one is full, there is more
    // room.
    constexpr double kRoom = 12, kHair = 0.35;  // of a line
    const double more = std::ranges::count(areFull, true) > 0 ? kHair * pitch : kRoom;
    measures.bottom += more;
    for (size_t kind = 0; kind < measures.rooms.size(); ++kind) {
        PageRoom& room = measures.rooms[kind];
        room.bottom = areFull[kind] ? room.bottom + more : measures.bottom;
    }
    // The text of a first page may begin lower by itself.
    measures.rooms[static_cast<size_t>(PageKind::First)].top = measures.top;
}

}  // namespace

// Texts, tables and pictures that a few pages have in their margins don't count.
void MeasureSides(const std::vector<PageSheet>& sheets, const std::vector<PageKind>& kinds,
                  DocumentMeasures& measures) {
    if (!sheets.empty()) {
        measures.width = sheets[0].width;
        measures.height = sheets[0].height;
    }
    std::vector<double> tops, bottoms;
    std::array<std::vector<double>, 3> topsOf, bottomsOf;  // by their kinds
    std::vector<TextColumn> texts, rows;  // rows of tables, which may be wider than the text, and of several columns
    bool goesOn = false;                  // text from one page to the next
    for (const PageSheet& sheet : sheets) {
        if (sheet.words.empty() || std::abs(sheet.width - sheets[0].width) > 1) continue;
        if (sheet.look != PageSheet::Look::Text) continue;
        WordIndices words(sheet.words.size());
        std::iota(words.begin(), words.end(), 0u);
        std::erase_if(words, [&](uint32_t i) { return sheet.words[i].isInMargin; });
        const std::vector<SheetLine> lines = LinesOfWords(sheet, std::move(words));
        for (const SheetLine& line : lines) (line.tabs.empty() ? texts : rows).push_back({line.left, line.right});
        constexpr char16_t kLastWithCase = 0x58F;  // of the alphabets that have small letters
        const char16_t letter = TextOfWord(sheet, lines.front().words[0])[0];
        goesOn |= &sheet != &sheets[0] && (letter > kLastWithCase || base::IsLowerCase(letter));
        LineBox first = BoxOfLine(sheet, lines.front());
        first.SetHeight(std::max(first.Height(), measures.pitches.Of(lines.front().size)));
        double top = lines.front().y - first.above, bottom = lines.back().y + BoxOfLine(sheet, lines.back()).below;
        for (const SheetPicture& picture : sheet.pictures) {
            if (picture.box.IsEmpty()) continue;
            top = std::min(top, picture.box.y0);
            bottom = std::max(bottom, picture.box.y1);
        }
        tops.push_back(top);
        bottoms.push_back(bottom);
        const auto kind = static_cast<size_t>(kinds[static_cast<size_t>(&sheet - sheets.data())]);
        topsOf[kind].push_back(top);
        bottomsOf[kind].push_back(bottom);
    }
    if (rows.size() > texts.size()) texts.insert(texts.end(), rows.begin(), rows.end());
    if (texts.empty()) {
        const double width = sheets.empty() ? 612 : sheets[0].width, height = sheets.empty() ? 792 : sheets[0].height;
        constexpr double kNarrow = 24;
        measures.sides = {kNarrow, width - kNarrow};
        measures.top = kNarrow;
        measures.bottom = height - kNarrow;
        return;
    }
    measures.sides = SidesOfText(texts, measures.width, measures.bodySize);
    const double middle = At(tops, 0.5);
    const auto same =
        std::ranges::count_if(tops, [&](double top) { return std::abs(top - middle) < 0.3 * measures.bodySize; });
    if (tops.size() > 3 && 2 * same > std::ssize(tops)) measures.usualTop = middle;
    SetRooms(topsOf, bottomsOf, measures);
    // Letters to many people and certificates are all as long, and yet none is full.
    constexpr double kMargin = 72, kWide = 1.5;
    measures.arePagesWhole = !goesOn && bottoms.size() > 1 && measures.height - measures.bottom > kWide * kMargin;
    if (!measures.arePagesWhole) return;
    measures.bottom = measures.height - kMargin;
    for (PageRoom& room : measures.rooms) room.bottom = measures.bottom;
}

}  // namespace tavro
