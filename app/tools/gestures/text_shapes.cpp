#include "app/tools/gestures/text_shapes.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <tuple>
#include <utility>

#include "app/annotwriters/document/read_shape.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/writers/annot_style.h"
#include "app/rendering/document_view.h"
#include "app/shell/dialogs/in_place_editor.h"
#include "app/shell/package.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/settings.h"
#include "app/tools/clipboard/cut_paste.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/editing/text_boxes.h"
#include "app/tools/format/panel_window.h"
#include "app/tools/selecting/hit_test.h"
#include "app/tools/settings/tool_settings.h"
#include "engine/api/free_text.h"
#include "platform/base/numbers.h"
#include "platform/base/text_direction.h"

namespace rireriredor::tools {
namespace {

constexpr int kEditorId = 31777, kSmallestFontPixels = 9, kCaretMargin = 40;
constexpr int kLongestText = 30000;  // several pages full, and still quick to edit
constexpr SIZE kLeastFixedEditor{120, 24}, kLeastShapeEditor{40, 20};
constexpr double kAscent = 0.8, kTextMargin = 2;  // as the page has them
constexpr double kCalloutWidth = 160, kCalloutHeight = 50, kCalloutLetters = 10, kTipDistance = 24,
                 kCorrectionWidth = 200, kBelowLine = 2;

// What is known of a text while its editor is open.
struct Typing {
    Created shape;            // all but its text; with handles when it is there already
    PdfRect covered;          // by the editor, in page space
    bool grows = false;       // with its text
    bool keepsWidth = false;  // and grows downwards only
    POINT shift = {};         // that brought the editor into view
    RECT placed = {};         // where it stands before it grows
    InPlaceEditor::Font font = {};
    std::pair<COLORREF, COLORREF> colours = {};  // of the text and of the paper
    bool selectsShape = false;                   // when it is made
    std::vector<Created> struckBefore = {};      // on the pages before it, to be made with it
    int32_t takesTool = 0;                       // by its command, with the first letter
    std::optional<PdfPt> click = {};             // that began it

    bool isRestyled = false;       // while it was typed
    bool alignsByLetters = false;  // nobody has chosen a side
    bool isCut = false;            // the editor has left something out
    bool wasSaved = false;         // while it was typed

    std::vector<Created> made = {};  // of a new shape, by a save while it was typed; the text is the last
    // Where the next save tells what it has made of the shape, which has grown with its text.
    std::shared_ptr<std::vector<Created>> holder = {};

    bool IsNew() const { return shape.handles.empty(); }
    bool HangsFromClick() const { return IsNew() && grows && !keepsWidth; }
};
std::optional<Typing> typing;
int documentsLeft = 0;

InPlaceEditor& Editor() {
    static InPlaceEditor editor;
    return editor;
}

// ---- The box. It reads from left to right on the screen, however the view is turned.

// The part of the page that a box covers whose top left corner is seen at the point.
PdfRect HangingFrom(PdfPt point, double width, double height) {
    return RotationAbout(point, ViewRotation()).Apply(PdfRect{point.x, point.y - height, point.x + width, point.y});
}

// The same of a text that a click begins. Its first line stands on the click, as a pen does on the line of a form.
PdfRect StandingOn(PdfPt click, const Created& shape) {
    constexpr double kAboveLine = 1;
    const ToolStyle& style = shape.style;
    const double rise = kAboveLine + kTextMargin + style.TextInset(shape.kind) + kAscent * style.fontSize;
    return HangingFrom(RotatePoint({click.x, click.y + rise}, click, ViewRotation()), 0, 0);
}

Created NewTextShape(ToolKind kind, int32_t page, const PdfRect& covered) {
    Created shape = NewShapeOn(kind, page);
    shape.rects = {RotatedBounds(covered, -ViewRotation())};
    shape.style.rotation = std::fmod(shape.style.rotation + ViewRotation(), 360);
    if (kind == ToolKind::FsSignType) SwapTextAndSignature(shape.style);
    for (double ToolStyle::*length : {&ToolStyle::fontSize, &ToolStyle::charSpacing, &ToolStyle::wordSpacing,
                                      &ToolStyle::spaceBefore, &ToolStyle::spaceAfter, &ToolStyle::rise})
        shape.style.*length = LengthOn(page, shape.style.*length);
    return shape;
}

void StandOnClick(Typing& text) {
    text.covered = StandingOn(*text.click, text.shape);
    text.shape.rects = {RotatedBounds(text.covered, -ViewRotation())};
}

// A new text whose place is a click. `like`: one that it is to look like.
Typing NewTextAt(ToolKind kind, int32_t page, PdfPt click, const Created* like = nullptr) {
    Created shape = NewTextShape(kind, page, {});
    if (like && UsualScaleOn(page) == UsualScaleOn(like->page)) {
        const double rotation = shape.style.rotation;
        shape.style = like->style;
        shape.style.rotation = rotation;
    }
    if (kind == ToolKind::FsSignType) shape.text = ReadSettingString(kAuthorSetting, u"");
    Typing text{std::move(shape), {}, true};
    text.click = click;
    StandOnClick(text);
    return text;
}

void FitToEditor(Created& shape, const RECT& editor, double zoom) {
    const double before = shape.Box().Width();
    ResizeBox(shape, std::max((editor.right - editor.left) / zoom, kSmallestTextBox),
              std::max((editor.bottom - editor.top) / zoom, kSmallestTextBox));
    if (shape.style.align == tavro::kFreeTextRight) MoveAsItReads(shape, {before - shape.Box().Width(), 0});
}

// Widens the box so that it breaks no line that the editor showed whole, whatever the spacing of its text.
void KeepLinesWhole(Created& shape, double widest) {
    if (const double needed = LayoutOf(shape, kEndless).neededWidth; needed <= widest) Widen(shape, needed);
}

// The editor measures in whole pixels, so that a word which just fits there may not fit on the page, or the other way
// round. A box that is a hair wider or narrower has the same lines.
void BreakLinesAsIn(Created& shape, const std::vector<size_t>& lineStarts, double zoom) {
    constexpr double kStep = 0.25, kFarthest = 3;  // pixels
    const double width = shape.Box().Width();
    const auto isSame = [&](double tried) {
        const auto beginsAt = [](const tavro::TFreeTextLine& line, size_t start) {
            return line.text.empty() || line.start == start;
        };
        return std::ranges::equal(LayoutOf(shape, tried).lines, lineStarts, beginsAt);
    };
    if (lineStarts.size() < 2 || isSame(width)) return;
    for (double pixels = kStep; pixels <= kFarthest; pixels += kStep) {
        for (const double tried : {width + pixels / zoom, width - pixels / zoom}) {
            if (tried > 0 && isSame(tried)) return ResizeBox(shape, tried, shape.Box().Height());
        }
    }
}

// ---- The editor

// In a small view the editor's letters are larger than those of the page, or nobody could read them.
bool HasLettersToScale(const Created& shape, double zoom) {
    return zoom * shape.style.fontSize >= kSmallestFontPixels;
}

InPlaceEditor::Font EditorFont(const Created& shape, double zoom, const std::u16string& text) {
    const ToolStyle& style = shape.style;
    const double size = std::max<double>(kSmallestFontPixels, zoom * style.fontSize);
    const int pixels = static_cast<int>(std::ceil(size - 0.01));  // no line may be found shorter than it is
    if (shape.type != tavro::kTypeFreeText) return {.pixels = pixels};
    const double width = style.horizontalScale > 0 ? style.horizontalScale / 100 : 1;
    return {
        .face = style.fontName.empty() ? u"Arial" : style.fontName,
        .pixels = pixels,
        .bold = style.bold,
        .italic = style.italic,
        .underline = style.underline,
        .strikeOut = style.strikeout,
        .linePixels = size * style.lineSpacing * tavro::pdfLineHeight(text),
        .letterPixels = size,
        .baselinePixels = kAscent * size,
        .tabPixels = tavro::kTabStep * size,
        .betweenLetters = zoom * width * style.charSpacing,
        .betweenWords = zoom * width * style.wordSpacing,
        .width = width,
        .margin = std::max(static_cast<int>(std::lround(zoom * (kTextMargin + style.TextInset(shape.kind)))) - 1, 1)};
}

// Arabic and Hebrew begin at the right. The first letter that has a direction decides.
void AlignByLetters(Typing& now, std::u16string text) {
    if (!now.alignsByLetters) return;
    std::ranges::replace(text, u'\n', u' ');
    now.shape.style.align = base::RunsRightToLeft(text) ? tavro::kFreeTextRight : tavro::kFreeTextLeft;
}

InPlaceEditor::Align EditorAlign(const Created& shape) {
    using enum InPlaceEditor::Align;
    if (shape.type != tavro::kTypeFreeText) return Left;
    return shape.style.align == tavro::kFreeTextCenter  ? Centre
           : shape.style.align == tavro::kFreeTextRight ? Right
                                                        : Left;
}

// The colours of text and paper: white, unless the text would not be seen on that.
std::pair<COLORREF, COLORREF> PageColours(const Created& shape) {
    constexpr int kPale = 200;
    if (shape.type != tavro::kTypeFreeText) return {RGB(0, 0, 0), RGB(255, 255, 255)};
    const auto text = static_cast<COLORREF>(shape.style.textColor);
    if (IsTextKind(shape.kind) && shape.style.boxFillColor != kNoColor)
        return {text, static_cast<COLORREF>(shape.style.boxFillColor)};
    const bool isPale = std::min({GetRValue(text), GetGValue(text), GetBValue(text)}) > kPale;
    return {text, isPale ? RGB(96, 96, 96) : RGB(255, 255, 255)};
}

// The editor's colours. At night, and on tinted paper, it looks like the page too.
std::pair<COLORREF, COLORREF> EditorColours(const Created& shape) {
    const auto [text, paper] = PageColours(shape);
    return {reading_aids::ColourOnPage(text), reading_aids::ColourOnPage(paper)};
}

RECT EditorBox(const Typing& now, const PageView& view) {
    RECT box = view.ToView(now.covered);
    SIZE least = now.IsNew() ? kLeastFixedEditor : kLeastShapeEditor;
    if (now.keepsWidth && now.shape.type == tavro::kTypeFreeText) least.cx = 0;
    if (now.HangsFromClick()) {
        const int font = std::max(static_cast<int>(std::lround(view.Zoom() * now.shape.style.fontSize)), 10);
        least = {font + Scaled(10), Scaled(6) + font * 8 / 5};
    }
    box.right = std::max(box.right, box.left + least.cx);
    box.bottom = std::max(box.bottom, box.top + least.cy);
    // It stands on the point that was clicked, where its lines begin.
    if (now.HangsFromClick() && EditorAlign(now.shape) == InPlaceEditor::Align::Right)
        OffsetRect(&box, box.left - box.right, 0);
    OffsetRect(&box, now.shift.x, now.shift.y);
    return box;
}

// Text that would run off the page goes to the next line, however much of the page is seen.
RECT EditorRoom(const Typing& now) {
    RECT room = now.placed;
    if (const std::optional<RECT> page = PageRectInClient(now.shape.page); page && !now.keepsWidth) {
        room.left = std::min(room.left, page->left);
        room.right = std::max(room.right, page->right);
    }
    return room;
}

// Where pages are shown one at a time, all of them lie in one place.
bool IsPageVisible(int32_t page) {
    return std::ranges::count(VisiblePages(), page) > 0;
}

void KeepCaretInView() {
    const RECT area = DocumentArea(), caret = Editor().Caret();
    const auto beyond = [](int32_t from, int32_t to, int32_t least, int32_t most) {
        return from < least ? from - least : std::max(0, to - most);
    };
    const int margin = Scaled(kCaretMargin);
    if (const int32_t across = beyond(caret.left, caret.right, area.left, area.right))
        ScrollToX(View().ScrollX() + across + (across > 0 ? margin : -margin));
    if (const int32_t down = beyond(caret.top, caret.bottom, area.top, area.bottom))
        ScrollToY(ScrollY() + down + (down > 0 ? margin : -margin));
}

void FinishBox(Typing& done, const InPlaceEditor::Result& result) {
    Created& shape = done.shape;
    const std::optional<PageView> view = ViewOfPage(shape.page);
    const bool liesLikeEditor =
        done.IsNew() || std::abs(std::remainder(shape.style.rotation - ViewRotation(), 360)) < 0.01;
    const bool looksLikeEditor = view && liesLikeEditor && HasLettersToScale(shape, view->Zoom());
    if (done.grows && !done.keepsWidth && looksLikeEditor) {
        FitToEditor(shape, result.box, view->Zoom());
        const RECT room = EditorRoom(done);
        const bool growsLeft = shape.style.align == tavro::kFreeTextRight;
        KeepLinesWhole(shape, (growsLeft ? result.box.right - room.left : room.right - result.box.left) / view->Zoom());
    } else if (done.grows && !done.keepsWidth) {
        if (done.IsNew()) ResizeBox(shape, kSmallestTextBox, shape.style.fontSize);
        FitToLines(shape);
    }
    // A signature moves rather than to break, also where the editor had no room.
    if (shape.kind == ToolKind::FsSignType || BreaksTypedWords(shape)) {
        ResizeBox(shape, shape.Box().Width(), shape.style.fontSize);
        FitToLines(shape);
    } else if (looksLikeEditor) {
        BreakLinesAsIn(shape, result.lineStarts, view->Zoom());
    }
    MakeRoomForLines(shape);
}

void TellOfCutText(const std::u16string& title) {
    Warn(u"A text on a page can have up to 30,000 characters. The rest was left out.", title);
}

void TakeOut(std::vector<Created> shapes) {
    SelectShapes(std::move(shapes));
    DeleteSelection();
}

// The shape with what was typed and chosen since it was made.
std::optional<Created> CompleteShape(const Created& made, const Created& shape, bool isRestyled) {
    const auto complete = [&](Created& edited) {
        edited.text = shape.text;
        if (isRestyled) edited.style = shape.style;
        edited.style.align = shape.style.align;
        edited.rects = shape.rects;
        edited.points = shape.points;
    };
    return ApplyEdit(made, u"Edit text", complete) ? ReadShape(ActiveDocument(), made.Handle()) : std::nullopt;
}

// Makes or changes the shape; nothing when that fails.
std::optional<Created> PutOnPage(Typing& done, const InPlaceEditor::Result& result) {
    Created& shape = done.shape;
    shape.text = result.text;
    AlignByLetters(done, result.text);
    if (shape.type == tavro::kTypeFreeText) {
        const bool mayMove = done.IsNew() || LiesOnPage(shape);
        FinishBox(done, result);
        if (mayMove) KeepOnPage(shape, ActivePage(shape.page).bounds);
    }
    if (!done.IsNew()) {
        const auto change = [&](Created& edited) {
            edited.text = shape.text;
            if (done.isRestyled) edited.style = shape.style;
            edited.rects = shape.rects;
        };
        return ApplyEdit(shape, u"Edit text", change) ? ReadShape(ActiveDocument(), shape.Handle()) : std::nullopt;
    }
    const bool isComplete = !result.changed && !done.isRestyled;
    std::vector<Created>& made = done.made;
    if (!made.empty() && !isComplete) {
        const std::optional<Created> completed = CompleteShape(made.back(), shape, done.isRestyled);
        completed ? void(made.back() = *completed) : made.clear();
    }
    if (!made.empty()) return made.back();
    const std::u16string label = ToolKindName(shape.kind);
    const UndoStep together(label);
    const auto make = [&](const Created& one) {
        const std::optional<Created> onPage = CreateShape(label, one);
        if (onPage) made.push_back(*onPage);
        return onPage;
    };
    for (const Created& struck : done.struckBefore) make(struck);
    return make(shape);
}

// Blanks without a frame would lie on the page unseen.
bool ShowsNothing(const Created& shape, const std::u16string& text) {
    const bool isBlank = text.find_first_not_of(u" \t\n") == text.npos;
    const bool hasFrame = shape.kind == ToolKind::Callout || shape.style.boxBorderColor != kNoColor ||
                          shape.style.boxFillColor != kNoColor;
    return text.empty() || (isBlank && shape.type == tavro::kTypeFreeText && !hasFrame);
}

void CommitInlineText(const InPlaceEditor::Result& result) {
    std::optional<Typing> done = std::exchange(typing, std::nullopt);
    InvalidateDocumentArea();
    if (!done || !HasDocument()) return;
    const Created& shape = done->shape;
    if (!result.Committed()) {
        if (result.changed && !ShowsNothing(shape, result.text)) MakeAndUndo([&] { PutOnPage(*done, result); });
        return;
    }
    if (!done->made.empty() && result.text.empty()) return TakeOut(done->made);
    if (done->IsNew() && ShowsNothing(shape, result.text)) return;
    if (!done->IsNew() && !result.changed && !done->isRestyled) {
        if (done->wasSaved) TellWhatIsNotSeen(shape);
        return;
    }
    if (result.text.empty()) return TakeOut({shape});
    const std::optional<Created> made = PutOnPage(*done, result);
    if (done->holder) *done->holder = !made ? std::vector<Created>() : done->IsNew() ? done->made : std::vector{*made};
    if (done->IsNew()) {
        if (done->holder) return;
        if (made && done->selectsShape) SelectShape(*made);
        if (shape.kind == ToolKind::FsSignType) AddFsSignature(SignatureKind::Typed, shape.text, {});
        EndOfUse();
    }
    TellWhatIsNotSeen(shape);
}

void OnEditorClosed(const InPlaceEditor::Result& result) {
    const bool wasCut = typing && result.Committed() && typing->isCut && !typing->holder;
    const std::u16string label = typing ? ToolKindName(typing->shape.kind) : u"";
    CommitInlineText(result);
    if (wasCut) TellOfCutText(label);
}

// The tool of the last text serves for the next one, too, once that has begun.
void TakeTool() {
    Controller().toolKind = typing->shape.kind;
    Controller().toolCommand = std::exchange(typing->takesTool, 0);
    ShowFormatPanel(true);
    RefreshFormatPanel();
    InvalidateWindow();
}

// Whether a key can write something into a text in which nothing stands yet.
bool CanBeginText(const KeyPress& key) {
    if (key.shift && key.key == kKeyInsert) return IsTextToBePasted();
    if (key.control) return key.key == 'V' && IsTextToBePasted();
    return IsWritingKey(key.key) && key.key != kKeyEnter;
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
    request.name = u"Text on the page";
    request.id = kEditorId;
    request.limit = kLongestText;
    request.box = now.placed = EditorBox(now, *view);
    request.area = area;
    request.room = EditorRoom(now);
    request.text = now.shape.text;
    request.font = EditorFont(now.shape, view->Zoom(), now.shape.text);
    now.alignsByLetters |= now.IsNew() && !Controller().alignmentChosen;
    AlignByLetters(now, now.shape.text);
    request.align = EditorAlign(now.shape);
    request.onChange = [](const InPlaceEditor::Result& result) {
        if (!typing) return;
        if (typing->takesTool) TakeTool();
        if (!IsPageVisible(typing->shape.page)) GoToPage(typing->shape.page);
        AlignByLetters(*typing, result.text);
        Editor().SetAlign(EditorAlign(typing->shape));
        KeepEditorOnShape();
        KeepCaretInView();
    };
    now.colours = EditorColours(now.shape);
    std::tie(request.colour, request.background) = now.colours;
    request.onFull = [] {
        if (typing) typing->isCut = true;
    };
    request.grows = now.grows;
    request.isItsLetters = now.HangsFromClick();
    const bool isSignature = now.shape.kind == ToolKind::FsSignType;
    if (now.IsNew() && now.shape.text.empty() && !isSignature) request.canBegin = CanBeginText;
    request.onClose = OnEditorClosed;
    request.selectAll = isSignature;
    now.font = request.font;
    typing = std::move(now);
    if (!Editor().Open(std::move(request))) typing.reset();
    RefreshFormatPanel();
    InvalidateDocumentArea();
}

// The editor of a correction stands above its caret, or below words that are replaced: one looks at them while typing.
enum class Beside { Above, Below };
void BeginCorrection(Created shape, PdfPt caret, Beside side, std::vector<Created> struckBefore = {}) {
    const double height = shape.style.fontSize * 2.5 + 8, rise = side == Beside::Above ? height : -kBelowLine;
    const PdfPt corner = RotatePoint({caret.x, caret.y + rise}, caret, ViewRotation());
    Typing correction{std::move(shape), HangingFrom(corner, kCorrectionWidth, height)};
    correction.struckBefore = std::move(struckBefore);
    OpenEditor(std::move(correction));
}

// Hangs from the point, with as long lines as the page has room for.
Created TypewriterText(int32_t page, PdfPt point, const std::u16string& text) {
    Created shape = NewTextShape(ToolKind::Typewriter, page, HangingFrom(point, 0, 0));
    shape.text = text;
    if (shape.text.size() > kLongestText) shape.text.resize(kLongestText - (text[kLongestText] >> 10 == 0x37));
    ResizeBox(shape, kSmallestTextBox, shape.style.fontSize);
    FitToLines(shape);
    MakeRoomForLines(shape);
    KeepOnPage(shape, ActivePage(page).bounds);
    return shape;
}

}  // namespace

void BeginTextAt(ToolKind kind, int32_t page, PdfPt click) {
    if (kind == ToolKind::InsertText) {
        Created caret = NewShape(kind, page, CurrentToolStyle());
        caret.style.rotation = ViewRotation();
        caret.rects = {CaretBox(click, QuarterTurns(ViewRotation()))};
        return BeginCorrection(std::move(caret), click, Beside::Above);
    }
    OpenEditor(NewTextAt(kind, page, click));
}

std::function<void()> NextTextAt(int x, int y) {
    const std::optional<PageView> view = ViewAtPoint(x, y);
    if (!view || !TypedShape() || !typing->HangsFromClick() || typing->shape.kind == ToolKind::FsSignType)
        return nullptr;
    const ShapeHit hit = HitShapes(x, y);  // the text itself is one only when it was saved
    if (hit.shape && (typing->made.empty() || hit.shape->Handle() != typing->made.back().Handle())) return nullptr;
    return [last = typing->shape, command = IsToolActive() ? Controller().toolCommand : typing->takesTool,
            page = view->page, at = view->ToPage(x, y)] {
        if (IsToolActive()) return BeginTextAt(last.kind, page, at);
        Typing next = NewTextAt(last.kind, page, at, &last);
        next.takesTool = command;
        OpenEditor(std::move(next));
    };
}

// Begins a text box. Its width is that of the editor, which has room for a few letters.
void BeginTextbox(int32_t page, const PdfRect& dragged) {
    constexpr double kFewestLetters = 3;
    const PdfPt corner{dragged.x0, dragged.y1};
    const double least = kFewestLetters * NewTextShape(ToolKind::Textbox, page, dragged).style.fontSize;
    PdfRect seen = RotationAbout(corner, -ViewRotation()).Apply(dragged);
    seen.x1 = std::max(seen.x1, seen.x0 + least);
    const PdfRect covered = RotationAbout(corner, ViewRotation()).Apply(seen);
    OpenEditor({NewTextShape(ToolKind::Textbox, page, covered), covered, true, true});
}

// The box hangs from the corner that was dragged to, or where it would leave the page, on the other side of it.
void BeginCallout(int32_t page, PdfPt tip, PdfPt corner) {
    const tavro::Matrix asSeen = RotationAbout(corner, -ViewRotation());
    const PdfRect room = asSeen.Apply(ActivePage(page).bounds);
    const PdfPt seenTip = asSeen.Apply(tip);
    const double fontSize = NewTextShape(ToolKind::Callout, page, {}).style.fontSize;
    const double width = std::min(std::max(kCalloutWidth, kCalloutLetters * fontSize), room.Width() / 2);
    const double height = std::max(kCalloutHeight, 2 * fontSize);
    PdfRect box{corner.x, corner.y - height, corner.x + width, corner.y};
    if (box.x1 > room.x1) {
        const bool coversTip = seenTip.x < corner.x && seenTip.x > corner.x - width - kTipDistance &&
                               std::abs(seenTip.y - CentreOf(box).y) < height / 2 + kTipDistance;
        box.x1 = coversTip ? seenTip.x - kTipDistance : corner.x;
        box.x0 = box.x1 - width;
    }
    const PdfRect covered = RotationAbout(corner, ViewRotation()).Apply(PushedInto(box, room));
    Created shape = NewTextShape(ToolKind::Callout, page, covered);
    shape.points = {tip};
    OpenEditor({std::move(shape), covered, true, true});
}

void BeginReplaceText(int32_t page, const std::vector<TextQuad>& lines, std::vector<Created> struckBefore) {
    Created shape = NewShape(ToolKind::ReplaceText, page, CurrentToolStyle());
    SetMarkupLines(shape, lines);
    const PdfPt end = shape.points.back();
    BeginCorrection(std::move(shape), end, Beside::Below, std::move(struckBefore));
}

void EditTextShape(Created shape) {
    SelectShape(shape);
    if (shape.textLocked) return Warn(kLockedWarning, ToolKindName(shape.kind));
    if (shape.isPicture && shape.type == tavro::kTypeFreeText &&
        !tavro::pdfKeepsTextLook(ActiveDocument(), shape.Handle()) &&
        !Ask(u"This text was made by another program and has a look that cannot be kept when it changes: its words "
             u"would all look alike. Change it?",
             ToolKindName(shape.kind)))
        return;
    const PdfRect covered = RotatedBounds(shape.Box(), ViewRotation());  // upright, and as wide as its lines
    // Other programs end a line with a carriage return.
    for (size_t at = 0; (at = shape.text.find(u'\r', at)) != shape.text.npos;)
        shape.text.replace(at, shape.text.compare(at, 2, u"\r\n") ? 1 : 2, u"\n");
    const bool keepsWidth = !GoesOnInLine(shape);
    OpenEditor({std::move(shape), covered, true, keepsWidth});
}

std::function<void()> HoldTyping() {
    if (!typing || !IsEditorOpen()) return nullptr;
    typing->holder = std::make_shared<std::vector<Created>>(typing->made);
    return [held = *typing, document = DocumentSerial(), text = Editor().Text(), selected = Editor().Selected(),
            stay = documentsLeft, page = PageInUse(typing->shape.page)] {
        if (typing) return static_cast<void>(typing->holder = nullptr);  // nobody has closed it
        // Without letters it waits in its tab for as long as its tool does.
        const bool isToolInTab = !held.takesTool && !Controller().keepToolSelected;
        if (held.IsNew() && text.empty() && stay != documentsLeft && !isToolInTab) return;
        Typing again = held;
        again.shift = {};
        again.isRestyled = false;
        again.wasSaved = true;
        const std::vector<Created> made = *std::exchange(again.holder, nullptr);
        const std::optional<Created> now = !made.empty()  ? FindAgain(made.back(), document)
                                           : held.IsNew() ? std::nullopt
                                                          : FindAgain(held.shape, document);
        if (held.IsNew()) {
            again.shape.page = page.Number();
            if (!again.shape.page) return;
            again.made.clear();
            for (const Created& each : now ? made : std::vector<Created>()) {
                if (const std::optional<Created> found = FindAgain(each, document)) again.made.push_back(*found);
            }
        } else if (now) {
            again.shape = *now;
        } else if (text.empty()) {
            again.shape.handles.clear();  // it went with its text, and comes back with what is typed next
        } else {
            return;
        }
        again.shape.text = text;
        OpenEditor(std::move(again));
        if (IsEditorOpen()) Editor().Select(selected);
    };
}

bool IsEditorOpen() {
    return Editor().IsOpen();
}

void CloseEditor(bool commit) {
    if (commit) return static_cast<void>(Editor().Commit());
    ++documentsLeft;
    typing.reset();
    Editor().Cancel();
}

void GiveUpTyping() {
    Editor().Cancel();
}

const Created* TypedShape() {
    return typing && IsEditorOpen() ? &typing->shape : nullptr;
}

void RestyleTyping(const std::function<void(ToolStyle&)>& restyle) {
    const int32_t side = typing->shape.style.align;
    restyle(typing->shape.style);
    if (typing->HangsFromClick() && typing->click) StandOnClick(*typing);  // in another size, too
    typing->isRestyled = true;
    typing->alignsByLetters &= typing->shape.style.align == side && !Controller().alignmentChosen;
    Editor().SetAlign(EditorAlign(typing->shape));
    KeepEditorOnShape();
    RefreshFormatPanel();
}

bool RestyleTyping(int key) {
    if (!TypedShape() || typing->shape.type != tavro::kTypeFreeText || (key != 'B' && key != 'I')) return false;
    RestyleTyping([key](ToolStyle& style) {
        bool& isOn = key == 'B' ? style.bold : style.italic;
        isOn = !isOn;
    });
    return true;
}

void CommitAndSelectText() {
    if (typing) typing->selectsShape = true;
    CloseEditor(true);
}

void KeepEditorOnShape() {
    const std::optional<PageView> view = typing ? ViewOfPage(typing->shape.page) : std::nullopt;
    if (!view) return;
    const InPlaceEditor::Font font =
        EditorFont(typing->shape, view->Zoom(), IsEditorOpen() ? Editor().Text() : typing->shape.text);
    const std::pair colours = EditorColours(typing->shape);
    const bool isSame = typing->font == font && typing->colours == colours;
    typing->font = font;
    typing->colours = colours;
    if (!isSame) Editor().SetLook(font, colours.first, colours.second);
    RECT box = EditorBox(*typing, *view);
    if (!IsPageVisible(typing->shape.page)) OffsetRect(&box, 0, -box.bottom - ArrowStep());
    typing->placed = box;
    Editor().Move(box, DocumentArea(), EditorRoom(*typing));
}

bool ChangeText(int32_t handle, const std::u16string& text) {
    std::optional<Created> shape = ReadShape(ActiveDocument(), handle);
    if (!shape || shape->type != tavro::kTypeFreeText) return false;
    const bool isChanged = ApplyEdit(*shape, u"Edit note", [&](Created& edited) {
        edited.text = text;
        KeepTextWhole(edited, *shape);
    });
    if (isChanged) TellWhatIsNotSeen(ReadShape(ActiveDocument(), handle).value_or(*shape));
    return isChanged;
}

std::optional<Created> PasteTypewriterText(int32_t page, PdfPt point, const std::u16string& text) {
    constexpr char16_t kLabel[] = u"Paste text";
    const std::optional<Created> made = CreateShape(kLabel, TypewriterText(page, point, text));
    if (made && text.size() > made->text.size()) TellOfCutText(kLabel);
    if (made) TellWhatIsNotSeen(*made);
    return made;
}

Created TypedSignature(int32_t page, PdfPt point, const std::u16string& text) {
    Created shape = NewTextShape(ToolKind::FsSignType, page, {});
    shape.rects = {RotatedBounds(StandingOn(point, shape), -ViewRotation())};
    shape.text = text;
    ResizeBox(shape, std::max(static_cast<double>(text.size()) * shape.style.fontSize * 0.55 + 8, 40.0),
              shape.style.fontSize * 1.25 + 6);
    FitToLines(shape);
    MakeRoomForLines(shape);
    return shape;
}

}  // namespace rireriredor::tools
