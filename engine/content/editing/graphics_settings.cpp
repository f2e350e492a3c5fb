/*
 * Collects the operations that bring about the graphics state reached at some point of a content,
 * without painting anything. Follow takes the operations one by one, in their order, and keeps
 * `lines_` as a list in which a newer setting replaces the older one of the same name. Paths and
 * text objects are gathered apart and become a line only if they clip. Text then writes the lines
 * in order, which matters since clips depend on the matrices before them.
 */
#include "engine/content/editing/graphics_settings.h"

#include <utility>

#include "engine/content/operators/content_serializer.h"
#include "engine/content/operators/text_state.h"

namespace tavro {
namespace {

using enum PsrOperator;

bool IsBetween(PsrOperator op, PsrOperator first, PsrOperator last) {
    return op >= first && op <= last;
}

// A clip has no name, and graphics state parameters have that of their resource.
bool DependsOnMatrix(const std::string& what) {
    return what.empty() || what.front() == '/';
}

bool IsTextSetting(const std::string& what) {
    return what.size() == 2 && what.front() == 'T';
}

std::string SetRenderMode(int32_t mode) {
    return SerializeOperation({static_cast<double>(mode)}, TextRenderMode);
}

// Sets whether text clips, without its paint; what doesn't clip in between only moves on.
std::string SetClippingMode(int32_t mode) {
    return SetRenderMode(ClipsToText(mode) ? kClippingText : kInvisibleText) + "\n";
}

}  // namespace

// The render mode goes along without a line of its own: text inside may clip by it even if nothing
// there sets it.
GraphicsSettings GraphicsSettings::Within() const {
    GraphicsSettings inner;
    inner.renderMode_ = renderMode_;
    return inner;
}

void GraphicsSettings::Follow(const PsrContent& content, const PsrOp& op) {
    const std::string source(content.Source(op));
    if (IsBetween(op.op, MoveTo, ClipEvenOdd)) return FollowPath(op.op, source);
    // No return here, unlike for paths: an operation within a text object belongs to its possible
    // clip and may also be a setting that outlasts it.
    if (IsBetween(op.op, BeginText, NextLineShowSpaced)) FollowText(op, source);
    const auto number = [&](int operand) { return OperandNumberOr(op, operand, 0); };
    if (op.op == Concat) {
        Transform(MatrixOperands(op), source);
    } else if (op.op == ExtGState) {
        Set(source, source);
    } else if (op.op == MoveTextSetLeading) {
        // The operation itself would also move, so only its leading is kept: "0 -14 TD" becomes
        // "14 TL".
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

void GraphicsSettings::FollowPath(PsrOperator op, const std::string& source) {
    path_.clips |= op == Clip || op == ClipEvenOdd;
    // "n" takes the place of the painting operation, so "re", "W", "f" are kept as "re", "W", "n";
    // a path that doesn't clip is dropped.
    if (IsBetween(op, Stroke, EndPath)) return End(path_, "n");
    path_.source += source + "\n";
}

// The letters of a text object clip what follows it, all together.
void GraphicsSettings::FollowText(const PsrOp& op, const std::string& source) {
    if (op.op == BeginText) {
        text_ = {};
        // The clip is added to `lines_` only at the end of the text object, behind settings that
        // were changed inside it. So it carries those that were in force at its beginning.
        for (const Line& line : lines_) {
            if (IsTextSetting(line.what)) text_.source += line.text + "\n";
        }
        text_.source += SetClippingMode(renderMode_);
    }
    // The mode must be updated first, as the next two lines use the new one.
    if (op.op == TextRenderMode) renderMode_ = static_cast<int32_t>(OperandNumberOr(op, 0, 0));
    text_.source += op.op == TextRenderMode ? SetClippingMode(renderMode_) : source + "\n";
    text_.clips |= ShowsText(op.op) && ClipsToText(renderMode_);
    if (op.op == EndText) End(text_, SetRenderMode(renderMode_));
}

void GraphicsSettings::End(OpenClip& clip, const std::string& end) {
    // Without a name the line is never replaced by a later setting, so clips add up.
    if (clip.clips) lines_.push_back({{}, clip.source + end, {}});
    clip = {};
}

std::string GraphicsSettings::Text() const {
    std::string text;
    for (const Line& line : lines_) text += line.text + "\n";
    return text;
}

// Only clips and soft masks depend on the matrix that was in force when they were set.
void GraphicsSettings::Transform(const Matrix& matrix, std::string text) {
    // Looks back for a matrix to merge with, past settings that don't depend on it, and stops at a
    // clip or graphics state parameters. "2 0 0 2 0 0 cm", "3 w", "1 0 0 1 5 0 cm" leave one
    // matrix, 2 0 0 2 10 0, before the width.
    for (size_t i = lines_.size(); i-- > 0 && (lines_[i].matrix || !DependsOnMatrix(lines_[i].what));) {
        if (!lines_[i].matrix) continue;
        const Matrix m = *lines_[i].matrix = matrix * *lines_[i].matrix;
        lines_[i].text = SerializeOperation({m.a, m.b, m.c, m.d, m.e, m.f}, Concat);
        return;
    }
    lines_.push_back({{}, std::move(text), matrix});
}

void GraphicsSettings::Forget(const std::string& what) {
    std::erase_if(lines_, [&](const Line& line) { return line.what == what; });
}

void GraphicsSettings::Set(const std::string& what, std::string text) {
    // The new line goes to the end rather than into the old one's place, since graphics state
    // parameters in between may have set the same thing.
    Forget(what);
    lines_.push_back({what, std::move(text), {}});
}

// A colour needs the operation that chose its space, and ends with the next one that does.
void GraphicsSettings::SetColor(PsrOperator op, std::string text) {
    // Operators for stroking are written in capitals, which come before 'a'.
    const std::string side = OperatorKeyword(op).front() < 'a' ? "stroke" : "fill";
    Forget(side + " colour");
    Set(side + (IsBetween(op, StrokeColor, FillColorN) ? " colour" : " space"), std::move(text));
}

}  // namespace tavro
