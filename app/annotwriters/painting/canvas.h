#pragma once

#include <span>
#include <vector>

#include "app/annotwriters/records/shape.h"
#include "platform/ui/gdi.h"
#include "platform/ui/gdiplus.h"

namespace rireriredor::tools {

ARGB ArgbOf(int32_t color, double opacity = 1);  // from 0x00BBGGRR

// Antialiased figures on a device context. Points are pixels, whole numbers on their edges.
class Canvas {
  public:
    struct Pen {
        ARGB color;
        double width = 1;
        bool round = false;              // joins and ends
        std::vector<float> dashes = {};  // in widths of the pen
    };

    explicit Canvas(HDC dc);
    ~Canvas();
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;

    // These add to the path; it stays until Clear.
    void MoveTo(PdfPt point);
    void LineTo(PdfPt point);
    void CurveTo(PdfPt control1, PdfPt control2, PdfPt end);
    void Close();
    void AddPolyline(std::span<const PdfPt> points, bool closed, const tavro::Matrix& toPixels = {});
    void AddEllipse(const PdfRect& box);
    PdfPt CurrentPoint() const { return current_; }

    Canvas& Fill(ARGB color);  // even-odd
    Canvas& Stroke(const Pen& pen);
    void Clear();

  private:
    GpGraphics* graphics_ = nullptr;
    GpPath* path_ = nullptr;
    PdfPt current_;
};

}  // namespace rireriredor::tools
