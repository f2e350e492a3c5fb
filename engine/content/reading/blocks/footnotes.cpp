/*
 * Takes footnotes off the end of a column's lines and ties them to the raised marks of the text.
 * TakeFootnotes gathers the marks that are raised on the sheet and those still waiting, finds the
 * line where the notes begin, and turns the lines from there on into notes. FindLinkedNotes and
 * LinkFootnotes compare raised pieces with the notes by the same test, which passes over pieces
 * that already have a footnote. So FindLinkedNotes must come before LinkFootnotes on the same
 * pieces, and MarksWithoutNote gives what is left after linking.
 */
#include "engine/content/reading/blocks/footnotes.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/content/reading/characters.h"

namespace tavro {
namespace {

constexpr std::u16string_view kSigns = u"*\u2217\u2020\u2021\u00A7\u00B6\u2016";

// A comma behind the text goes too, so that the raised "1," before another mark equals the note
// "1".
std::u16string_view Trimmed(std::u16string_view text) {
    while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && (IsBlank(text.back()) || text.back() == u',')) text.remove_suffix(1);
    return text;
}

// The digits or signs with which a text begins.
std::u16string_view MarkAt(std::u16string_view text) {
    size_t end = 0;
    while (end < text.size() && text[end] >= u'0' && text[end] <= u'9') ++end;
    if (end == 0) {
        while (end < text.size() && kSigns.find(text[end]) != kSigns.npos) ++end;
    }
    // "1.3" is the number of a heading.
    const bool goesOn = end > 0 && end + 1 < text.size() && (text[end] == u'.' || text[end] == u',') &&
                        text[end + 1] >= u'0' && text[end + 1] <= u'9';
    constexpr size_t kLongest = 4;
    // "2001" can still be a mark, "12345" can't.
    return end > kLongest || goesOn ? std::u16string_view() : text.substr(0, end);
}

std::set<std::u16string, std::less<>> RaisedTexts(const PageSheet& sheet) {
    std::set<std::u16string, std::less<>> texts;
    for (uint32_t i = 0; i < sheet.words.size(); ++i) {
        if (!LookOfWord(sheet, i).isRaised) continue;
        const std::u16string_view mark = MarkAt(TextOfWord(sheet, i));
        // The whole word must be a mark: a raised "2nd" begins with "2" but isn't one.
        if (!mark.empty() && mark.size() == Trimmed(TextOfWord(sheet, i)).size()) texts.emplace(mark);
    }
    return texts;
}

bool IsMarkOf(const BlockPiece& piece, const FoundNote& note) {
    return piece.look.isRaised && !piece.footnote && !note.mark.empty() && Trimmed(piece.text) == note.mark;
}

// The mark may be spread over several pieces: with a length of 2, "1" and "2 See" become "See".
// Pieces that end up empty are removed.
void RemoveMark(std::vector<BlockPiece>& pieces, size_t length) {
    while (!pieces.empty()) {
        std::u16string& text = pieces[0].text;
        const size_t part = std::min(length, text.size());
        text.erase(0, part);
        length -= part;
        if (length == 0) {
            text.erase(0, std::min(text.find_first_not_of(u" \t\u00A0"), text.size()));
            if (!text.empty()) return;
        }
        pieces.erase(pieces.begin());
    }
}

}  // namespace

std::vector<FoundNote> TakeFootnotes(const PageSheet& sheet, std::vector<SheetLine>& lines, const TextColumn& column,
                                     double bodySize, const LinePitches& pitches,
                                     const std::vector<std::u16string>& waiting) {
    constexpr double kSmaller = 0.93;
    std::set<std::u16string, std::less<>> marks = RaisedTexts(sheet);
    marks.insert(waiting.begin(), waiting.end());
    if (lines.size() < 2 || marks.empty()) return {};
    // A short line parts them from the text: the last one of the page.
    double rule = -1;
    for (const Rect& one : sheet.rules) {
        const bool isShort = one.Width() > one.Height() && one.Width() < 0.6 * (column.right - column.left);
        if (isShort && std::abs(one.x0 - column.left) < 4 && one.y0 > lines[0].y) rule = std::max(rule, one.y0);
    }
    // Without such a line nothing lies below it, and the size of the letters alone decides.
    if (rule < 0) rule = HUGE_VAL;
    // The walk upwards stops at 1, so the first line of the column stays in the text.
    size_t first = lines.size();
    while (first > 1 && (lines[first - 1].size < kSmaller * bodySize || lines[first - 1].y > rule)) --first;
    const auto markOf = [&](const SheetLine& line) {
        const std::u16string_view mark = MarkAt(TextOfWord(sheet, line.words[0]));
        return marks.contains(mark) ? mark : std::u16string_view();
    };
    // What is small above them is something else.
    const bool goesOn = first < lines.size() && rule < lines[first].y && (first == 0 || rule > lines[first - 1].y);
    while (!goesOn && first < lines.size() && markOf(lines[first]).empty()) ++first;
    // Where the rule lies just above line `first`, no mark is needed, and the first note may go on
    // from an earlier one. Otherwise lines without a known mark have been passed over.
    if (first == lines.size()) return {};
    // Without the rule there must be a gap above the notes: with a pitch of 10, a step of less
    // than 9 means that small text goes on, and nothing is taken.
    if (first > 0 && !goesOn && lines[first].y - lines[first - 1].y < 0.9 * pitches.Of(lines[first].size)) return {};

    std::vector<FoundNote> notes;
    for (size_t i = first; i < lines.size(); ++i) {
        const std::u16string_view mark = markOf(lines[i]);
        // A mark that already has a note begins no second one. Its line goes on with the last
        // note.
        const bool isNew =
            !mark.empty() && std::ranges::none_of(notes, [&](const FoundNote& note) { return note.mark == mark; });
        if (isNew || notes.empty()) notes.push_back({std::u16string(mark), {}, lines[i].y - lines[i].size});
        // push_back may move the notes, so each line gets a writer of its own.
        PieceWriter writer(sheet, notes.back().pieces);
        writer.AddLine(lines[i]);
        if (isNew) RemoveMark(notes.back().pieces, mark.size());
    }
    // Lines are removed only here. The returns above leave them as they came.
    lines.resize(first);
    return notes;
}

std::vector<std::u16string> MarksWithoutNote(const std::vector<BlockPiece>& pieces) {
    std::vector<std::u16string> marks;
    for (const BlockPiece& piece : pieces) {
        const std::u16string_view text = Trimmed(piece.text);
        if (piece.look.isRaised && !piece.footnote && !text.empty() && MarkAt(text).size() == text.size())
            marks.emplace_back(text);
    }
    return marks;
}

void FindLinkedNotes(const std::vector<BlockPiece>& pieces, std::vector<FoundNote>& notes) {
    for (const BlockPiece& piece : pieces) {
        // Links that earlier calls have found are kept, so several texts can be searched one after
        // the other.
        for (FoundNote& note : notes) note.isLinked |= IsMarkOf(piece, note);
    }
}

void LinkFootnotes(std::vector<BlockPiece>& pieces, const std::vector<FoundNote>& notes, int32_t first) {
    for (BlockPiece& piece : pieces) {
        for (size_t i = 0; i < notes.size(); ++i) {
            // The number follows the order of `notes`: if the first has 5, the third gets 7.
            if (IsMarkOf(piece, notes[i])) piece.footnote = first + static_cast<int32_t>(i);
        }
    }
}

}  // namespace tavro
