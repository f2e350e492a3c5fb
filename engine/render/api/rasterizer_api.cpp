/*
 * Draws document pages into a bitmap in the caller's memory. CreateRasterizer checks that memory,
 * draws the open page there and hands out a handle that keeps only its address and layout, so the
 * pixels must live as long as the handle is drawn with. pdfRenderPage draws into it again, or
 * without a rasterizer just reports the page's scale and counts. DeleteRasterizer ends the handle
 * but leaves the pixels to the caller.
 */
#include <algorithm>

#include "engine/api/rasterizer.h"
#include "engine/api/render.h"
#include "engine/content/operators/content_ops.h"
#include "engine/document/api/api_frame.h"
#include "engine/render/document_page.h"
#include "engine/render/raster/target_bitmap.h"

namespace tavro {
namespace {

constexpr uint32_t kLargestSide = 65535;
constexpr double kDefaultDpi = 150;

class TavroRasterizer : public LObject {
  public:
    explicit TavroRasterizer(const TargetBitmap& bitmap) : target(bitmap) {}
    TargetBitmap target;
};

// Adds to bytes and goes into arrays: [(ab) -20 (c)] adds 3, as numbers do not count.
void CountText(std::span<const PsrOperand> operands, int32_t& bytes) {
    for (const PsrOperand& operand : operands) {
        if (operand.kind == PsrOperandKind::String) bytes += static_cast<int32_t>(operand.Text().size());
        if (operand.kind == PsrOperandKind::Array) CountText(operand.Items(), bytes);
    }
}

void PageContentStats(const TTavroPdfDoc& doc, int32_t pageIndex, TRasterRenderInfo& info) {
    info.textBytes = info.xobjects = info.paths = 0;
    std::string text;
    GetPageContent(doc, pageIndex, text);
    const std::shared_ptr<const PsrContent> content = ParseContentOps(std::move(text));
    for (const PsrOp& op : content->ops) {
        // Both ranges rest on the order of PsrOperator; an operator added between their ends is
        // counted too.
        if (op.op >= PsrOperator::Stroke && op.op <= PsrOperator::CloseFillStrokeEvenOdd) ++info.paths;
        if (op.op == PsrOperator::XObject || op.op == PsrOperator::InlineImage) ++info.xobjects;
        if (op.op >= PsrOperator::ShowText && op.op <= PsrOperator::NextLineShowSpaced) {
            CountText(op.operands, info.textBytes);
        }
    }
    info.textBytesAgain = info.textBytes;
}

int32_t ChoosePage(const TTavroPdfDoc& doc, Handle page) {
    const auto* chosen = LookupHandle<TTavroPdfPage>(page);
    // The page has to be the very object that this document holds at its index, so a page of
    // another document is passed over.
    if (chosen && doc.PageAt(chosen->Index()) == chosen) return chosen->Index();
    // Without an open page the last one is taken; an empty document gives -1, and RenderPage then
    // finds no page.
    return doc.openPage >= 0 ? doc.openPage : doc.PageCount() - 1;
}

bool RenderPage(const TTavroPdfDoc& doc, Handle page, TavroRasterizer* rasterizer, TRasterRenderInfo& info) {
    const int32_t pageIndex = ChoosePage(doc, page);
    if (!doc.PageAt(pageIndex)) return false;
    const PageGeometry geometry = doc.PageAt(pageIndex)->Geometry();
    double scaleX = kDefaultDpi / 72, scaleY = scaleX;
    if (rasterizer) {
        TargetBitmap& target = rasterizer->target;
        const auto place = [&](const PageGeometry&) {
            RenderOptions options = OptionsForSize(geometry, target.width, target.height);
            // The base matrix works in the page's user space.
            if (info.base.IsInvertible()) {
                const Matrix& shown = geometry.UserToShown();
                // Read from left to right: from the shown page back to user space, through the
                // base matrix, and out again to pixels.
                options.shownToPixels = shown.Inverted() * info.base * shown * options.shownToPixels;
            }
            if (info.flags & kRasterTransparent) options.background = 0;
            options.thinLines = info.flags & kRenderThinLines;
            return options;
        };
        Bitmap picture;
        if (!DrawDocumentPage(doc, pageIndex, {}, place, picture)) return false;
        const IntRect changed{info.left, info.top, info.right, info.bottom};
        // An empty rectangle in info asks for the whole picture.
        target.Put(picture, 0, 0, changed.IsEmpty() ? picture.box : changed);
        scaleX = target.width / geometry.Width();
        scaleY = target.height / geometry.Height();
        if (info.scaleMode <= 2) scaleX = scaleY = std::min(scaleX, scaleY);
    }
    // Turns y over: a page height of 792 at 150 dpi has a scale of 2.083, so y 0 goes to 1650 and
    // y 792 to 0.
    info.pageToPixels = {scaleX, 0, 0, -scaleY, 0, scaleY * geometry.Height()};
    PageContentStats(doc, pageIndex, info);
    return true;
}

}  // namespace

Handle CreateRasterizer(Handle document, void**, void* pixels, uint32_t width, uint32_t height, int32_t stride,
                        int32_t pixelFormat) {
    if (width > kLargestSide || height > kLargestSide) return nullptr;
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) -> Handle {
        TargetBitmap target{static_cast<uint8_t*>(pixels), static_cast<int32_t>(width), static_cast<int32_t>(height),
                            stride, pixelFormat};
        if (!target.IsUsable()) return nullptr;
        Bitmap picture({0, 0, target.width, target.height}, 0xFFFFFFFF);
        const auto place = [&](const PageGeometry& page) { return OptionsForSize(page, target.width, target.height); };
        DrawDocumentPage(doc, std::max(doc.openPage, 0), {}, place, picture);
        target.Put(picture, 0, 0);
        return HandleRegistry::Register(new TavroRasterizer(target));
    });
}

void DeleteRasterizer(Handle* rasterizer) {
    if (!rasterizer) return;
    auto* found = LookupHandle<TavroRasterizer>(std::exchange(*rasterizer, nullptr));
    // The caller's handle is already null here, and only the call that unregisters the object
    // deletes it.
    if (found && HandleRegistry::Unregister(found)) delete found;
}

int32_t pdfRenderPage(Handle document, Handle page, Handle rasterizer, TRasterRenderInfo* info) {
    // A caller built with another layout of the structure is turned away before anything is
    // written.
    if (!info || info->structSize != sizeof(TRasterRenderInfo)) return 0;
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        return RenderPage(doc, page, LookupHandle<TavroRasterizer>(rasterizer), *info);
    });
}

}  // namespace tavro
