#pragma once

// All that the application draws with: hairlines on whole pixels, smooth paths, text centred by its own metrics.
// Lengths and points are physical pixels; whole numbers lie on their edges.

#include <compare>
#include <cstdint>
#include <functional>
#include <string>

#include "app/chrome/icon_cache.h"
#include "platform/base/geometry.h"
#include "platform/base/vector_path.h"

struct DeviceContext;
struct FontObject;

namespace rireriredor {

using base::VectorPath;
using Pen = base::VectorPen;

enum class TextAlign : uint8_t { Left, Centre, Right };
// What becomes of a line that is too long: an ellipsis at its end; one that leaves a path its file name as long as that
// fits; or it ends where the rectangle does.
enum class TextCut : uint8_t { Ellipsis, InFolder, AtEdge };
enum class Arrow : uint8_t { Down, Right, Up };
enum class LineKind : uint8_t { Solid, Dashed, Dotted };

constexpr int kRegular = 400, kSemibold = 600, kBold = 700;

struct Font {
    int pixels = 12;  // of a character
    int weight = kRegular;
    bool italic = false, underline = false, strikeout = false;
    std::u16string face = {};  // none: the desktop's interface font; "Consolas": its monospace one

    auto operator<=>(const Font&) const = default;
    // The font for the window layer. It stays for the whole run.
    operator FontObject*() const;
};
// The interface font; `size` is that of its characters at 96 dpi.
Font ChromeFont(int size, int dpi, int weight = kRegular);
int TextWidth(const std::u16string& text, const Font& font);
int LineHeight(const Font& font);

class Painter {
  public:
    Painter(DeviceContext* dc, int dpi) : dc_(dc), dpi_(dpi) {}

    DeviceContext* Dc() const { return dc_; }
    int Dpi() const { return dpi_; }
    int Px(int length) const;

    // Sharp, on whole pixels.
    void Fill(const RECT& rect, COLORREF colour) const;
    void Outline(const RECT& rect, COLORREF line, int width = 1, LineKind style = LineKind::Solid) const;
    void Line(POINT from, POINT to, COLORREF colour, LineKind style = LineKind::Solid) const;  // without its end
    void InvertedDots(const RECT& rect) const;  // round the rectangle; painted twice they are gone

    // Smooth.
    void Fill(const VectorPath& path, COLORREF colour, double opacity = 1) const;  // even-odd
    void Stroke(const VectorPath& path, const Pen& pen) const;
    void Rounded(const RECT& rect, int radius, COLORREF fill) const;
    void Rounded(const RECT& rect, int radius, COLORREF fill, COLORREF line) const;
    void Frame(const RECT& rect, int radius, COLORREF line, int width = 1) const;
    void Circle(int centreX, int centreY, int radius, COLORREF fill) const;
    void Chevron(const RECT& within, Arrow direction, COLORREF colour) const;
    void Line(float x1, float y1, float x2, float y2, COLORREF colour, float width) const;  // through pixels' middles

    // One line in the middle of the rectangle's height.
    void Text(const std::u16string& text, const RECT& rect, const Font& font, COLORREF colour,
              TextAlign align = TextAlign::Left, TextCut cut = TextCut::Ellipsis) const;
    // Text that is broken into lines, from the top.
    void Paragraph(const std::u16string& text, const RECT& rect, const Font& font, COLORREF colour) const;
    // Text with its upper left corner there, turned about it by so many degrees anticlockwise.
    void TurnedText(const std::u16string& text, POINT corner, double degrees, const Font& font, COLORREF colour) const;

    void Icon(IconBitmap icon, const RECT& within, int size) const;  // centred; null draws nothing
    // A picture's rows come from the top without gaps; a pixel has blue in its lowest byte and nothing in its highest.
    void Picture(const RECT& place, const uint32_t* pixels) const;

    // What the painter still reaches of a rectangle; empty when nothing.
    RECT VisiblePart(const RECT& rect) const;
    bool IsVisible(const RECT& rect) const;

    // Hands out what is there, within the visible part of the rectangle, and puts it back when `change` returns true.
    using PixelChange = std::function<bool(const RECT& part, uint32_t* pixels)>;
    void ChangePixels(const RECT& rect, const PixelChange& change) const;
    // Has `paint` draw into the rectangle and blends the result over what is there.
    void WithOpacity(const RECT& rect, double opacity, const std::function<void(const Painter&)>& paint) const;

  private:
    DeviceContext* dc_;
    int dpi_;
};

// While a Clipping lives, nothing is painted outside of the rectangle.
class Clipping {
  public:
    Clipping(const Painter& painter, const RECT& rect);
    ~Clipping();
    Clipping(const Clipping&) = delete;
    Clipping& operator=(const Clipping&) = delete;

  private:
    DeviceContext* dc_;
    int saved_;
};

}  // namespace rireriredor
