#include "app/tools/signatures/drawn_signature.h"

#include <memory>
#include <utility>

#include "app/annotwriters/document/annot_page.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/editing/preview.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/settings/tool_settings.h"
#include "engine/api/annotation_details.h"

namespace rireriredor::tools {
namespace {

constexpr uint32_t kPause = 2500;  // milliseconds, enough to begin the second name

Created drawn;              // without handles when there is none
std::weak_ptr<int> isHeld;  // it goes on after a save or a change to another tab
Timer pause;                // after its last stroke

void FinishAfterPause() {
    pause.Start(kPause, [] {
        if (FinishSignature()) EndOfUse();
    });
}

// Undo takes the annotation away with all its strokes, so that only the first one is a step.
bool AddToAnnotation() {
    const AnnotPage page = ActivePage(drawn.page);
    std::vector<std::vector<float>> strokes;
    for (const std::span<const PdfPt> stroke : drawn.Strokes()) strokes.push_back(page.ToUser(stroke));
    EditScope scope(ToolKindName(drawn.kind), drawn.page);
    const bool added = scope.IsOpen() && tavro::pdfSetInkStrokes(page.document, drawn.Handle(), strokes);
    added ? LeaveToLastStep() : scope.Cancel();
    PaintUntilPageHolds(drawn.page, drawn.handles);
    return added;
}

}  // namespace

void HoldSignature() {
    pause.Stop();
}

void AddSignatureStroke(int32_t page, const std::vector<PdfPt>& points) {
    if (page != drawn.page) FinishSignature();
    if (drawn.handles.empty()) drawn = NewShapeOn(ToolKind::FsSignDraw, page);
    drawn.points.insert(drawn.points.end(), points.begin(), points.end());
    drawn.strokeSizes.push_back(points.size());
    if (drawn.handles.empty()) {
        const std::optional<Created> made = CreateShape(ToolKindName(drawn.kind), drawn);
        if (!made) return static_cast<void>(drawn = {});
        drawn.handles = made->handles;
    } else if (!AddToAnnotation()) {
        return;
    }
    FinishAfterPause();
}

std::function<void()> HoldStrokes() {
    if (drawn.handles.empty()) return nullptr;
    const auto holder = std::make_shared<int>();
    isHeld = holder;
    return [held = drawn, document = DocumentSerial(), holder] {
        isHeld.reset();
        const std::optional<Created> again = drawn.handles.empty() ? FindAgain(held, document) : std::nullopt;
        if (!again) return;
        drawn = held;
        drawn.handles = again->handles;
        FinishAfterPause();
    };
}

bool FinishSignature() {
    pause.Stop();
    const Created signature = std::exchange(drawn, {});
    if (signature.handles.empty()) return false;
    if (isHeld.expired()) AddFsSignature(SignatureKind::Drawn, {}, signature.points, signature.strokeSizes);
    return true;
}

}  // namespace rireriredor::tools
