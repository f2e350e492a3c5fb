#pragma once

#include <functional>

#include "engine/content/reading/text_interpreter.h"
#include "engine/content/reading/text_layout.h"
#include "engine/content/reading/text_objects.h"

namespace tavro {

// A word on one line: text between blanks. A row of dots that leads to a number is a word of its own.
struct PageWord {
    std::u16string_view text;   // in the order in which it is read; as long as the flow
    bool followsBlank = false;  // behind another word of its line
    bool opensCell = false;     // behind a letter that the cell before cuts off
    bool isInvisible = false;
    Point start = {}, end = {};  // of its baseline, the way in which the glyphs are written
    double size = 0;
    int32_t blanks = 0;        // that are drawn in front of it
    double blankWidth = 0;     // of all of them
    double letterSpacing = 0;  // between its letters, where it is spaced out
    size_t place = 0;          // where it begins in the flow
    int32_t cell = 0;          // see TextObjects
};
// Tells `take` the words of a page. With `objects` they end with their cell.
void ForEachWord(const PageText& page, const TextFlow& flow, const std::function<void(const PageWord&)>& take,
                 const TextObjects* objects = nullptr);

struct GlyphCount {
    int32_t all = 0;         // that are no blanks
    int32_t unreadable = 0;  // of them, without a character that means anything outside the file
};
GlyphCount CountGlyphs(const PageText& page, const std::vector<int32_t>& runs);

// Looks for more on a page than text and straight rules: pictures, shadings, areas, slanted lines and curves.
class GraphicsFinder final : public ContentObserver {
  public:
    bool HasFound() const { return found_; }
    // The straight rules and the sides of areas, from one end to the other.
    const std::vector<Rect>& Rules() const { return rules_; }

    void Operation(const PsrOp& op, const TextGState& state, const Matrix& tm, std::span<const TextRun> runs) override;
    void Image(const Matrix&, bool) override { found_ = true; }
    void Annotations() override { found_ = true; }  // few are nothing but text
    void BeginForm(const Matrix&, const std::optional<Rect>&) override {}
    void EndForm() override {}

  private:
    void AddLine(Point to);
    void AddRule(Point from, Point to);

    bool found_ = false;
    std::vector<Rect> rules_;
    size_t painted_ = 0;  // of the rules: the others are of the path that is being built
    Point at_, start_;
    bool hasArea_ = false, hasSlope_ = false;  // the path that is being built
};

}  // namespace tavro
