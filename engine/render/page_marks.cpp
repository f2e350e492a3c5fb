/*
 * Gathers what a page's annotations contribute: marked lines of text, web and page links,
 * drawings, form fields and written comments. MarksOfPage feeds each annotation to a
 * MarkCollector, which filters it and sorts it into the lists of one PageMarks. Links to pages are
 * added afterwards from PageLinks. Boxes stay in the page's user space, while comment places and
 * link targets are in sheet space.
 */
#include "engine/render/page_marks.h"

#include <algorithm>

#include "engine/annots/annotation_entries.h"
#include "engine/content/operators/optional_content.h"
#include "engine/document/annotations.h"
#include "engine/document/source/import_source.h"
#include "engine/document/source/listed_annotations.h"
#include "engine/document/values/pdf_text.h"
#include "engine/image/color/color_space.h"
#include "engine/import/page_links.h"

namespace tavro {
namespace {

// From the page's user space to the page as it is shown, and as large as its sheet.
Matrix ToSheet(const PageGeometry& geometry) {
    return geometry.UserToShown() * ShownToSheet(geometry, 0, false);
}

// Red is in the lowest byte, so pure red is 0x0000FF. The count of components chooses the device
// colour space.
uint32_t ColorOf(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const std::vector<double> components = source.Numbers(annotation->Get("C"));
    if (components.empty()) return 0x00FFFF;  // yellow
    const Rgb color = ColorSpace::Device(static_cast<int>(components.size()))->ColorToRgb(components);
    return static_cast<uint32_t>(color.r | color.g << 8 | color.b << 16);
}

// The corners of a quadrilateral stand in any order.
std::vector<Rect> LinesOf(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    constexpr size_t kNumbers = 8;
    const std::vector<double> numbers = source.Numbers(annotation->Get("QuadPoints"));
    std::vector<Rect> lines;
    // Four corners of two numbers make one line; an incomplete group at the end is dropped.
    for (size_t i = 0; i + kNumbers <= numbers.size(); i += kNumbers) {
        Rect box{numbers[i], numbers[i + 1], numbers[i], numbers[i + 1]};
        for (size_t k = 2; k < kNumbers; k += 2) {
            box = box.United({numbers[i + k], numbers[i + k + 1], numbers[i + k], numbers[i + k + 1]});
        }
        lines.push_back(box);
    }
    // Without usable corners the annotation's whole rectangle serves, so callers get at least one
    // line.
    if (lines.empty()) lines.push_back(AnnotRect(source, annotation).value_or(Rect{}).Normalised());
    return lines;
}

// Sorts annotations into a PageMarks that it only refers to, which must outlive it. The layers are
// worked out once, for all annotations of the page.
class MarkCollector {
  public:
    MarkCollector(PageMarks& marks, const TTavroPdfDoc& doc, const PageGeometry& geometry)
        : marks_(marks), geometry_(geometry), layers_(DocumentLayers(doc)), hidesComments_(doc.annots->hidesComments) {}

    void Add(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
        const auto flags = static_cast<int32_t>(source.IntKey(annotation, "F", 0));
        if (flags & (kAnnotHidden | kAnnotNoView)) return;
        // The entry is passed unresolved, because a layer is recognised by its reference.
        if (annotation->Has("OC") && !layers_.IsVisible(source, annotation->Get("OC"))) return;
        constexpr struct {
            std::string_view subtype;
            TextMark::Kind kind;
        } kKinds[] = {{"Highlight", TextMark::Kind::Highlight},
                      {"Underline", TextMark::Kind::Underline},
                      {"Squiggly", TextMark::Kind::Underline},
                      {"StrikeOut", TextMark::Kind::StrikeOut}};
        const std::string subtype = AnnotKind(source, annotation);
        // When comments are hidden, links and form fields must still get through. So this test
        // drops only what carries a remark, and the general stop comes after those two.
        if (hidesComments_ && CarriesRemark(subtype)) return;
        if (subtype == "Link") return AddLink(source, annotation);
        if (subtype == "Widget") return AddField(source, annotation);
        if (hidesComments_) return;
        const bool isMark = std::ranges::count(kKinds, subtype, [](const auto& row) { return row.subtype; }) > 0;
        // Comes before the branches below, because drawings return early and a note has no entry
        // in the table; both would lose their words.
        if (isMark || subtype == "Text" || IsDrawing(subtype)) AddComment(source, annotation);
        if (IsDrawing(subtype)) {
            // Drawings go in first; covers and strokes then repeat the same box, so each of them
            // is also in drawings.
            marks_.drawings.push_back(AnnotRect(source, annotation).value_or(Rect{}).Normalised());
            const bool isText = source.NameKey(annotation, "Subtype") == "FreeText";
            // For this subtype, C is the colour of the ground. Without it the page shows through,
            // and the box covers nothing.
            if (isText && ColorEntry(source, annotation, "C") != kNoColor)
                marks_.covers.push_back(marks_.drawings.back());
            if (subtype == "Ink") marks_.strokes.push_back(marks_.drawings.back());
            return;
        }
        const auto kind = std::ranges::find(kKinds, subtype, [](const auto& row) { return row.subtype; });
        // Notes end here: they give a comment but mark no text.
        if (kind == std::end(kKinds)) return;
        // A highlight over three lines of text becomes three marks of the same colour.
        for (const Rect& line : LinesOf(source, annotation)) {
            marks_.texts.push_back({kind->kind, line, ColorOf(source, annotation)});
        }
    }

  private:
    void AddField(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
        const IPtr<IPdfDict> look = source.ResolveKeyDict(annotation, "MK");
        marks_.allFields.push_back(AnnotRect(source, annotation).value_or(Rect{}).Normalised());
        // A border colour decides whether the field has a frame. An empty array means no colour
        // and counts as no frame.
        if (look && !source.Numbers(look->Get("BC")).empty()) marks_.fields.push_back(marks_.allFields.back());
    }

    // "D:20260312093000+01'00'" is half past nine where it was written.
    static std::string DateOf(std::string_view date) {
        // All fourteen digits down to the seconds are required; a shorter date gives an empty
        // string. What follows them is ignored, so the example above keeps its 09:30:00 and loses
        // its zone.
        constexpr size_t kDigits = 14;
        if (date.starts_with("D:")) date.remove_prefix(2);
        if (date.size() < kDigits ||
            !std::ranges::all_of(date.substr(0, kDigits), [](char c) { return c >= '0' && c <= '9'; }))
            return {};
        const auto part = [&](size_t start, size_t length) { return std::string(date.substr(start, length)); };
        return part(0, 4) + '-' + part(4, 2) + '-' + part(6, 2) + 'T' + part(8, 2) + ':' + part(10, 2) + ':' +
               part(12, 2);
    }

    void AddComment(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
        const auto text = [&](const char* key) {
            return PdfTextToWide(source.TextBytes(source.ResolveKey(annotation, key)));
        };
        SheetComment added{{text("T"), text("Contents"), DateOf(source.TextBytes(source.ResolveKey(annotation, "M")))},
                           {}};
        // Some say that another one has been accepted.
        if (added.comment.text.empty() || annotation->Has("StateModel")) return;
        // Here the box is taken to sheet space, unlike those of drawings and marks. Only its (x0,
        // y0) corner is kept.
        const Rect box = ToSheet(geometry_).Apply(AnnotRect(source, annotation).value_or(Rect{}).Normalised());
        added.place = {box.x0, box.y0};
        marks_.comments.push_back(std::move(added));
    }

    void AddLink(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
        const IPtr<IPdfDict> action = source.ResolveKeyDict(annotation, "A");
        const std::string address = source.TextBytes(source.ResolveKey(action, "URI"));
        // A link without a web address adds nothing here; those that lead to a page are handled in
        // MarksOfPage.
        if (address.empty()) return;
        TextMark mark;
        mark.box = AnnotRect(source, annotation).value_or(Rect{}).Normalised();
        mark.link = address;
        marks_.texts.push_back(std::move(mark));
    }

    PageMarks& marks_;
    const PageGeometry geometry_;
    const OptionalContent layers_;
    const bool hidesComments_;
};

}  // namespace

// The index counts from 0, but PageLinks and the page numbers in links count from 1. A page that
// does not exist gives empty marks.
PageMarks MarksOfPage(const TTavroPdfDoc& doc, int32_t pageIndex) {
    PageMarks marks;
    const TTavroPdfPage* page = doc.PageAt(pageIndex);
    if (!page) return marks;
    MarkCollector collector(marks, doc, page->Geometry());
    // Pending annotations are still read from the source file, the others from the document's own
    // records. References must be resolved in the table they belong to, hence the two object
    // sources.
    if (page->annotationsPending) {
        const ObjectSource file = page->source->Objects();
        for (const IPtr<IPdfDict>& annotation :
             ListedAnnotations(file, page->source->parser->GetPageDict(page->sourcePage.index))) {
            collector.Add(file, annotation);
        }
    } else {
        const ObjectSource table(&doc.objects);
        for (const AnnotRecord* annotation : PageAnnotations(doc, pageIndex)) collector.Add(table, annotation->dict);
    }
    for (const PageLink& link : PageLinks(doc, pageIndex + 1)) {
        if (link.page < 1) continue;
        TextMark mark;
        mark.box = link.rect.Normalised();
        mark.linkedPage = link.page;
        const TTavroPdfPage* target = doc.PageAt(link.page - 1);
        // The point is converted with the geometry of the page it lies on, which may differ from
        // this one's. A top of 0 counts as not given and leaves the point unset.
        if (target && link.top != 0) mark.linkedPoint = ToSheet(target->Geometry()).Apply(Point{link.left, link.top});
        marks.texts.push_back(std::move(mark));
    }
    return marks;
}

}  // namespace tavro
