/*
 * Turns a placement into a signature field on a page of the active document, with its appearance
 * drawn from text, a picture or strokes. AddField does the work for both ways in:
 * PlaceSignatureField leaves the field in the document, while FieldOfCopy takes it out again when
 * it is destroyed. The drawing helpers work in the coordinates of the appearance's canvas, with y
 * growing upwards. A field whose appearance fails is deleted, so callers get either a complete
 * field or 0.
 */
#include "app/protect/signing/placed_fields.h"

#include <algorithm>
#include <optional>

#include "app/protect/pending_protection.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/package.h"
#include "engine/api/documents.h"
#include "engine/api/drawing.h"
#include "engine/api/fields.h"
#include "engine/api/fonts.h"
#include "engine/api/pages.h"
#include "engine/api/templates.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

constexpr int32_t kBlack = 0;

// A partial field name must have no full stop, which separates parent and child.
std::string FieldName(Handle document, std::u16string text) {
    // A text of nothing but full stops becomes empty here and gets a numbered name, as an empty
    // one does.
    std::erase(text, u'.');
    if (!text.empty()) return base::EncodeUtf8(text);
    const auto isSignature = [&](int32_t field) {
        TFieldInfo info;
        return pdfGetFieldInfo(document, field, &info) && info.type == kFieldSignature;
    };
    // With two signature fields in the document the result is "Signature3".
    return "Signature" + std::to_string(1 + std::ranges::count_if(pdfGetFieldNumbers(document), isSignature));
}

// The lines of a text, as long as they fit into the room, with breaks behind blanks and hyphens.
std::vector<std::u16string> LinesOf(Handle document, const std::u16string& text, double room) {
    std::vector<std::u16string> lines(1);
    for (size_t start = 0, end; start < text.size(); start = end) {
        // Without a further break find_first_of gives npos, which min turns into the last index.
        // In "Ann Lee" the first part is "Ann " (0 to 4) and the second "Lee" (4 to 7), so the
        // loop ends at the size of the text.
        end = std::min(text.find_first_of(u" -", start), text.size() - 1) + 1;
        const std::u16string part = text.substr(start, end - start);
        const bool fits = pdfTextWidth(document, (lines.back() + part).c_str()) <= room;
        // An empty line takes its part even when that is too wide. Otherwise a long word would
        // leave an empty line before it; DrawName notices the excess width and shrinks the font.
        fits || lines.back().empty() ? lines.back() += part : lines.emplace_back(part);
    }
    return lines;
}

// Draws the name, without reading any mark-up in it: on one line as long as that can be read, else on several that fill
// the height.
void DrawName(Handle document, const std::u16string& name, double width, double height, double top, double largest) {
    constexpr double kMargin = 4, kSmallest = 6, kLargest = 18, kLeading = 1.15, kLeastOfAll = 2;
    double size = std::clamp(largest, kSmallest, kLargest);
    if (SetFont(document, u"Helvetica", 0, size, 0) <= 0) return;
    const double room = width - 2 * kMargin, needed = pdfTextWidth(document, name.c_str());
    std::vector<std::u16string> lines = {name};
    // Width grows in proportion to the size, so this makes the line just fit: at size 18 with room
    // 92 and needed 184 it becomes 9. With needed 368 it would be 4.5, below kSmallest, and the
    // name is broken into lines instead.
    if (needed > room) SetFont(document, u"Helvetica", 0, size *= room / needed, 0);
    if (size < kSmallest) {
        // Starts large again, since several lines need less width than one.
        size = std::min(largest, kLargest);
        const auto isTooLong = [&](const std::u16string& line) { return pdfTextWidth(document, line.c_str()) > room; };
        // Shrinks by 5 percent a round until the lines fit in height and width. kLeastOfAll ends
        // the loop for a box in which nothing fits.
        do {
            SetFont(document, u"Helvetica", 0, size *= 0.95, 0);
            lines = LinesOf(document, name, room);
        } while (size > kLeastOfAll && (static_cast<double>(lines.size()) * size * kLeading > height ||
                                        std::ranges::any_of(lines, isTooLong)));
        // Centres the block: three lines of size 10 take 34.5, so in a height of 60 the first
        // begins at 47.25.
        top = (height + static_cast<double>(lines.size()) * size * kLeading) / 2;
    }
    pdfSetFillColor(document, kBlack);
    for (const std::u16string& line : lines) {
        // A line that is still too wide starts at the margin instead of left of the box.
        const double left = std::max((width - pdfTextWidth(document, line.c_str())) / 2, kMargin);
        pdfWriteText(document, left, std::max(top - size, 1.0), line.c_str());
        top -= size * kLeading;
    }
}

bool DrawPicture(Handle document, const std::u16string& path, const Rect& room) {
    constexpr double kMargin = 3;
    int32_t columns = 0, rows = 0;
    // An image without columns or rows is turned away before the division below.
    if (!GetImageFileInfo(document, path.c_str(), &columns, &rows, nullptr, nullptr) || !columns || !rows) return false;
    // The smaller ratio keeps the proportions: 200 by 100 pixels in a room of 106 by 36 give
    // min(0.5, 0.3), so 60 by 30. The lower bound keeps the scale positive where the room is
    // smaller than its margins.
    const double scale =
        std::max(std::min((room.Width() - 2 * kMargin) / columns, (room.Height() - 2 * kMargin) / rows), 1e-6);
    return PlaceImageFile(document, room.x0 + (room.Width() - columns * scale) / 2,
                          room.y0 + (room.Height() - rows * scale) / 2, columns * scale, rows * scale, path.c_str());
}

// Draws strokes as large as they fit into the room.
void DrawStrokes(Handle document, const std::vector<Stroke>& strokes, const Rect& room) {
    constexpr double kLineWidth = 1.5;
    std::optional<Rect> drawn;
    for (const Stroke& stroke : strokes) {
        // Grows one rectangle around the points of all strokes, beginning with the first point
        // itself rather than with the origin.
        for (const auto& [x, y] : stroke) drawn = drawn.value_or(Rect{x, y, x, y}).United({x, y, x, y});
    }
    if (!drawn) return;
    constexpr double kLeast = 1e-3;  // a level line has no height
    // The line width is taken off the room because half of it sticks out on either side of the
    // outermost points.
    const double scale = std::min((room.Width() - kLineWidth) / std::max(drawn->Width(), kLeast),
                                  (room.Height() - kLineWidth) / std::max(drawn->Height(), kLeast));
    // Moves the centre of the drawing to the origin, scales it there and moves it to the centre of
    // the room. The negative factor turns it over, as strokes count y downwards and the canvas
    // upwards.
    const Matrix toRoom = Matrix::Translate(-(drawn->x0 + drawn->x1) / 2, -(drawn->y0 + drawn->y1) / 2) *
                          Matrix::Scale(scale, -scale) *
                          Matrix::Translate((room.x0 + room.x1) / 2, (room.y0 + room.y1) / 2);
    constexpr int32_t kRound = 1;
    pdfSetStrokeColor(document, kBlack);
    pdfSetLineWidth(document, kLineWidth);
    pdfSetLineCap(document, kRound);
    for (const Stroke& stroke : strokes) {
        // The first point of a stroke moves the pen; the others draw lines to it.
        auto draw = pdfMoveTo;
        for (const Point& point : stroke) {
            const auto [x, y] = toRoom.Apply(point);
            draw(document, x, y);
            draw = pdfLineTo;
        }
        pdfStrokePath(document);
    }
}

// What is drawn by hand stands above the name or beside the picture.
bool DrawAppearance(Handle document, int32_t field, const SignaturePlacement& placement) {
    constexpr double kNamePart = 0.3, kMargin = 2;
    const bool hasPicture = placement.appearance == kPicture, hasName = !hasPicture && !placement.text.empty(),
               isDrawn = !placement.strokes.empty();
    const std::u16string text = (placement.appearance == kStandardBox ? u"Digitally signed by " : u"") + placement.text;
    const int32_t canvas = pdfBeginSignatureAppearance(document, field, placement.viewRotation);
    if (canvas <= 0) return false;
    const double width = pdfTemplateWidth(document, canvas), height = pdfTemplateHeight(document, canvas);
    // In a height of 100 the name takes the lowest 30 and strokes go from 32 to 98. A picture gets
    // the left half only beside strokes, else the full width.
    const double name = hasName ? height * kNamePart : 0, picture = hasPicture ? width / 2 : 0;
    if (isDrawn) {
        DrawStrokes(document, placement.strokes,
                    {picture + kMargin, name + kMargin, width - kMargin, height - kMargin});
    }
    if (hasName)
        isDrawn ? DrawName(document, text, width, name, name, name * 0.8)
                : DrawName(document, text, width, height, height * 0.55, height * 0.32);
    const bool isComplete =
        !hasPicture || DrawPicture(document, placement.imagePath, {0, 0, isDrawn ? picture : width, height});
    // The template is ended first, so it is closed even when the picture failed.
    return pdfEndTemplate(document) && isComplete;
}

int32_t AddField(const SignaturePlacement& placement, std::u16string& problem) {
    const Handle document = ActiveDocument();
    // Lets the end of this function tell a new engine message from one that was there before.
    const int32_t messages = pdfMessageCount(document);
    const Rect& box = placement.box;
    pdfCloseOpenPage(document);
    if (box.IsEmpty() || !EditPage(document, placement.page)) return 0;
    pdfSetOrigin(document, 0);
    // Negative results of the engine become 0, the one value that means failure here.
    int32_t field = std::max(pdfAddSignatureField(document, FieldName(document, placement.text).c_str(), -1, box.x0,
                                                  box.y0, box.Width(), box.Height()),
                             0);
    if (field && !DrawAppearance(document, field, placement)) {
        pdfDeleteField(document, field);
        field = 0;
    }
    pdfCloseOpenPage(document);
    if (field) pdfHoldBackField(document, field);
    if (!field && pdfMessageCount(document) > messages) problem = u"\n\n" + EngineLastMessage(document);
    return field;
}

}  // namespace

int32_t PlaceSignatureField(const SignaturePlacement& placement, std::u16string& problem) {
    EditScope scope(kPlaceLabel, placement.page);
    if (!scope.IsOpen()) return 0;
    scope.KeepClean();
    return AddField(placement, problem);
}

// Drops what is no signature field, what is signed and the boxes placed for pending signatures. A
// field of the form that a pending signature is to use stays in the list, as its isPlaced is
// false.
std::vector<int32_t> WaitingFields() {
    std::vector<int32_t> fields = pdfGetFieldNumbers(ActiveDocument());
    std::erase_if(fields, [signatures = ActiveProtection().signatures](int32_t number) {
        const auto own = std::ranges::find(signatures, number, &SignatureSettings::field);
        TFieldInfo field;
        return (own != signatures.end() && own->isPlaced) || !pdfGetFieldInfo(ActiveDocument(), number, &field) ||
               field.type != kFieldSignature || field.signature;
    });
    return fields;
}

FieldOfCopy::FieldOfCopy(const SignaturePlacement& placement) : scope_(kPlaceLabel, placement.page) {
    number_ = AddField(placement, problem_);
}

// Works on the document that is active now, so it has to be the one that was active in the
// constructor.
FieldOfCopy::~FieldOfCopy() {
    if (number_) pdfDeleteField(ActiveDocument(), number_);
    scope_.Cancel();  // the document is as it was
}

}  // namespace rireriredor::protect
