/*
 * Reads, finds, selects and edits the text and other objects of a page. Calls such as
 * pdfExtractShownText read straight from the document, while most pdfPSR calls work on a
 * PSRContext that pdfPSRLoadPage has to fill first. Finding and selecting store a stretch in a
 * match and in the context's selection, and later calls turn that match back into lines, boxes or
 * a replacement. Edits reach the document through pdfPSRWriteBack. GetPageText is a separate way:
 * after pdfInitPageText it gives one run of the open page at each call.
 */
#include "engine/api/page_objects.h"
#include "engine/api/text.h"

#include <algorithm>
#include <functional>
#include <map>

#include "engine/content/editing/psr_context.h"
#include "engine/content/finding/document_search.h"
#include "engine/content/reading/font_text_metrics.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/records/handed_out.h"
#include "engine/generate/moved_objects.h"
#include "engine/generate/replacement_fonts.h"
#include "engine/render/annotation_appearances.h"
#include "engine/render/text_of_page.h"

// In this folder because text is found on annotations too, which are drawn as forms above the page.
namespace tavro {
namespace {

// The frame of functions that look at a context alone.
template <class Call>
int32_t WithContext(Handle handle, Call call) noexcept {
    try {
        auto* context = LookupHandle<PSRContext>(handle);
        return context && call(*context) ? -1 : 0;
    } catch (...) {
        ReportException(nullptr);
        return 0;
    }
}

// Letter case matters unless kFindIgnoreCase is set, while whole words have to be asked for. The
// length must not be negative, as it becomes a size_t.
SearchPattern PatternOf(const char16_t* text, int32_t length, int32_t flags) {
    return SearchPattern({text, static_cast<size_t>(length)},
                         {.matchCase = !(flags & kFindIgnoreCase), .wholeWords = (flags & kFindWholeWords) != 0});
}

// Describes a stretch of the context's text for the caller. Place and origin are those of the
// first run the stretch touches, even when it starts in the middle of that run; a stretch without
// runs gives false and leaves match as it was.
bool FillMatch(PSRContext& context, TextStretch stretch, const std::u16string& text, PsrFindResult& match) {
    const std::vector<RunPart> parts = context.RunPartsOf(stretch);
    if (parts.empty()) return false;
    const TextRun& run = context.Text().Run(parts[0].run);
    match = {};
    match.recordSize = sizeof match;
    match.runIndex = parts[0].run;
    match.charIndex = parts[0].from;
    match.matrix[0] = match.matrix[3] = 1;
    match.matrix[4] = run.X();
    match.matrix[5] = run.Y();
    match.matchLength = static_cast<int32_t>(text.size());
    // Only the address is stored, so the callers pass strings that the context keeps, and the
    // match's text ends when such a string is replaced.
    match.matchText = text.c_str();
    match.originX = static_cast<float>(run.X());
    match.originY = static_cast<float>(run.Y());
    match.context = static_cast<LObject*>(&context);
    match.page = context.PageNumber();
    match.start = static_cast<int32_t>(stretch.start);
    match.end = static_cast<int32_t>(stretch.end);
    // pdfPSRReplaceText works on this selection when it gets no match, so each filled match, a
    // found one as well, becomes its target.
    context.selection = stretch;
    return true;
}

// The way back from a match to the text. A match of another page, or one whose ends are out of
// order, gives an empty stretch and not a wrong place on this page.
TextStretch StretchOf(const PSRContext& context, const PsrFindResult& match) {
    if (match.page != context.PageNumber() || match.start < 0 || match.end < match.start) return {};
    return {static_cast<size_t>(match.start), static_cast<size_t>(match.end)};
}

void FillQuad(const TextQuad& from, TTextQuad& quad) {
    // Clockwise from the top left: corner 2, the bottom right one, goes to points 4 and 5.
    const Point corners[] = {from.topLeft, from.topRight, from.bottomRight, from.bottomLeft};
    for (size_t i = 0; i < std::size(corners); ++i) {
        quad.points[2 * i] = static_cast<float>(corners[i].x);
        quad.points[2 * i + 1] = static_cast<float>(corners[i].y);
    }
}

// area must hold four numbers, x0, y0, x1 and y1; null takes in the whole page.
std::vector<int32_t> RunsIn(const PageText& page, const float* area) {
    return area ? ReadableRunsIn(page, {area[0], area[1], area[2], area[3]}) : ReadableRuns(page);
}

// Hands out text that the document keeps in handedOut, so the pointer holds until the next such
// call for the same document.
int32_t HandOutText(Handle document, int32_t number, const float* area, bool withAnnotations, const char16_t** text,
                    uint32_t* length) {
    if (!text || !length) return 0;
    *text = nullptr;
    *length = 0;
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        const std::shared_ptr<const PageText> page = TextOfPage(doc, number - 1, withAnnotations);
        if (!page) return false;
        const std::u16string& result = doc.handedOut->areaText = JoinTextRuns(*page, RunsIn(*page, area)).text;
        if (!result.empty()) *text = result.c_str();
        *length = static_cast<uint32_t>(result.size());
        return true;
    });
}

}  // namespace

int32_t ExtractPageTextArea(Handle document, int32_t page, int32_t, const float* area, const char16_t** text,
                            uint32_t* length) {
    return HandOutText(document, page, area, false, text, length);
}

int32_t pdfExtractShownText(Handle document, int32_t page, const char16_t** text, uint32_t* length) {
    return HandOutText(document, page, nullptr, true, text, length);
}

Handle pdfCreatePSRContext(Handle, int32_t, int32_t) {
    try {
        return static_cast<LObject*>(new PSRContext);
    } catch (...) {
        ReportException(nullptr);
        return nullptr;
    }
}

void pdfDeletePSRContext(Handle* context) {
    if (!context) return;
    delete LookupHandle<PSRContext>(*context);
    *context = nullptr;
}

// Fills the context with a page and lends out its list of objects. The list points into the
// context and is not a copy, so it must not be used once the context loads another page or is
// deleted.
int32_t pdfPSRLoadPage(Handle document, Handle context, int32_t, const void* noPathBounds, int32_t page, uint32_t flags,
                       int32_t, PsrCommandList* objects) {
    if (!objects) return 0;
    *objects = {};
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        auto* target = LookupHandle<PSRContext>(context);
        if (noPathBounds) flags |= kPsrLoadNoPathBounds;
        const OptionalContent layers = DocumentLayers(doc);
        const std::vector<ExtraForm> above = PrepareAnnotAppearances(doc, page - 1, &layers);
        if (!target || !target->LoadPage(doc, page, {above, &layers}, flags)) return false;
        const std::vector<PsrCommand>& commands = target->Objects().commands;
        if (!commands.empty()) *objects = {static_cast<int32_t>(commands.size()), commands.data()};
        return true;
    });
}

void pdfPSRReset(Handle handle) {
    WithContext(handle, [](PSRContext& context) {
        context.selection = {};
        context.DropEdits();
        return true;
    });
}

int32_t pdfPSRFindText(Handle, Handle handle, int32_t, int32_t flags, const PsrFindResult* previous,
                       const char16_t* text, int32_t length, PsrFindResult* match) {
    if (!text || length <= 0 || !match) return 0;
    return WithContext(handle, [&](PSRContext& context) {
        const SearchPattern pattern = PatternOf(text, length, flags);
        // Read before match is filled, so the caller may pass one record as both previous and
        // match.
        const TextStretch before = previous ? StretchOf(context, *previous) : TextStretch();
        // Starts behind the last match or before it: with a match from 10 to 14, the search goes
        // on from 14 or back from 10. Without one, it begins at the start of the text or at its
        // end.
        const TextStretch found =
            flags & kFindBackward ? context.FindBackward(pattern, previous ? before.start : context.Flow().text.size())
                                  : context.Find(pattern, before.end);
        if (found.IsEmpty()) return false;
        // Each match gets its own string in matchTexts, so a new search does not overwrite the
        // text of the last one.
        return FillMatch(context, found, context.matchTexts.emplace_back(context.TextOf(found)), *match);
    });
}

int32_t pdfFindPageWithText(Handle document, int32_t page, int32_t flags, const char16_t* text, int32_t length,
                            int32_t mostPages) {
    if (!text || length <= 0) return 0;
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        const FormsAbove above = [&doc](int32_t index, const OptionalContent& layers) {
            return PrepareAnnotAppearances(doc, index, &layers);
        };
        const bool backward = flags & kFindBackward;
        // Pages count from 0 inside and from 1 outside, so a result of -1 comes out as 0.
        return FindPageWithText(doc, PatternOf(text, length, flags), page - 1, backward, above, mostPages) + 1;
    });
}

int32_t pdfPSRSelectText(Handle handle, const float* from, const float* to, PsrFindResult* match, bool isDragged) {
    if (!match) return 0;
    return WithContext(handle, [&](PSRContext& context) {
        const Point start = from ? Point{from[0], from[1]} : Point(), end = to ? Point{to[0], to[1]} : Point();
        // Without points everything is selected, unless a drag is under way: then SelectBetween
        // gets null for a missing end.
        const TextStretch selected = from || to || isDragged
                                         ? context.SelectBetween(from ? &start : nullptr, to ? &end : nullptr)
                                         : context.SelectAll();
        // CopyOf gets selectedLines along with the stretch, and pdfPSRSelectedLine reads its lines
        // from there until the next selection.
        context.selectedText = context.CopyOf(selected, context.selectedLines);
        return FillMatch(context, selected, context.selectedText, *match);
    });
}

int32_t pdfPSRSelectedLine(Handle handle, int32_t line, Rect* box, int32_t* goesOn) {
    return WithContext(handle, [&](PSRContext& context) {
        if (!box || !goesOn || line < 0 || static_cast<size_t>(line) >= context.selectedLines.size()) return false;
        *box = context.selectedLines[static_cast<size_t>(line)].box;
        *goesOn = context.selectedLines[static_cast<size_t>(line)].goesOn;
        return true;
    });
}

// Gives the quad of the first line and moves the match's origin to the first matched letter.
int32_t pdfPSRSelectionQuad(Handle, PsrFindResult* match, TTextQuad* quad) {
    if (!pdfPSRMatchLineQuad(match, 0, quad)) return 0;
    return WithContext(match->context, [&](PSRContext& context) {
        const RunPart first = context.RunPartsOf(StretchOf(context, *match)).front();
        const TextRun& run = context.Text().Run(first.run);
        // FillMatch gave the start of the run; this is the left edge of the first part, on the
        // base line. If a match begins 30 into an unscaled level run at x 100, originX becomes
        // 130.
        const Point origin = run.At(BoxOf(run, first).x0, 0);
        match->originX = static_cast<float>(origin.x);
        match->originY = static_cast<float>(origin.y);
        return true;
    });
}

int32_t pdfPSRMatchLineQuad(const PsrFindResult* match, int32_t line, TTextQuad* quad) {
    if (!match || !quad || line < 0) return 0;
    return WithContext(match->context, [&](PSRContext& context) {
        // After pdfPSRReset nothing is selected, so an old match has no quads any more.
        if (context.selection.IsEmpty()) return false;
        const std::vector<TextQuad>& quads = context.LinesOf(StretchOf(context, *match));
        if (static_cast<size_t>(line) >= quads.size()) return false;
        FillQuad(quads[static_cast<size_t>(line)], *quad);
        return true;
    });
}

// Boxes only the part of the match that lies in its first run.
int32_t pdfPSRRunBox(Handle, Handle handle, const PsrFindResult* match, float* box) {
    if (!match || !box) return 0;
    return WithContext(handle, [&](PSRContext& context) {
        const std::vector<RunPart> parts = context.RunPartsOf(StretchOf(context, *match));
        if (parts.empty()) return false;
        const TextRun& run = context.Text().Run(parts[0].run);
        const Rect letters = BoxOf(run, parts[0]);
        // The box is laid out in the run's own space, from the base line up to the font size times
        // em, and only then brought to the page, so that it follows the run's turn and scale.
        const Rect area = run.toPage.Apply(Rect{letters.x0, 0, letters.x1, run.fontSize * run.font->em});
        const double sides[] = {area.x0, area.y0, area.x1, area.y1};
        std::transform(std::begin(sides), std::end(sides), box, [](double v) { return static_cast<float>(v); });
        return true;
    });
}

int32_t pdfPSRRunsInRect(Handle, Handle handle, int32_t flags, const float* rect, const char16_t** text,
                         int32_t* length) {
    if (!text || !length) return 0;
    *text = nullptr;
    *length = 0;
    return WithContext(handle, [&](PSRContext& context) {
        const PageText& page = context.Text();
        std::vector<int32_t> runs = RunsIn(page, rect);
        if (flags & kRunsByX) std::ranges::stable_sort(runs, {}, [&](int32_t run) { return page.Run(run).X(); });
        // kRunsFromTop wins over kRunsAsGiven; without either, runs are joined in reading order as
        // well.
        const bool asGiven = (flags & kRunsAsGiven) && !(flags & kRunsFromTop);
        // Kept in the context, so the pointer holds until the next call; unlike in HandOutText, it
        // is not null for an empty text.
        context.rectText = (asGiven ? JoinTextRuns(page, runs) : JoinRunsInReadingOrder(page, runs)).text;
        *text = context.rectText.c_str();
        *length = static_cast<int32_t>(context.rectText.size());
        return true;
    });
}

int32_t pdfPSRReplaceText(Handle document, Handle handle, int32_t, const PsrFindResult* match, const char16_t* text,
                          int32_t length) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        auto* context = LookupHandle<PSRContext>(handle);
        TTavroPdfPage* page = context ? doc.PageAt(context->PageNumber() - 1) : nullptr;
        if (!page) return false;
        // A null text or a length of 0 or less gives empty text, so the stretch is replaced by
        // nothing.
        const std::u16string_view newText(text, text && length > 0 ? static_cast<size_t>(length) : 0);
        // bind_front copies fontNames, while document and page go by reference and must outlast
        // the call.
        return context->Replace(match ? StretchOf(*context, *match) : context->selection, newText,
                                std::bind_front(EncodeForDocumentFont, std::ref(doc)),
                                std::bind_front(EncodeInOtherFont, std::ref(doc), std::ref(*page), context->fontNames));
    });
}

int32_t pdfPSRShiftOf(Handle handle, const Rect* box, Matrix* shift, int32_t* isTextGone) {
    return WithContext(handle, [&](PSRContext& context) {
        const std::optional<LineShift::Way> found = box && shift ? context.ShiftOf(*box) : std::nullopt;
        if (found) *shift = found->matrix;
        if (isTextGone) *isTextGone = found && found->isTextGone;
        return found.has_value();
    });
}

// There is no document here: the change stays with the context until pdfPSRWriteBack, and
// pdfPSRReset drops it.
int32_t pdfPSRDeleteObject(Handle handle, int32_t object) {
    return WithContext(handle, [&](PSRContext& context) { return context.DeleteObject(object); });
}

int32_t pdfPSRTransformObject(Handle handle, int32_t object, double a, double b, double c, double d, double e,
                              double f) {
    return WithContext(handle, [&](PSRContext& context) {
        return context.TransformObject(object, {a, b, c, d, e, f});
    });
}

int32_t pdfPSRMoveObjectToPage(Handle document, Handle handle, int32_t object, int32_t page, const Matrix* way) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        auto* context = LookupHandle<PSRContext>(handle);
        TTavroPdfPage* target = doc.PageAt(page - 1);
        return context && target && way && MoveObjectToPage(doc, *context, object, *target, *way);
    });
}

int32_t pdfPSRObjectText(Handle handle, int32_t object, PsrFindResult* match, int32_t* first) {
    if (!match || !first) return 0;
    return WithContext(handle, [&](PSRContext& context) {
        const ShownText* text = context.TextOfObject(object);
        if (!text) return false;
        *first = text->object;
        context.selectedText = context.TextOf(text->stretch);
        return FillMatch(context, text->stretch, context.selectedText, *match);
    });
}

int32_t pdfPSRPlaceInText(Handle handle, int32_t object, const Point* point, int32_t* place) {
    if (!point || !place) return 0;
    return WithContext(handle, [&](PSRContext& context) {
        const ShownText* text = context.TextOfObject(object);
        if (text) *place = static_cast<int32_t>(context.PlaceInText(*text, *point));
        return text != nullptr;
    });
}

int32_t pdfPSRIsShading(Handle handle, int32_t object) {
    return WithContext(handle, [&](PSRContext& context) { return context.IsShading(object); });
}

int32_t pdfPSRObjectAt(Handle handle, const Point* point, double reach, PsrObjectKind kind, int32_t* object) {
    if (!point || !object) return 0;
    return WithContext(handle, [&](PSRContext& context) {
        *object = context.ObjectAt(*point, reach, kind);
        // object is written in either case; a negative number means that nothing was found.
        return *object >= 0;
    });
}

int32_t pdfPSRSeenArea(Handle handle, int32_t object, Rect* area) {
    return WithContext(handle, [&](PSRContext& context) {
        const std::optional<Rect> seen = area ? context.SeenAreaOf(object) : std::nullopt;
        if (seen) *area = *seen;
        return seen.has_value();
    });
}

int32_t pdfPSRIsTextUnseen(Handle handle, int32_t object) {
    return WithContext(handle, [&](PSRContext& context) { return context.IsTextUnseen(object); });
}

int32_t pdfPSRFollow(Handle handle, Handle before) {
    return WithContext(handle, [&](PSRContext& context) {
        auto* earlier = LookupHandle<PSRContext>(before);
        if (earlier) context.Follow(*earlier);
        return earlier != nullptr;
    });
}

int32_t pdfPSRFollowedObject(Handle handle, int32_t before, int32_t* object) {
    if (!object) return 0;
    return WithContext(handle, [&](PSRContext& context) {
        *object = context.FollowedObject(before);
        return *object >= 0;
    });
}

int32_t pdfPSRWriteBack(Handle document, Handle handle, int32_t, int32_t) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        auto* context = LookupHandle<PSRContext>(handle);
        return context && context->WriteBack(doc);
    });
}

int32_t pdfPSRAddFontName(Handle, Handle handle, const char16_t* name, const void*, double, int32_t, int32_t) {
    // Kept outside the call, because WithContext gives back -1 or 0 and the caller is to get the
    // number of names. It stays 0 for a handle without a context.
    int32_t count = 0;
    WithContext(handle, [&](PSRContext& context) {
        std::string& added = context.fontNames.emplace_back();
        for (char16_t unit : WideArgument(name)) added += static_cast<char>(unit);
        count = static_cast<int32_t>(context.fontNames.size());
        return true;
    });
    return count;
}

namespace {

constexpr double kIdentity[] = {1, 0, 0, 1, 0, 0};

// The text of the last page that was read: each document has one, and takes it along when it goes.
struct PageTextCache {
    int32_t page = -1;
    std::shared_ptr<const PageText> text;
    std::vector<int32_t> order;
    // Counts in order, not in the page's own runs, and goes on by one with each filled record.
    size_t nextRun = 0;

    // The record points at these two views, so each call overwrites what the last one handed out.
    TextBytesView bytesView{};
    TextCharsView charsView{};
    // The record points at an entry here, which a map allows: its entries stay in place when
    // others are added.
    std::map<const RunFont*, FontTextMetrics> fontInfo;
};

bool FillRun(PageTextCache& runs, PageTextRecord& record) {
    // At the end nextRun stays where it is, so further calls fail too until pdfInitPageText or a
    // change of the open page starts afresh.
    if (runs.nextRun >= runs.order.size()) return false;
    const TextRun& run = runs.text->Run(runs.order[runs.nextRun++]);
    const auto [known, isNew] = runs.fontInfo.try_emplace(run.font);
    if (isNew) known->second = MetricsOf(*run.font->face);
    const FontTextMetrics& metrics = known->second;
    runs.bytesView = {0, 0, run.raw.data(), static_cast<uint32_t>(run.raw.size()), 0};
    runs.charsView = {0, 0, run.text.data(), static_cast<uint32_t>(run.text.size()), static_cast<float>(run.advance)};

    const Matrix& m = run.toPage;
    const double toPage[] = {m.a, m.b, m.c, m.d, m.e, m.f};
    std::ranges::copy(toPage, record.textMatrix);
    std::ranges::copy(kIdentity, record.baseMatrix);
    record.fontSize = run.fontSize * run.font->em;
    record.horizScalePercent = 100;
    record.rawBytes = run.raw.data();
    record.rawLength = static_cast<int32_t>(run.raw.size());
    record.bytesView = &runs.bytesView;
    record.textViews = &runs.charsView;
    record.textViewCount = 1;
    record.advance = static_cast<float>(run.advance);
    record.fontInfo = &metrics;
    record.fontHasProgram = metrics.hasProgram ? -1 : 0;
    // Widths are in thousandths: 278 at size 10 gives 2.78. A font without a width for character
    // 32 gets a quarter of its em, so with em 1 the same size gives 2.5.
    const double space = metrics.widths[32] / 1000.0;
    record.spaceWidth = static_cast<float>((space > 0 ? space : 0.25 * run.font->em) * run.fontSize);
    return true;
}

}  // namespace

int32_t pdfInitPageText(Handle document, PageTextRecord* run) {
    if (!run) return 0;
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        *run = {};
        // These matrices are also the mark by which GetPageText knows a record that was set up.
        std::ranges::copy(kIdentity, run->baseMatrix);
        std::ranges::copy(kIdentity, run->textMatrix);
        run->horizScalePercent = 100;
        run->startIndex = -1;
        // Drops the place in the page, so the next GetPageText begins with the first run.
        doc.handedOut->pageText.reset();
        return true;
    });
}

int32_t GetPageText(Handle document, PageTextRecord* run) {
    if (!run) return 0;
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        // A zeroed record has 0 in both places, which pdfInitPageText never leaves.
        if (run->baseMatrix[0] == 0 && run->baseMatrix[3] == 0) {
            doc.messages.ReportMessage(131, 0x8000000, "GetPageText: Object is not initialized!");
            return false;
        }
        // The cast is not checked, so nothing but a PageTextCache may be put in pageText.
        auto runs = std::static_pointer_cast<PageTextCache>(doc.handedOut->pageText);
        if (!runs || runs->page != doc.openPage) {
            runs = std::make_shared<PageTextCache>();
            runs->page = doc.openPage;
            runs->text = TextOfPage(doc, doc.openPage, false);
            if (runs->text) runs->order = ReadableRuns(*runs->text);
            doc.handedOut->pageText = runs;
        }
        // Cleared first, so that the call after the last run does not leave that run's text in the
        // record.
        run->rawBytes = nullptr;
        run->rawLength = run->textViewCount = 0;
        run->bytesView = nullptr;
        run->textViews = nullptr;
        run->advance = 0;
        return FillRun(*runs, *run);
    });
}

}  // namespace tavro
