#include "app/pages/objects/object_dialog.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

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

// A part of a text, and what is to stand there.
struct Part {
    std::u16string_view before, now;
};

// Parts two texts at the words that both have: the longest stretch of them, and so on in front of it and behind it.
void AddParts(std::u16string_view before, std::u16string_view now, std::vector<Part>& parts) {
    const auto nextWord = [](std::u16string_view text, size_t at) {
        return std::min(text.find(u' ', at), text.size() - 1) + 1;
    };
    const auto endsWord = [](std::u16string_view text, size_t at) { return at == text.size() || text[at] == u' '; };
    const auto blanks = [](std::u16string_view text) { return std::ranges::count(text, u' '); };
    size_t start = 0, startNow = 0, length = 0;
    bool isInPlace = false;
    for (size_t i = 0; i < before.size(); i = nextWord(before, i)) {
        for (size_t j = 0; j < now.size(); j = nextWord(now, j)) {
            const std::u16string_view one = before.substr(i), other = now.substr(j);
            auto same = static_cast<size_t>(std::ranges::mismatch(one, other).in1 - one.begin());
            while (same > 0 && !(endsWord(one, same) && endsWord(other, same))) --same;
            if (same == 0 || same < length) continue;
            // Of equal amounts in a row the one that has as many words in front of it or behind it is still the same.
            const bool isThere =
                blanks(before.substr(0, i)) == blanks(now.substr(0, j)) || blanks(one) == blanks(other);
            if (same > length || isThere > isInPlace) start = i, startNow = j, length = same, isInPlace = isThere;
        }
    }
    if (length == 0) {
        // As many words are corrected one by one: what marks some of them may begin between them.
        const bool areAsMany = blanks(before) == blanks(now);
        while (!before.empty() || !now.empty()) {
            const size_t end = areAsMany ? nextWord(before, 0) : before.size(),
                         endNow = areAsMany ? nextWord(now, 0) : now.size();
            parts.push_back({before.substr(0, end), now.substr(0, endNow)});
            before.remove_prefix(end);
            now.remove_prefix(endNow);
        }
        return;
    }
    AddParts(before.substr(0, start), now.substr(0, startNow), parts);
    parts.push_back({before.substr(start, length), now.substr(startNow, length)});
    AddParts(before.substr(start + length), now.substr(startNow + length), parts);
}

// What a text says after each of its corrections; nothing when there are many. Those that make it shorter come first:
// letters beyond the edge of the page would not be read any more.
std::vector<std::u16string> TextsOnTheWay(const std::u16string& before, const std::u16string& now) {
    constexpr size_t kMost = 8;  // each reads the page anew
    std::vector<Part> parts;
    AddParts(before, std::u16string_view(now).substr(0, now.find_last_not_of(u' ') + 1), parts);
    std::vector<Part*> corrections;
    for (Part& part : parts) {
        if (part.before != part.now) corrections.push_back(&part);
    }
    if (corrections.size() > kMost) return {};
    std::ranges::stable_sort(corrections, {},
                             [](const Part* part) { return std::ssize(part->now) - std::ssize(part->before); });
    std::vector<std::u16string> texts;
    for (Part* part : corrections) {
        part->before = part->now;
        texts.emplace_back();
        for (const Part& each : parts) texts.back() += each.before;
    }
    return texts;
}

// Finds a text in the present state of its page.
bool FindAgain(PickedObject& text) {
    const auto list = std::make_shared<PageObjectList>();
    const auto kind = static_cast<uint32_t>(PageObjectKind::Text);
    const bool isLoaded = LoadPageObjects(ActiveDocument(), *list, text.list->page, kind, text.list.get());
    const PageObject* object = isLoaded ? FollowPageObject(*list, text.object) : nullptr;
    if (object) text = {list, *object};
    return object != nullptr;
}

// Whether a line still begins or ends where it did, or has its middle there.
bool KeepsItsPlace(const PageObject& before, const PageObject& now) {
    constexpr double kSame = 1;  // point
    const bool isLevel = std::abs(std::remainder(before.angle, 180.0)) < 45;
    const double start = isLevel ? now.minX - before.minX : now.minY - before.minY,
                 end = isLevel ? now.maxX - before.maxX : now.maxY - before.maxY;
    return std::min({std::abs(start), std::abs(end), std::abs(start + end) / 2}) < kSame;
}

// What marks the words between two corrections stays on them when each is an edit of its own.
bool ReplaceOneByOne(PickedObject text, const std::vector<std::u16string>& texts, std::optional<tavro::Point> inForm) {
    EditScope scope(u"Edit text", text.list->page);  // one, so that the page is drawn once
    scope.KeepClean();
    if (!inForm && !FindAgain(text)) return false;  // it may have been moved
    const PageObject before = text.object;
    for (const std::u16string& next : texts) {
        if (!ReplaceObjectText(text, next, inForm) || !FindAgain(text) || ObjectText(*text.list, text.object) != next ||
            !KeepsItsPlace(before, text.object)) {
            return false;
        }
        inForm.reset();
    }
    return true;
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
    size_t chosenEnd = 0;
    if (!oldText.empty()) {
        const auto [start, end] = WordInText(list, object, point);
        chosenEnd = end;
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
    const auto edit = [&](const std::vector<std::u16string>& texts) {
        const UndoStep step(u"Edit object");
        std::optional<tavro::Point> inForm = isOfForm ? std::optional(point) : std::nullopt;
        if (isTransformed) {
            const tavro::Matrix matrix = ScaledAndTurnedAbout(MiddleOf(object), scale, turn) * move;
            const MarksOfObject marks = MarksOn(picked);
            isMoved = TransformObjectCommand(u"Edit object", picked, matrix, marks, 0, inForm);
            if (isMoved) inForm.reset();
        }
        if (text == oldText) return;
        // What is typed behind the chosen word belongs to it, and not to the next column.
        const std::u16string rest = oldText.substr(chosenEnd);
        const bool isBehind = chosenEnd > 0 && text.size() > oldText.size() &&
                              text.starts_with(oldText.substr(0, chosenEnd)) && text.ends_with(rest);
        isReplaced = texts.size() > 1 ? ReplaceOneByOne(picked, texts, inForm)
                                      : ReplaceObjectText(picked, text, inForm, isBehind ? rest.size() : 0);
    };
    const std::vector<std::u16string> texts = TextsOnTheWay(oldText, text);
    const uint64_t lastStep = LastStep();
    edit(texts);
    if (!isReplaced && texts.size() > 1) {
        if (LastStep() != lastStep) UndoForGood();
        edit({});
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
