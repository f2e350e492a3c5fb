#include "app/tools/gestures/text_shapes.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/writers/annot_style.h"
#include "app/shell/dialogs/in_place_editor.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/settings/tool_settings.h"
#include "engine/api/free_text.h"

namespace rireriredor::tools {
namespace {

constexpr int kEditorId = 31777, kSmallestFontPixels = 9, kAreaMargin = 8;
constexpr int kLongestText = 30000;  // several pages full, and still quick to edit
constexpr SIZE kLeastFixedEditor{120, 24}, kLeastShapeEditor{40, 20};
constexpr double kEndless = 1e7;  // a width in which no line is broken
constexpr double kCalloutWidth = 160, kCalloutHeight = 50, kCorrectionWidth = 200, kSmallestBox = 8;

// From opening the editor to closing it.
struct Typing {
    Created shape;    // all but its text; with handles when it is there already
    PdfRect covered;  // by the editor, in page space
    bool grows = false;
    POINT shift = {};  // that brought the editor into view
    RECT placed = {};  // where it stands before it grows
    int fontPixels = 0;
    bool selectsShape = false;  // when it is made

    bool isRestyled = false;  // while it was typed

    bool IsNew() const { return shape.handles.empty(); }
};
std::optional<Typing> typing;

InPlaceEditor& Editor() {
    static InPlaceEditor editor;
    return editor;
}

// ---- The box. It reads from left to right on the screen, however the view is turned.

// The part of the page that a box covers whose top left corner is seen at the point.
PdfRect HangingFrom(PdfPt point, double width, double height) {
    return RotationAbout(point, ViewRotation()).Apply(PdfRect{point.x, point.y - height, point.x + width, point.y});
}

Created NewTextShape(ToolKind kind, int32_t page, const PdfRect& covered) {
    Created shape = NewShape(kind, page, CurrentToolStyle());
    shape.rects = {RotatedBounds(covered, -ViewRotation())};
    shape.style.rotation = std::fmod(shape.style.rotation + ViewRotation(), 360);
    return shape;
}

// The box's top left corner stays where it is seen.
void ResizeBox(Created& shape, double width, double height) {
    const PdfRect old = shape.Box(), box{old.x0, old.y1 - height, old.x0 + width, old.y1};
    const PdfPt centre = CentreOf(box), seen = RotatePoint(centre, CentreOf(old), shape.style.rotation);
    shape.rects = {tavro::Matrix::Translate(seen.x - centre.x, seen.y - centre.y).Apply(box)};
}

tavro::TFreeTextLayout LayoutOf(const Created& shape, double width) {
    const tavro::TFreeTextStyle style = FreeTextStyleOf(shape.kind, shape.style);
    tavro::TFreeTextLayout layout;
    tavro::pdfLayoutFreeText(ActiveDocument(), shape.text, &style, width, shape.Box().Height(), &layout);
    return layout;
}

// Makes the box so high that no line is cut off or stands in the border, as far as the page goes.
void MakeRoomForLines(Created& shape) {
    const PdfRect box = shape.Box(), page = ActivePage(shape.page).bounds;
    const tavro::TFreeTextLayout layout = LayoutOf(shape, box.Width());
    if (layout.lines.empty() || layout.lines.back().baseline >= shape.style.TextInset(shape.kind)) return;
    const double room = shape.style.rotation == 0 ? box.y1 - page.y0 : std::max(page.Width(), page.Height());
    ResizeBox(shape, box.Width(), std::max(box.Height(), std::min(layout.neededHeight, room)));
}

void FitToEditor(Created& shape, const RECT& editor, double zoom) {
    const double insets = 2 * shape.style.TextInset(shape.kind);
    ResizeBox(shape, std::max((editor.right - editor.left) / zoom + insets, kSmallestBox),
              std::max((editor.bottom - editor.top) / zoom + insets, kSmallestBox));
}

// Widens the box so that it breaks no line that the editor showed whole, whatever the spacing of its text.
void KeepLinesWhole(Created& shape, double widest) {
    const double needed = LayoutOf(shape, kEndless).neededWidth;
    if (needed > shape.Box().Width() && needed <= widest) ResizeBox(shape, needed, shape.Box().Height());
}

// ---- The editor

InPlaceEditor::Font EditorFont(const Created& shape, double zoom) {
    const ToolStyle& style = shape.style;
    const int pixels = std::max(kSmallestFontPixels, static_cast<int>(std::lround(zoom * style.fontSize)));
    if (shape.type != tavro::kTypeFreeText) return {.pixels = pixels};
    return {style.fontName.empty() ? u"Arial" : style.fontName,
            shape.kind == ToolKind::FsSignType ? 2 * pixels : pixels, style.bold, style.italic};
}

RECT EditorBox(const Typing& now, const PageView& view) {
    RECT box = view.ToView(now.covered);
    SIZE least = now.IsNew() ? kLeastFixedEditor : kLeastShapeEditor;
    if (now.IsNew() && now.grows) {
        const int font = std::max(static_cast<int>(std::lround(view.Zoom() * now.shape.style.fontSize)), 10);
        least = {font + Scaled(10), Scaled(6) + font * 8 / 5};
    }
    box.right = std::max(box.right, box.left + least.cx);
    box.bottom = std::max(box.bottom, box.top + least.cy);
    OffsetRect(&box, now.shift.x, now.shift.y);
    return box;
}

// Text that would run off the page goes to the next line.
RECT EditorRoom(const Typing& now) {
    RECT room = DocumentArea();
    if (!now.grows) return room;
    const int32_t pageEdge = PageRectInClient(now.shape.page).value_or(room).right;
    room.right = std::min(room.right, std::max(now.placed.right, std::min(room.right - kAreaMargin, pageEdge)));
    return room;
}

void FinishBox(Typing& done, const InPlaceEditor::Result& result) {
    Created& shape = done.shape;
    const std::optional<PageView> view = ViewOfPage(shape.page);
    const bool liesLikeEditor =
        done.IsNew() || std::abs(std::remainder(shape.style.rotation - ViewRotation(), 360)) < 0.01;
    if (view && done.grows && liesLikeEditor) {
        FitToEditor(shape, result.box, view->Zoom());
        KeepLinesWhole(shape, (EditorRoom(done).right - result.box.left) / view->Zoom());
    }
    MakeRoomForLines(shape);
}

void CommitInlineText(const InPlaceEditor::Result& result) {
    std::optional<Typing> done = std::exchange(typing, std::nullopt);
    InvalidateDocumentArea();
    if (!done || !result.Committed() || !HasDocument()) return;
    Created& shape = done->shape;
    if (done->IsNew() ? result.text.empty() : !result.changed && !done->isRestyled) return;
    if (result.text.empty()) {
        SelectShapes({shape});
        return DeleteSelection();
    }
    shape.text = result.text;
    if (shape.type == tavro::kTypeFreeText) FinishBox(*done, result);
    if (!done->IsNew()) {
        ApplyEdit(shape, u"Edit text", [&](Created& edited) {
            edited.text = shape.text;
            edited.style.bold = shape.style.bold;
            edited.style.italic = shape.style.italic;
            edited.rects = shape.rects;
        });
        return;
    }
    const std::optional<Created> made = CreateShape(ToolKindName(shape.kind), shape);
    if (made && done->selectsShape) SelectShape(*made);
    if (shape.kind == ToolKind::FsSignType) AddFsSignature(SignatureKind::Typed, shape.text, {});
    EndOfUse();
}

void OnEditorClosed(const InPlaceEditor::Result& result) {
    // Towards its limit the editor counts a line break as two characters.
    const bool wasCut = typing && result.Committed() && result.text.size() > typing->shape.text.size() &&
                        std::ssize(result.text) + std::ranges::count(result.text, u'\n') >= kLongestText - 1;
    const std::u16string label = typing ? ToolKindName(typing->shape.kind) : u"";
    CommitInlineText(result);
    if (wasCut) Warn(u"A text on a page can have up to 30,000 characters. The rest was left out.", label);
}

void OpenEditor(Typing now) {
    CloseEditor(true);
    const std::optional<PageView> view = ViewOfPage(now.shape.page);
    if (!view) return;
    const RECT area = DocumentArea(), box = EditorBox(now, *view);
    now.shift = {std::min(0, std::max(area.right - box.right, area.left - box.left)),
                 std::min(0, std::max(area.bottom - box.bottom, area.top - box.top))};
    InPlaceEditor::Request request;
    request.kind = InPlaceEditor::Kind::Lines;
    request.id = kEditorId;
    request.limit = kLongestText;
    request.box = now.placed = EditorBox(now, *view);
    request.area = EditorRoom(now);
    request.text = now.shape.text;
    request.font = EditorFont(now.shape, view->Zoom());
    request.grows = now.grows;
    request.onClose = OnEditorClosed;
    now.fontPixels = request.font.pixels;
    typing = std::move(now);
    if (!Editor().Open(std::move(request))) typing.reset();
    InvalidateDocumentArea();
}

// The editor of a correction stands beside its caret.
void BeginCorrection(Created shape, PdfPt caret) {
    const double height = shape.style.fontSize * 2.5 + 8;
    const PdfPt above = RotatePoint({caret.x, caret.y + height}, caret, ViewRotation());
    OpenEditor({std::move(shape), HangingFrom(above, kCorrectionWidth, height)});
}

}  // namespace

void BeginTextAt(ToolKind kind, int32_t page, PdfPt click) {
    if (kind == ToolKind::InsertText) {
        Created caret = NewShape(kind, page, CurrentToolStyle());
        caret.rects = {CaretBox(click)};
        return BeginCorrection(std::move(caret), click);
    }
    const PdfRect covered = HangingFrom(click, 0, 0);
    Created shape = NewTextShape(kind, page, covered);
    if (kind == ToolKind::FsSignType) shape.text = shape.style.author;
    OpenEditor({std::move(shape), covered, true});
}

void BeginTextbox(int32_t page, const PdfRect& dragged) {
    OpenEditor({NewTextShape(ToolKind::Textbox, page, dragged), dragged});
}

void BeginCallout(int32_t page, PdfPt tip, PdfPt corner) {
    const PdfRect covered = HangingFrom(corner, kCalloutWidth, kCalloutHeight);
    Created shape = NewTextShape(ToolKind::Callout, page, covered);
    shape.points = {tip};
    OpenEditor({std::move(shape), covered});
}

void BeginReplaceText(int32_t page, const std::vector<TextQuad>& lines) {
    Created shape = NewShape(ToolKind::ReplaceText, page, CurrentToolStyle());
    SetMarkupLines(shape, lines);
    const PdfPt end = shape.points.back();
    BeginCorrection(std::move(shape), end);
}

void EditTextShape(Created shape) {
    SelectShape(shape);
    const PdfRect covered = RotatedBounds(shape.Box(), shape.style.rotation);
    // Other programs end a line with a carriage return.
    for (size_t at = 0; (at = shape.text.find(u'\r', at)) != shape.text.npos;)
        shape.text.replace(at, shape.text.compare(at, 2, u"\r\n") ? 1 : 2, u"\n");
    OpenEditor({std::move(shape), covered, true});
}

bool IsEditorOpen() {
    return Editor().IsOpen();
}

void CloseEditor(bool commit) {
    if (!commit) return Editor().Cancel();
    Editor().Commit();
}

bool RestyleTyping(int key) {
    if (!typing || typing->shape.type != tavro::kTypeFreeText || (key != 'B' && key != 'I')) return false;
    bool& isOn = key == 'B' ? typing->shape.style.bold : typing->shape.style.italic;
    isOn = !isOn;
    typing->isRestyled = true;
    KeepEditorOnShape();
    return true;
}

void CommitAndSelectText() {
    if (typing) typing->selectsShape = true;
    CloseEditor(true);
}

void KeepEditorOnShape() {
    const std::optional<PageView> view = typing ? ViewOfPage(typing->shape.page) : std::nullopt;
    if (!view) return;
    const InPlaceEditor::Font font = EditorFont(typing->shape, view->Zoom());
    if (std::exchange(typing->fontPixels, font.pixels) != font.pixels)
        Editor().SetLook(font, RGB(0, 0, 0), RGB(255, 255, 255));
    const RECT box = EditorBox(*typing, *view);
    if (EqualRect(&box, &typing->placed)) return;
    typing->placed = box;
    Editor().Move(box, EditorRoom(*typing));
}

void FitRestyledText(Created& shape, const ToolStyle& before) {
    // A box that was dragged open, or made so narrow that it breaks lines, keeps its width.
    Created old = shape;
    old.style = before;
    if (GestureOf(shape.kind) == Gesture::Click && LayoutOf(old, kEndless).neededWidth <= shape.Box().Width() + 0.5)
        KeepLinesWhole(shape, ActivePage(shape.page).bounds.x1 - shape.Box().x0);
    MakeRoomForLines(shape);
}

Created TypedSignature(int32_t page, PdfPt point, const std::u16string& text) {
    Created shape = NewTextShape(ToolKind::FsSignType, page, HangingFrom(point, 0, 0));
    ToolStyle& style = shape.style;
    style.textColor = style.fsColor;
    style.fontSize = std::max(1.5 * style.fsSize, 8.0);
    shape.text = text;
    ResizeBox(shape, std::max(static_cast<double>(text.size()) * style.fontSize * 0.55 + 8, 40.0),
              style.fontSize * 1.25 + 6);
    KeepLinesWhole(shape, HUGE_VAL);
    MakeRoomForLines(shape);
    return shape;
}

}  // namespace rireriredor::tools
