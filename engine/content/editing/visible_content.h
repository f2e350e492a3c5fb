#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "engine/content/reading/xobject_extents.h"

namespace tavro {

// What hides parts of a page's content: clips, layers that are off, and opaque shapes and images above it. Operations
// are those of the page's own content, places are in its user space.
class VisibleContent {
  public:
    // How an operation paints.
    struct Paint {
        int32_t op = 0, clip = 0, matrix = 0;
        float lineWidth = 0;     // on the page
        bool isHidden = false;   // by its layer, or wholly transparent
        bool isMasked = false;   // by a soft mask
        bool isShading = false;  // or an area that is filled with one
        bool clips = false;      // if it is text: its letters shape what follows them
        bool onlyClips = false;  // and aren't painted themselves
    };
    const Paint* PaintOf(int32_t op) const;  // null when it paints nothing
    const Matrix& MatrixOf(const Paint& paint) const { return matrices_[static_cast<size_t>(paint.matrix)]; }

    // The box around what the clips leave.
    const Rect& ClipBoxOf(const Paint& paint) const { return clips_[static_cast<size_t>(paint.clip)].box; }
    bool IsInClip(const Paint& paint, Point point) const { return IsInClip(paint.clip, point); }

    enum class Cover : uint8_t { None, Image, Shape };
    // What lies over an operation at a point; an image only where no shape does.
    Cover CoverOf(int32_t op, Point point) const;

  private:
    friend class VisibleContentReader;

    struct Edge {
        float x0, y0, x1, y1;
    };
    struct Area {
        Rect box;
        uint32_t firstEdge = 0, edgeCount = 0;  // of its outline; none when it fills the box
        bool isEvenOdd = false;
    };
    struct Clip {
        Rect box;  // within the outer ones
        Area area;
        int32_t outer = -1;
    };
    struct CoverArea {
        int32_t op, clip;
        Area area;
        Cover kind;
    };

    bool Contains(const Area& area, Point point) const;
    bool IsInClip(int32_t clip, Point point) const;

    std::vector<Paint> paints_;  // in their order, as the covers are
    std::vector<Matrix> matrices_{{}};
    std::vector<Clip> clips_;
    std::vector<CoverArea> covers_;
    std::vector<Edge> edges_;
};

// A point of a cubic Bézier curve. `part` goes from 0 to 1.
Point PointOnCurve(Point from, Point one, Point other, Point to, double part);

// Gathers the VisibleContent of a page, and the extents of XObjects, while it is read.
class VisibleContentReader final : public ContentObserver {
  public:
    // Names of the page's patterns
    explicit VisibleContentReader(std::set<std::string, std::less<>> shadings = {});
    const XObjectExtents& Extents() const { return xobjects_.Extents(); }
    VisibleContent Take() { return std::move(found_); }

    void Operation(const PsrOp& op, const TextGState& state, const Matrix& tm, std::span<const TextRun> runs) override;
    void Image(const Matrix& ctm, bool isOpaque) override;
    void BeginForm(const Matrix& matrix, const std::optional<Rect>& bbox) override;
    void EndForm() override;
    void HideContent(bool isHidden) override { isHidden_ = isHidden; }

  private:
    // What the graphics state has beside the text state.
    struct Pen {
        int32_t clip = 0;
        float lineWidth = 1;
        bool hasPattern = false;   // for areas
        bool hasShading = false;   // as that pattern
        bool clipsToText = false;  // text also becomes a part of the clip
    };

    void FollowState(const PsrOp& op, const TextGState& state);
    void FollowPath(const PsrOp& op, const Matrix& ctm);
    void EndPath(const PsrOp& op, const TextGState& state);
    void LineTo(Point to);
    void CurveTo(Point one, Point other, Point to);
    void CloseSubpath();
    void AddRectangle(const Rect& rect, const Matrix& toPage);
    void ForgetPath();
    VisibleContent::Area TakeArea(bool isEvenOdd);
    void AddPaint(const TextGState& state, bool isTransparent, bool isShading = false);
    void AddCover(const TextGState& state, VisibleContent::Cover kind, bool isEvenOdd);  // the path
    void AddImageCover();
    void AddClip(const VisibleContent::Area& area);

    const std::set<std::string, std::less<>> shadings_;
    VisibleContent found_;
    XObjectMeasurer xobjects_;
    int32_t opIndex_ = -1;
    bool isHidden_ = false;
    TextGState state_;  // at the last operation

    Pen pen_;
    std::vector<Pen> saved_;
    std::vector<size_t> forms_;  // how many were saved where each open form begins

    // The path that is being built
    std::vector<VisibleContent::Edge> path_;
    Point start_, at_;
    size_t subpaths_ = 0;
    enum class Clipping : uint8_t { None, Nonzero, EvenOdd } clipping_ = Clipping::None;
};

}  // namespace tavro
