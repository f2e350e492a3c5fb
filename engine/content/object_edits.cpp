/*
 * Works out changes to a content stream as pieces of source to replace, and leaves it to the
 * caller to apply them. Deleting takes out text or paths but keeps what later content depends on:
 * the advance of text, a clip, colours set in the midst of a path. Transforming puts a save and a
 * matrix before the range and a restore behind it, then repeats the settings that the restore
 * undoes. A range includes its last operation and must not be empty.
 */
#include "engine/content/object_edits.h"

#include <algorithm>
#include <cmath>
#include <list>
#include <map>

#include "engine/content/actual_text.h"
#include "engine/content/text_state.h"
#include "engine/cos/number_format.h"

namespace tavro {

namespace {

using enum PsrOperator;

std::span<const PsrOp> OpsIn(const PsrContent& content, DisplayList::OpRange range) {
    return {content.ops.begin() + range.first, content.ops.begin() + range.last + 1};
}

// Leans on the order of PsrOperator, where operators of one kind stand in a row. A new one put in
// the wrong place changes every test made with this.
bool IsBetween(PsrOperator op, PsrOperator first, PsrOperator last) {
    return op >= first && op <= last;
}
bool IsClip(const PsrOp& op) {
    return op.op == Clip || op.op == ClipEvenOdd;
}
bool IsPartOfPath(const PsrOp& op) {
    return IsBetween(op.op, MoveTo, ClipEvenOdd);
}
// Whether text behind it starts at a place of its own.
bool PlacesText(PsrOperator op) {
    return op == NextLineShow || op == NextLineShowSpaced || op == BeginText || IsBetween(op, MoveText, NextLine);
}

// The operation that moves on as far as the text did, when more text follows on the same line; else nothing.
std::string AdvanceInstead(const PsrContent& content, int32_t index, std::span<const TextRun* const> runs) {
    const auto at = content.ops.begin() + index;
    // The next operation that shows or places text decides: if it places, or there is none,
    // nothing depends on how far the deleted text went.
    const auto next =
        std::find_if(at + 1, content.ops.end(), [](const PsrOp& op) { return ShowsText(op.op) || PlacesText(op.op); });
    if (next == content.ops.end() || PlacesText(next->op)) return {};
    const double scale = std::abs(TextStateAt(content, index).horizScale);
    double number = 0;
    for (const PsrOperand& item : ShownItems(*at)) number += item.Number();
    for (const TextRun* run : runs) {
        // Numbers in a TJ array are thousandths of the font size and move backwards in horizontal
        // text, hence the minus. At size 10 and full scale a unit is -0.01, so an advance of 25
        // becomes -2500. A size or scale of zero would divide by zero and is passed over.
        const double unit = run->fontSize / 1000 * (run->font->face->IsVertical() ? 1 : -scale);
        if (unit != 0) number += run->advance / unit;
    }
    return "[" + FormatRealPattern("0.###", number) + "] TJ";
}

std::vector<ContentChange> DeleteText(const PsrContent& content, const PageText& page, int32_t index) {
    std::vector<const TextRun*> runs;
    for (const TextRun& run : page.runs) {
        if (run.opIndex == index) runs.push_back(&run);
    }
    const PsrOp& op = content.ops[static_cast<size_t>(index)];
    std::vector<ContentChange> changes{{op.start, op.end, BeforeShowing(op) + AdvanceInstead(content, index, runs)}};
    if (auto dropped = runs.empty() ? std::nullopt : DropActualText(content, page, *runs[0])) {
        changes.push_back(std::move(*dropped));
    }
    return changes;
}

// Operations that set what a stretch of content has set, without those that later ones undo.
class Settings {
  public:
    void Follow(const PsrContent& content, const PsrOp& op) {
        const std::string source(content.Source(op));
        const auto number = [&](int operand) { return OperandNumberOr(op, operand, 0); };
        if (op.op == Concat) {
            // Matrices multiply, so each one is kept, in its order, and none replaces another.
            lines_.push_back(source);
        } else if (op.op == ExtGState) {
            // The whole source is the key: only the same state named again replaces it, since
            // different ones may set different things.
            Set(source, source);
        } else if (op.op == MoveTextSetLeading) {
            // TD sets the leading to its vertical move with the sign turned: "0 -12 TD" leaves "12
            // TL". The move itself ends with the text object and isn't repeated.
            Set("TL", SerializeOperation({-number(1)}, Leading));
        } else if (op.op == NextLineShowSpaced && op.operands.size() >= 3) {
            Set("Tw", SerializeOperation({number(0)}, WordSpacing));
            Set("Tc", SerializeOperation({number(1)}, CharSpacing));
        } else if (IsBetween(op.op, StrokeColorSpace, FillCmyk)) {
            SetColor(op.op, source);
        } else if (IsBetween(op.op, LineWidth, Flatness) || IsBetween(op.op, CharSpacing, TextRise)) {
            Set(std::string(OperatorKeyword(op.op)), source);
        }
    }

    std::string Text() const {
        std::string text;
        for (const std::string& line : lines_) text += line + "\n";
        return text;
    }

  private:
    void Forget(const std::string& what) {
        // The places are iterators into a list, which stay valid while other lines are erased or
        // added.
        if (const auto known = places_.extract(what)) lines_.erase(known.mapped());
    }
    void Set(const std::string& what, std::string line) {
        // A setting made again moves to the end, so that the lines keep the order in which they
        // last took effect.
        Forget(what);
        places_[what] = lines_.insert(lines_.end(), std::move(line));
    }
    // A colour needs the operation that chose its space, and ends with the next one that does.
    void SetColor(PsrOperator op, std::string line) {
        // Operators for strokes are written in capitals, those for fills in small letters.
        const std::string side = OperatorKeyword(op).front() < 'a' ? "stroke" : "fill";
        Forget(side + " colour");
        // After "/A cs", "0.5 sc", "0.2 sc" the lines are "/A cs" and "0.2 sc". A following "1 0 0
        // rg" sets space and colour at once, so it takes the place of both.
        Set(side + (IsBetween(op, StrokeColor, FillColorN) ? " colour" : " space"), std::move(line));
    }

    std::list<std::string> lines_;
    std::map<std::string, std::list<std::string>::iterator> places_;
};

// What sets the state behind a restore as the operations would have left it; nothing when that can't be done.
std::optional<std::string> StateAgain(const PsrContent& content, DisplayList::OpRange range) {
    constexpr double kFirstClippingMode = 4;
    const std::span<const PsrOp> ops = OpsIn(content, range);
    TextStateTracker tracker(TextStateAt(content, range.first));
    Settings settings;
    std::string path;
    bool clips = false;
    int depth = 0;
    for (const PsrOp& op : ops) {
        tracker.Follow(op);
        depth += (op.op == Save) - (op.op == Restore);
        // This restore belongs to a save before the range. Inside a new pair of q and Q it would
        // close the wrong one.
        if (depth < 0) return {};
        // What is set between a save and its restore is gone behind them and needs no repeating.
        // The tracker has to see it all the same, to keep its own state right.
        if (depth > 0) continue;
        // From this mode on text adds its letters to the clip, which can't be set again without
        // showing the text once more.
        if (ShowsText(op.op) && tracker.state.renderMode >= kFirstClippingMode) return {};
        settings.Follow(content, op);
        clips |= IsClip(op);
        if (IsPartOfPath(op) && &op != &ops.back()) path.append(content.Source(op)).append("\n");
    }
    // A clip can be repeated only when its path ends the range. The painting operation is left out
    // of `path` and "n" stands for it: "0 0 9 9 re W f" gives "0 0 9 9 re", "W", "n", which clips
    // again and paints nothing.
    if (depth != 0 || (clips && !IsPartOfPath(ops.back()))) return {};
    return settings.Text() + (clips ? path + "n\n" : "");
}

// The text object around a range that is in one.
DisplayList::OpRange WithTextObject(const PsrContent& content, DisplayList::OpRange range) {
    const auto is = [&](int32_t i, PsrOperator op) { return content.ops[static_cast<size_t>(i)].op == op; };
    // Looks back for the nearest BT or ET; an ET, or neither, means that the range is outside of
    // text. Save, restore and matrix aren't allowed inside a text object, so a transformation has
    // to go around all of it.
    int32_t first = range.first;
    while (first >= 0 && !is(first, BeginText) && !is(first, EndText)) --first;
    if (first < 0 || is(first, EndText)) return range;
    const auto count = static_cast<int32_t>(content.ops.size());
    int32_t last = range.last + 1;
    while (last < count && !is(last, EndText) && !is(last, BeginText)) ++last;
    // Where the next BT comes before an ET, the end of the range stays as it was.
    return {first, last < count && is(last, EndText) ? last : range.last};
}

}  // namespace

std::vector<ContentChange> DeleteOperations(const PsrContent& content, const PageText& page,
                                            DisplayList::OpRange range) {
    const std::span<const PsrOp> ops = OpsIn(content, range);
    if (ShowsText(ops.front().op)) return DeleteText(content, page, range.first);
    // Later content may be drawn inside this clip, so the path stays and only its painting is
    // replaced by "n".
    if (ops.back().op != EndPath && ops.size() > 1 && std::ranges::any_of(ops, IsClip)) {
        return {{ops.back().start, ops.back().end, "n"}};
    }
    // Some producers set colours in the middle of a path.
    std::vector<ContentChange> changes;
    bool goesOn = false;
    for (const PsrOp& op : ops) {
        // A single operation goes whatever it is. In a longer range only the path goes; neighbours
        // share one change, and a colour between them splits it in two and stays for what follows.
        const bool goes = ops.size() == 1 || IsPartOfPath(op);
        if (goes && !goesOn) changes.push_back({op.start, op.end, {}});
        if (goes) changes.back().end = op.end;
        goesOn = goes;
    }
    return changes;
}

std::vector<ContentChange> TransformOperations(const PsrContent& content, DisplayList::OpRange range, const Matrix& m) {
    range = WithTextObject(content, range);
    const std::optional<std::string> state = StateAgain(content, range);
    // One infinite or undefined number makes the whole sum so. An empty result means that the
    // range can't be transformed.
    if (!state || !std::isfinite(m.a + m.b + m.c + m.d + m.e + m.f)) return {};
    const std::span<const PsrOp> ops = OpsIn(content, range);
    const std::string before = "q\n" + SerializeOperation({m.a, m.b, m.c, m.d, m.e, m.f}, Concat) + "\n";
    // Both changes only insert. The line breaks keep the new operators apart from the source
    // around them, and the state comes behind Q because Q would undo it.
    return {{ops.front().start, ops.front().start, before}, {ops.back().end, ops.back().end, "\nQ\n" + *state}};
}

}  // namespace tavro
