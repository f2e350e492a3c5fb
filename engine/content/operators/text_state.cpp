/*
 * Follows the graphics and text state through content operations without drawing anything.
 * TextStateTracker::Follow handles the save stack, the current matrix, line width and font name,
 * and passes the rest to FollowTextOperator, which changes text parameters and matrices.
 * TextStateAt replays operations from the start to find the state at one of them. Showing text
 * does not move the matrices here; only operators that place text do. The remaining functions tell
 * whether text is painted, which operands it shows and what an operator does before showing.
 */
#include "engine/content/operators/text_state.h"

#include <algorithm>
#include <cmath>

#include "engine/content/operators/content_serializer.h"
#include "engine/content/reading/page_text.h"

namespace tavro {

namespace {

constexpr size_t kMaxSavedStates = 2000;

}  // namespace

// With size -12 and scale 0.5 this gives -0.5 for horizontal text and 1 for vertical.
double AlongRun(const TextParameters& text, bool vertical) {
    const double up = text.fontSize < 0 ? -1 : 1;
    return vertical ? -up : up * std::abs(text.horizScale);
}

double WayOfNumber(const TextRun& run, const TextParameters& text) {
    // At size 12 and scale 1 one unit moves horizontal text by -0.012, so -250 moves it 3 forward;
    // in vertical text the sign is the other way round.
    return run.fontSize / 1000 * (run.font->face->IsVertical() ? 1 : -std::abs(text.horizScale));
}

void FollowTextOperator(const PsrOp& op, TextParameters& text, TextMatrices& matrices) {
    const auto moveLine = [&](double x, double y) {
        // The move starts from the line matrix, not from where text ended, and stands on the left
        // so that it is measured in the line's own units: under a scale of 2, a move by 10 shifts
        // 20.
        matrices.tm = matrices.tlm = Matrix::Translate(x, y) * matrices.tlm;
    };
    const double value = OperandNumberOr(op, 0, 0);
    switch (op.op) {
        case PsrOperator::BeginText:
            matrices = {};
            break;
        case PsrOperator::CharSpacing:
            text.charSpacing = value;
            break;
        case PsrOperator::WordSpacing:
            text.wordSpacing = value;
            break;
        case PsrOperator::HorizontalScaling:
            // The operand is a percentage, 150 giving 1.5. Zero is ignored and the former scale
            // stays.
            if (value != 0) text.horizScale = value / 100;
            break;
        case PsrOperator::Leading:
            text.leading = value;
            break;
        case PsrOperator::TextRise:
            text.rise = value;
            break;
        case PsrOperator::TextRenderMode:
            // Clamped before rounding, so that huge values cannot overflow: 9 becomes 7.
            text.renderMode = static_cast<int32_t>(std::lround(std::clamp(value, 0.0, 7.0)));
            break;
        case PsrOperator::Font:
            text.fontSize = OperandNumberOr(op, 1, text.fontSize);
            break;
        case PsrOperator::TextMatrix:
            if (op.operands.size() >= 6) matrices.tm = matrices.tlm = MatrixOperands(op);
            break;
        case PsrOperator::MoveTextSetLeading:
            // "0 -14 TD" sets a leading of 14 and then moves down by 14.
            text.leading = -OperandNumberOr(op, 1, 0);
            [[fallthrough]];
        case PsrOperator::MoveText:
            moveLine(value, OperandNumberOr(op, 1, 0));
            break;
        case PsrOperator::NextLineShowSpaced:
            // With too few operands the spacings stay as they were, but the line still advances.
            if (op.operands.size() >= 3) {
                text.wordSpacing = value;
                text.charSpacing = OperandNumberOr(op, 1, 0);
            }
            [[fallthrough]];
        case PsrOperator::NextLineShow:
        case PsrOperator::NextLine:
            moveLine(0, -text.leading);
            break;
        default:
            break;
    }
}

bool IsTextInvisible(const TextGState& state) {
    if (state.renderMode == kInvisibleText) return true;
    const int32_t paint = state.renderMode % kFirstClippingMode;  // clipping modes paint as those from 0 on
    const bool fills = paint != kStrokedText, strokes = paint != 0;
    // Text in the purely clipping mode is not called invisible. Otherwise each kind of paint that
    // the mode uses must have opacity 0.
    return state.renderMode != kClippingText && (!fills || state.fillOpacity == 0) &&
           (!strokes || state.strokeOpacity == 0);
}

void TextStateTracker::Follow(const PsrOp& op) {
    switch (op.op) {
        case PsrOperator::Save:
            if (saveStack_.size() < kMaxSavedStates) {
                saveStack_.push_back(state);
            } else {
                // Saves beyond the limit are only counted, so that their restores use up the count
                // and do not pop an older state that belongs to an outer save.
                ++unsaved_;
            }
            break;
        case PsrOperator::Restore:
            if (unsaved_ > 0) {
                --unsaved_;
            } else if (!saveStack_.empty()) {
                // Only the state comes back; the text matrices are not part of what is saved. A
                // restore without a save changes nothing.
                state = saveStack_.back();
                saveStack_.pop_back();
            }
            break;
        case PsrOperator::Concat:
            // The new matrix goes on the left, so it applies to points before the former one.
            if (op.operands.size() >= 6) state.ctm = MatrixOperands(op) * state.ctm;
            break;
        case PsrOperator::LineWidth:
            state.lineWidth = OperandNumberOr(op, 0, 1);
            break;
        case PsrOperator::Font:
            // Only the name is kept here; the size is set by FollowTextOperator through the
            // fallthrough.
            state.fontAlias = OperandText(op, 0);
            [[fallthrough]];
        default:
            FollowTextOperator(op, state, matrices);
    }
}

TextGState TextStateAt(const PsrContent& content, int32_t opIndex) {
    TextStateTracker tracker;
    // Stops before the operation at opIndex, which must lie between 0 and the number of
    // operations. Each call starts over, so its cost grows with the index.
    for (const PsrOp& op : std::span(content.ops).first(static_cast<size_t>(opIndex))) tracker.Follow(op);
    return tracker.state;
}

bool PlacesText(PsrOperator op) {
    using enum PsrOperator;
    // The range depends on the enum keeping MoveText, MoveTextSetLeading, TextMatrix and NextLine
    // side by side.
    return op == NextLineShow || op == NextLineShowSpaced || op == BeginText || (op >= MoveText && op <= NextLine);
}

std::span<const PsrOperand> ShownItems(const PsrOp& op) {
    if (op.operands.empty()) return {};
    // The spaced operator has its two spacings first, so its string is the last operand.
    const PsrOperand& shown = op.op == PsrOperator::NextLineShowSpaced ? op.operands.back() : op.operands.front();
    // A lone string becomes a span of one that points into the operation's operands and lives no
    // longer than they do.
    if (shown.kind == PsrOperandKind::String) return {&shown, 1};
    return shown.kind == PsrOperandKind::Array ? shown.Items() : std::span<const PsrOperand>();
}

std::string BeforeShowing(const PsrOp& op) {
    if (op.op != PsrOperator::NextLineShow && op.op != PsrOperator::NextLineShowSpaced) return {};
    std::string text;
    if (op.op == PsrOperator::NextLineShowSpaced && op.operands.size() >= 3) {
        // For operands 3, 1 and a string the result sets word spacing 3 and character spacing 1,
        // then adds "T* ". With fewer than three operands only "T* " is left, in line with
        // FollowTextOperator.
        text = SerializeOperation({OperandNumberOr(op, 0, 0)}, PsrOperator::WordSpacing) + " " +
               SerializeOperation({OperandNumberOr(op, 1, 0)}, PsrOperator::CharSpacing) + " ";
    }
    return text + "T* ";
}

// Missing operands become 0, which would collapse the matrix, so Follow and FollowTextOperator
// check for six beforehand.
Matrix MatrixOperands(const PsrOp& op) {
    return {OperandNumberOr(op, 0, 0), OperandNumberOr(op, 1, 0), OperandNumberOr(op, 2, 0),
            OperandNumberOr(op, 3, 0), OperandNumberOr(op, 4, 0), OperandNumberOr(op, 5, 0)};
}

}  // namespace tavro
