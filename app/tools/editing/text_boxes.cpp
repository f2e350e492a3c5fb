/*
 * Finds the box that a text needs, from the lines into which the engine lays it out. Measured at
 * kEndless, a layout tells how long the unbroken lines are; measured at the box's width, it tells
 * how high the broken ones stand. KeepTextWhole therefore settles the width before the height, and
 * only then moves the box. Boxes are stored unrotated and turn about their centre, so each change
 * of size or place is converted from the text's own directions to those of the page.
 */
#include "app/tools/editing/text_boxes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/annotwriters/document/read_shape.h"
#include "app/annotwriters/document/shape_names.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/annotwriters/writers/annot_style.h"
#include "app/shell/package.h"
#include "app/tools/controller/page_view.h"
#include "engine/api/annotations.h"
#include "platform/base/numbers.h"

namespace rireriredor::tools {
namespace {

constexpr double kTolerance = 0.5, kTextMargin = 2;  // the margin as the page has it

// A shape without handles isn't written yet and counts as ours. Otherwise the annotation's name
// must be one that stands for a kind.
bool IsMadeHere(const Created& shape) {
    tavro::TAnnotationInfo info;
    return shape.handles.empty() ||
           (tavro::pdfGetAnnotInfo(ActiveDocument(), shape.Handle(), &info) && KindOfName(info.name));
}

// How far one can go along the lines, or back for -1, until one leaves the page.
double WayToEdge(const Created& shape, PdfPt from, double direction) {
    constexpr double kLeast = 1e-6;
    const PdfRect page = ActivePage(shape.page).bounds;
    const PdfPt way = tavro::Matrix(RotationAbout({}, shape.style.rotation)).ApplyVector({direction, 0});
    double room = kEndless;
    // `way` has length 1, so the distance to the edge ahead, divided by its share on that axis, is
    // a length along the line. The nearer edge wins; an axis with almost no share is skipped, as
    // it would divide by nearly zero. From (100, 400) on a page of 600 by 800, a level line has
    // 500 ahead and 100 back, and one at 45 degrees has min(707, 566) = 566.
    if (std::abs(way.x) > kLeast) room = std::min(room, ((way.x > 0 ? page.x1 : page.x0) - from.x) / way.x);
    if (std::abs(way.y) > kLeast) room = std::min(room, ((way.y > 0 ? page.y1 : page.y0) - from.y) / way.y);
    return room;
}

// How much room lines have from where they begin, whichever way they run. What is centred can move.
double RoomForLines(const Created& shape) {
    const PdfRect box = shape.Box();
    const PdfPt centre = CentreOf(box), start = RotatePoint({box.x0, centre.y}, centre, shape.style.rotation),
                end = RotatePoint({box.x1, centre.y}, centre, shape.style.rotation);
    // Lines aligned right grow backwards from their end. For centred ones both ways from the start
    // are added: 500 ahead and 100 back make 600.
    if (shape.style.align == tavro::kFreeTextRight) return WayToEdge(shape, end, -1);
    const double ahead = WayToEdge(shape, start, 1);
    return shape.style.align == tavro::kFreeTextCenter ? ahead + WayToEdge(shape, start, -1) : ahead;
}

// The longest line that a page has room for, at an angle to its lower edge.
double LongestLine(int32_t page, double degrees) {
    const PdfRect bounds = ActivePage(page).bounds;
    const double angle = degrees * std::numbers::pi / 180;
    // The lower limit keeps a level or upright line from dividing by zero. On a page of 600 by
    // 800, 0 degrees gives 600, 90 gives 800, and 45 gives min(849, 1131) = 849.
    return std::min(bounds.Width() / std::max(std::abs(std::cos(angle)), 1e-6),
                    bounds.Height() / std::max(std::abs(std::sin(angle)), 1e-6));
}

// A signature is one word.
double WidestWord(Created shape) {
    // With a break for every space, each word is a line of its own, and the needed width is that
    // of the widest. The shape is a copy, so the caller's text keeps its spaces.
    if (shape.kind != ToolKind::FsSignType) std::ranges::replace(shape.text, u' ', u'\n');
    return LayoutOf(shape, kEndless).neededWidth;
}

// Whether the upper side was dragged and the lower one stayed.
bool StandsOnItsFoot(const Created& shape, const Created& before) {
    // One lower corner is enough, because dragging an upper corner sideways also moves the lower
    // corner beneath it.
    const std::array<PdfPt, 4> now = TextBoxCorners(shape), old = TextBoxCorners(before);
    const auto stays = [&](size_t corner) { return PointDistance(now[corner], old[corner]) < 0.01; };
    return (stays(0) || stays(1)) && !stays(2) && !stays(3);
}

struct SeenLines {
    ptrdiff_t seen, all;
};
SeenLines CountLines(const Created& shape) {
    const std::vector<tavro::TFreeTextLine> lines = LayoutOf(shape, shape.Box().Width()).lines;
    // A baseline may lie up to 0.5 below the inset and still count: with an inset of 2 the limit
    // is 1.5.
    const double lowest = shape.style.TextInset(shape.kind) - kTolerance;
    const auto isSeen = [&](const tavro::TFreeTextLine& line) { return line.baseline >= lowest; };
    return {std::ranges::count_if(lines, isSeen), std::ssize(lines)};
}

void TellOfHiddenLines(const Created& shape) {
    const auto [seen, all] = CountLines(shape);
    if (seen == all) return;
    Warn(u"This text is longer than its page, which shows and prints the first " + base::IntToWide(seen) +
             u" lines. The others are kept in the text. To see them, choose a smaller size or move them to another "
             u"page.",
         ToolKindName(shape.kind));
}

}  // namespace

tavro::TFreeTextLayout LayoutOf(const Created& shape, double width) {
    const tavro::TFreeTextStyle style = FreeTextStyleOf(shape.kind, shape.style);
    tavro::TFreeTextLayout layout;
    tavro::pdfLayoutFreeText(ActiveDocument(), shape.text, &style, width, shape.Box().Height(), &layout,
                             shape.handles.empty() ? 0 : shape.Handle());
    return layout;
}

// Clicked text goes on in its line as long as the box is no narrower than its unbroken lines, less
// 0.5. Other text must fit within 4.5 either way and come from elsewhere: a box of 100 around
// lines of 97 qualifies only if it wasn't made here.
bool GoesOnInLine(const Created& shape) {
    constexpr double kTightness = 4.5;
    const double spare = shape.Box().Width() - LayoutOf(shape, kEndless).neededWidth;
    if (GestureOf(shape.kind) == Gesture::Click) return spare >= -kTolerance;
    // Other programs give a label a box without any margin.
    return std::abs(spare) <= kTightness && !IsMadeHere(shape);
}

void ResizeBox(Created& shape, double width, double height) {
    const PdfRect old = shape.Box(), box{old.x0, old.y1 - height, old.x0 + width, old.y1};
    // A new size shifts the centre about which the box turns, so the new centre is turned about
    // the old one and the box moved there. At 180 degrees, {0, 0, 100, 20} widened to 200 becomes
    // {-100, 0, 100, 20}, and its top left corner is still seen at (100, 0).
    const PdfPt centre = CentreOf(box), seen = RotatePoint(centre, CentreOf(old), shape.style.rotation);
    shape.rects = {tavro::Matrix::Translate(seen.x - centre.x, seen.y - centre.y).Apply(box)};
}

// `way` is given along the lines and upwards from them. At 180 degrees {0, 5} becomes {0, -5} on
// the page.
void MoveAsItReads(Created& shape, PdfPt way) {
    const PdfPt onPage = tavro::Matrix(RotationAbout({}, shape.style.rotation)).ApplyVector(way);
    shape.rects = {tavro::Matrix::Translate(onPage.x, onPage.y).Apply(shape.Box())};
}

void Widen(Created& shape, double width) {
    const double more = width - shape.Box().Width();
    if (more <= 0) return;
    ResizeBox(shape, width, shape.Box().Height());
    // ResizeBox holds the left side, so the box is moved back by the share that belongs there. For
    // 30 more, that is 0 for text aligned left, 15 for centred and 30 for right.
    const double share = shape.style.align == tavro::kFreeTextCenter ? 0.5 : shape.style.align == tavro::kFreeTextRight;
    MoveAsItReads(shape, {-share * more, 0});
}

bool BreaksTypedWords(const Created& shape) {
    return GestureOf(shape.kind) == Gesture::Click && WidestWord(shape) > shape.Box().Width() + kTolerance;
}

void FitToLines(Created& shape) {
    const double room = RoomForLines(shape);
    // Rather than to break a word at the edge, the text moves.
    const double most = room < WidestWord(shape) ? LongestLine(shape.page, shape.style.rotation) : room;
    Widen(shape, std::min(LayoutOf(shape, kEndless).neededWidth, most));
}

void MakeRoomForLines(Created& shape) {
    const PdfRect box = shape.Box();
    // The margin below the last line may go, but not what hangs from its letters.
    const double needed = LayoutOf(shape, box.Width()).neededHeight;
    if (needed <= box.Height() + kTextMargin) return;
    // Never lowers the box, and stops at what the page has room for across the lines: if 900 is
    // needed where 800 fit, it becomes 800 and the last lines stay hidden.
    ResizeBox(shape, box.Width(),
              std::max(box.Height(), std::min(needed, LongestLine(shape.page, shape.style.rotation + 90))));
}

bool LiesOnPage(const Created& shape) {
    const PdfRect page = Grown(ActivePage(shape.page).bounds, kTolerance);
    return std::ranges::all_of(TextBoxCorners(shape), [&](PdfPt corner) { return page.Contains(corner); });
}

void KeepTextWhole(Created& shape, const Created& before) {
    // A picture of text that was merely moved or resized needs no new layout.
    const bool staysPicture = shape.isPicture && shape.text == before.text && shape.style == before.style;
    if (shape.type != tavro::kTypeFreeText || staysPicture) return;
    const bool hasNewWidth = std::abs(shape.Box().Width() - before.Box().Width()) > 0.01;
    // Both are asked before the steps below change the box.
    const bool standsOnItsFoot = StandsOnItsFoot(shape, before), wasOnPage = LiesOnPage(before);
    const bool isSignature = shape.kind == ToolKind::FsSignType;
    // GoesOnInLine gets the old shape, since newly typed letters may already be too long for the
    // box. A width that was just changed is respected, except for a signature.
    if (isSignature || (!hasNewWidth && (GoesOnInLine(before) || BreaksTypedWords(shape)))) FitToLines(shape);
    const double longest = LongestLine(shape.page, shape.style.rotation),
                 highest = LongestLine(shape.page, shape.style.rotation + 90);
    if (wasOnPage) ResizeBox(shape, std::min(shape.Box().Width(), longest), std::min(shape.Box().Height(), highest));
    const double height = shape.Box().Height();
    MakeRoomForLines(shape);
    // MakeRoomForLines grows downwards, so a box that grew from 30 to 44 is raised by 14 to stand
    // where it stood.
    if (standsOnItsFoot) MoveAsItReads(shape, {0, shape.Box().Height() - height});
    if (wasOnPage) KeepOnPage(shape, ActivePage(shape.page).bounds);
}

void TellOfLinesLost(const std::vector<Created>& before) {
    for (const Created& old : before) {
        // `before` holds the old state, and its handle leads to the present one. With 2 of 10
        // lines hidden then and 4 now, the user is told; the first such text ends the search.
        const std::optional<Created> shape =
            old.type == tavro::kTypeFreeText ? ReadShape(ActiveDocument(), old.Handle()) : std::nullopt;
        if (!shape || shape->isPicture) continue;
        const SeenLines now = CountLines(*shape), then = CountLines(old);
        if (now.all - now.seen > then.all - then.seen) return TellOfHiddenLines(*shape);
    }
}

void TellWhatIsNotSeen(const Created& shape) {
    if (shape.type != tavro::kTypeFreeText) return;
    const tavro::TFreeTextStyle style = FreeTextStyleOf(shape.kind, shape.style);
    const std::u16string missing = tavro::pdfGetMissingLetters(ActiveDocument(), shape.text, &style);
    if (!missing.empty())
        Warn(u"No installed font can draw these characters on a page: " + missing, ToolKindName(shape.kind));
    TellOfHiddenLines(shape);
}

}  // namespace rireriredor::tools
