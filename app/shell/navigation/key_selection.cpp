/*
 * Extends the text selection by keyboard. SelectByKey has Begin settle a starting selection, moves
 * its end by a letter, word, line or to a line's edge, and hands the result to SelectText with the
 * start unchanged. The movements work on the line boxes of the page that holds the end; letters
 * are found by shifting the end a little and watching when the text between the two ends changes.
 */
#include "app/shell/navigation/key_selection.h"

#include <algorithm>
#include <cmath>

#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/state.h"
#include "app/shell/window/shortcuts.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

using Lines = std::vector<SelectionRect>;

constexpr float kStep = 0.08f;  // in heights of a line, and less than the narrowest letter
constexpr std::u16string_view kBlanks = u" \t\r\n\u00A0";

// Lies just outside the box at half its height, so LineAt still finds this line as the nearest.
PagePoint Before(const SelectionRect& line) {
    return {line.page, line.minX - kStep, (line.minY + line.maxY) / 2};
}

PagePoint Behind(const SelectionRect& line) {
    return {line.page, line.maxX + kStep, (line.minY + line.maxY) / 2};
}

// What was selected by other means may begin and end beyond the page.
void BeginWith(const Lines& lines) {
    SelectText(Before(lines.front()), Behind(lines.back()));
}

// Settles where the keys start: the present selection, else the current match on this page, else
// the first line in view, else the page's first line. False only when the page has no lines.
bool Begin() {
    const SelectionState& selection = App().selection;
    const FindState& find = App().find;
    if (!selection.lines.empty()) {
        const bool isWhole = std::abs(selection.start.x) >= kBeyondPage || std::abs(selection.end.x) >= kBeyondPage;
        // Works on a copy, as SelectText replaces the selection that these lines come from.
        if (isWhole) BeginWith(Lines(selection.lines));
        return true;
    }
    if (selection.shown) return true;  // the keys have gone back to where they began
    const Lines& page = PageLineBoxes(App().document.working.document, App().CurrentPage());
    const bool isFound = find.page == App().CurrentPage() && !find.matches.empty();
    if (isFound) {
        const Lines& match = find.matches[static_cast<size_t>(find.current)].lines;
        if (!match.empty()) BeginWith(match);
        if (!match.empty()) return true;
    }
    const auto seen =
        std::ranges::find_if(page, [](const SelectionRect& line) { return IsInView(line.page, line.Box()); });
    if (page.empty()) return false;
    const PagePoint first = Before(seen == page.end() ? page.front() : *seen);
    // Start and end coincide, so nothing is selected until the key moves the end.
    SelectText(first, first);
    return true;
}

// The line that the point is in, or else the nearest one.
size_t LineAt(const Lines& lines, const PagePoint& point) {
    const auto distance = [&](const SelectionRect& line) {
        const float dx = std::max({line.minX - point.x, point.x - line.maxX, 0.0f});
        const float dy = std::max({line.minY - point.y, point.y - line.maxY, 0.0f});
        return std::hypot(dx, dy);
    };
    return static_cast<size_t>(std::ranges::min_element(lines, {}, distance) - lines.begin());
}

// The letters between the fixed end and the one that moves, which are selected once that has its place.
std::u16string LettersTo(const PagePoint& end) {
    const PagePoint& start = App().selection.start;
    const bool isOrdered = start.page <= end.page;
    std::u16string text =
        TextBetween(App().document.working.document, isOrdered ? start : end, isOrdered ? end : start);
    // Line breaks are dropped, so passing from one line to the next does not count as a letter.
    std::erase_if(text, [](char16_t unit) { return unit == u'\r' || unit == u'\n'; });
    return text;
}

// By one letter. False at the end of the page's text.
bool StepLetter(const Lines& lines, PagePoint& end, int step, char16_t& passed) {
    const std::u16string before = LettersTo(end);
    size_t at = LineAt(lines, end);
    for (;;) {
        const SelectionRect& line = lines[at];
        const float width = (line.maxY - line.minY) * kStep;
        while (step > 0 ? end.x <= line.maxX : end.x >= line.minX) {
            end.x += width * static_cast<float>(step);
            const std::u16string now = LettersTo(end);
            if (now == before) continue;
            const std::u16string &longer = now.size() > before.size() ? now : before,
                                 &shorter = now.size() > before.size() ? before : now;
            // The letter passed is the one by which the two texts differ: \"ab\" becoming \"abc\"
            // gives the last, c, while \"bc\" becoming \"abc\" differs at the front and gives a.
            passed = longer.starts_with(shorter) ? longer.back() : longer.front();
            return true;
        }
        if (step > 0 ? at + 1 == lines.size() : at == 0) return false;
        at = step > 0 ? at + 1 : at - 1;
        // The end enters the neighbouring line from outside its near edge, and the search for a
        // change goes on there.
        end = step > 0 ? Before(lines[at]) : Behind(lines[at]);
    }
}

// In \"one two\" the first step right passes o, n and e and stops at the blank without taking it,
// as `end` still has the place before. The next step skips that blank and then takes \"two\". A
// change of line ends a word too.
void StepWord(const Lines& lines, PagePoint& end, int step) {
    bool hasPassedLetters = false;
    char16_t passed = 0;
    for (PagePoint next = end; StepLetter(lines, next, step, passed); end = next) {
        const bool isBlank = kBlanks.find(passed) != std::u16string_view::npos;
        if (hasPassedLetters && (isBlank || LineAt(lines, next) != LineAt(lines, end))) return;
        hasPassedLetters = hasPassedLetters || !isBlank;
    }
}

void StepLine(const Lines& lines, PagePoint& end, int step) {
    const size_t at = LineAt(lines, end);
    if (step > 0 ? at + 1 == lines.size() : at == 0) {
        end = step > 0 ? Behind(lines[at]) : Before(lines[at]);
    } else {
        // Only the height changes, so the end keeps its horizontal place even above or below a
        // shorter line. On the first or last line it goes to that line's edge instead.
        end.y = Before(lines[step > 0 ? at + 1 : at - 1]).y;
    }
}

}  // namespace

bool SelectByKey(const Shortcut& key) {
    constexpr int kKeys[] = {VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_HOME, VK_END};
    // Begin stands last because it can change the selection, which must not happen for keys that
    // are not meant for it.
    if (!key.shift || key.alt || !std::ranges::count(kKeys, key.key) || !App().hasDocument || !Begin()) return false;
    PagePoint end = App().selection.end;
    const Lines lines = PageLineBoxes(App().document.working.document, end.page);
    if (lines.empty()) return false;
    const int step = key.key == VK_LEFT || key.key == VK_UP ? -1 : 1;
    char16_t passed = 0;
    if (key.key == VK_HOME || key.key == VK_END) {
        const SelectionRect& line = lines[LineAt(lines, end)];
        end = key.key == VK_HOME ? Before(line) : Behind(line);
    } else if (key.key == VK_UP || key.key == VK_DOWN) {
        StepLine(lines, end, step);
    } else if (key.control) {
        StepWord(lines, end, step);
    } else {
        // The result is not needed: at the end of the text the key still counts as handled.
        StepLetter(lines, end, step, passed);
    }
    SelectText(App().selection.start, end);
    BringIntoView(end.page, lines[LineAt(lines, end)].Box());
    return true;
}

}  // namespace rireriredor
