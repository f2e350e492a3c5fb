/*
 * Works out the changes of bytes that delete, move or replace operations in page content. Text
 * needs the most care, as each string starts where the one before it ended: AdvanceOf measures its
 * way, PlaceInLineOf adds up the ways along a line, and GoOnBehind sets the text matrix again for
 * what follows. Other operations get new points, or a matrix within q and Q, after which
 * StateAgain repeats the settings that the Q takes back. An empty list from the functions that
 * transform means that nothing changes.
 */
#include "engine/content/editing/object_edits.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "engine/content/editing/graphics_settings.h"
#include "engine/content/operators/text_state.h"
#include "engine/content/reading/actual_text.h"
#include "engine/cos/number_format.h"

namespace tavro {

namespace {

using enum PsrOperator;

std::span<const PsrOp> OpsIn(const PsrContent& content, DisplayList::OpRange range) {
    return {content.ops.begin() + range.first, content.ops.begin() + range.last + 1};
}

// Relies on the order in which PsrOperator lists the operators; a new one put between first and
// last counts as well.
bool IsBetween(PsrOperator op, PsrOperator first, PsrOperator last) {
    return op >= first && op <= last;
}
bool IsClip(const PsrOp& op) {
    return op.op == Clip || op.op == ClipEvenOdd;
}

std::vector<const TextRun*> RunsOf(const PageText& page, int32_t index) {
    std::vector<const TextRun*> runs;
    for (const TextRun& run : page.runs) {
        if (run.opIndex == index) runs.push_back(&run);
    }
    return runs;
}

// The number that moves on as far in a TJ array as an operation does with its text.
double AdvanceAsNumber(const PsrOp& op, const TextGState& state, std::span<const TextRun* const> runs) {
    double number = 0;
    for (const PsrOperand& item : ShownItems(op)) number += item.Number();
    for (const TextRun* run : runs) {
        const double unit = WayOfNumber(*run, state);
        if (unit != 0) number += run->advance / unit;
    }
    return number;
}

// The way that an operation moves on the text behind it, as a step of the text matrix (ISO 32000-2, 9.4.4).
Matrix AdvanceOf(const PsrOp& op, const TextGState& state, std::span<const TextRun* const> runs) {
    // A positive number in a TJ array moves back, hence the minus: -500 at size 12 is a way of 6,
    // and 3 along the line when horizScale is 0.5.
    const double way = -AdvanceAsNumber(op, state, runs) / 1000 * state.fontSize;
    // Horizontal scaling is left out of vertical writing. An operation without runs counts as
    // horizontal.
    const bool isVertical = !runs.empty() && runs[0]->font->face->IsVertical();
    return isVertical ? Matrix::Translate(0, way) : Matrix::Translate(way * state.horizScale, 0);
}

std::string SetTextMatrix(const Matrix& m) {
    return "\n" + SerializeOperation({m.a, m.b, m.c, m.d, m.e, m.f}, TextMatrix) + "\n";
}

// The operation that moves on as far as the text did, when more text follows on the same line; else nothing.
std::string AdvanceInstead(const PsrContent& content, int32_t index, std::span<const TextRun* const> runs) {
    const auto at = content.ops.begin() + index;
    const auto next =
        std::find_if(at + 1, content.ops.end(), [](const PsrOp& op) { return ShowsText(op.op) || PlacesText(op.op); });
    // ' and " both place and show text; they find their line by themselves, so no step is needed
    // in front of them.
    if (next == content.ops.end() || PlacesText(next->op)) return {};
    const double number = AdvanceAsNumber(*at, TextStateAt(content, index), runs);
    return "[" + FormatRealPattern("0.###", number) + "] TJ";
}

std::vector<ContentChange> DeleteText(const PsrContent& content, const PageText& page, int32_t index) {
    const std::vector<const TextRun*> runs = RunsOf(page, index);
    const PsrOp& op = content.ops[static_cast<size_t>(index)];
    std::vector<ContentChange> changes{{op.start, op.end, BeforeShowing(op) + AdvanceInstead(content, index, runs)}};
    if (auto dropped = runs.empty() ? std::nullopt : DropActualText(content, page, *runs[0])) {
        changes.push_back(std::move(*dropped));
    }
    return changes;
}

// What sets the state behind a restore as the operations would have left it; nothing when that can't be done.
std::optional<std::string> StateAgain(const PsrContent& content, DisplayList::OpRange range) {
    const std::span<const PsrOp> ops = OpsIn(content, range);
    TextStateTracker tracker(TextStateAt(content, range.first));
    GraphicsSettings settings;
    int depth = 0;
    for (const PsrOp& op : ops) {
        // Followed at every depth, so that the render mode is right again behind an inner Q.
        tracker.Follow(op);
        depth += (op.op == Save) - (op.op == Restore);
        // The range closes a q from in front of it, so a q and Q put around the range would pair
        // up wrongly.
        if (depth < 0) return {};
        // An inner q and Q take back their own settings: of q, 1 g, Q, 0 g only the 0 g has to be
        // repeated.
        if (depth > 0) continue;
        // Text that is added to the clip can't be written down as a setting.
        if (ShowsText(op.op) && ClipsToText(tracker.state.renderMode)) return {};
        settings.Follow(content, op);
    }
    return depth == 0 ? std::optional(settings.Text()) : std::nullopt;
}

// The text object around a range that is in one.
DisplayList::OpRange WithTextObject(const PsrContent& content, DisplayList::OpRange range) {
    const auto is = [&](int32_t i, PsrOperator op) { return content.ops[static_cast<size_t>(i)].op == op; };
    // Back to the nearest BT or ET; an ET, or neither, means that the range is in no text object.
    int32_t first = range.first;
    while (first >= 0 && !is(first, BeginText) && !is(first, EndText)) --first;
    if (first < 0 || is(first, EndText)) return range;
    const auto count = static_cast<int32_t>(content.ops.size());
    int32_t last = range.last + 1;
    while (last < count && !is(last, EndText) && !is(last, BeginText)) ++last;
    return {first, last < count && is(last, EndText) ? last : range.last};
}

}  // namespace

std::vector<ContentChange> TransformPath(const PsrContent& content, DisplayList::OpRange range, const Matrix& m) {
    std::vector<ContentChange> changes;
    for (const PsrOp& op : OpsIn(content, range)) {
        const auto point = [&](int index) {
            const Point moved = m.Apply(Point{OperandNumberOr(op, index, 0), OperandNumberOr(op, index + 1, 0)});
            return FormatReal(moved.x) + " " + FormatReal(moved.y) + " ";
        };
        std::string text;
        // A rectangle that is turned can't be written with re, so its corners become a path: 0 0
        // 10 5 re moved by (2, 3) gives 2 3 m, 12 3 l, 12 8 l, 2 8 l and h.
        if (op.op == Rectangle) {
            const double x = OperandNumberOr(op, 0, 0), y = OperandNumberOr(op, 1, 0);
            const double right = x + OperandNumberOr(op, 2, 0), top = y + OperandNumberOr(op, 3, 0);
            for (const Point corner : {Point{x, y}, {right, y}, {right, top}, {x, top}}) {
                const Point moved = m.Apply(corner);
                text += SerializeOperation({moved.x, moved.y}, text.empty() ? MoveTo : LineTo) + " ";
            }
            text += OperatorKeyword(ClosePath);
        } else if (IsBetween(op.op, MoveTo, CurveToY)) {
            for (size_t i = 0; i + 1 < op.operands.size(); i += 2) text += point(static_cast<int>(i));
            text += OperatorKeyword(op.op);
        }
        if (!text.empty()) changes.push_back({op.start, op.end, std::move(text)});
    }
    return changes;
}

namespace {

// Where text stands: the matrix of its line, and from there to where it begins and ends.
struct PlaceInLine {
    // With texts 20, 30 and 10 wide on a line that starts at x = 100, the second has 20 in before
    // and 50 in behind: it begins at 120 and ends at 150.
    Matrix line, before, behind;
};
PlaceInLine PlaceInLineOf(const PsrContent& content, const PageText& page, DisplayList::OpRange range) {
    // A ' or " at range.first is the start of its own line, so before stays without any step.
    int32_t lineStart = range.first;
    while (lineStart > 0 && !PlacesText(content.ops[static_cast<size_t>(lineStart)].op)) --lineStart;
    TextStateTracker tracker;
    PlaceInLine place;
    for (int32_t i = 0; i <= range.last; ++i) {
        const PsrOp& op = content.ops[static_cast<size_t>(i)];
        tracker.Follow(op);
        if (i < lineStart || !ShowsText(op.op)) continue;
        if (i <= range.first) place.before = place.behind;
        place.behind = AdvanceOf(op, tracker.state, RunsOf(page, i)) * place.behind;
    }
    // Read behind range.last, so the range must not go to another line after its first operation;
    // the ranges of TextsOnOneWay don't.
    place.line = tracker.matrices.tm;
    return place;
}

// Sets the text matrix behind a text as the text has left it.
std::vector<ContentChange> GoOnBehind(const PsrContent& content, const PlaceInLine& place, int32_t last) {
    const auto behind = content.ops.begin() + last + 1, end = content.ops.end();
    // Tm also sets the beginning of the line, from which the next line is found.
    const auto nextLine = std::find_if(behind, end, [](const PsrOp& op) { return PlacesText(op.op); });
    const bool lineGoesOn = std::any_of(behind, nextLine, [](const PsrOp& op) { return ShowsText(op.op); });
    const uint32_t at = std::prev(behind)->end;
    std::vector<ContentChange> changes{{at, at, SetTextMatrix(lineGoesOn ? place.behind * place.line : place.line)}};
    // Td and the like count from the start of the line, which the Tm above has put at the end of
    // the text. BT needs no such help, as it resets both matrices.
    if (lineGoesOn && nextLine != end && nextLine->op != BeginText) {
        changes.push_back({nextLine->start, nextLine->start, SetTextMatrix(place.line)});
    }
    return changes;
}

}  // namespace

bool IsPartOfPath(const PsrOp& op) {
    return IsBetween(op.op, MoveTo, ClipEvenOdd);
}

bool Paints(PsrOperator op) {
    // EndPath is left out, since n ends a path without painting it.
    return ShowsText(op) || (op >= Stroke && op < EndPath) || (op >= Shading && op <= InlineImage);
}

std::vector<ContentChange> DeleteOperations(const PsrContent& content, const PageText& page,
                                            DisplayList::OpRange range) {
    const std::span<const PsrOp> ops = OpsIn(content, range);
    if (ShowsText(ops.front().op)) return DeleteText(content, page, range.first);
    // The clip still holds for what comes later, so only the painting goes: re W f becomes re W n.
    // A path that ends in n paints nothing and is deleted below with its clip.
    if (ops.back().op != EndPath && ops.size() > 1 && std::ranges::any_of(ops, IsClip)) {
        return {{ops.back().start, ops.back().end, "n"}};
    }
    // Some producers set colours in the middle of a path.
    std::vector<ContentChange> changes;
    bool goesOn = false;
    for (const PsrOp& op : ops) {
        const bool goes = ops.size() == 1 || IsPartOfPath(op);
        // Neighbours share one change; a colour set between m and l splits it in two and stays.
        if (goes && !goesOn) changes.push_back({op.start, op.end, {}});
        if (goes) changes.back().end = op.end;
        goesOn = goes;
    }
    return changes;
}

std::vector<ContentChange> PutInPlaceOf(const PsrContent& content, const PageText& page, DisplayList::OpRange range,
                                        const std::string& other) {
    const std::span<const PsrOp> ops = OpsIn(content, range);
    std::vector<ContentChange> changes;
    if (!ShowsText(ops.front().op)) {
        changes = DeleteOperations(content, page, range);
        changes.push_back({ops.back().end, ops.back().end, "\n" + other});
        return changes;
    }
    for (const PsrOp& op : ops) {
        if (ShowsText(op.op)) changes.push_back({op.start, op.end, BeforeShowing(op)});
    }
    // The other content may hold q, which can't stand in a text object, so that is closed and
    // opened again around it. BT is joined on directly, so the content has to end in white space.
    changes.push_back({ops.back().end, ops.back().end, "\nET\n" + other + "BT\n"});
    // BT has reset the text matrix. The first of these changes begins at the same byte as the one
    // above, so it must come behind it in the list.
    const std::vector<ContentChange> behind = GoOnBehind(content, PlaceInLineOf(content, page, range), range.last);
    changes.insert(changes.end(), behind.begin(), behind.end());
    return changes;
}

std::vector<DisplayList::OpRange> TextsOnOneWay(const PsrContent& content, std::vector<int32_t> ops) {
    std::ranges::sort(ops);
    std::vector<DisplayList::OpRange> texts;
    for (const int32_t op : ops) {
        const auto goesOn = [&](int32_t last) {
            const auto from = content.ops.begin() + last + 1, to = content.ops.begin() + op;
            // With texts at 4, 5 and 9 and a Td at 7, the ranges are 4 to 5 and 9 to 9. A text in
            // between that is not in ops parts them too.
            return !PlacesText(to->op) && std::none_of(from, to, [](const PsrOp& between) {
                return PlacesText(between.op) || ShowsText(between.op) || between.op == Save || between.op == Restore ||
                       between.op == Concat;
            });
        };
        if (!texts.empty() && goesOn(texts.back().last)) {
            texts.back().last = op;
        } else {
            texts.push_back({op, op});
        }
    }
    return texts;
}

Matrix TextMatrixAt(const PsrContent& content, const PageText& page, int32_t op) {
    // The operation itself is followed as well, so for ' and " this is the place on the line that
    // they go to.
    const PlaceInLine place = PlaceInLineOf(content, page, {op, op});
    return place.before * place.line;
}

std::vector<ContentChange> TransformShownText(const PsrContent& content, const PageText& page,
                                              DisplayList::OpRange range, const Matrix& onPage) {
    const PsrOp& first = content.ops[static_cast<size_t>(range.first)];
    // The text matrix works before the ctm, so the matrix of the page is brought into the units in
    // front of it: with a ctm that doubles, a move of 10 on the page is one of 5 here.
    const Matrix toPage = TextStateAt(content, range.first).ctm, m = toPage * onPage * toPage.Inverted();
    // One infinite or NaN entry spoils the sum, so a single test covers all six.
    if (!ShowsText(first.op) || !toPage.IsInvertible() || !std::isfinite(m.a + m.b + m.c + m.d + m.e + m.f)) return {};
    const PlaceInLine place = PlaceInLineOf(content, page, range);

    // ' and " go to their line by themselves, which would undo the matrix.
    std::string shown(content.Source(first));
    if (PlacesText(first.op)) {
        if (ShownItems(first).empty()) return {};
        const PsrOperand& string = ShownItems(first).front();
        shown = content.text.substr(string.start, string.end - string.start) + " Tj";
    }
    // Taken from the place without m, so that the text behind stays where it was.
    std::vector<ContentChange> changes = GoOnBehind(content, place, range.last);
    // Only the first operation is rewritten, as the others in the range go on from its matrix. It
    // is put in front to keep the changes in the order of the content.
    changes.insert(changes.begin(), {first.start, first.end,
                                     BeforeShowing(first) + SetTextMatrix(place.before * place.line * m) + shown});
    return changes;
}

std::vector<ContentChange> TransformOperations(const PsrContent& content, DisplayList::OpRange range, const Matrix& m) {
    if (!std::isfinite(m.a + m.b + m.c + m.d + m.e + m.f)) return {};
    // q and cm can't stand between BT and ET, so the whole text object is wrapped and all its text
    // moves along; own keeps the range as it was given.
    const DisplayList::OpRange own = std::exchange(range, WithTextObject(content, range));
    if (range.first != own.first && std::ranges::any_of(OpsIn(content, own), IsPartOfPath)) {
        return TransformPath(content, own, m);  // no matrix can be set for it alone
    }
    const std::optional<std::string> state = StateAgain(content, range);
    if (!state) return {};
    const std::span<const PsrOp> ops = OpsIn(content, range);
    const std::string before = "q\n" + SerializeOperation({m.a, m.b, m.c, m.d, m.e, m.f}, Concat) + "\n";
    return {{ops.front().start, ops.front().start, before}, {ops.back().end, ops.back().end, "\nQ\n" + *state}};
}

}  // namespace tavro
