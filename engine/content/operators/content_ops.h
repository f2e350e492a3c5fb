#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/cos/object.h"

namespace tavro {

// The operators of content streams, named by what they do. Their keywords stand in content_ops.cpp.
// clang-format off
enum class PsrOperator : uint8_t {
    Unknown,
    // Graphics state
    Save, Restore, Concat, LineWidth, LineCap, LineJoin, MiterLimit, Dash, RenderingIntent, Flatness, ExtGState,
    // Paths
    MoveTo, LineTo, CurveTo, CurveToV, CurveToY, ClosePath, Rectangle, Stroke, CloseStroke, Fill, FillEvenOdd,
    FillStroke, FillStrokeEvenOdd, CloseFillStroke, CloseFillStrokeEvenOdd, EndPath, Clip, ClipEvenOdd,
    // Colour
    StrokeColorSpace, FillColorSpace, StrokeColor, StrokeColorN, FillColor, FillColorN,
    StrokeGray, FillGray, StrokeRgb, FillRgb, StrokeCmyk, FillCmyk,
    // Text
    BeginText, EndText, CharSpacing, WordSpacing, HorizontalScaling, Leading, Font, TextRenderMode, TextRise,
    MoveText, MoveTextSetLeading, TextMatrix, NextLine, ShowText, ShowTextArray, NextLineShow, NextLineShowSpaced,
    // Everything else
    Type3Width, Type3WidthBox, Shading, XObject, InlineImage,
    MarkPoint, MarkPointProperties, BeginMarked, BeginMarkedProperties, EndMarked, BeginCompat, EndCompat
};
// clang-format on

enum class PsrOperandKind : uint8_t { Number, String, Name, Boolean, Null, Array, Dictionary };

// A value before an operator. Texts and items live as long as the PsrContent that they come from.
struct PsrOperand {
    PsrOperandKind kind = PsrOperandKind::Null;
    uint32_t start = 0, end = 0;  // where it stands in the content text

    double Number(double fallback = 0) const { return kind == PsrOperandKind::Number ? number_ : fallback; }
    bool Bool() const { return kind == PsrOperandKind::Boolean && size_ != 0; }
    bool IsText() const { return kind == PsrOperandKind::String || kind == PsrOperandKind::Name; }
    // The bytes of a string or name, escapes resolved.
    std::string_view Text() const { return IsText() ? std::string_view(text_, size_) : std::string_view(); }
    // The elements of an array; of a dictionary its keys and values in turn.
    std::span<const PsrOperand> Items() const {
        return kind >= PsrOperandKind::Array ? std::span(items_, size_) : std::span<const PsrOperand>();
    }
    // The value behind a key of a dictionary; null when there is none.
    const PsrOperand* Value(std::string_view key) const;

    static PsrOperand OfNumber(double value);
    static PsrOperand OfBool(bool value);
    static PsrOperand OfText(PsrOperandKind kind, std::string_view text);
    static PsrOperand OfItems(PsrOperandKind kind, std::span<const PsrOperand> items);

  private:
    uint32_t size_ = 0;
    union {
        double number_ = 0;
        const char* text_;
        const PsrOperand* items_;
    };
};

// One operation. The bytes from `start` to `end` of the content text are the whole of it, operands first; what lies
// between two operations is blanks and comments.
struct PsrOp {
    PsrOperator op = PsrOperator::Unknown;
    uint16_t keywordSize = 0;
    int32_t mcid = -1;  // the integer /MCID of a property list among the operands
    uint32_t start = 0, end = 0;
    std::span<const PsrOperand> operands;
};

// Memory that tells how much it is.
class CountedMemory final : public std::pmr::memory_resource {
  public:
    size_t Bytes() const { return bytes_; }

  private:
    void* do_allocate(size_t bytes, size_t alignment) override {
        bytes_ += bytes;
        return std::pmr::new_delete_resource()->allocate(bytes, alignment);
    }
    void do_deallocate(void* memory, size_t bytes, size_t alignment) override {
        bytes_ -= bytes;
        std::pmr::new_delete_resource()->deallocate(memory, bytes, alignment);
    }
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

    size_t bytes_ = 0;
};

// A content text cut into operations. Everything in it points into it, so it stays where it was made.
struct PsrContent {
    std::string text;
    std::vector<PsrOp> ops;

    PsrContent() = default;
    PsrContent(const PsrContent&) = delete;
    PsrContent& operator=(const PsrContent&) = delete;

    std::string_view Source(const PsrOp& op) const {
        return std::string_view(text).substr(op.start, op.end - op.start);
    }
    std::string_view Source(const PsrOperand& operand) const {
        return std::string_view(text).substr(operand.start, operand.end - operand.start);
    }
    // The operator as it is written; "INLINE_IMAGE" for a whole inline image.
    std::string_view Keyword(const PsrOp& op) const;

    size_t Bytes() const { return text.size() + ops.size() * sizeof(PsrOp) + blocks.Bytes(); }

    CountedMemory blocks;
    std::pmr::monotonic_buffer_resource memory{&blocks};  // holds the operands
};

// Never fails: what cannot be read is skipped, and operands without an operator behind them are dropped. An inline
// image is one operation with two operands: its dictionary, keys as written, and a string of its sample bytes.
std::shared_ptr<const PsrContent> ParseContentOps(std::string text);

inline double OperandNumberOr(const PsrOp& op, int index, double fallback) {
    const auto i = static_cast<size_t>(index);  // a negative index becomes a huge one
    return i < op.operands.size() ? op.operands[i].Number(fallback) : fallback;
}
inline std::string_view OperandText(const PsrOp& op, size_t index) {
    return index < op.operands.size() ? op.operands[index].Text() : std::string_view();
}

// The operand as a PDF object, for what takes dictionaries: property lists, inline images.
IPtr<IPdfObj> OperandToObject(const PsrOperand& operand);
// An inline image as the stream object of an image XObject: abbreviated keys, filters and colour spaces written out.
IPtr<IPdfStreamObj> InlineImageObject(const PsrOp& op);

std::string_view OperatorKeyword(PsrOperator op);  // empty for Unknown and InlineImage

}  // namespace tavro
