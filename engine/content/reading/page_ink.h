#pragma once

#include <cmath>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

#include "engine/content/reading/text_interpreter.h"

namespace tavro {

bool IsBoxToTick(const Rect& box);

// What a page draws beside its text, in its user space and as far as clips show it: straight rules, plain areas, images
// and all else. Dense drawings are given as the boxes around their strokes.
class PageInk final : public ContentObserver {
  public:
    struct Area {
        Rect box;
        uint32_t color;
        bool isSheer = false;  // one sees little of it
        bool isPattern = false;
    };
    std::vector<Rect> rules;         // as wide as they are drawn
    std::vector<Area> coloredRules;  // those of them that aren't black
    std::vector<Area> areas;
    std::vector<Rect> images, shapes;
    std::vector<Area> sheerShapes;  // and these, which one can see through
    std::vector<Rect> boxes;        // of areas and rules, those that are drawn by their corners like any polygon
    std::vector<Rect> roundEnds;    // of areas, those that have two round corners
    std::vector<Rect> dots;         // too short for rules, as those of a code are
    std::vector<Rect> squares;      // small frames, as those that are to be ticked
    std::vector<Rect> hollow;       // small shapes that leave their middle free, as frames and shadows do
    std::vector<Rect> rings;        // round ones of these
    std::vector<Rect> drawings;     // of comments: none of the shapes
    std::vector<Rect> covers;       // those of them that are texts on a ground
    std::vector<Rect> handwriting;  // and those that are strokes
    std::vector<Rect> fields;       // of a form, when they have frames
    struct Mark {
        int32_t place;  // the operator that shows a text: TextRun::OpSeq
        int32_t mark;   // the marked content that it is in, by its MCID
    };
    std::vector<Mark> textMarks;  // in rising order
    struct Cover {
        int32_t place;  // of the last text before it: TextRun::OpSeq
        Rect box;
    };
    std::vector<Cover> imageCovers;    // of images that one can't see through
    std::vector<int32_t> unseenTexts;  // white on white: TextRun::OpSeq, in rising order
    // What the clips leave of a text, which may be nothing. Those of the page don't hold for comments and fields.
    const Rect& ClipOf(const TextRun& run) const;
    double OpacityOf(const TextRun& run) const;
    std::vector<std::pair<Rect, int32_t>> inkMarks;  // of images and shapes

    explicit PageInk(const Rect& visibleBox) : clip_(visibleBox), page_(visibleBox) {}

    // Adds comments and fields that lie on the page, as far as they do: comments may reach anywhere.
    void AddAnnotations(const std::vector<Rect>& shown, const std::vector<Rect>& filled,
                        const std::vector<Rect>& strokes, const std::vector<Rect>& frames);

    void Operation(const PsrOp& op, const TextGState& state, const Matrix& tm, std::span<const TextRun> runs) override;
    void Image(const Matrix& ctm, bool isOpaque) override;
    void BeginForm(const Matrix& matrix, const std::optional<Rect>& bbox) override;
    void EndForm() override;
    void HideContent(bool isHidden) override { isHidden_ = isHidden; }

  private:
    struct Part {  // of a path
        Rect box;
        bool isRectangle = false, isBent = false, isPolygon = false, beganLevel = false;
        int32_t points = 0;
        double turn = 0;  // twice its area: above 0 when its corners go round one way, below it for the other
        double upright = 0, slanted = 0;  // its longest sides of these kinds
        // Printer drivers cut the corners of some rectangles by a hair.
        bool IsPlain() const {
            constexpr double kWhole = 0.9;
            const bool isWhole = std::abs(turn) / 2 > kWhole * box.Width() * box.Height();
            return !isBent && (points == 4 || points == 5 || isWhole);
        }
    };

    // A rectangle within another one may leave a ring to fill: its four sides take the place of both.
    void CutRings(bool isEvenOdd);
    // Of what is filled through a clip with a hole one sees the sides, as of the shadow around a box. A soft one is
    // none.
    void CutHole(bool isSoft);
    void Paint(const TextGState& state, bool fills, bool strokes);
    int64_t ColorAt(Point point) const;  // of what lies there so far, -1 where it has several
    // What one sees of ink: its colour, and through it that of what lies below. Where that isn't known, it is white.
    uint32_t Blended(const Rect& box, uint32_t ink, double opacity) const;
    bool LiesOnOneColor(const Rect& box) const;
    // Whether ink of that colour can be told from what lies below it.
    bool IsSeen(const Rect& box, uint32_t color) const;
    void AddPoint(Point point, bool isOfCurve = false);
    void AddPart(Point start);
    void AddBox(std::vector<Rect>& to, const Rect& box);
    void AddRule(const Rect& box, uint32_t ink, double opacity);
    void AddArea(const Rect& box, uint32_t ink, double opacity, bool isPattern = false);
    void AddShape(const Part& part, double width, bool isFilled);
    void AddFrame(const Rect& box, double width, bool isThin, const TextGState& state);
    void AddSquareAround(const Rect& box, uint32_t color);
    void AddFilling(const Rect& box, const TextGState& state);
    void AddCover(std::vector<Rect>& to, const Rect& box);  // of which the colours aren't known
    void LayOver(const Rect& box, int64_t color);
    struct TextClip {
        int32_t place;  // the first operator that it holds for
        Rect box;
        double opacity;
    };
    const TextClip* ClipAt(const TextRun& run) const;
    void ReadTexts(std::span<const TextRun> runs);
    void FollowMarks(const PsrOp& op, std::span<const TextRun> runs);

    Rect clip_, clipHole_;   // within which it shows nothing
    bool isClipBox_ = true;  // else it is some other shape within that
    const Rect page_;
    std::vector<std::tuple<Rect, Rect, bool>> saved_;  // clips
    std::vector<size_t> forms_;
    Matrix ctm_;
    std::vector<Part> path_;
    struct ColorCover {
        Rect box;
        int64_t color;  // -1 where it has several
    };
    std::vector<ColorCover> covers_;  // what lies on the white paper so far
    std::vector<Rect> letters_;       // of which some may hold white ones
    Point start_, at_;
    bool clips_ = false, clipsEvenOdd_ = false, isHidden_ = false, isSheer_ = false;
    int32_t lastText_ = 0;        // TextRun::OpSeq
    std::vector<int32_t> marks_;  // marked content that is open
    std::vector<TextClip> textClips_;
};

}  // namespace tavro
