#include "engine/content/object_edits.h"

#include <algorithm>
#include <cmath>

#include "engine/cos/number_format.h"

namespace tavro {

namespace {

const PsrOp& OpAt(const PsrContent& content, int32_t index) {
    return content.ops[static_cast<size_t>(index)];
}

bool IsShowing(PsrOperator op) {
    return op >= PsrOperator::ShowText && op <= PsrOperator::NextLineShowSpaced;
}

// Whether text behind it starts at a place of its own.
bool PlacesText(PsrOperator op) {
    return op == PsrOperator::NextLineShow || op == PsrOperator::NextLineShowSpaced || op == PsrOperator::BeginText ||
           op == PsrOperator::EndText || (op >= PsrOperator::MoveText && op <= PsrOperator::NextLine);
}

bool SetsState(PsrOperator op) {
    return (op >= PsrOperator::LineWidth && op <= PsrOperator::ExtGState) ||
           (op >= PsrOperator::StrokeColorSpace && op <= PsrOperator::FillCmyk) ||
           (op >= PsrOperator::CharSpacing && op <= PsrOperator::TextRise);
}

bool IsClip(const PsrOp& op) {
    return op.op == PsrOperator::Clip || op.op == PsrOperator::ClipEvenOdd;
}

bool HasClip(const PsrContent& content, DisplayList::OpRange range) {
    return std::any_of(content.ops.begin() + range.first, content.ops.begin() + range.last + 1, IsClip);
}

// What an operator with one number has set when an operation is reached.
double SettingAt(const PsrContent& content, int32_t index, PsrOperator setting, double value) {
    std::vector<double> saved;
    for (int32_t i = 0; i < index; ++i) {
        const PsrOp& op = OpAt(content, i);
        if (op.op == setting) value = OperandNumberOr(op, 0, 0);
        if (op.op == PsrOperator::Save) saved.push_back(value);
        if (op.op == PsrOperator::Restore && !saved.empty()) {
            value = saved.back();
            saved.pop_back();
        }
    }
    return value;
}

bool TextClips(const PsrContent& content, DisplayList::OpRange range) {
    constexpr double kFirstClippingMode = 4;
    double mode = SettingAt(content, range.first, PsrOperator::TextRenderMode, 0);
    for (int32_t i = range.first; i <= range.last; ++i) {
        const PsrOp& op = OpAt(content, i);
        if (op.op == PsrOperator::TextRenderMode) mode = OperandNumberOr(op, 0, 0);
        if (IsShowing(op.op) && mode >= kFirstClippingMode) return true;
    }
    return false;
}

// The operation that moves on as far as the text did, when more text follows on the same line; else nothing.
std::string AdvanceInstead(const PsrContent& content, const PageText& page, int32_t index) {
    int32_t next = index + 1;
    const auto count = static_cast<int32_t>(content.ops.size());
    while (next < count && !IsShowing(OpAt(content, next).op) && !PlacesText(OpAt(content, next).op)) ++next;
    if (next == count || PlacesText(OpAt(content, next).op)) return {};
    const auto runOf = [&](int32_t op) {
        return std::find_if(page.runs.begin(), page.runs.end(), [op](const TextRun& run) { return run.opIndex == op; });
    };
    const auto deleted = runOf(index), following = runOf(next);
    const double scale = std::abs(SettingAt(content, index, PsrOperator::HorizontalScaling, 100)) / 100;
    if (deleted == page.runs.end() || following == page.runs.end() || deleted->fontSize == 0 || scale == 0) return {};
    const double distance = deleted->toPage.Inverted().Apply(Point{following->X(), following->Y()}).x;
    const bool vertical = deleted->font->IsVertical();
    const double number = distance * 1000 / deleted->fontSize / (vertical ? 1 : -scale);
    return "[" + FormatRealPattern("0.###", number) + "] TJ";
}

std::string DeletedText(const PsrContent& content, const PageText& page, int32_t index) {
    const PsrOp& op = OpAt(content, index);
    std::string instead;
    if (op.op == PsrOperator::NextLineShowSpaced && op.operands.size() >= 2) {
        instead.append(content.Source(op.operands[0])).append(" Tw ");
        instead.append(content.Source(op.operands[1])).append(" Tc ");
    }
    if (op.op == PsrOperator::NextLineShowSpaced || op.op == PsrOperator::NextLineShow) instead += "T* ";
    return instead + AdvanceInstead(content, page, index);
}

// The path once more, for the clip that it makes.
std::string ClipAgain(const PsrContent& content, DisplayList::OpRange range) {
    std::string text;
    for (int32_t i = range.first; i < range.last; ++i) text.append(content.Source(OpAt(content, i))).append("\n");
    return text + "n\n";
}

// The settings that outlive the range, each as it was set last.
std::string StateAgain(const PsrContent& content, DisplayList::OpRange range) {
    std::vector<int32_t> last(static_cast<size_t>(PsrOperator::EndCompat) + 1, -1);
    std::vector<std::string> lines(static_cast<size_t>(range.last - range.first) + 1);
    int depth = 0;
    for (int32_t i = range.first; i <= range.last; ++i) {
        const PsrOp& op = OpAt(content, i);
        const auto line = static_cast<size_t>(i - range.first);
        depth += op.op == PsrOperator::Save ? 1 : op.op == PsrOperator::Restore ? -1 : 0;
        if (depth != 0) continue;
        const auto set = [&](PsrOperator setting, std::string text) {
            int32_t& before = last[static_cast<size_t>(setting)];
            if (before >= 0 && before != i && setting != PsrOperator::ExtGState)
                lines[static_cast<size_t>(before - range.first)].clear();
            before = i;
            lines[line] += std::move(text) + "\n";
        };
        if (SetsState(op.op)) set(op.op, std::string(content.Source(op)));
        if (op.op == PsrOperator::Concat) lines[line] = std::string(content.Source(op)) + "\n";
        if (op.op == PsrOperator::MoveTextSetLeading) {
            set(PsrOperator::Leading, FormatReal(-OperandNumberOr(op, 1, 0)) + " TL");
        }
        if (op.op == PsrOperator::NextLineShowSpaced && op.operands.size() >= 2) {
            set(PsrOperator::WordSpacing, std::string(content.Source(op.operands[0])) + " Tw");
            set(PsrOperator::CharSpacing, std::string(content.Source(op.operands[1])) + " Tc");
        }
    }
    std::string text;
    for (const std::string& line : lines) text += line;
    return text;
}

// The text object around a range that is in one.
DisplayList::OpRange WithTextObject(const PsrContent& content, DisplayList::OpRange range) {
    const auto is = [&](int32_t i, PsrOperator op) { return OpAt(content, i).op == op; };
    int32_t first = range.first;
    while (first >= 0 && !is(first, PsrOperator::BeginText) && !is(first, PsrOperator::EndText)) --first;
    if (first < 0 || is(first, PsrOperator::EndText)) return range;
    const auto count = static_cast<int32_t>(content.ops.size());
    int32_t last = range.last;
    while (last < count && !is(last, PsrOperator::EndText)) ++last;
    return {first, last < count ? last : range.last};
}

}  // namespace

std::vector<ContentChange> DeleteOperations(const PsrContent& content, const PageText& page,
                                            DisplayList::OpRange range) {
    const PsrOp &first = OpAt(content, range.first), &last = OpAt(content, range.last);
    if (HasClip(content, range)) return {{last.start, last.end, "n"}};
    if (IsShowing(first.op)) return {{first.start, first.end, DeletedText(content, page, range.first)}};
    return {{first.start, last.end, {}}};
}

std::vector<ContentChange> TransformOperations(const PsrContent& content, DisplayList::OpRange range,
                                               const Matrix& matrix) {
    const bool clips = HasClip(content, range);
    range = WithTextObject(content, range);
    if (TextClips(content, range)) return {};
    std::string before = "q\n";
    for (double value : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f}) before += FormatReal(value) + " ";
    const std::string after = "\nQ\n" + (clips ? ClipAgain(content, range) : StateAgain(content, range));
    const uint32_t start = OpAt(content, range.first).start, end = OpAt(content, range.last).end;
    return {{start, start, before + "cm\n"}, {end, end, after}};
}

}  // namespace tavro
