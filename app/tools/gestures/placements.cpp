/*
 * Turns a finished click, stroke or text selection into new annotations on a page. The usual path
 * builds a Created from the current tool style, scales and places it for the page and view, moves
 * it onto the page where needed, and hands it to CreateShape. The Place functions then call
 * EndOfUse once the shape has been tried, while ink and text markup leave that call out. Image
 * signatures go on to the stamp tool, drawn signature strokes are gathered elsewhere, and replaced
 * text waits for its inline editor before anything is created.
 */
#include "app/tools/gestures/placements.h"

#include <algorithm>
#include <map>

#include "app/annotwriters/geometry/plane.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/package.h"
#include "app/shell/services/comments.h"
#include "app/shell/shown_names.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/controller/trace.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/settings/tool_settings.h"
#include "app/tools/signatures/drawn_signature.h"
#include "app/tools/stamps/stamp_tool.h"
#include "engine/api/annotation_codes.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

constexpr double kSmallestMark = 4, kSignatureSize = 150;

std::optional<Created> Create(const Created& shape) {
    return CreateShape(ToolKindName(shape.kind), shape);
}

Created InBox(ToolKind kind, int32_t page, const PdfRect& box) {
    Created shape = NewShape(kind, page, CurrentToolStyle());
    shape.rects = {box};
    return shape;
}

// The last two corners change places, because a TextQuad takes them in another order than the
// selection gives them. A line without a quad falls back to its upright box.
TextQuad QuadOf(const SelectionRect& line, const AnnotPage& page) {
    if (!line.quad) return QuadOfBox(page.fromUser.Apply(line.Box()));
    const std::vector<PdfPt> corners = page.FromUser(line.quad->points);
    return {corners[0], corners[1], corners[3], corners[2]};
}

// A saved signature, scaled to the usual size, with its lower left corner on the point.
Created DrawnSignature(int32_t page, PdfPt point, const FsSignature& saved) {
    const PdfRect drawn = BoundsOf(saved.points);
    const double usual = UsualScaleOn(page);
    // The longer side decides, so proportions stay: a drawing of 300 by 100 at usual scale 1 gets
    // 0.5 and becomes 150 by 50. The floor of 1.0 keeps a single dot from dividing by zero.
    const double scale = usual * kSignatureSize / std::max({drawn.Width(), drawn.Height(), 1.0});
    Created shape = NewShape(ToolKind::FsSignSaved, page, CurrentToolStyle());
    // The pen width follows the page's scale only, not how large the signature was once drawn.
    shape.style.fsLineWidth *= usual;
    shape.strokeSizes = saved.strokeSizes;
    // With x0 = 10, scale 0.5 and point.x = 100 the shift is 95, so the left edge lands on 0.5 *
    // 10 + 95 = 100. Turning about that same point leaves the corner where it is.
    const tavro::Matrix place =
        tavro::Matrix{scale, 0, 0, scale, point.x - scale * drawn.x0, point.y - scale * drawn.y0} *
        RotationAbout(point, ViewRotation());
    for (const PdfPt& p : saved.points) shape.points.push_back(place.Apply(p));
    return shape;
}

// A file that lies open with changes is attached as its tab shows it. Nothing when that could not be written.
std::optional<std::u16string> PathToAttach(const std::u16string& path, const base::TemporaryFolder& folder) {
    int32_t index = -1;
    for (const TabInfo& tab : Tabs()) {
        // Counted before the tab is skipped, so that the index stays the tab's position for
        // WriteTabCopy.
        ++index;
        if (!tab.dirty || !SameFile(tab.path, path)) continue;
        const std::u16string copy = InFolder(base::DecodePath(folder.Path()), FileNameOfPath(path));
        std::u16string error;
        if (WriteTabCopy(index, copy, &error)) return copy;
        Warn(u"The file could not be attached.\n" + error, u"Attach File");
        // The user has been told here, so the caller gives up without another message.
        return {};
    }
    return path;
}

}  // namespace

void PlaceNote(int32_t page, PdfPt point) {
    Created icon = InBox(ToolKind::Note, page, NoteBox(point, UsualScaleOn(page)));
    KeepOnPage(icon, ActivePage(page).bounds);
    const std::optional<Created> note = Create(icon);
    if (note) SelectShape(*note);
    // Runs even when the note could not be made; the note's comment opens only after it.
    EndOfUse();
    if (note) comments::ShowNewNote(note->Handle());
}

void PlaceAttachment(int32_t page, PdfPt point) {
    const std::optional<std::u16string> path =
        ChooseOpenFile({.title = u"Attach a file", .types = {{u"All files (*.*)", u"*.*"}}});
    // Has to outlive the reading below, since the file read may be a copy inside this folder.
    const base::TemporaryFolder folder;
    const std::optional<std::u16string> file = path ? PathToAttach(*path, folder) : path;
    if (!file) return;
    std::u16string problem;
    std::optional<std::string> bytes = ReadForeignFile(*file, problem);
    if (!bytes) {
        if (!problem.empty()) Warn(u"Could not attach " + ShownPath(*path) + u"\n\n" + problem, u"Attach File");
        return;
    }
    Created shape =
        InBox(ToolKind::FileAttachment, page, AttachmentBox(point, CurrentToolStyle().attachIcon, UsualScaleOn(page)));
    KeepOnPage(shape, ActivePage(page).bounds);
    shape.attachmentName = base::DecodeUtf8(base::FileName(base::EncodeUtf8(*path)));
    // Shared and constant, so copies of the shape need not copy the file's bytes.
    shape.attachment = std::make_shared<const std::string>(std::move(*bytes));
    Create(shape);
    EndOfUse();
}

void PlaceFsMark(ToolKind kind, int32_t page, PdfPt point) {
    const double scale = UsualScaleOn(page), size = scale * std::max(CurrentToolStyle().fsSize, kSmallestMark);
    Created mark = NewShape(kind, page, CurrentToolStyle());
    mark.style.rotation = ViewRotation();
    // An empty box at the click, grown by half the size on each side, which centres the mark on
    // the point.
    mark.rects = {Grown(NormalizedBox(point, point), size / 2)};
    RebuildFsMark(mark);
    // Scaled only now, so RebuildFsMark works with the unscaled width.
    mark.style.fsLineWidth *= scale;
    Create(mark);
    EndOfUse();
}

void PlaceSavedSignature(int32_t page, PdfPt point) {
    const ToolController& tools = Controller();
    const std::vector<FsSignature> saved = LoadFsSignatures();
    // The list is loaded anew for each placement, so the chosen index may be past its end. A
    // negative index becomes a huge number in the cast and is caught as well.
    if (static_cast<size_t>(tools.signatureIndex) >= saved.size()) {
        Warn(u"That saved signature is gone.", u"Signature");
        return EndTool();
    }
    const FsSignature& signature = saved[static_cast<size_t>(tools.signatureIndex)];
    if (signature.kind == SignatureKind::Image) {
        SelectImageStamp(signature.text, tools.toolCommand);
        // The controller is held by reference, so the stamp is read after SelectImageStamp has
        // run.
        return PlaceStamp(page, StampBoxAt(page, tools.stamp, point));
    }
    Created shape = signature.kind == SignatureKind::Typed ? TypedSignature(page, point, signature.text)
                                                           : DrawnSignature(page, point, signature);
    KeepOnPage(shape, ActivePage(page).bounds);
    Create(shape);
    EndOfUse();
}

void FinishInk(ToolKind kind, int32_t page, std::vector<PdfPt> points) {
    ToolsLog("FinishInk page=%d points=%zu", page, points.size());
    if (points.size() == 1) points.push_back(points[0]);  // a dot
    // A stroke of a signature still being drawn; no shape is created from it here.
    if (kind == ToolKind::FsSignDraw) return AddSignatureStroke(page, points);
    Created shape = NewShapeOn(kind, page);
    shape.points = points;
    Create(shape);
}

bool MarkLines(ToolKind kind, std::span<const SelectionRect> lines) {
    // Lives until the function returns, so the markups of several pages are undone together.
    const UndoStep together(ToolKindName(kind));
    std::map<int32_t, std::vector<SelectionRect>> linesOfPage;
    for (const SelectionRect& line : lines) linesOfPage[line.page].push_back(line);
    // The map is sorted by page number, so its last key is the last page the loop reaches.
    const int32_t last = linesOfPage.empty() ? 0 : linesOfPage.rbegin()->first;
    std::vector<Created> struckBefore;
    for (const auto& [number, marked] : linesOfPage) {
        const AnnotPage page = ActivePage(number);
        std::vector<TextQuad> quads;
        for (const SelectionRect& line : marked) quads.push_back(QuadOf(line, page));
        if (kind == ToolKind::ReplaceText && number == last) {
            // For a replacement on pages 3 to 5, pages 3 and 4 have been collected as strikeouts
            // and page 5 opens the editor. The strikeouts travel with it and are made only when
            // the typed text is.
            BeginReplaceText(number, quads, std::move(struckBefore));
            return true;
        }
        const bool isStruck = kind == ToolKind::ReplaceText;
        Created shape = NewShape(isStruck ? ToolKind::Strikeout : kind, number, CurrentToolStyle());
        SetMarkupLines(shape, quads);
        if (isStruck) {
            struckBefore.push_back(std::move(shape));
        } else if (!Create(shape)) {
            return false;
        }
    }
    return !linesOfPage.empty();
}

bool MarkSelectedText(Markup markup, std::span<const SelectionRect> lines) {
    // Indexed by the number of the Markup value, so this order must match that enum.
    constexpr ToolKind kKinds[] = {ToolKind::Highlight, ToolKind::Underline, ToolKind::Strikeout, ToolKind::Squiggly};
    return MarkLines(kKinds[static_cast<size_t>(markup)], lines);
}

}  // namespace rireriredor::tools
