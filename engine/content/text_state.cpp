/*
 * Follows the operators of a content stream to know the text state at a given point, and takes
 * show operators apart. TextStateTracker must see the operators in order from the start. Showing a
 * string does not move `tm` here; only the line moves and matrices do.
 */
#include "engine/content/text_state.h"

#include "engine/content/content_serializer.h"

namespace tavro {

namespace {

// Saves beyond this are only counted in `unsaved_`, so that restores still pair up: after 2001
// saves the first restore changes nothing and the second brings back the 2000th state.
constexpr size_t kMaxSavedStates = 2000;

}  // namespace

void TextStateTracker::Follow(const PsrOp& op) {
    // Read ahead for the operators with a number in front; a missing one counts as 0.
    const double value = OperandNumberOr(op, 0, 0);
    switch (op.op) {
        case PsrOperator::Save:
            if (saveStack_.size() < kMaxSavedStates) {
                saveStack_.push_back(state);
            } else {
                ++unsaved_;
            }
            break;
        case PsrOperator::Restore:
            if (unsaved_ > 0) {
                --unsaved_;
            } else if (!saveStack_.empty()) {
                state = saveStack_.back();
                saveStack_.pop_back();
            }
            break;
        case PsrOperator::Concat:
            // The new matrix applies first, then the one in force.
            if (op.operands.size() >= 6) state.ctm = MatrixOperands(op) * state.ctm;
            break;
        case PsrOperator::BeginText:
            tm = tlm_ = Matrix();
            break;
        case PsrOperator::CharSpacing:
            state.charSpacing = value;
            break;
        case PsrOperator::WordSpacing:
            state.wordSpacing = value;
            break;
        case PsrOperator::HorizontalScaling:
            if (value != 0) state.horizScale = value / 100;  // drawing ignores 0 too
            break;
        case PsrOperator::Leading:
            state.leading = value;
            break;
        case PsrOperator::TextRise:
            state.rise = value;
            break;
        case PsrOperator::TextRenderMode:
            state.renderMode = value;
            break;
        case PsrOperator::Font:
            state.fontAlias = OperandText(op, 0);
            state.fontSize = OperandNumberOr(op, 1, state.fontSize);
            break;
        case PsrOperator::TextMatrix:
            if (op.operands.size() >= 6) tm = tlm_ = MatrixOperands(op);
            break;
        case PsrOperator::MoveTextSetLeading:
            // An offset of -14 sets a leading of 14, so that later line moves go down by the same
            // step.
            state.leading = -OperandNumberOr(op, 1, 0);
            [[fallthrough]];
        case PsrOperator::MoveText:
            MoveLine(value, OperandNumberOr(op, 1, 0));
            break;
        case PsrOperator::NextLineShowSpaced:
            if (op.operands.size() >= 3) {
                state.wordSpacing = value;
                state.charSpacing = OperandNumberOr(op, 1, 0);
            }
            [[fallthrough]];
        case PsrOperator::NextLineShow:
        case PsrOperator::NextLine:
            MoveLine(0, -state.leading);
            break;
        default:
            break;
    }
}

// The state just before the operator at `opIndex`, which must lie between 0 and the number of
// operators. Each call replays the content from its start, so a loop over many operators should
// keep its own tracker.
TextGState TextStateAt(const PsrContent& content, int32_t opIndex) {
    TextStateTracker tracker;
    for (const PsrOp& op : std::span(content.ops).first(static_cast<size_t>(opIndex))) tracker.Follow(op);
    return tracker.state;
}

// A single string comes back as a list of one, so callers can treat both forms alike. The span
// points into `op` and must not outlive it.
std::span<const PsrOperand> ShownItems(const PsrOp& op) {
    if (op.operands.empty()) return {};
    const PsrOperand& shown = op.op == PsrOperator::NextLineShowSpaced ? op.operands.back() : op.operands.front();
    if (shown.kind == PsrOperandKind::String) return {&shown, 1};
    return shown.kind == PsrOperandKind::Array ? shown.Items() : std::span<const PsrOperand>();
}

// What the two next-line show operators do before they show, written as operators of their own, so
// that a plain show can follow. The spacings come before the line move, as in Follow, and the text
// ends in a blank to keep the next operand apart.
std::string BeforeShowing(const PsrOp& op) {
    if (op.op != PsrOperator::NextLineShow && op.op != PsrOperator::NextLineShowSpaced) return {};
    std::string text;
    if (op.op == PsrOperator::NextLineShowSpaced && op.operands.size() >= 3) {
        text = SerializeOperation({OperandNumberOr(op, 0, 0)}, PsrOperator::WordSpacing) + " " +
               SerializeOperation({OperandNumberOr(op, 1, 0)}, PsrOperator::CharSpacing) + " ";
    }
    return text + "T* ";
}

// Missing operands become 0, which would flatten everything drawn; Follow therefore checks for six
// of them first.
Matrix MatrixOperands(const PsrOp& op) {
    return {OperandNumberOr(op, 0, 0), OperandNumberOr(op, 1, 0), OperandNumberOr(op, 2, 0),
            OperandNumberOr(op, 3, 0), OperandNumberOr(op, 4, 0), OperandNumberOr(op, 5, 0)};
}

}  // namespace tavro
