#include "app/tools/signatures/drawn_signature.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "app/annotwriters/document/annot_page.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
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

struct Signature {
    Created shape;
    bool isThere = true;  // not undone
};
std::shared_ptr<Signature> drawn;  // null when there is none
std::vector<std::shared_ptr<Signature>> finished;
Timer pause;  // after its last stroke

void GoOn(const std::shared_ptr<Signature>& signature) {
    std::erase(finished, signature);
    drawn = signature;
    pause.Start(kPause, [] { FinishSignature(); });
}

void Begin(int32_t page, const std::vector<PdfPt>& points) {
    const auto signature = std::make_shared<Signature>(Signature{NewShapeOn(ToolKind::FsSignDraw, page)});
    Created& shape = signature->shape;
    shape.points = points;
    shape.strokeSizes = {points.size()};
    const std::u16string label = ToolKindName(shape.kind);
    const UndoStep step(label);
    const std::optional<Created> made = CreateShape(label, shape);
    if (!made) return;
    shape.handles = made->handles;
    const auto tell = [signature](bool isThere) {
        return [=] {
            signature->isThere = isThere;
            return true;
        };
    };
    PushUndo({label, tell(false), tell(true), page});
    GoOn(signature);
}

// The signature with other strokes, to which more can be added.
bool Redraw(const std::shared_ptr<Signature>& signature, const Created& shape) {
    const AnnotPage page = ActivePage(shape.page);
    std::vector<std::vector<float>> strokes;
    for (const std::span<const PdfPt> stroke : shape.Strokes()) strokes.push_back(page.ToUser(stroke));
    if (!tavro::pdfSetInkStrokes(page.document, shape.Handle(), strokes)) return false;
    signature->shape = shape;
    if (Controller().toolKind == ToolKind::FsSignDraw) GoOn(signature);
    return true;
}

void Add(const std::vector<PdfPt>& points) {
    const Created before = drawn->shape;
    Created after = before;
    after.points.insert(after.points.end(), points.begin(), points.end());
    after.strokeSizes.push_back(points.size());
    const std::u16string label = ToolKindName(after.kind);
    EditScope scope(label, after.page);
    if (!scope.IsOpen() || !Redraw(drawn, after)) return scope.Cancel();
    PaintUntilPageHolds(after.page, after.handles);
    PushUndo({label, [=, signature = drawn] { return Redraw(signature, before); },
              [=, signature = drawn] { return Redraw(signature, after); }, after.page});
}

// Where a dot may belong to a name that was written a while ago.
bool IsAtSignature(int32_t page, PdfPt point) {
    return std::ranges::any_of(finished, [&](const std::shared_ptr<Signature>& signature) {
        const PdfRect box = ShapeBounds(signature->shape);
        return signature->isThere && signature->shape.page == page && Grown(box, box.Height()).Contains(point);
    });
}

}  // namespace

void HoldSignature() {
    pause.Stop();
}

void AddSignatureStroke(int32_t page, const std::vector<PdfPt>& points) {
    if (drawn && page != drawn->shape.page) FinishSignature();
    const bool isDot = points.size() == 2 && points[0] == points[1];
    if (!drawn && isDot && !IsAtSignature(page, points[0])) return;  // a click writes nothing
    drawn ? Add(points) : Begin(page, points);
}

std::function<void()> HoldStrokes() {
    if (!drawn) return nullptr;
    return [held = drawn, document = DocumentSerial()] {
        const std::optional<Created> again = drawn ? std::nullopt : FindAgain(held->shape, document);
        if (!again) return;
        held->shape.handles = again->handles;
        GoOn(held);
    };
}

bool FinishSignature() {
    pause.Stop();
    if (drawn) finished.push_back(drawn);
    return std::exchange(drawn, nullptr) != nullptr;
}

void KeepSignatures() {
    FinishSignature();
    for (const auto& signature : std::exchange(finished, {})) {
        const Created& shape = signature->shape;
        if (signature->isThere) AddFsSignature(SignatureKind::Drawn, {}, shape.points, shape.strokeSizes);
    }
}

}  // namespace rireriredor::tools
