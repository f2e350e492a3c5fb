#pragma once

// Drawing as the chrome does it: hairlines on whole pixels, antialiased corners, text centred by its own metrics.

#include <functional>
#include <string>

#include "app/chrome/icon_cache.h"
#include "platform/ui/gdi.h"

namespace rireriredor {

enum class TextAlign : uint8_t { Left, Centre, Right };
enum class Arrow : uint8_t { Down, Right, Up };

// The interface font; pixel size of its characters at 96 dpi. It stays for the whole run.
HFONT ChromeFont(int size, int dpi, int weight = FW_NORMAL);
int TextWidth(const std::u16string& text, HFONT font);

class Painter {
  public:
    Painter(HDC dc, int dpi) : dc_(dc), dpi_(dpi) {}

    HDC Dc() const { return dc_; }
    int Px(int length) const;
    void Fill(const RECT& rect, COLORREF colour) const;
    void Rounded(const RECT& rect, int radius, COLORREF fill) const;
    void Rounded(const RECT& rect, int radius, COLORREF fill, COLORREF line) const;
    void Frame(const RECT& rect, int radius, COLORREF line, int width = 1) const;
    void Circle(int centreX, int centreY, int radius, COLORREF fill) const;
    // One line, cut with an ellipsis.
    void Text(const std::u16string& text, const RECT& rect, HFONT font, COLORREF colour,
              TextAlign align = TextAlign::Left) const;
    void Icon(HBITMAP icon, const RECT& within, int size) const;  // centred
    void Chevron(const RECT& within, Arrow direction, COLORREF colour) const;
    void Line(float x1, float y1, float x2, float y2, COLORREF colour, float width) const;

  private:
    HDC dc_;
    int dpi_;
};

// Has `paint` draw into the rectangle and blends the result over what is there.
void PaintWithOpacity(HDC dc, const RECT& rect, double opacity, const std::function<void(HDC)>& paint);

}  // namespace rireriredor
