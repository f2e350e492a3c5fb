#include "app/tools/controller/controller.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "app/annotwriters/document/read_shape.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/package.h"
#include "app/shell/services/comments.h"
#include "app/tools/controller/trace.h"
#include "app/tools/editing/preview.h"
#include "app/tools/format/panel_window.h"
#include "app/tools/gestures/drawing.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/images/page_images.h"
#include "app/tools/selecting/select_tool.h"
#include "app/tools/settings/measure_scale.h"
#include "app/tools/signatures/drawn_signature.h"
#include "app/tools/stamps/stamp_tool.h"
#include "engine/api/annotations.h"

namespace rireriredor::tools {
namespace {

constexpr size_t kRememberedPages = 8;

// The shapes of the pages last looked at. Choosing the cursor needs them at every move of the mouse.
PerDocument<std::map<int32_t, std::vector<Created>>> shapesRead;

void GiveTextToolItsBorder(ToolKind kind) {
    ToolStyle& style = CurrentToolStyle();
    const ToolStyle standard;
    const bool hasBorder = kind == ToolKind::Textbox || kind == ToolKind::Callout;
    style.boxBorderColor = hasBorder ? standard.strokeColor : kNoColor;
    style.boxFillColor = standard.boxFillColor;
    style.boxLineWidth = standard.boxLineWidth;
    style.boxLineStyle = standard.boxLineStyle;
}

void LogSelection(const Created* shape) {
    ToolsLog("SelectShape %p tool=%d shape=%d alive=%d", static_cast<const void*>(shape),
             shape ? static_cast<int>(shape->kind) : -1, shape ? static_cast<int>(shape->shape) : -1, shape != nullptr);
}

// False when the annotation was deleted or hidden.
bool ReadAgain(Created& shape) {
    std::optional<Created> now = ReadShape(ActiveDocument(), shape.Handle());
    if (!now || now->hidden) return false;
    shape = std::move(*now);
    return true;
}

// One pen does for all papers. Another tool, which is for one use, waits in the tab where it was chosen.
bool StaysInHand(const ToolController& tools) {
    return tools.toolKind == ToolKind::Pencil || tools.toolKind == ToolKind::Eraser || tools.keepToolSelected;
}

void LeaveDocument() {
    CancelShapeDrag();
    ResetGesture();
    CloseEditor(false);
    ClearShapeSelection();
    ClearImageSelection();
    if (IsToolActive() && !StaysInHand(Controller())) EndTool();
    if (!HasDocument()) CloseStampGallery();
}

void TakeToolAgain(const ToolController& held) {
    ToolController& tools = Controller();
    tools.toolKind = held.toolKind;
    tools.toolCommand = held.toolCommand;
    tools.stampIndex = held.stampIndex;
    tools.stamp = held.stamp;
    tools.signatureIndex = held.signatureIndex;
    if (held.gesture.collectingVertices) tools.gesture = held.gesture;
}

void SelectAgain(const std::vector<Created>& held, uint64_t document) {
    std::vector<Created> shapes;
    for (const Created& shape : held) {
        if (std::optional<Created> again = FindAgain(shape, document)) shapes.push_back(std::move(*again));
    }
    if (!shapes.empty()) SelectShapes(std::move(shapes));
}

}  // namespace

ToolController& Controller() {
    static ToolController controller;
    return controller;
}

void SelectTool(ToolKind kind, int32_t command) {
    ToolController& tools = Controller();
    if (!IsToolActive() && features::IsToolActive()) features::DeselectAll();  // another package has the mouse
    CloseEditor(true);
    KeepSignatures();
    KeepClosedOutline();
    ResetGesture();
    if (!IsMeasureKind(tools.toolKind)) ForgetChosenScale();
    tools.toolKind = kind;
    tools.toolCommand = command;
    if (IsMeasureKind(kind) && HasDocument()) UseScaleOf(CurrentPage());
    if (IsTextKind(kind) && !tools.textShapeChosen) GiveTextToolItsBorder(kind);
    ClearSelection();
    ClearImageSelection();
    features::DropSelection();
    if (ToolUsesFormatPanel(kind)) tools.panelClosedByUser = false;
    ShowFormatPanel(ToolUsesFormatPanel(kind));
    RefreshFormatPanel();
    InvalidateWindow();
}

void PickSavedSignature(int32_t index, int32_t command) {
    Controller().signatureIndex = index;
    SelectTool(ToolKind::FsSignSaved, command);
}

void EndTool() {
    ToolController& tools = Controller();
    KeepClosedOutline();
    ResetGesture();
    CloseEditor(true);
    KeepSignatures();
    tools.toolKind = ToolKind::None;
    tools.toolCommand = 0;
    tools.stampIndex = -1;
    tools.stamp = {};
    if (tools.selected) {
        RefreshFormatPanel();
    } else {
        ShowFormatPanel(false);
    }
    InvalidateWindow();
}

void EndOfUse() {
    if (Controller().keepToolSelected) return ResetGesture();
    EndTool();
}

void ResetGesture() {
    if (std::exchange(Controller().gesture, {}).dragging) LetMouseGo();
    InvalidateDocumentArea();
}

bool IsToolActive() {
    return Controller().toolKind != ToolKind::None;
}

std::function<bool()> ChosenBy(int32_t command) {
    return [command] { return IsToolActive() && Controller().toolCommand == command; };
}

void DeselectAll() {
    ClearImageSelection();
    CloseEditor(true);
    ClearShapeSelection();
    if (IsToolActive()) EndTool();
}

std::optional<Created> FindAgain(const Created& held, uint64_t document) {
    if (document == DocumentSerial()) return ReadShape(ActiveDocument(), held.Handle());
    const auto isHeld = [&, box = ShapeBounds(held)](const Created& shape) {
        const PdfRect now = ShapeBounds(shape);
        return shape.type == held.type && std::hypot(now.x0 - box.x0, now.y0 - box.y0) < 1 &&
               std::hypot(now.x1 - box.x1, now.y1 - box.y1) < 1;
    };
    if (held.page > PageCount()) return std::nullopt;
    const std::vector<Created>& shapes = ShapesOnPage(held.page);
    const auto again = std::ranges::find_if(shapes, isHeld);
    return again == shapes.end() ? std::nullopt : std::optional(*again);
}

std::function<void()> HoldTool() {
    KeepClosedOutline();
    const ToolController& tools = Controller();
    const std::function<void()> typeOn = HoldTyping();
    if (!IsToolActive() && !tools.selected && !typeOn) return nullptr;
    return [held = tools, selected = SelectedShapes(), document = DocumentSerial(), typeOn]() mutable {
        const ToolController& now = Controller();
        if (!held.gesture.HasItsPage()) held.gesture = {};
        const bool hasCorners = held.gesture.collectingVertices, isUnderWay = hasCorners || typeOn;
        const bool isSame = now.toolKind == held.toolKind && now.gesture.collectingVertices == hasCorners;
        if (isUnderWay ? !isSame : !IsToolActive() && !StaysInHand(held)) TakeToolAgain(held);
        if (!now.selected) SelectAgain(selected, document);
        const bool usesPanel = now.selected ? ShapeUsesFormatPanel(*now.selected) : ToolUsesFormatPanel(now.toolKind);
        if (held.panelShown && usesPanel && (!now.panelShown || now.panelAskedFor != held.panelAskedFor)) {
            Controller().panelAskedFor = held.panelAskedFor;
            ShowFormatPanel(true);
            PlaceFormatPanel();
            RefreshFormatPanel();
        }
        if (typeOn) typeOn();
        InvalidateDocumentArea();
    };
}

void SelectShape(Created shape) {
    const bool usesPanel = IsInMultiSelection(shape) || ShapeUsesFormatPanel(shape);
    HoldShape(std::move(shape));
    if (!usesPanel) return;
    ShowFormatPanel(true);
    RefreshFormatPanel();
}

void HoldShape(Created shape) {
    ToolController& tools = Controller();
    LogSelection(&shape);
    if (!IsInMultiSelection(shape)) tools.multiSelection.clear();
    tools.selected = std::move(shape);
    RefreshFormatPanel();
    InvalidateDocumentArea();
}

void SelectShapes(std::vector<Created> shapes) {
    if (shapes.empty()) return ClearShapeSelection();
    Created first = shapes.front();
    if (shapes.size() == 1) shapes.clear();
    Controller().multiSelection = std::move(shapes);
    SelectShape(std::move(first));
}

void HoldShapesOf(const std::vector<int32_t>& annotations) {
    std::vector<Created> shapes;
    for (const int32_t handle : annotations) {
        tavro::TAnnotationInfo info;
        if (!tavro::pdfGetAnnotInfo(ActiveDocument(), handle, &info) || !info.page) continue;
        const std::vector<Created>& all = ShapesOnPage(info.page);
        const auto found =
            std::ranges::find_if(all, [&](const Created& shape) { return std::ranges::count(shape.handles, handle); });
        if (found != all.end() && !std::ranges::count(shapes, found->Handle(), &Created::Handle))
            shapes.push_back(*found);
    }
    if (shapes.empty()) return ClearShapeSelection();
    const Created last = shapes.back();
    if (shapes.size() == 1) shapes.clear();
    Controller().multiSelection = std::move(shapes);
    HoldShape(last);
}

void ClearShapeSelection() {
    ToolController& tools = Controller();
    tools.multiSelection.clear();
    if (!tools.selected) return;
    LogSelection(nullptr);
    comments::FollowSelection(0);
    tools.selected.reset();
    CancelShapeDrag();
    EndPreview();  // the opacity slider may be held
    if (!ToolUsesFormatPanel(tools.toolKind)) ShowFormatPanel(false);
    RefreshFormatPanel();
    InvalidateDocumentArea();
}

bool IsSelected(const Created& shape) {
    return Controller().selected && Controller().selected->Handle() == shape.Handle();
}

bool IsInMultiSelection(const Created& shape) {
    return std::ranges::count(Controller().multiSelection, shape.Handle(), &Created::Handle) > 0;
}

std::vector<Created> SelectedShapes() {
    const ToolController& tools = Controller();
    return tools.multiSelection.empty() && tools.selected ? std::vector{*tools.selected} : tools.multiSelection;
}

bool ShapeUsesFormatPanel(const Created& shape) {
    return shape.kind != ToolKind::None;
}

const std::vector<Created>& ShapesOnPage(int32_t page) {
    if (!shapesRead->contains(page)) {
        if (shapesRead->size() >= kRememberedPages) shapesRead->clear();
        std::vector<Created> shapes = ReadPageShapes(AnnotPage(ActiveDocument(), page));
        std::erase_if(shapes, [](const Created& shape) { return shape.hidden; });
        shapesRead->emplace(page, std::move(shapes));
    }
    return shapesRead->at(page);
}

bool AreShapesAtHand(int32_t page) {
    return shapesRead->contains(page) || !HasPendingPages(ActiveDocument());
}

void SyncShapesWithDocument() {
    static DocumentWatch watch;
    ToolController& tools = Controller();
    shapesRead->clear();
    if (watch.Changed()) return LeaveDocument();
    if (!tools.selected) return;
    std::vector<Created> members;
    for (Created& member : tools.multiSelection) {
        if (ReadAgain(member)) members.push_back(std::move(member));
    }
    if (!ReadAgain(*tools.selected)) return SelectShapes(std::move(members));
    tools.multiSelection = std::move(members);
    RefreshFormatPanel();
    InvalidateDocumentArea();
}

}  // namespace rireriredor::tools
