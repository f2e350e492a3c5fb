/*
 * Lets screen readers read a page that a window paints, from the PAINTEDPAGE last given to it.
 * Show swaps in a new page and reports a changed selection; the reader moves the caret, and onRead
 * passes that on. Lines are known by the offsets where they begin: LineOf and LineBegin turn
 * offsets into lines and back, and both reading by lines and finding places on the screen rest on
 * them.
 */
#include "platform/ui/windows/spoken_page.h"

#include <algorithm>
#include <utility>

#include "platform/ui/windows/window_object.h"

namespace desktop {

void SpokenPage::Show(PAINTEDPAGE page) {
    const PAINTEDPAGE before = std::exchange(shown_, std::move(page));
    // The new text may be shorter: a caret at 50 ends at 30 when 30 characters are left.
    caret_ = std::min(caret_, characterCount());
    if (before.selected == shown_.selected) return;
    // Reading aloud goes on from there.
    const auto [from, to] = shown_.selected;
    if (from < to) caret_ = static_cast<int>(from);
    QAccessibleTextSelectionEvent event(this, static_cast<int>(from), static_cast<int>(to));
    QAccessible::updateAccessibility(&event);
}

QString SpokenPage::text(QAccessible::Text what) const {
    return what == QAccessible::Name ? ToQString(shown_.name.c_str()) : QString();
}

QRect SpokenPage::rect() const {
    return {window_->mapToGlobal(QPoint()), window_->size()};
}

QAccessible::State SpokenPage::state() const {
    QAccessible::State state;
    state.focusable = state.multiLine = true;
    state.focused = window_->hasFocus();
    return state;
}

void* SpokenPage::interface_cast(QAccessible::InterfaceType type) {
    return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface*>(this) : nullptr;
}

void SpokenPage::setCursorPosition(int position) {
    caret_ = std::clamp(position, 0, characterCount());
    if (shown_.onRead) shown_.onRead(static_cast<size_t>(caret_));
    QAccessibleTextCursorEvent event(this, caret_);
    QAccessible::updateAccessibility(&event);
}

QString SpokenPage::text(int from, int to) const {
    if (to < 0) to = characterCount();  // "to the end"
    from = std::clamp(from, 0, characterCount());
    // The end is held against the corrected start, so the length cannot be negative: in 10
    // characters, 12 to 5 becomes 10 to 10, an empty text.
    to = std::clamp(to, from, characterCount());
    return QString::fromUtf16(shown_.text.data() + from, to - from);
}

bool SpokenPage::HasLines(QAccessible::TextBoundaryType kind) const {
    return kind == QAccessible::LineBoundary && !shown_.lines.empty();
}

int SpokenPage::LineOf(int offset) const {
    // Finds the first line that begins after the offset and steps back one. With lines at 0, 10
    // and 25, offset 10 finds the third line and yields 1. An offset before the first beginning,
    // or a page without lines, yields 0.
    const auto next = std::ranges::upper_bound(shown_.lines, static_cast<size_t>(std::max(offset, 0)));
    return std::max(static_cast<int>(next - shown_.lines.begin()) - 1, 0);
}

int SpokenPage::LineBegin(int line) const {
    return line < std::ssize(shown_.lines) ? static_cast<int>(shown_.lines[static_cast<size_t>(line)])
                                           : characterCount();
}

QString SpokenPage::TextOfLine(int line, int* from, int* to) const {
    *from = *to = -1;
    // The callers may ask for the line before the first or after the last; they get an empty text
    // and -1 for both ends.
    if (line < 0 || line >= std::ssize(shown_.lines)) return {};
    *from = line ? LineBegin(line) : 0;
    *to = LineBegin(line + 1);
    return text(*from, *to);
}

QString SpokenPage::textBeforeOffset(int offset, QAccessible::TextBoundaryType kind, int* from, int* to) const {
    return HasLines(kind) ? TextOfLine(LineOf(offset) - 1, from, to)
                          : QAccessibleTextInterface::textBeforeOffset(offset, kind, from, to);
}

QString SpokenPage::textAtOffset(int offset, QAccessible::TextBoundaryType kind, int* from, int* to) const {
    return HasLines(kind) ? TextOfLine(LineOf(offset), from, to)
                          : QAccessibleTextInterface::textAtOffset(offset, kind, from, to);
}

QString SpokenPage::textAfterOffset(int offset, QAccessible::TextBoundaryType kind, int* from, int* to) const {
    return HasLines(kind) ? TextOfLine(LineOf(offset) + 1, from, to)
                          : QAccessibleTextInterface::textAfterOffset(offset, kind, from, to);
}

QRect SpokenPage::LineRect(int line) const {
    const Window* window = WindowOf(window_);
    if (!window || !shown_.lineAt || line >= std::ssize(shown_.lines)) return {};
    // The shift by the corner of the client area makes the line's rectangle a place in the widget,
    // and mapToGlobal makes that one on the screen.
    const QRect inWidget = ToQRect(shown_.lineAt(static_cast<size_t>(line))).translated(window->Client().topLeft());
    return {window_->mapToGlobal(inWidget.topLeft()), inWidget.size()};
}

// Where a character is, as if all letters of a line were equally wide: it tells lines and words apart, which is what
// this is asked for.
QRect SpokenPage::characterRect(int offset) const {
    const int line = LineOf(offset), begin = LineBegin(line);
    const QRect whole = LineRect(line);
    const int count = std::max(LineBegin(line + 1) - begin, 1), index = std::clamp(offset - begin, 0, count - 1);
    // The right edge is the next letter's left, so rounding leaves no gap: with 10 letters on 95
    // pixels, index 3 spans 28 to 38.
    const int left = whole.width() * index / count, right = whole.width() * (index + 1) / count;
    return {whole.left() + left, whole.top(), std::max(right - left, 1), whole.height()};
}

int SpokenPage::offsetAtPoint(const QPoint& point) const {
    for (int line = 0; line < std::ssize(shown_.lines); ++line) {
        const QRect whole = LineRect(line);
        if (!whole.contains(point)) continue;
        const int begin = LineBegin(line), count = LineBegin(line + 1) - begin;
        // The reverse of characterRect: 30 pixels into a line of 10 letters, 95 wide and beginning
        // at 40, is 40 + 300 / 95 = 43.
        return begin + count * (point.x() - whole.left()) / std::max(whole.width(), 1);
    }
    return -1;
}

QString SpokenPage::attributes(int, int* from, int* to) const {
    *from = 0;
    *to = characterCount();
    return {};
}

}  // namespace desktop
