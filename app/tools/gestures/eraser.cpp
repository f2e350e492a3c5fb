/*
 * Takes whole pen strokes out of the ink annotations of one page as the pointer passes over them.
 * BeginErasing has to come first: it reads the page's ink into a working copy and starts a new
 * undo record, then erases at the press itself. Each EraseAlong searches the copy, changes the
 * document and the copy alike, and pushes an undo entry. The entries of one gesture share the
 * record and its series number.
 */
#include "app/tools/gestures/eraser.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <ranges>

#include "app/annotwriters/geometry/plane.h"
#include "app/shell/package.h"
#include "app/shell/settings/preferences.h"
#include "app/tools/controller/page_view.h"
#include "engine/api/annotations.h"

namespace rireriredor::tools {
namespace {

struct InkAnnot {
    int32_t handle;
    double width;
    std::vector<std::vector<PdfPt>> strokes;
    PdfRect bounds;
};

// What one movement of the eraser has done, for undo.
struct Erased {
    // The first snapshot is taken once, before the first stroke goes; the second is renewed after
    // each partial removal. An annotation that is gone has no use for the second, as redo deletes
    // it.
    struct State {
        tavro::AnnotSnapshot before, after;
        bool isGone = false;
    };
    std::map<int32_t, State> annots;  // by their handles

    bool PutBack() const {
        bool succeeded = true;
        for (const auto& [handle, state] : annots | std::views::reverse) {
            // The annotation has to exist again before its snapshot can be applied. The snapshot
            // is needed even then, because earlier movements may have taken strokes before the
            // last ones went. A failure doesn't stop the rest from being put back.
            if (state.isGone) succeeded &= tavro::pdfRestoreAnnot(ActiveDocument(), handle) != 0;
            succeeded &= tavro::pdfRestoreAnnotSnapshot(ActiveDocument(), state.before) != 0;
        }
        return succeeded;
    }
    bool TakeAgain() const {
        bool succeeded = true;
        for (const auto& [handle, state] : annots) {
            succeeded &= state.isGone ? tavro::pdfDeleteAnnot(ActiveDocument(), handle) != 0
                                      : tavro::pdfRestoreAnnotSnapshot(ActiveDocument(), state.after) != 0;
        }
        return succeeded;
    }
};

struct Erasing {
    int32_t page = 0;
    std::vector<InkAnnot> ink;
    uint64_t series = 0;
    std::shared_ptr<Erased> erased;
};
PerDocument<Erasing> erasing;

std::vector<InkAnnot> InkOfPage(const AnnotPage& page) {
    std::vector<InkAnnot> ink;
    for (const int32_t handle : tavro::pdfGetPageAnnots(page.document, page.number)) {
        tavro::TAnnotationInfo info;
        if (tavro::pdfGetAnnotType(page.document, handle) != tavro::kTypeInk ||
            !tavro::pdfGetAnnotInfo(page.document, handle, &info) || WhyUntouchable(info))
            continue;
        InkAnnot& annot = ink.emplace_back(InkAnnot{handle, info.borderWidth, {}, {}});
        // Every stroke is copied, in order, so an index here is also the index in the annotation.
        // TakeStrokes depends on that.
        for (const std::vector<float>& stroke : info.strokes) annot.strokes.push_back(page.FromUser(stroke));
        annot.bounds = Grown(page.fromUser.Apply(info.rect), annot.width);
    }
    return ink;
}

bool Touches(std::span<const PdfPt> stroke, PdfPt from, PdfPt to, double reach) {
    // Tests points along the path at most one reach apart: a distance of 10 with a reach of 4
    // gives 3 steps and 4 points. Beyond 1000 steps they lie further apart. The reach has to be
    // above 0, and a path without length tests its one point.
    const int steps = static_cast<int>(std::min(std::ceil(PointDistance(from, to) / reach), 1000.0));
    for (int i = 0; i <= steps; ++i) {
        const double share = steps ? static_cast<double>(i) / steps : 0;
        const PdfPt at{from.x + share * (to.x - from.x), from.y + share * (to.y - from.y)};
        if (stroke.size() == 1 ? PointDistance(at, stroke[0]) <= reach
                               : PointPolylineDistance(at, stroke, false) <= reach)
            return true;
    }
    return false;
}

void TakeStrokes(InkAnnot& annot, const std::vector<size_t>& touched) {
    const tavro::Handle document = ActiveDocument();
    Erased::State& state = erasing->erased->annots[annot.handle];
    if (!state.before) state.before = tavro::pdfSnapshotAnnot(document, annot.handle);
    state.isGone = touched.size() == annot.strokes.size();
    if (state.isGone) {
        tavro::pdfDeleteAnnot(document, annot.handle);
        // The emptied entry stays in the list but can't be hit again.
        annot.strokes.clear();
        return;
    }
    // From the last to the first, so that the remaining indices stay right. Of strokes 1 and 3,
    // taking 1 first would turn 3 into 2.
    for (const size_t stroke : touched | std::views::reverse) {
        tavro::pdfSetInkStroke(document, annot.handle, static_cast<int32_t>(stroke), nullptr, 0);
        annot.strokes.erase(annot.strokes.begin() + static_cast<std::ptrdiff_t>(stroke));
    }
    state.after = tavro::pdfSnapshotAnnot(document, annot.handle);
}

}  // namespace

void BeginErasing(int32_t page, PdfPt point) {
    static uint64_t lastSeries = uint64_t{1} << 40;
    *erasing = {page, InkOfPage(ActivePage(page)), ++lastSeries, std::make_shared<Erased>()};
    EraseAlong(point, point);
}

void EraseAlong(PdfPt from, PdfPt to) {
    constexpr char16_t kLabel[] = u"Erase";
    constexpr int kPixels = 4;
    // Without a record, BeginErasing hasn't run for this document and there is nothing to erase.
    const std::optional<PageView> view = erasing->erased ? ViewOfPage(erasing->page) : std::nullopt;
    if (!view) return;
    const double tip = HitReach(kPixels) / view->Zoom();
    const PdfRect path = Grown(NormalizedBox(from, to), tip);
    std::vector<std::pair<InkAnnot*, std::vector<size_t>>> hits;
    for (InkAnnot& annot : erasing->ink) {
        if (!Overlap(annot.bounds, path)) continue;
        std::vector<size_t> touched;
        for (size_t i = 0; i < annot.strokes.size(); ++i) {
            // Half the pen's width is added, as the points describe the middle of the stroke and
            // its visible edge should count.
            if (Touches(annot.strokes[i], from, to, tip + annot.width / 2)) touched.push_back(i);
        }
        if (!touched.empty()) hits.emplace_back(&annot, std::move(touched));
    }
    // The hits are gathered before the edit scope opens, so a movement over empty paper leaves no
    // undo entry. If the scope doesn't open, document and working copy both stay as they were.
    if (hits.empty()) return;
    EditScope scope(kLabel, erasing->page);
    if (!scope.IsOpen()) return;
    for (const auto& [annot, touched] : hits) TakeStrokes(*annot, touched);
    PushUndo({.label = kLabel,
              .undo = [erased = erasing->erased] { return erased->PutBack(); },
              .redo = [erased = erasing->erased] { return erased->TakeAgain(); },
              .page = erasing->page,
              .series = erasing->series});
}

}  // namespace rireriredor::tools
