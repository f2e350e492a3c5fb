/*
 * Joins the annotation tools to the shell: Hooks returns a table of functions for the start,
 * changes of the document, layout, painting, input and the end. Init must run on fresh state, as
 * it first empties the controller and the current style and then fills them from the settings. It
 * also offers functions through named slots, by which other code reaches the selection, the text
 * boxes and the drawing under way. Commands toggle tools through ToggleTool, which works on the
 * state in Controller(). Whatever is half done is settled by FinishInput, or by SetInputAside,
 * which builds on it.
 */
#include "app/tools/hooks.h"

#include <algorithm>

#include "app/chrome/command_names.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/package.h"
#include "app/shell/services/forms.h"
#include "app/shell/services/tools.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/settings.h"
#include "app/tools/attachments/document_trust.h"
#include "app/tools/clipboard/cut_paste.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/trace.h"
#include "app/tools/editing/preview.h"
#include "app/tools/format/panel_window.h"
#include "app/tools/gestures/drawing.h"
#include "app/tools/gestures/input.h"
#include "app/tools/gestures/placements.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/images/page_images.h"
#include "app/tools/painting/overlay.h"
#include "app/tools/selecting/cursors.h"
#include "app/tools/selecting/select_tool.h"
#include "app/tools/settings/tool_settings.h"
#include "app/tools/signatures/drawn_signature.h"
#include "app/tools/signatures/fill_sign.h"
#include "app/tools/stamps/stamp_tool.h"

namespace rireriredor::tools {
namespace {

// Init reads the setting by this name and ToggleKeepSelected writes it, so another name would lose
// the choice that users have stored.
constexpr char16_t kKeepSelectedSetting[] = u"ToolsKeepSelected";

// Commands makes one command of each row, which calls ToggleTool with the row's two values. The
// select tool is not among them, because its command also deals with the hand mode and is offered
// without the HasDocument condition.
constexpr struct {
    int32_t command;
    ToolKind kind;
} kToolCommands[] = {{cmd::kToolTypewriter, ToolKind::Typewriter},
                     {cmd::kToolTextbox, ToolKind::Textbox},
                     {cmd::kToolCallout, ToolKind::Callout},
                     {cmd::kToolAddText, ToolKind::AddText},
                     {cmd::kToolHighlight, ToolKind::Highlight},
                     {cmd::kToolUnderline, ToolKind::Underline},
                     {cmd::kToolStrikeout, ToolKind::Strikeout},
                     {cmd::kToolSquiggly, ToolKind::Squiggly},
                     {cmd::kToolAreaHighlight, ToolKind::AreaHighlight},
                     {cmd::kToolReplaceText, ToolKind::ReplaceText},
                     {cmd::kToolInsertText, ToolKind::InsertText},
                     {cmd::kToolNote, ToolKind::Note},
                     {cmd::kToolFileAttach, ToolKind::FileAttachment},
                     {cmd::kToolRectangle, ToolKind::Rectangle},
                     {cmd::kToolOval, ToolKind::Oval},
                     {cmd::kToolPolygon, ToolKind::Polygon},
                     {cmd::kToolCloud, ToolKind::Cloud},
                     {cmd::kToolArrow, ToolKind::Arrow},
                     {cmd::kToolLine, ToolKind::Line},
                     {cmd::kToolPolyLine, ToolKind::PolyLine},
                     {cmd::kToolArc, ToolKind::Arc},
                     {cmd::kToolPencil, ToolKind::Pencil},
                     {cmd::kToolEraser, ToolKind::Eraser},
                     {cmd::kToolDistance, ToolKind::Distance},
                     {cmd::kToolPerimeter, ToolKind::Perimeter},
                     {cmd::kToolAreaPolygon, ToolKind::AreaPolygon},
                     {cmd::kToolAreaCircle, ToolKind::AreaCircle},
                     {cmd::kFillText, ToolKind::FsText},
                     {cmd::kFillCheck, ToolKind::FsCheck},
                     {cmd::kFillCross, ToolKind::FsCross},
                     {cmd::kFillDot, ToolKind::FsDot},
                     {cmd::kFillLine, ToolKind::FsLine},
                     {cmd::kFillRect, ToolKind::FsRect},
                     {cmd::kFillRoundrect, ToolKind::FsRoundRect},
                     {cmd::kFillSignDraw, ToolKind::FsSignDraw},
                     {cmd::kFillSignType, ToolKind::FsSignType}};

// Marks the text that is selected, where some of it is seen.
bool MarkSelection(ToolKind kind) {
    // False lets ToggleTool go on to choose the tool; true means that the command has been used up
    // on the text.
    if (!MarksText(kind) || !HasTextSelection()) return false;
    const std::vector<SelectionRect> lines = SelectionTextRects();
    const auto isSeen = [](const SelectionRect& line) { return IsInView(line.page, line.Box()); };
    // One line in view is enough, and then the whole selection is marked: of ten lines with two in
    // view, all ten are passed on. A selection wholly out of view is left alone, and the command
    // chooses the tool instead.
    if (std::ranges::none_of(lines, isSeen)) return false;
    // If MarkLines refuses, the selection stays, but the answer is still true, so the tool is not
    // chosen either.
    if (MarkLines(kind, lines)) ClearSelection();
    return true;
}

// The order decides what a command means: first it marks selected text, then it ends the tool if
// that is the current one, and only then it chooses the tool. With text selected in view,
// Highlight marks it and the current tool stays as it was.
void ToggleTool(ToolKind kind, int32_t command) {
    if (MarkSelection(kind)) return;
    CloseEditor(true);  // with its text the tool has done its work, and is chosen for the next one
    // The current tool is looked up only after the editor has closed, so whatever the closing did
    // to it counts here.
    if (Controller().toolKind == kind) return EndTool();
    SelectTool(kind, command);
    if (kind == ToolKind::FileAttachment) forms::SayInPassing(u"Click on the page where the file is to be attached.");
}

void ToggleSelectTool() {
    // The hand mode is left only on the way into the select tool. When that tool is current, the
    // command just ends it.
    if (Controller().toolKind != ToolKind::SelectAnnot) SetHandMode(false);
    ToggleTool(ToolKind::SelectAnnot, cmd::kToolSelectAnnot);
}

void ToggleKeepSelected() {
    // The new value goes into both, so the setting and the log agree with the state.
    const bool keep = Controller().keepToolSelected = !Controller().keepToolSelected;
    WriteSettingBool(kKeepSelectedSetting, keep);
    ToolsLog("KeepToolSelected -> %d", keep);
    InvalidateWindow();
}

std::vector<PackageCommand> Commands() {
    std::vector<PackageCommand> commands = {
        {cmd::kToolKeepSelected, ToggleKeepSelected, Always, [] { return Controller().keepToolSelected; }},
        {cmd::kToolSelectAnnot, ToggleSelectTool, Always, ChosenBy(cmd::kToolSelectAnnot)},
    };
    for (const auto& tool : kToolCommands) {
        // The row is copied into the function, which runs long after this loop.
        commands.push_back(
            {tool.command, [tool] { ToggleTool(tool.kind, tool.command); }, HasDocument, ChosenBy(tool.command)});
    }
    // The list holds the vectors until the loop ends, so begin and end belong to the same one.
    // Calling StampCommands twice within insert would give iterators of two different vectors.
    for (const std::vector<PackageCommand>& more : {StampCommands(), FillSignCommands(), CutPasteCommands()})
        commands.insert(commands.end(), more.begin(), more.end());
    return commands;
}

void Init() {
    // The state is emptied before anything is read into it; done later, this would wipe the stored
    // choice again.
    Controller() = {};
    CurrentToolStyle() = {};
    Controller().keepToolSelected = ReadSettingBool(kKeepSelectedSetting, false);
    LoadToolSettings();
    HoldWith(HoldTool);
    HoldWith(HoldStrokes);
    HoldWith(HoldDrag);
    // Set after LoadToolSettings, so that nothing loaded there can replace the author's name.
    CurrentToolStyle().author = AuthorName();
    MarkupTextSelection.Offer(MarkSelectedText);
    // A shape can have several handles, so the list can be longer than the selection: shapes with
    // one and three handles give four.
    SelectedShapeHandles.Offer([] {
        std::vector<int32_t> handles;
        for (const Created& shape : SelectedShapes())
            handles.insert(handles.end(), shape.handles.begin(), shape.handles.end());
        return handles;
    });
    SelectAnnotations.Offer(HoldShapesOf);
    ChangeTextOf.Offer(ChangeText);
    IsDrawing.Offer([] { return Controller().gesture.IsUnderWay(); });
    TakeBackCorner.Offer(TakeBackLastCorner);
    HasClosedOutline.Offer(IsOutlineClosed);
    OfferCopying();
    KeepTrust.Offer(TrustBeyondSave);
    // Zero stands for no selected shape.
    SelectedShapeHandle.Offer([] { return Controller().selected ? Controller().selected->NoteHandle() : 0; });
}

// Runs also when the last document has gone, hence the questions about HasDocument. A gesture is
// reset only when its page is missing, so one whose page is still there survives a change.
void OnDocChanged() {
    ForgetPageImages();
    SyncShapesWithDocument();
    if (HasDocument() && !Controller().gesture.HasItsPage()) ResetGesture();
    // While another document is on its way, the selection is not touched here.
    if (!HasDocument() && !IsAnotherDocumentComing()) DeselectAll();
}

bool OnMouse(const MouseInput& mouse) {
    // Remembered before the tools see the press, whether or not they take it.
    if (mouse.action == MouseAction::Press && HasDocument()) RememberClick(mouse.at.x, mouse.at.y);
    return OnToolMouse(mouse);
}

void OnLayout() {
    // The window is laid out at the start and after the preferences have changed.
    CurrentToolStyle().author = AuthorName();
    // The panel settles its band at the side first, and the editor is put on its shape after that.
    PlaceFormatPanel();
    KeepEditorOnShape();
}

// Before saving, undoing or showing another tab, nothing stays half done.
bool FinishInput() {
    // Typed text is committed, whereas a drag is cancelled. The answer is true even when nothing
    // was open.
    CloseEditor(true);
    FinishSignature();
    CancelShapeDrag();
    EndPreview();
    return true;
}

// What is half drawn waits in its tab, which does not close without a question.
void SetInputAside() {
    // Only a shape whose corners are being collected is kept this way; an open text is committed
    // by FinishInput.
    if (Controller().gesture.collectingVertices) KeepHalfTyped();
    FinishInput();
}

// Unlike FinishInput, this closes the editor without committing, so no shape is made while the
// window goes away.
void OnDestroy() {
    KeepSignatures();
    CloseStampGallery();
    CloseEditor(false);
    DestroyFormatPanel();
    EmptyAnnotClipboard();
}

}  // namespace

// The fields have to stay in the order in which FeatureHooks declares them, as C++ demands of
// designated initializers.
FeatureHooks Hooks() {
    return {.name = "tools",
            .commands = Commands(),
            .init = Init,
            .onDocChanged = OnDocChanged,
            .onLayout = OnLayout,
            .onThemeChanged = RepaintFormatPanel,
            .paintOverlay = PaintOverlay,
            .onDestroy = OnDestroy,
            .onKey = OnToolKey,
            .onMouse = OnMouse,
            .cursorAt = CursorAt,
            .showSelectionMenu = ShowMenuOfSelected,
            .onCaptureLost = OnToolCaptureLost,
            .isTyping = IsEditorOpen,
            .commitTyping = FinishInput,
            .setTypingAside = SetInputAside,
            .isToolActive = IsToolActive,
            .deselectAll = DeselectAll,
            .dropSelection = ClearShapeSelection};
}

}  // namespace rireriredor::tools
