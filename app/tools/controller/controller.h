#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "app/annotwriters/records/shape.h"
#include "app/tools/controller/page_view.h"
#include "platform/base/geometry.h"

// Which tool is chosen and what is selected. What is on the pages only the document knows.
namespace rireriredor::tools {

// A drawing gesture, or the marquee of the Select Annotation tool.
struct GestureState {
    bool dragging = false, marquee = false, collectingVertices = false;
    int32_t page = 0;
    PageInUse pageInUse;
    PdfPt dragStart, dragCurrent;
    std::vector<PdfPt> strokePoints;  // of a freehand stroke, or the vertices so far
    uint32_t lastClickTick = 0;
    POINT lastClick;

    bool IsUnderWay() const { return dragging || collectingVertices; }
    void SetPage(int32_t number) { page = number, pageInUse = PageInUse(number); }
    bool HasItsPage() const { return pageInUse.Number() == page; }  // also where pages have come or gone since
};

struct ToolController {
    ToolKind toolKind = ToolKind::None;
    int32_t toolCommand = 0;  // the command that chose the tool
    bool keepToolSelected = false;
    bool textShapeChosen = false;  // the user has chosen a border for text boxes, so the text tools leave it alone
    bool alignmentChosen = false;  // the user has chosen a side for text, so its letters don't decide
    int32_t stampIndex = -1;
    StampSpec stamp;  // what the stamp tools place
    int32_t signatureIndex = -1;
    GestureState gesture;

    // Read anew after every edit: work on copies across one.
    std::optional<Created> selected;
    std::vector<Created> multiSelection;  // with `selected`

    bool panelShown = false, panelClosedByUser = false;
    bool panelAskedFor = false;  // for what is selected: it then also comes where it covers the pages
};

ToolController& Controller();

void SelectTool(ToolKind kind, int32_t command);
void PickSavedSignature(int32_t index, int32_t command);
void EndTool();
void EndOfUse();  // after a shape was made: the tool is put away, unless the user wants it kept
void ResetGesture();
bool IsToolActive();
// The test of a command that is shown as pressed while the tool that it chose is in use.
std::function<bool()> ChosenBy(int32_t command);
void DeselectAll();  // selection and tool
// Holds the tool for HoldWith, with what is half drawn or typed with it, and the selection.
std::function<void()> HoldTool();
// A shape that was read in the document of this serial, as it is now: also after its file was opened anew, where its
// annotations have other handles.
std::optional<Created> FindAgain(const Created& held, uint64_t document);

void SelectShape(Created shape);  // a multi-selection that has it stays
void HoldShape(Created shape);    // selects without opening the format panel, which would move the page under a drag
void SelectShapes(std::vector<Created> shapes);
void HoldShapesOf(const std::vector<int32_t>& annotations);  // the last is the one that a single command means
void ClearShapeSelection();
bool IsSelected(const Created& shape);
bool IsInMultiSelection(const Created& shape);
std::vector<Created> SelectedShapes();
bool ShapeUsesFormatPanel(const Created& shape);

// The visible shapes of a page of the active document, bottom first. Valid until the document changes.
const std::vector<Created>& ShapesOnPage(int32_t page);
bool AreShapesAtHand(int32_t page);  // without reading them out of the file
// Called after an edit, and when another document is shown.
void SyncShapesWithDocument();

}  // namespace rireriredor::tools
