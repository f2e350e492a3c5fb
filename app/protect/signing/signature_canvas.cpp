#include "app/protect/signing/signature_canvas.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace rireriredor::protect {

// What is drawn beside the canvas stays at its edge, as it has to stay inside the signature's box.
void SignatureCanvas::OnMouse(const MouseInput& mouse, const RECT& canvas) {
    if (mouse.action == MouseAction::Press) strokes.emplace_back();
    if (!mouse.pressed || mouse.action == MouseAction::Release || strokes.empty()) return;
    const auto share = [&](int place, int size) {
        return static_cast<double>(std::clamp(place, 0, size)) / std::max(canvas.right, 1);
    };
    const tavro::Point point{share(mouse.at.x, canvas.right), share(mouse.at.y, canvas.bottom)};
    strokes.back().push_back(point);
    if (mouse.action == MouseAction::Press) strokes.back().push_back(point);  // a dot, unless more comes
}

void SignatureCanvas::Paint(const Painter& painter, const RECT& canvas) const {
    constexpr COLORREF kPaper = 0xFFFFFF, kEdge = 0x808080, kInk = 0x3C1414, kHint = 0x969696;
    constexpr double kDot = 0.01;  // a line without any length is not drawn
    painter.Fill(canvas, kPaper);
    painter.Outline(canvas, kEdge);
    VectorPath path;
    for (const Stroke& stroke : strokes) {
        bool begins = true;
        for (const auto& [x, y] : stroke) {
            const double pixelX = std::round(x * canvas.right) + 0.5, pixelY = std::round(y * canvas.right) + 0.5;
            std::exchange(begins, false) ? path.MoveTo(pixelX, pixelY) : path.LineTo(pixelX, pixelY + kDot);
        }
    }
    painter.Stroke(path, {.colour = kInk, .width = static_cast<double>(painter.Px(2)), .round = true});
    if (strokes.empty()) {
        painter.Text(u"draw your signature here", canvas, ChromeFont(12, painter.Dpi()), kHint, TextAlign::Centre);
    }
}

}  // namespace rireriredor::protect
