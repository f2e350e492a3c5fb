#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace tavro {

struct Point {
    double x = 0, y = 0;
    friend bool operator==(const Point&, const Point&) = default;
};

// Corners may stand in any order in a file: Normalised() first.
struct Rect {
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    double Width() const { return x1 - x0; }
    double Height() const { return y1 - y0; }
    bool IsEmpty() const { return !(x1 > x0 && y1 > y0); }
    Rect Normalised() const { return {std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1)}; }
    Rect Intersected(const Rect& o) const {
        return {std::max(x0, o.x0), std::max(y0, o.y0), std::min(x1, o.x1), std::min(y1, o.y1)};
    }
    Rect United(const Rect& o) const {
        return {std::min(x0, o.x0), std::min(y0, o.y0), std::max(x1, o.x1), std::max(y1, o.y1)};
    }
    bool Contains(Point p) const { return p.x >= x0 && p.x <= x1 && p.y >= y0 && p.y <= y1; }
    friend bool operator==(const Rect&, const Rect&) = default;
};

// [a b c d e f] of the PDF standard: x' = a x + c y + e, y' = b x + d y + f. A * B applies A first.
struct Matrix {
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    static Matrix Translate(double x, double y) { return {1, 0, 0, 1, x, y}; }
    static Matrix Scale(double x, double y) { return {x, 0, 0, y, 0, 0}; }

    Point Apply(Point p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
    Point ApplyVector(Point p) const { return {a * p.x + c * p.y, b * p.x + d * p.y}; }
    double Determinant() const { return a * d - b * c; }
    // How much lengths grow on average.
    double MeanScale() const { return std::sqrt(std::abs(Determinant())); }
    bool IsInvertible() const { return std::isfinite(Determinant()) && std::abs(Determinant()) > 1e-30; }
    Matrix Inverted() const {  // the identity when there is no inverse
        if (!IsInvertible()) return {};
        const double k = 1 / Determinant();
        return {d * k, -b * k, -c * k, a * k, (c * f - d * e) * k, (b * e - a * f) * k};
    }
    // The box around the turned rectangle.
    Rect Apply(const Rect& r) const {
        const Point p[4] = {Apply(Point{r.x0, r.y0}), Apply(Point{r.x1, r.y0}), Apply(Point{r.x0, r.y1}),
                            Apply(Point{r.x1, r.y1})};
        Rect box{p[0].x, p[0].y, p[0].x, p[0].y};
        for (const Point& q : p) box = box.United({q.x, q.y, q.x, q.y});
        return box;
    }
    friend Matrix operator*(const Matrix& m, const Matrix& n) {
        return {m.a * n.a + m.b * n.c, m.a * n.b + m.b * n.d,       m.c * n.a + m.d * n.c,
                m.c * n.b + m.d * n.d, m.e * n.a + m.f * n.c + n.e, m.e * n.b + m.f * n.d + n.f};
    }
    friend bool operator==(const Matrix&, const Matrix&) = default;
};

// How a page is shown: the crop box within the media box, turned clockwise by the page's own /Rotate. "User space" is
// what the file's content and annotations use; "shown space" has its origin at the top left corner of the page as one
// sees it, y down, in points.
class PageGeometry {
  public:
    PageGeometry() = default;
    // Boxes as they stand in the file; an empty crop box means none. `rotate` is any multiple of 90.
    PageGeometry(const Rect& mediaBox, const Rect& cropBox, int rotate, double userUnit = 1);

    double Width() const { return turned_ ? box_.Height() * unit_ : box_.Width() * unit_; }
    double Height() const { return turned_ ? box_.Width() * unit_ : box_.Height() * unit_; }
    int Rotate() const { return rotate_; }  // 0, 90, 180 or 270
    const Rect& VisibleBox() const { return box_; }
    const Matrix& UserToShown() const { return toShown_; }
    Matrix ShownToUser() const { return toShown_.Inverted(); }

  private:
    Rect box_{0, 0, 612, 792};
    int rotate_ = 0;
    bool turned_ = false;
    double unit_ = 1;
    Matrix toShown_{1, 0, 0, -1, 0, 792};
};

// How many pixels a page's width or height takes: layouts and pictures have to agree on it.
inline int32_t PagePixels(double points, double zoom) {
    const double pixels = std::nearbyint(points * zoom);
    return pixels > 0 ? static_cast<int32_t>(std::min(pixels, 1e9)) : 0;
}

}  // namespace tavro
