/*
 * Keeps a single notice in a variable of this file, so a new one replaces the one before.
 * ShowNotice fills it and has the document area drawn again, PaintNotice draws it as long as the
 * same document is active, and DropOldNotice empties it once its time is over.
 */
#include "app/forms/notice.h"

#include <algorithm>
#include <chrono>

#include "app/chrome/theme.h"
#include "app/forms/active_form.h"
#include "app/shell/package.h"
#include "app/shell/window/notices.h"

namespace rireriredor::forms {
namespace {

struct Notice {
    std::u16string text;  // empty for none
    int32_t field = 0;
    uint64_t document = 0;  // its serial
    std::chrono::steady_clock::time_point until;
} notice;

// What the notice stands beside, in the main window. Nothing when that is out of sight.
std::optional<RECT> Anchor(const RECT& area) {
    // Without a field this is a rectangle of no width at the middle of the lower edge. No room is
    // left below it, so PaintNotice puts the box above.
    if (!notice.field)
        return RECT{(area.left + area.right) / 2, area.bottom, (area.left + area.right) / 2, area.bottom};
    FormModel* model = KnownFormModel();
    const FormField* field = model ? FindField(*model, notice.field) : nullptr;
    const std::optional<RECT> rect = field ? FieldWindowRect(*field) : std::nullopt;
    RECT shown;
    // The intersection only tests whether some of the field is in sight; the whole rectangle is
    // returned, even when part of it lies outside.
    return rect && IntersectRect(&shown, &*rect, &area) ? rect : std::nullopt;
}

}  // namespace

void ShowNotice(const std::u16string& text, int32_t field) {
    constexpr std::chrono::seconds kLong{10};
    notice = {text, field, DocumentSerial(), std::chrono::steady_clock::now() + kLong};
    TellNotice(text);
    InvalidateDocumentArea();
}

void PaintNotice(const Painter& painter) {
    constexpr int kTextSize = 12, kMargin = 6, kRadius = 4;
    const RECT area = DocumentArea();
    const bool isHere = !notice.text.empty() && notice.document == DocumentSerial();
    const std::optional<RECT> anchor = isHere ? Anchor(area) : std::nullopt;
    if (!anchor) return;
    const Font font = ChromeFont(kTextSize, painter.Dpi());
    const int margin = painter.Px(kMargin), height = LineHeight(font) + margin;
    const int width = std::min<int>(TextWidth(notice.text, font) + 2 * margin, area.right - area.left);
    const int wished = notice.field ? anchor->left : anchor->left - width / 2;
    // Keeps the box within the area: with an area from 0 to 800 and a width of 200, a wished left
    // of 700 becomes 600.
    const int left = std::max<int>(area.left, std::min<int>(wished, area.right - width));
    const bool isBelow = anchor->bottom + margin + height <= area.bottom;
    const int top = isBelow ? anchor->bottom + margin : anchor->top - margin - height;
    const RECT box{left, top, left + width, top + height};
    const ChromeColours& colours = CurrentChromeColours();
    painter.Rounded(box, painter.Px(kRadius), colours.window, colours.accent);
    painter.Text(notice.text, box, font, colours.text, TextAlign::Centre);
}

void DropOldNotice() {
    if (notice.text.empty() || std::chrono::steady_clock::now() < notice.until) return;
    // The empty text marks that there is no notice, so later ticks return early and do not draw
    // the area again.
    notice.text.clear();
    TellNotice({});
    InvalidateDocumentArea();
}

}  // namespace rireriredor::forms
