#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/content/reading/page_text.h"
#include "engine/content/reading/text_layout.h"

namespace tavro {

// The texts of a page that are read by themselves: its running text; what is written another way, watermarks among it;
// what each annotation shows. Whoever draws a pointer over one of them doesn't mean the others.
class TextBodies {
  public:
    // Both have to outlive it. `within` leaves out all other text, and takes its lines for one text.
    TextBodies(const PageText& page, const TextFlow& flow, const TextStretch* within = nullptr);

    // The place between two characters that a point of the page stands for, beside the running text too.
    size_t PositionAt(Point point) const;
    // What a pointer takes on its way from one point to another, in pieces of the flow; null is the beginning and the
    // end of the running text.
    std::vector<TextStretch> Between(const Point* from, const Point* to) const;
    // What a mark with these corners lies on: pieces of its line, or of all its lines where it is higher than one.
    std::vector<TextStretch> Under(std::span<const Point> corners) const;

  private:
    // A line, or the part of one that stands in one column of a table.
    struct Line {
        size_t start = 0, end = 0;  // in the flow
        Rect box;                   // x goes the way in which the text is written, and y up
        int32_t column = 0;         // counts up where the flow goes back to a higher place
        int64_t leftward = 0;       // letters that are read from right to left, less the others
        double Middle() const { return (box.y0 + box.y1) / 2; }
        bool IsBeside(const Line& other) const;
    };
    struct Body {
        int32_t annotation = 0;
        bool isWatermark = false;
        Point direction;
        double up = 1;
        size_t letters = 0;
        std::vector<Line> lines;

        Point Place(Point point) const;
        Rect Place(const TextRun& run, const Rect& box) const;
    };

    int32_t BodyOf(const TextRun& run);
    void AddLine(int32_t body, size_t start, size_t end);
    void PartWatermarks();
    const Body* BodyUnder(const Point* from, const Point* to) const;
    const Line* LineAt(const Body& body, Point place, const Line* other) const;
    const Line* AnswerOn(const Body& body, const Line& line, double x) const;
    Rect ExtentOf(const Body& body, size_t place) const;
    bool IsToWriteOn(const Line& line) const;
    bool AreRunningText(std::span<const Line> lines) const;
    bool AreInRow(const Body& body, const Line& one, const Line& other) const;
    size_t PositionOn(const Body& body, const Line& line, Point place) const;
    static bool ReadsLeft(const Body& body, const Line& one, const Line& other);
    static bool LeadsAway(const Body& body, const Line& one, const Line& other);
    // How what stands between two lines is taken, where the text leaves it out on the way from one to the other.
    enum class Order { AsRead, InRows };
    std::optional<Order> LeavesOut(const Body& body, const Line& one, Point from, const Line& other, Point to) const;
    std::vector<TextStretch> StandingBetween(const Body& body, const Line* first, Point from, const Line* last,
                                             Point to, Order order) const;
    void AddParts(const Body& body, const Line& line, double left, double right, std::vector<Line>& parts) const;
    std::vector<TextStretch> PiecesUnder(const Body& body, const Rect& mark) const;

    const PageText& page_;
    const TextFlow& flow_;
    std::vector<Body> bodies_;
    std::vector<int32_t> bodyOfPlace_;  // -1 for blanks that were put in
    size_t main_ = 0;
};

}  // namespace tavro
