#include "app/pages/objects/object_dialog.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "app/pages/common/fields.h"
#include "app/pages/common/page_edits.h"
#include "app/pages/objects/object_edits.h"
#include "app/shell/package.h"
#include "engine/api/geometry.h"
#include "engine/api/text.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

using tavro::Matrix;

constexpr char16_t kCaption[] = u"Edit Object";
constexpr double kNoAngle = 0.05, kNoTurn = 0.005;
constexpr double kFarthestMove = 14400, kSmallestPercent = 1, kLargestPercent = 10000;
constexpr double kLetter = 2;  // points, a narrow one
constexpr int kRoomForALine = 600;

// Leads from the user space of a page to the page as one sees it, whose lower left corner has the same place there.
Matrix ToSeenPage(int32_t page) {
    constexpr Matrix kClockwise[] = {{}, {0, -1, 1, 0, 0, 0}, {-1, 0, 0, -1, 0, 0}, {0, 1, -1, 0, 0, 0}};
    const tavro::PageGeometry geometry = GeometryOf(ActiveDocument(), page);
    const Matrix& turned = kClockwise[(geometry.Rotate() + ViewRotation()) / 90 % 4];
    const tavro::Rect &before = geometry.VisibleBox(), after = turned.Apply(before);
    return turned * Matrix::Translate(before.x0 - after.x0, before.y0 - after.y0);
}

std::u16string Description(const PageObject& object, const Matrix& toSeen) {
    const auto tenths = [](double value) { return base::FormatFixed(value, 1); };
    const std::string kind = object.kind == PageObjectKind::Text    ? "Text"
                             : object.kind == PageObjectKind::Image ? "Image"
                             : object.kind == PageObjectKind::Path  ? "Path"
                                                                    : "Shading";
    const tavro::Rect box = toSeen.Apply(BoxOf(object));
    return base::DecodeUtf8(kind + " object, " + tenths(box.Width()) + " x " + tenths(box.Height()) + " pt at (" +
                            tenths(box.x0) + ", " + tenths(box.y0) + ")");
}

Matrix ScaledAndTurnedAbout(tavro::Point middle, double scale, double degrees) {
    const double angle = degrees * std::numbers::pi / 180, m = scale * std::cos(angle), n = scale * std::sin(angle);
    return Matrix::Translate(-middle.x, -middle.y) * Matrix{m, n, -n, m, middle.x, middle.y};
}

// How far the lines of a page's text reach beyond it, in points.
double TextBesidePage(int32_t page) {
    PageObjectList texts;
    LoadPageObjects(ActiveDocument(), texts, page, static_cast<uint32_t>(PageObjectKind::Text));
    const tavro::Rect shown = GeometryOf(ActiveDocument(), page).VisibleBox();
    double beside = 0;
    for (const PageObject& text : texts.objects) {
        const tavro::Rect whole = shown.United(BoxOf(text));
        const bool isLevel = std::abs(std::remainder(text.angle, 180.0)) < 45;
        beside += isLevel ? whole.Width() - shown.Width() : whole.Height() - shown.Height();
    }
    return beside;
}

}  // namespace

void EditObjectDialog(const PickedObject& picked, tavro::Point point, bool isOfForm) {
    const PageObjectList& list = *picked.list;
    const PageObject& object = picked.object;
    const int32_t page = list.page;
    const uint64_t serial = DocumentSerial();
    const bool isText = object.kind == PageObjectKind::Text;
    const std::u16string oldText = isText ? ObjectText(list, object) : u"";
    const Matrix toSeen = ToSeenPage(page);
    const double turned = std::remainder(object.angle + std::atan2(toSeen.b, toSeen.a) * 180 / std::numbers::pi, 360);
    const double angle = std::abs(turned) < kNoAngle ? 0 : std::round(turned * 1000.0) / 1000;
    std::u16string text = oldText;
    double moveX = 0, moveY = 0, percent = 100, rotation = angle;
    Dialog dialog(kCaption);
    if (!oldText.empty()) {
        const auto [start, end] = WordInText(list, object, point);
        dialog.Text(u"Text", text).Width(kRoomForALine).Choose(start, end);
    }
    if (isText && tavro::pdfPSRIsTextUnseen(list.context, object.record)) {
        dialog.Note(
            u"This text was recognised on a picture. A change shows in search and copied text; the picture of the page "
            u"stays as it is.");
    }
    if (isText && oldText.empty())
        dialog.Note(u"(Text in this font cannot be re-edited; move/scale/rotate still work.)");
    dialog.Note(Description(object, toSeen));
    dialog.Number(u"Move X (pt)", moveX, -kFarthestMove, kFarthestMove);
    dialog.Number(u"Move Y (pt)", moveY, -kFarthestMove, kFarthestMove);
    dialog.Number(u"Scale (%)", percent, kSmallestPercent, kLargestPercent);
    dialog.Number(u"Rotate (deg, CCW)", rotation, -360, 360);
    dialog.Buttons(u"Apply");
    if (!dialog.Run() || DocumentSerial() != serial) return;

    const tavro::Point way = toSeen.Inverted().ApplyVector({moveX, moveY});
    const Matrix move = Matrix::Translate(way.x, way.y);
    const double scale = percent / 100, turn = rotation - angle;
    const bool isTransformed = move != Matrix() || scale != 1 || std::abs(turn) >= kNoTurn;
    if (!isTransformed && text == oldText) return;
    const double besideBefore = TextBesidePage(page);
    bool isMoved = true, isReplaced = true;
    {
        const UndoStep step(u"Edit object");
        std::optional<tavro::Point> inForm = isOfForm ? std::optional(point) : std::nullopt;
        if (isTransformed) {
            const tavro::Matrix matrix = ScaledAndTurnedAbout(MiddleOf(object), scale, turn) * move;
            const MarksOfObject marks = MarksOn(picked);
            isMoved = TransformObjectCommand(u"Edit object", picked, matrix, marks, 0, inForm);
            if (isMoved) inForm.reset();
        }
        if (text != oldText) isReplaced = ReplaceObjectText(picked, text, inForm);
    }
    if (!isReplaced) {
        Warn(
            u"The text could not be replaced. The page's font cannot encode the new text, or the text is in an "
            u"embedded font the editor cannot re-encode.",
            kCaption);
    }
    if (!isMoved) Warn(u"The object could not be edited.", kCaption);
    if (text != oldText && TextBesidePage(page) > besideBefore + kLetter) {
        Warn(u"The line is longer than the page is wide now, and its end cannot be seen. Undo takes the change back.",
             kCaption);
    }
}

}  // namespace rireriredor::pages
