#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/content/operators/content_ops.h"

namespace tavro {

class ColorSpace;
struct RunFont;
struct TextRun;

// Text rendering modes; the last one paints nothing
constexpr int32_t kStrokedText = 1, kInvisibleText = 3, kFirstClippingMode = 4, kClippingText = 7;
inline bool ClipsToText(int32_t renderMode) {
    return renderMode >= kFirstClippingMode;
}

// The text state (ISO 32000-1, 9.3) without its font, which each reader looks up in its own way.
struct TextParameters {
    double fontSize = 0, charSpacing = 0, wordSpacing = 0, horizScale = 1, leading = 0, rise = 0;
    int32_t renderMode = 0;  // 0 to 7
};

// Along a TextRun lengths grow the way in which the text is written, whatever the signs of size and scale. This leads
// there from lengths in text space.
double AlongRun(const TextParameters& text, bool vertical);
// How far a number of 1 in a TJ array moves the text behind it along a run.
double WayOfNumber(const TextRun& run, const TextParameters& text);

// The text matrix and the text line matrix (9.4.2). Showing text moves `tm` by the widths of a font, which is the
// caller's business.
struct TextMatrices {
    Matrix tm, tlm;
};

// What a text operator does before it shows anything. Other operators are ignored.
void FollowTextOperator(const PsrOp& op, TextParameters& text, TextMatrices& matrices);

// The part of the graphics state that says where text stands, and what whoever looks into the resources has set.
struct TextGState : TextParameters {
    Matrix ctm;
    std::string_view fontAlias;
    const RunFont* font = nullptr;
    float fillOpacity = 1, strokeOpacity = 1;
    double lineWidth = 1;
    bool isBlended = false, isMasked = false;  // by a blend mode, by a soft mask
    // 0x00BBGGRR; only when a reader asks for colours, as the next ones
    uint32_t fillColor = 0, strokeColor = 0;
    const ColorSpace *fillSpace = nullptr, *strokeSpace = nullptr;  // null for grey
    const Rect* clip = nullptr;                                     // see TextRun::clip
};
// Whether text is there without being seen.
bool IsTextInvisible(const TextGState& state);

// Follows the operations of one content stream.
class TextStateTracker {
  public:
    explicit TextStateTracker(const TextGState& initial = {}) : state(initial) {}

    void Follow(const PsrOp& op);

    TextGState state;
    TextMatrices matrices;

  private:
    std::vector<TextGState> saveStack_;
    size_t unsaved_ = 0;  // saves beyond the limit of the stack
};

// The text state as the operations in front of one leave it.
TextGState TextStateAt(const PsrContent& content, int32_t opIndex);

inline bool ShowsText(PsrOperator op) {
    return op >= PsrOperator::ShowText && op <= PsrOperator::NextLineShowSpaced;
}
// Whether text behind an operation starts at a place of its own.
bool PlacesText(PsrOperator op);
// The strings that an operation shows, and the numbers between them.
std::span<const PsrOperand> ShownItems(const PsrOp& op);
// What ' and " do before they show their string, as operations with a blank behind each; empty for the others.
std::string BeforeShowing(const PsrOp& op);

Matrix MatrixOperands(const PsrOp& op);

}  // namespace tavro
