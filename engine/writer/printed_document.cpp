/*
 * Writes the chosen pages as a document of their own for paper, with layers settled, annotations
 * drawn into the page and, if wanted, each page fitted to a sheet. Numbers for the catalog, the
 * page tree and the pages are reserved first, so that carried objects can refer to them.
 * PaperLayers then hooks into the carrying of streams, which must happen before any page is built.
 * Each page is put together, laid on its sheet and written, and the catalog, title and trailer
 * follow.
 */
#include "engine/writer/printed_document.h"

#include <algorithm>
#include <map>

#include "engine/api/page_output.h"
#include "engine/content/editing/layer_flattening.h"
#include "engine/content/operators/optional_content.h"
#include "engine/cos/number_format.h"
#include "engine/cos/security.h"
#include "engine/document/catalog.h"
#include "engine/document/held_back_fields.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/annotation_records.h"
#include "engine/document/records/layer_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/values.h"
#include "engine/generate/font_objects.h"
#include "engine/generate/templates.h"
#include "engine/import/opened_source.h"
#include "engine/render/annotation_appearances.h"
#include "engine/writer/save_path.h"
#include "engine/writer/used_resources.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// Each layer is on or off for good, as it is on paper: what is hidden stays at home.
class PaperLayers {
  public:
    PaperLayers(const TTavroPdfDoc& doc, bool isPrinted) : doc_(doc), shown_(DocumentLayers(doc, {}, isPrinted)) {}

    const OptionalContent& Shown() const { return shown_; }

    // The hook keeps a pointer to this object, which therefore has to live until the last waiting
    // stream is written. Without layers nothing is installed, and streams are carried as usual.
    void Flatten(SaveContext& save) {
        if (doc_.layers->layers.empty()) return;
        save.dropsUnusedLayers = save.carried.dropsUnusedResources = true;
        save.carried.replaceStream = [this](const ObjectSource& from, const IPtr<IPdfStreamObj>& stream) {
            return Flattened(from, stream);
        };
    }

    // The content of a page, and its resources with it; false when no layer has a part in it.
    bool SetContent(SaveContext& save, int32_t page, const IPtr<IPdfDict>& dict, std::string& text) {
        // This also fills the current page, from which forms without resources borrow theirs. It
        // has to happen before the page's own forms are carried.
        if (doc_.layers->layers.empty() || !PageContentOf(doc_, page, page_)) return false;
        std::optional<std::string> flat = FlattenLayers(page_, shown_, doc_.cache);
        if (!flat) return false;
        text = std::move(*flat);
        dict->Set("Contents", Reference(save.file.Add(save.DataStream(text))));
        // The resources are chosen by the flattened text, so what only hidden content used is not
        // carried.
        const IPtr<IPdfObj> used = UsedResources(page_.source, page_.resources, [&] { return std::optional(text); });
        dict->Set("Resources", save.carried.Carry(page_.source, used));
        return true;
    }

  private:
    // The content of a form or a tiling pattern without its hidden layers; nothing when no layer has a part in it.
    std::optional<std::string> FlatContent(const ObjectSource& from, const IPtr<IPdfStreamObj>& stream) const {
        // Lets through forms and streams with a bounding box, such as tiling patterns. Images and
        // other data are not parsed.
        if (!stream->Has("BBox") && from.NameKey(stream, "Subtype") != "Form") return {};
        PageContent content;
        content.source = from;
        content.resources = from.ResolveKeyDict(stream, "Resources");
        // A form without resources uses those of its page.
        if (!content.resources && from.File() == page_.source.File()) content.resources = page_.resources;
        // Content names its layers through these properties, so a stream without them need not be
        // decoded.
        if (!from.ResolveKeyDict(content.resources, "Properties")) return {};
        content.content = from.GetWholeStream(stream).value_or("");
        return FlattenLayers(content, shown_, doc_.cache);
    }

    // Gives nothing when the stream can go over unchanged. Otherwise the result is a new stream,
    // and the one in the source keeps its entries.
    IPtr<IPdfStreamObj> Flattened(const ObjectSource& from, const IPtr<IPdfStreamObj>& stream) const {
        const IPtr<IPdfObj> layer = stream->Get("OC");
        // A hidden form is replaced by an empty one instead of being left out, so that content
        // which draws it by name still finds an object.
        if (layer && !shown_.IsVisible(from, layer)) return NewFormXObject({}, {}, NewPdfDict());
        const std::optional<std::string> flat = FlatContent(from, stream);
        if (!layer && !flat) return {};
        const IPtr<IPdfStreamObj> plain = NewPdfStreamObj();
        SetEntries(plain, stream);
        // The layer is visible here, so the form can lose its tie to it and show in any case.
        plain->Remove("OC");
        plain->ShareDataOf(*stream);
        if (flat) {
            // These entries describe the old data. If they stayed, a reader could decode the new
            // data with the wrong filter.
            for (const char* const key : {"Filter", "DecodeParms"}) plain->Remove(key);
            const IPtr<IPdfStreamObj> data = NewDataStream(*flat, 1);
            SetEntries(plain, data);
            plain->ShareDataOf(*data);
        }
        return plain;
    }

    const TTavroPdfDoc& doc_;
    const OptionalContent shown_;
    PageContent page_;
};

// Each number has a space before it, so the text can directly follow an operator, as in "q 1 0 0 1
// 0 0 cm ".
std::string Concatenated(const Matrix& matrix) {
    std::string text;
    for (const double value : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f}) {
        text += ' ' + FormatReal(value);
    }
    return text + " cm ";
}

std::string PlacedForm(const std::string& name, const Matrix& matrix) {
    return "q" + Concatenated(matrix) + "/" + name + " Do Q\n";
}

std::string Rectangle(const Rect& r) {
    return FormatReal(r.x0) + ' ' + FormatReal(r.y0) + ' ' + FormatReal(r.Width()) + ' ' + FormatReal(r.Height()) +
           " re ";
}

// A wide page turns upright paper, whose right margin then is at its bottom.
TPrintSheet SheetFor(const PageGeometry& page, const TPrintSheet& paper) {
    // Upright paper of 600 by 800 with margins left 10, top 20, right 30 and bottom 40 becomes 800
    // by 600 with left 40, top 10, right 20 and bottom 30.
    TPrintSheet sheet = paper;
    if (page.Width() > page.Height() && paper.width < paper.height) {
        std::swap(sheet.width, sheet.height);
        sheet.left = paper.bottom, sheet.top = paper.left, sheet.right = paper.top, sheet.bottom = paper.right;
    }
    // Margins that would leave no room between them are dropped in pairs, which keeps the area for
    // the page larger than nothing.
    if (sheet.left + sheet.right >= sheet.width) sheet.left = sheet.right = 0;
    if (sheet.top + sheet.bottom >= sheet.height) sheet.top = sheet.bottom = 0;
    return sheet;
}

// Leads from the page's user space to that of the sheet.
Matrix PlaceOnSheet(const PageGeometry& page, const TPrintSheet& sheet) {
    const Rect area{sheet.left, sheet.bottom, sheet.width - sheet.right, sheet.height - sheet.top};
    // The smaller ratio makes the whole page fit. A page of 600 by 800 in an area of 300 by 600
    // gives 0.5 and 0.75, so it is drawn at half its size, in the middle of the area.
    double scale = std::min(area.Width() / page.Width(), area.Height() / page.Height());
    Point middle{(area.x0 + area.x1) / 2, (area.y0 + area.y1) / 2};
    // A page of the paper's own size is neither scaled nor moved into the margins, unless margins
    // were chosen on purpose.
    if (!sheet.hasChosenMargins && HasSizeOfPaper(page.Width(), page.Height(), sheet.width, sheet.height)) {
        scale = 1;
        middle = {sheet.width / 2, sheet.height / 2};
    }
    // The vertical scale is negative: 0 in shown space lands on the upper edge of the placed page,
    // and the page's height on the lower one.
    return page.UserToShown() *
           Matrix{scale, 0, 0, -scale, middle.x - scale * page.Width() / 2, middle.y + scale * page.Height() / 2};
}

// What was on the page becomes one form below the others, so that nothing it leaves open reaches them.
void LayOver(SaveContext& save, const TTavroPdfPage& page, const std::string& content,
             const std::vector<ExtraForm>& forms, const TPrintSheet& paper, const IPtr<IPdfDict>& dict) {
    const IPtr<IPdfStreamObj> below = save.DataStream(content);
    below->Set("Type", NewPdfName("XObject"));
    below->Set("Subtype", NewPdfName("Form"));
    // The box and the resources must be in the dictionary already. They move to the form here,
    // before both are replaced for the page itself.
    below->Set("BBox", dict->Get("MediaBox"));
    below->Set("Resources", dict->Get("Resources"));
    const IPtr<IPdfDict> objects = NewPdfDict(), resources = NewPdfDict();
    objects->Set("Page", Reference(save.file.Add(below)));
    const PageGeometry geometry = page.Geometry();
    Rect seen = geometry.VisibleBox();
    std::string text;
    // A width of 0 means that there is no sheet, and the page keeps its boxes and its rotation.
    if (paper.width > 0) {
        const TPrintSheet sheet = SheetFor(geometry, paper);
        Matrix place = PlaceOnSheet(geometry, sheet);
        seen = {0, 0, sheet.width, sheet.height};
        if (paper.isFedUpright && sheet.width > sheet.height) {  // its lines run up the paper
            // A quarter turn that follows the placing: x, y becomes height - y, x. On a sheet of
            // 800 by 600 the corner 0, 0 goes to 600, 0 and the corner 800, 600 to 0, 800, so all
            // of it stays in the turned box.
            place = place * Matrix{0, 1, -1, 0, sheet.height, 0};
            seen = {0, 0, sheet.height, sheet.width};
        }
        // Clips to the visible part of the page, in its own coordinates, so that content outside
        // its crop box does not appear in the margins. The state saved here is restored after the
        // last form.
        text = "q" + Concatenated(place) + Rectangle(geometry.VisibleBox()) + "W n\n";
        // The matrix already contains the rotation and the boxes belong to the former coordinates.
        // Left in place, they would turn or cut the sheet a second time.
        for (const char* const key : {"CropBox", "BleedBox", "TrimBox", "ArtBox", "UserUnit", "Rotate"})
            dict->Remove(key);
        dict->Set("MediaBox", MakeRectArray(seen));
    }
    text += PlacedForm("Page", {});
    int32_t number = 0;
    // The forms are drawn in the order of the list, so a later one covers an earlier one.
    for (const ExtraForm& each : forms) {
        const std::string name = "Over" + std::to_string(++number);
        objects->Set(name, Reference(save.file.Add(AsForm(save.carried.Carry(each.source, each.form)))));
        text += PlacedForm(name, each.toUser);
    }
    if (paper.width > 0) text += "Q\n";
    // Comes after the state is restored, so the rectangle is measured on the sheet and not on the
    // placed page. It has to be last, because it affects only what is painted before it.
    if (paper.isGray) {  // white without saturation takes that of all below it
        const IPtr<IPdfDict> states = NewPdfDict(), state = NewPdfDict();
        state->Set("BM", NewPdfName("Saturation"));
        states->Set("Gray", state);
        resources->Set("ExtGState", states);
        text += "/Gray gs 1 g " + Rectangle(seen) + "f\n";
    }
    resources->Set("XObject", objects);
    dict->Set("Resources", resources);
    dict->Set("Contents", Reference(save.file.Add(save.DataStream(text))));
}

IPtr<IPdfDict> PrintedPage(SaveContext& save, int32_t index, PaperLayers& layers, const TPrintSheet& sheet,
                           uint32_t pageTree) {
    const TTavroPdfPage& page = *save.doc.PageAt(index);
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Type", NewPdfName("Page"));
    dict->Set("Parent", Reference(pageTree));
    SetBoxes(save, page, dict);
    std::string content;
    const bool isFlattened = layers.SetContent(save, index, dict, content);
    // Without layers in its content the page goes over as it is, with its resources as SetContent
    // finds them.
    if (!isFlattened) SetContent(save, page, dict);
    if (const IPtr<IPdfObj> group = TransparencyGroup(save, page); group && group->Type() != kPdfNull) {
        dict->Set("Group", group);
    }
    AppearanceOptions printed;
    printed.printing = !sheet.isAsOnScreen;
    printed.printsWhatIsFilledIn = true;
    const std::vector<ExtraForm> forms = PrepareAnnotAppearances(save.doc, index, &layers.Shown(), printed);
    // With nothing to draw and no sheet to fit, the page keeps its content entry and needs no
    // wrapping.
    if (!forms.empty() || sheet.width > 0 || sheet.isGray) {
        // Flattening has filled the text already; reading it again would bring the hidden layers
        // back.
        if (!isFlattened) ContentText(page, content);
        LayOver(save, page, content, forms, sheet, dict);
    }
    return dict;
}

// A page may be asked for more than once. For 4, 2, 4 the tree has three kids, and the dictionary
// of page 4 is built once but written under two numbers.
void WritePrintedPages(SaveContext& save, const std::vector<int32_t>& order, const TPrintSheet& sheet,
                       PaperLayers& layers, int32_t* written, uint32_t pageTree) {
    const IPtr<IPdfArray> kids = NewPdfArray();
    std::map<int32_t, std::vector<uint32_t>> numbers;
    for (const int32_t page : order) {
        std::vector<uint32_t>& known = numbers[page];
        // The first copy takes the number reserved for the page, so references to the page from
        // carried objects lead to it. Further copies get numbers of their own.
        known.push_back(known.empty() ? save.pages[static_cast<size_t>(page)] : save.file.Allocate());
        kids->Append(Reference(known.back()));
    }
    const IPtr<IPdfDict> root = NewPdfDict();
    root->Set("Type", NewPdfName("Pages"));
    root->Set("Kids", kids);
    root->Set("Count", NewPdfInt(static_cast<int64_t>(order.size())));
    save.file.Write(pageTree, root);
    for (const int32_t page : save.choice.Order()) {
        const IPtr<IPdfDict> dict = PrintedPage(save, page, layers, sheet, pageTree);
        for (const uint32_t number : numbers[page]) save.file.Write(number, dict);
        save.carried.WriteWaiting();
        // Grows page by page and counts copies too, so the caller can tell how far the writing
        // got. It may be null.
        if (written) *written += static_cast<int32_t>(numbers[page].size());
    }
}

// The layers for pages whose content could not be read whole, and still belongs to them.
IPtr<IPdfDict> PrintedLayers(SaveContext& save, const OptionalContent& layers) {
    const IPtr<IPdfDict> written = WriteLayers(save);
    if (!written) return {};
    const ObjectSource table(&save.doc.objects);
    const IPtr<IPdfArray> off = NewPdfArray();
    size_t position = 0;
    for (const LayerRecord& layer : save.doc.layers->layers) {
        const int32_t object = layer.importedObject ? layer.importedObject : layer.authoredObject;
        // The numbers run parallel to the list of layers, so the position must advance for each
        // layer, even one without a number.
        const uint32_t number = save.layerNumbers[position++];
        if (number && !layers.IsGroupVisible(table, object)) off->Append(Reference(number));
    }
    const IPtr<IPdfDict> properties = NewPdfDict(), configuration = NewPdfDict();
    configuration->Set("OFF", off);
    // Only the list of layers is taken from what WriteLayers made. The configuration is new and
    // turns off just the layers that are hidden on this paper.
    properties->Set("OCGs", written->Get("OCGs"));
    properties->Set("D", configuration);
    return properties;
}

// Of the document's information only the title goes along. Without one there is no object, and the
// trailer leaves the entry out.
uint32_t WriteTitle(SaveContext& save) {
    const IPtr<IPdfDict> info = NewPdfDict();
    SetIfGiven(info, "Title", GetInfoEntry(save.doc, kInfoTitle));
    return info->Count() ? save.file.Add(info) : 0;
}

}  // namespace

void WritePrintedDocument(TTavroPdfDoc& doc, const IPtr<IPdfStream>& out, const std::vector<int32_t>& pages,
                          const TPrintSheet& sheet, int32_t* written) {
    // Checked before anything is changed or written, so a wrong page number leaves both the
    // document and the output as they were.
    if (pages.empty() || !std::ranges::all_of(pages, [&](int32_t page) { return doc.PageAt(page); })) {
        throw StreamError("There is no such page");
    }
    const HeldBackFields heldBack(doc);
    CompleteImport(doc, true);
    const PageChoice choice(doc.PageCount(), pages);
    const std::string id = RandomBytes16();
    const AuthoredParts authored(doc, choice, id, {});
    FileWriter file(out, "1.7", LayoutOf(doc));
    const uint32_t catalog = file.Allocate(), pageTree = file.Allocate();
    // Indexed by page of the open document. Pages that were not chosen keep 0.
    std::vector<uint32_t> numbers(static_cast<size_t>(doc.PageCount()));
    for (const int32_t page : choice.Order()) numbers[static_cast<size_t>(page)] = file.Allocate();

    CarriedObjects carried(doc, file, catalog, numbers);
    SaveContext save{{doc, file, choice, numbers}, carried, authored};
    SubsetFonts(doc, carried.changes);
    PaperLayers layers(doc, !sheet.isAsOnScreen);
    // Must come before the pages, as the hook reaches only streams that are carried after it.
    layers.Flatten(save);
    NumberLayers(save);
    WritePrintedPages(save, pages, sheet, layers, written, pageTree);
    const IPtr<IPdfDict> root = NewPdfDict();
    root->Set("Type", NewPdfName("Catalog"));
    root->Set("Pages", Reference(pageTree));
    if (const IPtr<IPdfDict> left = PrintedLayers(save, layers.Shown())) root->Set("OCProperties", left);
    file.Write(catalog, root);
    const uint32_t info = WriteTitle(save);
    // The layers and the title come after the last page, so what they may have left waiting is
    // written here, before the file is closed.
    carried.WriteWaiting();
    RefuseLosses(doc);

    const IPtr<IPdfDict> trailer = NewPdfDict();
    const IPtr<IPdfArray> ids = NewPdfArray();
    ids->Append(NewPdfHexStr(id));
    // Both halves of the identifier are equal, as is usual for a file that has just been created.
    ids->Append(NewPdfHexStr(id));
    trailer->Set("Root", Reference(catalog));
    if (info) trailer->Set("Info", Reference(info));
    trailer->Set("ID", ids);
    file.Finish(trailer);
}

}  // namespace tavro
