/*
 * Makes form XObjects that are drawn once and placed by handle, and finds or removes those that
 * are marked as watermarks. Beginning a template reserves an object number and pushes a scratch
 * page on a stack; ending it pops that page and stores its content as a form under the reserved
 * number. Placing adds the form to the resources of the current page or template and draws it
 * there. Watermarks are found the other way round: from the names in a page's resources to the
 * forms' mark, and from there to the operators that draw those names.
 */
#include "engine/generate/templates.h"

#include <algorithm>
#include <map>

#include "engine/content/operators/content_ops.h"
#include "engine/document/layers.h"
#include "engine/document/objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/output_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/pdf_date.h"
#include "engine/document/values/values.h"
#include "engine/generate/color_spaces.h"
#include "engine/generate/page_resources.h"

namespace tavro {
namespace {

// The annotations of the page that the template was made from come to lie where it is drawn.
void BringAnnotations(TTavroPdfDoc& doc, const TemplateRecord& record, const ContentBuilder& target, const Rect& box) {
    if (target.page.Index() < 0) return;
    // Done before the tests below, so the mapping is recorded even when no annotations are brought
    // along.
    doc.MapSourcePage(record.sourcePage, target.page);
    const auto source = std::find_if(doc.import->sources.begin(), doc.import->sources.end(),
                                     [&](const auto& candidate) { return candidate->id == record.sourcePage.source; });
    if (source == doc.import->sources.end() || record.bbox.IsEmpty()) return;
    const Rect media = target.page.mediaBox.value_or(Rect{});
    // Moves the corner of the template's box to 0, scales, and moves the result into place. With a
    // bbox from 0 to 100, a box from 50 to 250 and a media box at 0, x = 10 becomes 20 and then
    // 70. The empty bbox, which would divide by zero, was turned away above.
    const Matrix toPage = Matrix::Translate(-record.bbox.x0, -record.bbox.y0) *
                          Matrix::Scale(box.Width() / record.bbox.Width(), box.Height() / record.bbox.Height()) *
                          Matrix::Translate(box.x0 + media.x0, box.y0 + media.y0);
    (*source)->ImportTemplateAnnotations(doc, record.sourcePage.index, target.page.Index(), toPage);
}

void SetOptions(TTavroPdfDoc& doc, const TemplateOptions& options, const IPtr<IPdfDict>& form) {
    const Matrix& m = options.matrix;
    if (m != Matrix()) form->Set("Matrix", MakeRealArray({m.a, m.b, m.c, m.d, m.e, m.f}));
    TieToOptionalContent(doc, form, options.optionalContent);
    // The isolated and knockout flags have an effect only for a group, as they are entries of its
    // dictionary.
    if (!options.isGroup) return;
    const IPtr<IPdfDict> group = NewPdfDict();
    group->Set("Type", NewPdfName("Group"));
    group->Set("S", NewPdfName("Transparency"));
    if (options.isolated) group->Set("I", NewPdfBool(true));
    if (options.knockout) group->Set("K", NewPdfBool(true));
    group->Set("CS", NewPdfName(DeviceSpaceName(options.groupColorMode)));
    form->Set("Group", group);
}

// MarksOf goes by this prefix too: a watermark placed under a name that starts differently would
// not be found.
constexpr const char *kTemplatePrefix = "Tpl", *kWatermarkKey = "TavroWatermark";

// While a page's content is pending, its resources are still those of the source file; afterwards
// they are in the document's own objects.
IPtr<IPdfDict> XObjectsOf(const TTavroPdfDoc& doc, const TTavroPdfPage& page) {
    if (!page.contentPending) {
        const ObjectSource table(&doc.objects);
        return table.ResolveKeyDict(AsDict(doc.objects.Get(static_cast<uint32_t>(page.resourcesObject))), "XObject");
    }
    const ObjectSource file = page.source->Objects();
    const IPtr<IPdfDict> dict = file.File()->GetPageDict(page.sourcePage.index);
    return file.ResolveKeyDict(file.ResolveKeyDict(dict, "Resources"), "XObject");
}

// The marks of a page's watermarks, by the names under which it may draw them.
using Marks = std::map<std::string, std::string, std::less<>>;

Marks MarksOf(const TTavroPdfDoc& doc, const TTavroPdfPage& page) {
    // Must be the same choice as in XObjectsOf, since a reference means something only in the
    // table that it came from.
    const ObjectSource from = page.contentPending ? page.source->Objects() : ObjectSource(&doc.objects);
    const IPtr<IPdfDict> forms = XObjectsOf(doc, page);
    Marks marks;
    for (uint32_t i = 0; forms && i < forms->Count(); ++i) {
        // The name comes first: a page's pictures may be large, and are not to be read for this.
        const IPtr<IPdfDict> form =
            forms->KeyAt(i).starts_with(kTemplatePrefix) ? from.ResolveDict(forms->ValueAt(i)) : nullptr;
        if (form && form->Has(kWatermarkKey))
            marks[forms->KeyAt(i)] = GetStringBytes(from.ResolveKey(form, kWatermarkKey));
    }
    return marks;
}

// Removes what draws the named forms from a page's content; returns how many there were.
int32_t RemovePlacements(TTavroPdfDoc& doc, TTavroPdfPage& page, const Marks& marks) {
    // Leaves before ContentWriter is asked for, so a page without marks is not touched.
    if (marks.empty()) return 0;
    std::string& text = ContentWriter(page).text;
    const auto content = ParseContentOps(text);
    const std::vector<PsrOp>& ops = content->ops;
    const auto is = [&](size_t i, PsrOperator op) { return i < ops.size() && ops[i].op == op; };
    int32_t removed = 0;
    // Goes from the back, because the operators hold offsets into the text: erasing shifts only
    // what lies behind, and the earlier offsets stay right.
    for (size_t i = ops.size(); i-- > 0;) {
        if (!is(i, PsrOperator::XObject) || !marks.contains(OperandText(ops[i], 0))) continue;
        // Where the form stands alone between Save, Concat and Restore, all four operators go: for
        // i = 7, from the start of operator 5 to the end of 8. Otherwise only the drawing itself
        // does, as other content may need the state around it.
        const bool isWrapped =
            i >= 2 && is(i - 2, PsrOperator::Save) && is(i - 1, PsrOperator::Concat) && is(i + 1, PsrOperator::Restore);
        const size_t start = ops[isWrapped ? i - 2 : i].start, end = ops[isWrapped ? i + 1 : i].end;
        text.erase(start, end - start);
        ++removed;
    }
    for (const auto& [name, mark] : marks) RemoveResource(doc, page, "XObject", name);
    return removed;
}

}  // namespace

// The resources may be a dictionary or a reference to one; EndTemplate passes either.
IPtr<IPdfStreamObj> NewFormXObject(const std::string& content, const Rect& box, const IPtr<IPdfObj>& resources,
                                   int32_t compression) {
    const IPtr<IPdfStreamObj> form = NewDataStream(content, compression);
    form->Set("Type", NewPdfName("XObject"));
    form->Set("Subtype", NewPdfName("Form"));
    form->Set("FormType", NewPdfInt(1));
    form->Set("BBox", MakeRectArray(box));
    form->Set("Resources", resources);
    return form;
}

// The pointer leads into the vector of templates, so it holds only until BeginTemplate adds
// another. For handle 0 the index wraps round, but the test of the handle comes first.
const TemplateRecord* FindTemplate(const TTavroPdfDoc& doc, int32_t handle) {
    const std::vector<TemplateRecord>& templates = doc.resources->templates;
    const size_t index = static_cast<size_t>(handle) - 1;
    return handle > 0 && index < templates.size() ? &templates[index] : nullptr;
}

int32_t BeginTemplate(TTavroPdfDoc& doc, double width, double height, const TemplateOptions& options) {
    // Written as negated comparisons so that a size that is not a number is refused too.
    if (!doc.isOpen || !(width > 0) || !(height > 0)) return 0;
    TemplateRecord record;
    // The null object only holds the number; EndTemplate stores the form in its place.
    record.object = static_cast<int32_t>(doc.objects.Append(NewPdfNull()));
    record.bbox = {0, 0, width, height};
    record.options = options;
    doc.resources->templates.push_back(record);
    // The size after adding is the handle: the first template gets 1 and stands at index 0.
    const auto handle = static_cast<int32_t>(doc.resources->templates.size());
    doc.drawing->openTemplates.push_back({handle, std::make_unique<TTavroPdfPage>(width, height)});
    return handle;
}

bool EndTemplate(TTavroPdfDoc& doc) {
    if (doc.drawing->openTemplates.empty()) return false;
    // Taken over before the pop, as the page is still needed below. The innermost open template is
    // the one that ends.
    const DrawingState::OpenTemplate done = std::move(doc.drawing->openTemplates.back());
    doc.drawing->openTemplates.pop_back();
    const TTavroPdfPage& page = *done.page;
    const TemplateRecord& record = doc.resources->templates[static_cast<size_t>(done.handle) - 1];
    // A template that used no resources gets an empty dictionary, and one without a writer gets
    // empty content.
    const IPtr<IPdfObj> resources = page.resourcesObject ? NewPdfRef(page.resourcesObject, 0) : NewPdfDict();
    const IPtr<IPdfStreamObj> form = NewFormXObject(page.writer ? page.writer->text : std::string(), record.bbox,
                                                    resources, doc.output->compression);
    SetOptions(doc, record.options, form);
    doc.objects.Store(static_cast<uint32_t>(record.object), form);
    return true;
}

bool PlaceTemplate(TTavroPdfDoc& doc, int32_t handle, double x, double y, double width, double height) {
    const TemplateRecord* record = FindTemplate(doc, handle);
    // An open template can't be placed at any depth of the stack, as it would then contain itself.
    const bool isOpen = std::any_of(doc.drawing->openTemplates.begin(), doc.drawing->openTemplates.end(),
                                    [&](const auto& open) { return open.handle == handle; });
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!record || isOpen || !target) return false;
    // Each side falls back by itself: a width of 200 with a height of 0 keeps the template's own
    // height, not its proportions.
    const Rect box =
        target->BoxAt(x, y, width > 0 ? width : record->bbox.Width(), height > 0 ? height : record->bbox.Height());
    target->DrawXObjectMatrix(ResourceName(doc, target->page, "XObject", kTemplatePrefix, record->object), record->bbox,
                              box);
    if (record->sourcePage) BringAnnotations(doc, *record, *target, box);
    return true;
}

bool PlacePostScript(TTavroPdfDoc& doc, std::string_view program) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target) return false;
    const IPtr<IPdfStreamObj> stream = NewDataStream(program, 0);
    stream->Set("Type", NewPdfName("XObject"));
    stream->Set("Subtype", NewPdfName("PS"));
    const int32_t object = doc.resources->postScriptObjects.emplace_back(doc.objects.Append(stream));
    target->content(ResourceName(doc, target->page, "XObject", "TPS", object), "Do");
    return true;
}

bool MarkWatermarkTemplate(TTavroPdfDoc& doc, int32_t handle, const std::string& mark) {
    const TemplateRecord* record = FindTemplate(doc, handle);
    // Before EndTemplate the object is still the null placeholder and not a dictionary, so an open
    // template can't be marked.
    const IPtr<IPdfDict> form = record ? AsDict(doc.objects.Get(static_cast<uint32_t>(record->object))) : nullptr;
    if (!form) return false;
    const IPtr<IPdfDict> piece = NewPdfDict(), pieces = NewPdfDict();
    piece->Set("LastModified", NewPdfLitStr(FormatPdfDateNow()));
    piece->Set("Private", NewPdfName("Watermark"));
    pieces->Set("ADBE_CompoundType", piece);
    form->Set("PieceInfo", pieces);
    // This entry is the one that MarksOf reads back; PieceInfo isn't looked at here.
    form->Set(kWatermarkKey, NewPdfHexStr(mark));
    return true;
}

std::vector<std::string> WatermarksOf(const TTavroPdfDoc& doc, int32_t page) {
    const TTavroPdfPage* record = doc.isOpen ? doc.PageAt(page - 1) : nullptr;
    const Marks marks = record ? MarksOf(doc, *record) : Marks();
    std::string text;
    std::vector<std::string> drawn;
    // The content is fetched and parsed only for pages whose resources hold a marked form.
    if (marks.empty() || !GetPageContent(doc, page - 1, text)) return drawn;
    const std::shared_ptr<const PsrContent> content = ParseContentOps(text);
    for (const PsrOp& op : content->ops) {
        const auto mark = op.op == PsrOperator::XObject ? marks.find(OperandText(op, 0)) : marks.end();
        // A watermark that is drawn twice is listed twice, and one that is only among the
        // resources is not listed.
        if (mark != marks.end()) drawn.push_back(mark->second);
    }
    return drawn;
}

int32_t RemoveWatermarks(TTavroPdfDoc& doc, int32_t page, const std::optional<std::string>& mark) {
    const bool isEveryPage = page == -1;
    if (!doc.isOpen || (!isEveryPage && !doc.PageAt(page - 1))) return -1;
    int32_t removed = 0;
    // Pages count from 1 outside and from 0 here: page 3 gives a single pass with i = 2.
    for (int32_t i = isEveryPage ? 0 : page - 1; i < (isEveryPage ? doc.PageCount() : page); ++i) {
        TTavroPdfPage& each = *doc.PageAt(i);
        Marks marks = MarksOf(doc, each);
        // Without a mark to compare, all the marked forms of the page stay in the list and are
        // removed.
        if (mark) std::erase_if(marks, [&](const auto& entry) { return entry.second != *mark; });
        removed += RemovePlacements(doc, each, marks);
    }
    return removed;
}

}  // namespace tavro
