/*
 * Turns shapes and path data into path operators, while tracking bounds and, on request, the
 * vertices for markers. WriteSvgShape picks the calls for an element; PathDataReader translates
 * path commands into the same calls on SvgPathWriter. Points are written in content coordinates,
 * but bounds, vertices and the current point stay in the coordinates of the shape. A path must
 * begin with WriteMoveTo: drawing or closing before that clears isSound_. Reader and writer each
 * keep their own current point, and both must move together.
 */
#include "engine/svg/svg_path.h"

#include <array>
#include <numbers>

#include "engine/cos/number_format.h"
#include "engine/svg/svg_syntax.h"

namespace tavro {
namespace {

constexpr double kCircle = 0.5523;  // how far the control points of a quarter circle reach

Point operator+(Point a, Point b) {
    return {a.x + b.x, a.y + b.y};
}
Point operator-(Point a, Point b) {
    return {a.x - b.x, a.y - b.y};
}
Point operator*(double k, Point p) {
    return {k * p.x, k * p.y};
}

// The limit for written numbers: SvgOperands clamps to it, and WritePoint marks the path as
// unsound beyond it.
constexpr double kLargestNumber = 1e9;

// Skips differences too small to have a direction, so a control point lying on its end point
// yields to the next candidate. Zero when none is left.
Point FirstDirection(std::initializer_list<Point> candidates) {
    for (const Point d : candidates) {
        if (std::abs(d.x) >= 1e-9 || std::abs(d.y) >= 1e-9) return d;
    }
    return {};
}

// The least and the greatest value of one coordinate of a cubic curve.
std::pair<double, double> CurveRange(double p0, double p1, double p2, double p3) {
    std::pair<double, double> range = std::minmax(p0, p3);
    // The curve turns where a t^2 + 2 b t + c is zero.
    const double a = p3 - 3 * p2 + 3 * p1 - p0, b = p2 - 2 * p1 + p0, c = p1 - p0;
    // Adding the root with the sign of b avoids subtracting nearly equal numbers; the two
    // solutions are then q / a and c / q.
    const double q = -b - std::copysign(std::sqrt(b * b - a * c), b);
    for (const double t : {q / a, c / q}) {
        // Written as a negation so that NaN from a negative root or 0 / 0, and infinity from a =
        // 0, are skipped. For 0, 1, 1, 0: a = 0, b = -1, c = 1 and q = 2, so t = 0.5 remains and
        // the greatest value is 0.75.
        if (!(t > 0 && t < 1)) continue;
        const double value = p0 + t * (3 * c + t * (3 * b + t * a));
        range = {std::min(range.first, value), std::max(range.second, value)};
    }
    return range;
}

// The signed angle from u to v, between -pi and pi, positive from the x axis towards the y axis.
// The vectors need not have unit length.
double VectorAngle(Point u, Point v) {
    return std::atan2(u.x * v.y - u.y * v.x, u.x * v.x + u.y * v.y);
}

// Reads path data command by command. A command keeps its meaning for the numbers that follow it.
class PathDataReader {
  public:
    PathDataReader(std::string_view data, SvgPathWriter& path) : scanner_(data), path_(path) {}

    void Run() {
        while (NextCommand()) Execute();
    }

  private:
    static constexpr std::string_view kCommands = "MLHVCSQTAZ";
    // How many numbers each letter of kCommands takes, in the same order; the two must be changed
    // together.
    static constexpr size_t kNumbers[] = {2, 2, 1, 1, 6, 4, 4, 2, 7, 0};

    // Reads the next command. False at the end of the data and at a letter that is no command.
    bool NextCommand() {
        const char letter = scanner_.Letter();
        if (letter) {
            // Lower case letters lie 32 above the upper case ones, and mean coordinates relative
            // to the current point.
            isRelative_ = letter >= 'a';
            command_ = static_cast<char>(isRelative_ ? letter - 32 : letter);
        } else if (command_ == 'Z') {
            // Z takes no numbers, so repeating it without a new letter would never end.
            return false;
        }
        const size_t place = kCommands.find(command_);
        return place != std::string_view::npos && (kNumbers[place] == 0 || ReadNumbers(kNumbers[place]));
    }

    // Numbers that are missing at the end count as 0.
    bool ReadNumbers(size_t count) {
        numbers_.fill(0);
        for (size_t i = 0; i < count; ++i) {
            // The two flags of an arc may stand without separators, as in "0 01 5 5", so they are
            // not read as ordinary numbers.
            const bool isFlag = command_ == 'A' && (i == 3 || i == 4);
            const std::optional<double> number = isFlag ? scanner_.Flag() : scanner_.Number();
            // "L 5" still draws to (5, 0). If not even the first number is there, the command is
            // not carried out and reading ends.
            if (!number) return i > 0;
            numbers_[i] = *number;
        }
        return true;
    }

    // Relative points count from the current point, so they have to be worked out before current_
    // moves.
    Point PointAt(size_t i) const {
        const Point p{numbers_[i], numbers_[i + 1]};
        return isRelative_ ? current_ + p : p;
    }

    void Execute() {
        const Point origin = isRelative_ ? current_ : Point();
        // S and T need the command before this one, kept as it was read: after an M, previous_
        // holds M although command_ becomes L.
        const char previous = std::exchange(previous_, command_);
        switch (command_) {
            case 'M':
                start_ = current_ = PointAt(0);
                path_.WriteMoveTo(current_);
                // Further pairs after a move are lines: "M 0 0 10 0" draws from (0, 0) to (10, 0).
                // isRelative_ stays as it is.
                command_ = 'L';
                break;
            case 'L':
                LineTo(PointAt(0));
                break;
            case 'H':
                LineTo({origin.x + numbers_[0], current_.y});
                break;
            case 'V':
                LineTo({current_.x, origin.y + numbers_[0]});
                break;
            case 'C':
                CurveTo(PointAt(0), PointAt(2), PointAt(4));
                break;
            case 'S':
                // control_ is only meaningful right after a curve of the same family; otherwise
                // the current point serves as the control point.
                CurveTo(previous == 'C' || previous == 'S' ? Mirrored() : current_, PointAt(0), PointAt(2));
                break;
            case 'Q':
                QuadraticTo(PointAt(0), PointAt(2));
                break;
            case 'T':
                QuadraticTo(previous == 'Q' || previous == 'T' ? Mirrored() : current_, PointAt(0));
                break;
            case 'A':
                path_.WriteArc(numbers_[0], numbers_[1], numbers_[2], numbers_[3] != 0, numbers_[4] != 0, PointAt(5));
                // WriteArc moves the writer's current point but not the reader's, so PointAt(5)
                // still gives the same end for a relative arc.
                current_ = PointAt(5);
                break;
            default:
                path_.WriteClose();
                // What follows a close without a new move starts from the beginning of the
                // subpath.
                current_ = start_;
        }
    }

    // The last control point reflected in the current point: from (8, 3) around (10, 0) to (12,
    // -3).
    Point Mirrored() const { return 2 * current_ - control_; }
    void LineTo(Point p) {
        path_.WriteLineTo(p);
        current_ = p;
    }
    void CurveTo(Point control1, Point control2, Point p) {
        path_.WriteCurveTo(control1, control2, p);
        control_ = control2;
        current_ = p;
    }
    void QuadraticTo(Point control, Point p) {
        // The same curve as a cubic: from (0, 0) over (3, 3) to (6, 0), the control points become
        // (2, 2) and (4, 2).
        path_.WriteCurveTo(current_ + 2.0 / 3 * (control - current_), p + 2.0 / 3 * (control - p), p);
        // Keeps the quadratic control point, not a cubic one, because T mirrors it.
        control_ = control;
        current_ = p;
    }

    SvgScanner scanner_;
    SvgPathWriter& path_;
    // A command_ of 0 matches no letter, so data that begins with a number is not read.
    char command_ = 0, previous_ = 0;
    bool isRelative_ = false;
    std::array<double, 7> numbers_{};
    Point current_, start_, control_;
};

}  // namespace

// Each number is followed by a space, so an operator can be appended directly. NaN becomes 0.
std::string SvgOperands(std::initializer_list<double> numbers) {
    std::string text;
    for (const double number : numbers) {
        text += FormatRealDecimals(std::isnan(number) ? 0 : std::clamp(number, -kLargestNumber, kLargestNumber), 3);
        text += ' ';
    }
    return text;
}

void SvgPathWriter::WritePoint(Point p) {
    const Point q = toContent_.Apply(p);
    // The negation catches NaN as well. The point is still written; the flag records that the path
    // cannot be relied on.
    if (!(std::abs(q.x) <= kLargestNumber && std::abs(q.y) <= kLargestNumber)) isSound_ = false;
    text_ += SvgOperands({q.x, q.y});
}

// Callers pass directions computed from the old current point. The way out belongs to the previous
// vertex, since it is known only when the next segment arrives; the last vertex keeps a zero one.
void SvgPathWriter::Arrive(Point p, Point out, Point in) {
    bounds_ = bounds_.United({p.x, p.y, p.x, p.y});
    current_ = p;
    if (!recordVertices_) return;
    if (!vertices_.empty()) vertices_.back().out = out;
    vertices_.push_back({p, in, {}});
}

void SvgPathWriter::WriteMoveTo(Point p) {
    WritePoint(p);
    text_ += "m\n";
    subpathStart_ = p;
    Arrive(p, {}, {});
}

void SvgPathWriter::WriteClose() {
    if (text_.empty()) isSound_ = false;
    text_ += "h\n";
    const Point direction = FirstDirection({subpathStart_ - current_});
    // Closing adds a vertex at the start, so after (0, 0), (10, 0), (10, 10) the last marker
    // stands at (0, 0), reached along (-10, -10).
    Arrive(subpathStart_, direction, direction);
}

void SvgPathWriter::WriteLineTo(Point p) {
    if (text_.empty()) isSound_ = false;
    WritePoint(p);
    text_ += "l\n";
    const Point direction = FirstDirection({p - current_});
    Arrive(p, direction, direction);
}

void SvgPathWriter::WriteCurveTo(Point control1, Point control2, Point p) {
    if (text_.empty()) isSound_ = false;
    WritePoint(control1);
    WritePoint(control2);
    WritePoint(p);
    text_ += "c\n";
    // Must run before Arrive, which replaces current_. The control points themselves do not enter
    // the bounds, as a curve seldom reaches them.
    const auto [x0, x1] = CurveRange(current_.x, control1.x, control2.x, p.x);
    const auto [y0, y1] = CurveRange(current_.y, control1.y, control2.y, p.y);
    bounds_ = bounds_.United({x0, y0, x1, y1});
    // Leaving looks at the nearest control point first, arriving at the last one; if they coincide
    // with the ends, the chord remains.
    Arrive(p, FirstDirection({control1 - current_, control2 - current_, p - current_}),
           FirstDirection({p - control2, p - control1, p - current_}));
}

void SvgPathWriter::WriteRoundedRect(const Rect& box, double radiusX, double radiusY) {
    // A radius reaches at most to the middle of its side: 8 on a width of 10 becomes 5.
    const double rx = std::min(radiusX, box.Width() / 2), ry = std::min(radiusY, box.Height() / 2);
    if (!(rx > 0 && ry > 0)) {
        WriteMoveTo({box.x0, box.y0});
        WriteLineTo({box.x1, box.y0});
        WriteLineTo({box.x1, box.y1});
        WriteLineTo({box.x0, box.y1});
        return;
    }
    // The distance of the control points from the corner: 4.477 for a radius of 10. The outline is
    // left open for the caller to close.
    const double kx = (1 - kCircle) * rx, ky = (1 - kCircle) * ry;
    WriteMoveTo({box.x0 + rx, box.y0});
    WriteLineTo({box.x1 - rx, box.y0});
    WriteCurveTo({box.x1 - kx, box.y0}, {box.x1, box.y0 + ky}, {box.x1, box.y0 + ry});
    WriteLineTo({box.x1, box.y1 - ry});
    WriteCurveTo({box.x1, box.y1 - ky}, {box.x1 - kx, box.y1}, {box.x1 - rx, box.y1});
    WriteLineTo({box.x0 + rx, box.y1});
    WriteCurveTo({box.x0 + kx, box.y1}, {box.x0, box.y1 - ky}, {box.x0, box.y1 - ry});
    WriteLineTo({box.x0, box.y0 + ry});
    WriteCurveTo({box.x0, box.y0 + ky}, {box.x0 + kx, box.y0}, {box.x0 + rx, box.y0});
}

void SvgPathWriter::WriteEllipse(Point center, double radiusX, double radiusY) {
    const Point right{radiusX, 0}, down{0, radiusY};
    WriteMoveTo(center + right);
    // Each quarter leads from one axis to the next.
    for (const auto& [from, to] :
         {std::pair(right, down), {down, -1 * right}, {-1 * right, -1 * down}, {-1 * down, right}}) {
        // On a circle of radius 10 around the origin, the first quarter goes from (10, 0) over
        // (10, 5.523) and (5.523, 10) to (0, 10).
        WriteCurveTo(center + from + kCircle * to, center + to + kCircle * from, center + to);
    }
}

// Leads from end points to a centre and angles, as the SVG standard describes it; then draws a curve for each quarter
// turn.
void SvgPathWriter::WriteArc(double radiusX, double radiusY, double degrees, bool largeArc, bool sweep, Point end) {
    const Point start = current_;
    double rx = std::abs(radiusX), ry = std::abs(radiusY);
    const double turn = degrees * std::numbers::pi / 180;
    const Matrix rotation{std::cos(turn), std::sin(turn), -std::sin(turn), std::cos(turn), 0, 0};
    // Half the way from end to start, turned into the axes of the ellipse; the middle of the chord
    // is the origin from here on.
    const Point half = rotation.Inverted().Apply(0.5 * (start - end));
    if (!(rx > 0 && ry > 0) || half == Point()) return WriteLineTo(end);

    // Above 1 when the ellipse cannot span the chord: with radii of 5 and points 20 apart it is 2,
    // and the radii become 10.
    const double reach = std::hypot(half.x / rx, half.y / ry);
    rx *= std::max(reach, 1.0);  // radii that are too small grow until the arc spans both points
    ry *= std::max(reach, 1.0);
    const double distance = std::hypot(half.x / rx, half.y / ry);
    // The centre lies at a right angle to the chord, this many times the length of unitStart away;
    // the sign picks one of the two possible centres. The maximum with 0 absorbs rounding when the
    // chord is a diameter.
    const double offset = std::sqrt(std::max(0.0, 1 / (distance * distance) - 1)) * (largeArc == sweep ? -1 : 1);
    const Point unitStart{half.x / rx, half.y / ry};
    const Point unitCenter{offset * unitStart.y, -offset * unitStart.x};
    // Leads from the unit circle to the ellipse.
    const Point middle = 0.5 * (start + end);
    const Matrix ellipse = Matrix::Translate(unitCenter.x, unitCenter.y) * Matrix::Scale(rx, ry) * rotation *
                           Matrix::Translate(middle.x, middle.y);

    const Point from = unitStart - unitCenter, to = -1 * unitStart - unitCenter;
    const double first = VectorAngle({1, 0}, from);
    double angle = VectorAngle(from, to);
    // VectorAngle gives the shorter way round; a full turn is added or taken off if the sweep asks
    // for the other direction, so -90 degrees becomes 270.
    if (sweep && angle < 0) angle += 2 * std::numbers::pi;
    if (!sweep && angle > 0) angle -= 2 * std::numbers::pi;
    if (!std::isfinite(angle)) return WriteLineTo(end);  // radii beyond all measure
    // One curve for each quarter turn begun: 270 degrees take three, 100 take two of 50. The small
    // subtraction keeps rounding from adding another.
    const int quarters = std::max(1, static_cast<int>(std::ceil(std::abs(angle) / (std::numbers::pi / 2) - 1e-9)));
    const double step = angle / quarters;
    // For a quarter turn this is about 0.5523, the same as kCircle. It is negative for a negative
    // step, which turns the handles round.
    const double handle = 4.0 / 3 * std::tan(step / 4);
    for (int i = 0; i < quarters; ++i) {
        const double a = first + i * step, b = first + (i + 1) * step;
        const Point p{std::cos(a), std::sin(a)}, q{std::cos(b), std::sin(b)};
        // The last curve ends exactly at the given end, so rounding does not separate the path
        // from the reader's current point.
        WriteCurveTo(ellipse.Apply(p + handle * Point{-p.y, p.x}), ellipse.Apply(q - handle * Point{-q.y, q.x}),
                     i + 1 == quarters ? end : ellipse.Apply(q));
    }
}

void SvgPathWriter::WritePoints(std::string_view points) {
    const std::vector<double> numbers = TokenizeSvgNumbers(points);
    // Fewer than two points draw nothing. With an odd count the last number is ignored.
    if (numbers.size() < 4) return;
    WriteMoveTo({numbers[0], numbers[1]});
    for (size_t i = 2; i + 1 < numbers.size(); i += 2) WriteLineTo({numbers[i], numbers[i + 1]});
}

void SvgPathWriter::WritePathData(std::string_view data) {
    PathDataReader(data, *this).Run();
}

void WriteSvgShape(const SvgNode& node, SvgPathWriter& path) {
    const auto number = [&](const char* name) { return GetSvgNumberAttribute(node, name); };
    const auto text = [&](const char* name) { return GetSvgAttribute(node, name).value_or(""); };
    if (node.name == "path") {
        path.WritePathData(text("d"));
    } else if (node.name == "rect") {
        const double x = number("x"), y = number("y"), width = number("width"), height = number("height");
        // One radius stands for both.
        const double rx = GetSvgNumberAttribute(node, "rx", number("ry"));
        const double ry = GetSvgNumberAttribute(node, "ry", rx);
        if (width > 0 && height > 0) {
            path.WriteRoundedRect({x, y, x + width, y + height}, rx, ry);
            path.WriteClose();
        }
    } else if (node.name == "circle" || node.name == "ellipse") {
        const bool isCircle = node.name == "circle";
        const double rx = number(isCircle ? "r" : "rx"), ry = number(isCircle ? "r" : "ry");
        if (rx > 0 && ry > 0) {
            path.WriteEllipse({number("cx"), number("cy")}, rx, ry);
            path.WriteClose();
        }
    } else if (node.name == "line") {
        path.WriteMoveTo({number("x1"), number("y1")});
        path.WriteLineTo({number("x2"), number("y2")});
    } else if (node.name == "polyline" || node.name == "polygon") {
        path.WritePoints(text("points"));
        // Without the test, closing a polygon that has too few points would mark the empty path as
        // unsound.
        if (node.name == "polygon" && !path.Text().empty()) path.WriteClose();
    }
}

}  // namespace tavro
