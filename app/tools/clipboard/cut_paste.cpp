#include "app/tools/clipboard/cut_paste.h"

#include <algorithm>
#include <map>
#include <utility>

#include "app/annotwriters/document/shape_names.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/chrome/command_names.h"
#include "app/shell/desktop.h"
#include "app/shell/navigation/view_pixels.h"
#include "app/shell/package.h"
#include "app/shell/services/pages.h"
#include "app/shell/services/tools.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/stamps/stamp_tool.h"
#include "engine/api/annotation_names.h"
#include "engine/api/annotations.h"

namespace rireriredor::tools {
namespace {

using namespace tavro;

constexpr double kPasteShift = 12;

struct ClipShape {
    struct Part {
        AnnotCopy copy;  // with all that hangs on it
        PdfRect box;     // where it stood, in page space
    };
    std::vector<Part> parts;
    ToolKind tool = ToolKind::None;  // that drew the shape, if any
};
struct Copies {
    std::vector<ClipShape> shapes;
    PdfRect box;                 // around all that was copied, in page space
    std::vector<int32_t> heads;  // the annotations that were copied
};
struct : Copies {
    uint32_t picturesBefore = 0;  // that had been copied by then
    uint32_t changesBefore = 0;   // of the desktop's clipboard
    // How many there are in this place, by document and page. The one that was copied is the first.
    std::map<std::pair<uint64_t, int32_t>, int> placed;
} clipboard;

struct LastClick {
    PageId id = 0;
    PdfPt point;
    int32_t Page() const { return PageWithId(id); }
};
PerTab<LastClick> lastClick;

TAnnotationInfo InfoOf(int32_t handle) {
    TAnnotationInfo info;
    pdfGetAnnotInfo(ActiveDocument(), handle, &info);
    return info;
}

// The selected shapes, as far as they can be taken.
std::vector<Created> ShapesToCut() {
    std::vector<Created> shapes = SelectedShapes();
    std::erase_if(shapes, [](const Created& shape) {
        return std::ranges::any_of(shape.handles, [](int32_t part) { return WhyUntouchable(InfoOf(part)) != nullptr; });
    });
    return shapes;
}

// The parts of a group are one thing, also where each is a shape of its own. The one that they hang on takes them
// along.
int32_t HeadOf(int32_t handle) {
    constexpr int kMostSteps = 16;  // a damaged file may lead round in a circle
    for (int i = 0; i < kMostSteps; ++i) {
        const TAnnotationInfo info = InfoOf(handle);
        if (!info.isGrouped || InfoOf(info.inReplyTo).deleted) break;
        handle = info.inReplyTo;
    }
    return handle;
}

// The heads of a shape that are not among the known ones, which it joins to them.
std::vector<int32_t> FurtherHeads(const Created& shape, std::vector<int32_t>& known) {
    std::vector<int32_t> heads;
    for (const int32_t handle : shape.handles) {
        const int32_t head = HeadOf(handle);
        if (std::ranges::count(known, head)) continue;
        known.push_back(head);
        heads.push_back(head);
    }
    return heads;
}

// Copies of shapes; nothing when one of them cannot be copied.
Copies CopiesOf(const std::vector<Created>& shapes) {
    Copies copies;
    std::optional<PdfRect> around;
    for (const Created& shape : shapes) {
        const AnnotPage page = ActivePage(shape.page);
        const auto boxOf = [&](int32_t handle) { return page.fromUser.Apply(InfoOf(handle).rect); };
        for (const int32_t handle : shape.handles) around = around ? around->United(boxOf(handle)) : boxOf(handle);
        ClipShape copy;
        if (KindOfName(InfoOf(shape.Handle()).name)) copy.tool = shape.kind;
        for (const int32_t head : FurtherHeads(shape, copies.heads)) {
            copy.parts.push_back({pdfCopyAnnot(page.document, head), boxOf(head)});
            if (!copy.parts.back().copy) return {};
        }
        if (!copy.parts.empty()) copies.shapes.push_back(std::move(copy));
    }
    copies.box = around.value_or(PdfRect());
    return copies;
}

// The annotations that were copied. None when one of them cannot be, and then the clipboard stays as it is.
std::vector<int32_t> CopyShapes(const std::vector<Created>& shapes) {
    Copies copies = CopiesOf(shapes);
    const std::vector<int32_t> heads = copies.heads;
    if (!copies.shapes.empty()) {
        clipboard = {
            std::move(copies), PicturesCopied(), ClipboardChanges(), {{{DocumentSerial(), shapes.front().page}, 1}}};
    }
    return heads;
}

void Copy() {
    const std::vector<Created> shapes = ShapesToCut();
    const bool isCopied = !CopyShapes(shapes).empty();
    // The click that has selected it is no place for the copy, which would cover it.
    if (isCopied && lastClick->Page() == shapes.front().page && clipboard.box.Contains(lastClick->point))
        *lastClick = {};
}

void Cut() {
    const std::vector<Created> shapes = ShapesToCut();
    std::vector<int32_t> handles = CopyShapes(shapes);
    if (handles.empty()) return;
    ClearShapeSelection();
    DeleteAnnots(shapes.size() == 1 ? u"Cut annotation" : u"Cut annotations", PageOfAll(shapes), std::move(handles));
}

// Onto the page that one looks at: that of the last click, unless it has been scrolled away since.
bool IsClickInView() {
    if (lastClick->Page() < 1 || lastClick->Page() > PageCount()) return false;
    const PdfPt at = lastClick->point;
    return IsInView(lastClick->Page(),
                    ActivePage(lastClick->Page()).toUser.Apply(PdfRect{at.x, at.y, at.x + 1, at.y + 1}));
}

int& CopiesOn(int32_t page) {
    return clipboard.placed[{DocumentSerial(), page}];
}

// The copies go onto the click, or without one to their old place; within the page as far as they fit. On a page that
// has one there, the next does not cover it.
PdfPt PasteOffset(const AnnotPage& page, bool isOnClick) {
    const PdfRect& box = clipboard.box;
    const double shift = kPasteShift * CopiesOn(page.number);
    PdfPt corner{box.x0 + shift, box.y0 - shift};
    if (isOnClick) corner = {lastClick->point.x - box.Width() / 2, lastClick->point.y - box.Height() / 2};
    return {std::max(0.0, std::min(corner.x, page.bounds.x1 - box.Width())) - box.x0,
            std::max(0.0, std::min(corner.y, page.bounds.y1 - box.Height())) - box.y0};
}

// The names by which the parts of a cross or a replaced text find each other.
void NameParts(const AnnotPage& page, ToolKind tool, std::vector<int32_t> parts) {
    if (tool == ToolKind::None) return;
    if (parts.size() < AnnotCountOfKind(tool)) {
        // The first part hangs on the second.
        const std::vector<int32_t> all = pdfGetPageAnnots(page.document, page.number);
        const auto first = std::ranges::find_if(all, [&](int32_t handle) {
            const TAnnotationInfo info = InfoOf(handle);
            return info.isGrouped && info.inReplyTo == parts.front();
        });
        if (first != all.end()) parts.insert(parts.begin(), *first);
    }
    std::u16string name = NewShapeName(tool);
    for (const int32_t part : parts) {
        pdfSetAnnotString(page.document, part, kAnnotName, name);
        name = SecondPartName(name);
    }
}

// The handles of the new annotations. After a failure there are none, and nothing is left behind. What is moved keeps
// its name, by which other copies of the document know it.
enum class As { Copy, Moved };
std::vector<int32_t> Create(const Copies& copies, const AnnotPage& page, PdfPt offset, As as = As::Copy) {
    std::vector<int32_t> handles;
    for (const ClipShape& shape : copies.shapes) {
        std::vector<int32_t> parts;
        for (const ClipShape::Part& part : shape.parts) {
            const PdfRect place = (Matrix::Translate(offset.x, offset.y) * page.toUser).Apply(part.box);
            const auto put = as == As::Moved ? pdfMoveAnnotToPage : pdfPasteAnnot;
            const int32_t handle = put(page.document, part.copy, page.number, place.x0, place.y0);
            if (handle <= 0) {
                for (const int32_t made : handles) pdfDeleteAnnot(page.document, made);
                return {};
            }
            parts.push_back(handle);
            handles.push_back(handle);
        }
        if (as == As::Copy) NameParts(page, shape.tool, std::move(parts));
    }
    return handles;
}

// Whether a picture was copied later than shapes: what was copied last is meant.
bool IsPictureNewer() {
    return PicturesCopied() > clipboard.picturesBefore;
}

bool IsOthersNewer() {
    return clipboard.shapes.empty() || ClipboardChanges() != clipboard.changesBefore;
}
bool IsTextNewer() {
    return IsOthersNewer() && HasClipboardText();
}
bool IsFileNewer() {
    return IsOthersNewer() && HasCopiedFiles();
}

void ShowPasted(int32_t page, const std::vector<int32_t>& handles, const PdfRect& box) {
    if (pages::IsEditingObjects()) features::DeselectAll();  // or the mouse could not move what is pasted
    HoldShapesOf(handles);
    BringIntoView(page, ActivePage(page).toUser.Apply(box));
    if (lastClick->Page() == page)
        lastClick->point = {lastClick->point.x + kPasteShift, lastClick->point.y - kPasteShift};
}

// The click, or without one the middle of the view.
PdfPt PlaceForNew(int32_t page, bool isOnClick) {
    if (isOnClick) return lastClick->point;
    const RECT area = DocumentArea();
    const int x = (area.left + area.right) / 2, y = (area.top + area.bottom) / 2;
    const std::optional<PageView> middle = ViewAtPoint(x, y);
    return middle && middle->page == page ? middle->ToPage(x, y) : CentreOf(ActivePage(page).bounds);
}

bool Show(const std::optional<Created>& pasted) {
    if (pasted) ShowPasted(pasted->page, pasted->handles, pasted->Box());
    return pasted.has_value();
}

bool PasteText(int32_t page, PdfPt place) {
    const std::u16string text = ClipboardText();
    const bool isBlank = text.find_first_not_of(u" \t\n") == text.npos;
    return !isBlank && Show(PasteTypewriterText(page, place, text));
}

void Paste() {
    constexpr char16_t kLabel[] = u"Paste annotation";
    const bool isOnClick = IsClickInView();
    const int32_t page = isOnClick ? lastClick->Page() : CurrentPage();
    ClearShapeSelection();
    const bool isFile = IsFileNewer();
    if ((IsPictureNewer() || isFile) && Show(PasteImageStamp(page, PlaceForNew(page, isOnClick)))) return;
    if (IsTextNewer() && PasteText(page, PlaceForNew(page, isOnClick))) return;
    if (isFile) return Inform(u"Of files that were copied, only a picture can be pasted on a page.", u"Paste");
    if (clipboard.shapes.empty()) return Inform(u"The clipboard no longer holds anything to paste here.", u"Paste");
    const PdfPt offset = PasteOffset(ActivePage(page), isOnClick);
    std::vector<int32_t> handles;
    {
        EditScope scope(kLabel, page);
        handles = Create(clipboard, ActivePage(page), offset);
        if (handles.empty()) return scope.Cancel();
        RecordCreation(kLabel, page, handles);
    }
    if (!isOnClick) ++CopiesOn(page);
    ShowPasted(page, handles, Matrix::Translate(offset.x, offset.y).Apply(clipboard.box));
}

}  // namespace

bool IsTextToBePasted() {
    return !IsFileNewer() && IsTextNewer();  // a picture would have taken its place
}

void OfferCopying() {
    CanCopyAnnotations.Offer([] { return HasDocument() && !ShapesToCut().empty(); });
    CopyAnnotations.Offer(Copy);
}

std::vector<PackageCommand> CutPasteCommands() {
    return {{cmd::kCut, Cut, [] { return CanCopyAnnotations(); }},
            {cmd::kPaste, Paste, [] {
                 return HasDocument() &&
                        (!clipboard.shapes.empty() || IsPictureNewer() || IsTextNewer() || IsFileNewer());
             }}};
}

bool MoveToPage(const std::vector<Created>& shapes, int32_t page, PdfPt offset) {
    constexpr char16_t kLabel[] = u"Move";
    const bool isFree = std::ranges::all_of(shapes, [](const Created& shape) {
        return IsMovableShape(shape) && std::ranges::none_of(shape.handles, [](int32_t part) {
                   return WhyUntouchable(InfoOf(part)) != nullptr;
               });
    });
    const Copies copies = isFree ? CopiesOf(shapes) : Copies();
    if (copies.shapes.empty()) return false;
    const UndoStep step(kLabel);
    std::vector<int32_t> handles;
    {
        EditScope scope(kLabel, page);
        handles = Create(copies, ActivePage(page), offset, As::Moved);
        if (handles.empty()) return scope.Cancel(), false;
        RecordCreation(kLabel, page, handles);
    }
    DeleteAnnots(kLabel, PageOfAll(shapes), copies.heads);
    HoldShapesOf(handles);
    return true;
}

void RememberClick(int x, int y) {
    if (IsToolActive() && Controller().toolKind != ToolKind::SelectAnnot) return;
    if (const std::optional<PageView> view = ViewAtPoint(x, y)) *lastClick = {IdOfPage(view->page), view->ToPage(x, y)};
}

void EmptyAnnotClipboard() {
    clipboard = {{}, PicturesCopied(), ClipboardChanges(), {}};
}

}  // namespace rireriredor::tools
