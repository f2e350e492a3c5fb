/*
 * Makes new annotations: builds a dictionary, completes it for its type and registers it on a
 * page. Shapes, text, stamps and icons go through AddToOpenPage to the page that is open for
 * drawing, while replies, review states and pop-ups go to the page of the annotation they refer
 * to. NewMarkup sets the entries that markups have in common, and NewShape and NewIcon build on
 * it. Where nothing is added, the result is 0 or kRefused, so a caller must not test for 0 alone.
 */
#include "engine/annots/annotation_creation.h"

#include <algorithm>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/annotation_properties.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/api/annotation_icons.h"
#include "engine/cos/number_format.h"
#include "engine/cos/security.h"
#include "engine/document/annotations.h"
#include "engine/document/new_objects.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/values/mime_types.h"
#include "engine/document/values/pdf_date.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr int32_t kRefused = -1;
constexpr int32_t kIconColor = 0x99FFFF;
constexpr double kLargeNote = 28;  // of a page whose points are the pixels of a scanner
// kLeastStampHeight is a share of the stamp's width as it is shown. The others are lengths on the
// page.
constexpr double kSmallestFreeText = 4, kLeastStampHeight = 0.27, kPopupWidth = 180, kPopupHeight = 100;

int OpenPageRotation(const TTavroPdfDoc& doc) {
    const TTavroPdfPage* page = doc.PageAt(doc.openPage);
    return page ? page->Geometry().Rotate() : 0;
}

IPtr<IPdfDict> NewMarkup(int32_t type, const Rect& rect, int32_t color, const AnnotTexts& texts) {
    const IPtr<IPdfDict> dict = NewAnnotDictionary(SubtypeOfAnnotType(type), rect);
    SetColorEntry(dict, "C", color);
    if (!texts.author.empty()) dict->Set("T", NewPdfLitStr(texts.author));
    if (!texts.subject.empty()) dict->Set("Subj", NewPdfLitStr(texts.subject));
    // Notes and free texts get /Contents even when it is empty. Other types leave it out.
    if (!texts.contents.empty() || type == kTypeText || type == kTypeFreeText) {
        dict->Set("Contents", NewPdfLitStr(texts.contents));
    }
    dict->Set("NM", NewAnnotName());
    dict->Set("CreationDate", NewPdfLitStr(FormatPdfDateNow()));
    // Taken from the entry above instead of the clock, so that the two dates of a new annotation
    // cannot differ by a second.
    dict->Set("M", dict->Get("CreationDate"));
    return dict;
}

IPtr<IPdfDict> NewShape(TAnnotType type, const Rect& rect, const ShapeStyle& style, const AnnotTexts& texts) {
    const IPtr<IPdfDict> dict = NewMarkup(type, rect, style.color, texts), border = NewPdfDict();
    if (type != kTypeInk && type != kTypePolyLine) SetColorEntry(dict, "IC", style.interiorColor);
    // A negative, infinite or NaN width becomes 0.
    border->Set("W", NewPdfReal(style.width > 0 && std::isfinite(style.width) ? style.width : 0));
    dict->Set("BS", border);
    return dict;
}

// Other readers keep icons upright about the top left corner of /Rect, whatever the flags say. With NoRotate set, all
// agree.
IPtr<IPdfDict> NewIcon(const TTavroPdfDoc& doc, TAnnotType type, const Rect& shown, int32_t icon,
                       const AnnotTexts& texts) {
    const IPtr<IPdfDict> dict = NewMarkup(type, shown, kIconColor, texts);
    dict->Set("Name", NewPdfName(std::string(AnnotIconName(SubtypeOfAnnotType(type), icon))));
    dict->Set("F", NewPdfInt(kAnnotPrint | kAnnotNoRotate));
    const ObjectSource table(&doc.objects);
    // The caller gives the box as it is seen. On a turned page the stored one differs from it
    // because of NoRotate, so it is worked out once the flag is in the dictionary.
    dict->Set("Rect", MakeRectArray(Rounded(StoredAnnotRect(table, dict, shown.Normalised(), OpenPageRotation(doc)))));
    return dict;
}

// /Rotate turns the annotation's content against the rotation of its page.
void StandUpright(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& dict) {
    if (const int rotation = OpenPageRotation(doc)) dict->Set("Rotate", NewPdfInt(rotation));
}

int32_t AddToOpenPage(TTavroPdfDoc& doc, const IPtr<IPdfDict>& dict) {
    TTavroPdfPage* page = doc.PageAt(doc.openPage);
    if (!page) return 0;
    // The check comes before the annotation is registered, so a refused one never reaches the
    // page. Every dictionary that comes here has its /Rect from NewAnnotDictionary.
    if (!IsFinite(*AnnotRect(ObjectSource(&doc.objects), dict))) return kRefused;
    AnnotRecord& annot = AddAnnotation(doc, *page, dict);
    RenewAppearance(doc, annot, RectFit::Tight);
    return annot.handle;
}

// A reply is read in the thread of its /IRT annotation. An empty appearance keeps readers from drawing a note for it.
AnnotRecord* AddAnswer(TTavroPdfDoc& doc, int32_t target, const AnnotTexts& texts) {
    const AnnotRecord* answered = FindLiveAnnotation(doc, target);
    if (!answered) return nullptr;
    // The answer takes the place of what it answers. Without a readable /Rect there, it gets an
    // empty box at the origin.
    const Rect rect = AnnotRect(ObjectSource(&doc.objects), answered->dict).value_or(Rect{});
    const IPtr<IPdfDict> dict = NewMarkup(kTypeText, rect, kNoColor, texts);
    // This entry tells an answer from a note of its own, so it is set before the appearance is
    // made.
    dict->Set("IRT", NewPdfRef(answered->object, 0));
    AnnotRecord& answer = AddAnnotation(doc, *answered->page, dict);
    RenewAppearance(doc, answer, RectFit::Tight);
    return &answer;
}

}  // namespace

bool IsMarkup(TAnnotType type) {
    constexpr TAnnotType kOthers[] = {kTypeFileLink, kTypePageLink, kTypeWebLink,     kTypePopup,
                                      kTypeWidget,   kType3D,       kTypeWatermark,   kTypeMovie,
                                      kTypeScreen,   kTypeTrapNet,  kTypePrinterMark, kTypeRichMedia};
    // The list names the exceptions, so a type that is missing from it counts as markup.
    return !std::ranges::count(kOthers, type);
}

// Turns a box in the caller's coordinates into one in PDF coordinates, which rise from the bottom.
// With origin 1, y counts down from the top: on a page 842 high, y 100 and height 50 give 692 to
// 742. Otherwise the box runs from 100 to 150. A crop box moves the starting point as well, but
// not while a template is open.
Rect ToPdfRect(const TTavroPdfDoc& doc, const TTavroPdfPage* page, double x, double y, double width, double height) {
    Rect frame{0, 0, 0, page ? page->height : doc.defaultHeight};
    if (doc.drawing->useCropBox && doc.drawing->openTemplates.empty() && page && page->cropBox) frame = *page->cropBox;
    const double bottom = doc.drawing->origin == 1 ? frame.y1 - y - height : frame.y0 + y;
    return {frame.x0 + x, bottom, frame.x0 + x + width, bottom + height};
}

int32_t AddBoxShape(TTavroPdfDoc& doc, TAnnotType type, const Rect& rect, const ShapeStyle& style,
                    const AnnotTexts& texts) {
    return AddToOpenPage(doc, NewShape(type, rect, style, texts));
}

int32_t AddPointShape(TTavroPdfDoc& doc, TAnnotType type, std::span<const Point> points, const ShapeStyle& style,
                      const AnnotTexts& texts) {
    if (points.size() < 2) return 0;
    const IPtr<IPdfDict> dict = NewShape(type, BoxAround(points), style, texts);
    if (type == kTypeInk) {
        // /InkList is a list of strokes, and the points given here form a single one.
        const IPtr<IPdfArray> strokes = NewPdfArray();
        strokes->Append(MakePointArray(points));
        dict->Set("InkList", strokes);
    } else {
        // All the points go in, so a caller must give exactly two for a line, as /L has room for
        // only two ends.
        dict->Set(type == kTypeLine ? "L" : "Vertices", MakePointArray(points));
    }
    if (type == kTypeLine || type == kTypePolyLine)
        dict->Set("LE", MakeLineEndings(style.startEnding, style.endEnding));
    return AddToOpenPage(doc, dict);
}

int32_t AddTextMarkup(TTavroPdfDoc& doc, int32_t type, const Rect& rect, int32_t color, const AnnotTexts& texts) {
    if (!IsTextMarkupType(type)) {
        doc.messages.ReportMessage(0, 0, "HighlightAnnot: Enum constant is not defined!");
        return kRefused;
    }
    // The text is taken to be upright as the page is shown.
    const Rect r = rect.Normalised();
    const Point around[] = {{r.x0, r.y0}, {r.x1, r.y0}, {r.x1, r.y1}, {r.x0, r.y1}};
    // Shifts the corner by the quarter turns of the page, so that corner(0) is the lower left one
    // as the reader sees it. On a page turned by 90, corner(3) is around[0], the unturned lower
    // left, which then shows at the upper left. The rotation must not be negative, or the index
    // would be too.
    const auto corner = [&, turns = OpenPageRotation(doc) / 90](int i) { return around[(i + turns) % 4]; };
    // In the order upper left, upper right, lower left, lower right, not around the box.
    const Point quad[] = {corner(3), corner(2), corner(0), corner(1)};
    const IPtr<IPdfDict> dict = NewMarkup(type, r, color, texts);
    dict->Set("QuadPoints", MakePointArray(quad));
    return AddToOpenPage(doc, dict);
}

int32_t AddCaret(TTavroPdfDoc& doc, const Rect& rect, int32_t color, const AnnotTexts& texts) {
    const IPtr<IPdfDict> dict = NewMarkup(kTypeCaret, rect, color, texts);
    StandUpright(doc, dict);
    return AddToOpenPage(doc, dict);
}

int32_t AddFreeText(TTavroPdfDoc& doc, const Rect& rect, int32_t alignment, const AnnotTexts& texts) {
    // In floating point, a coordinate plus four may lie a trifle less than four points away.
    if (std::min(rect.Width(), rect.Height()) < kSmallestFreeText - 1e-3) return kRefused;
    const IPtr<IPdfDict> dict = NewMarkup(kTypeFreeText, rect, kNoColor, texts);
    dict->Set("DA", NewPdfLitStr("/Helv 12 Tf 0 g"));
    // Any other alignment leaves /Q out, which PDF reads as left.
    if (alignment >= kFreeTextLeft && alignment <= kFreeTextRight) dict->Set("Q", NewPdfInt(alignment));
    StandUpright(doc, dict);
    return AddToOpenPage(doc, dict);
}

int32_t AddStamp(TTavroPdfDoc& doc, Rect rect, int32_t name, const AnnotTexts& texts) {
    constexpr int32_t kRed = 0x2020C0;
    rect = rect.Normalised();
    // On a page turned sideways the x axis is the height that the reader sees, so the sides change
    // roles. On an upright page, a box 200 wide and 10 high grows to a height of 54, with its
    // lower edge in place.
    if (OpenPageRotation(doc) % 180) {
        rect.x1 = std::max(rect.x1, rect.x0 + kLeastStampHeight * rect.Height());
    } else {
        rect.y1 = std::max(rect.y1, rect.y0 + kLeastStampHeight * rect.Width());
    }
    const IPtr<IPdfDict> dict = NewMarkup(kTypeStamp, rect, kRed, texts);
    dict->Set("Name", NewPdfName(std::string(AnnotIconName("Stamp", name))));
    SetIfGiven(dict, "Lang", doc.annotDefaults->stampLanguage);
    StandUpright(doc, dict);
    return AddToOpenPage(doc, dict);
}

int32_t AddNote(TTavroPdfDoc& doc, const Rect& rect, int32_t icon, bool open, const AnnotTexts& texts) {
    // An icon number outside the known range falls back to the plain note.
    const IPtr<IPdfDict> dict =
        NewIcon(doc, kTypeText, rect, icon >= 0 && icon < kNoteOtherIcon ? icon : kNoteNote, texts);
    dict->Set("Open", NewPdfBool(open));
    // The smaller side decides, so a box of 40 by 20 is not marked as large.
    if (std::min(rect.Width(), rect.Height()) > kLargeNote) dict->Set(kLargeIconKey, NewPdfBool(true));
    return AddToOpenPage(doc, dict);
}

// The corner is the one with the smallest x and y. On a page turned sideways the sides are
// swapped: an icon of 8 by 20 at scale 2 takes 40 by 16.
Rect AttachmentRect(Point corner, int32_t icon, int pageRotation, double scale) {
    const IconProgram& shown = AttachmentIconPrograms[icon >= 0 && icon < kAttachOtherIcon ? icon : kAttachPushPin];
    const bool isTurned = pageRotation % 180 != 0;
    return {corner.x, corner.y, corner.x + scale * (isTurned ? shown.height : shown.width),
            corner.y + scale * (isTurned ? shown.width : shown.height)};
}

int32_t AddAttachment(TTavroPdfDoc& doc, const Rect& rect, int32_t icon, const std::string& fileName,
                      std::string_view data, const AnnotTexts& texts) {
    // Refused before anything is built, so no file without content gets into the document.
    if (data.empty()) return kRefused;
    constexpr double kLarger = 1.1;
    const IPtr<IPdfDict> dict = NewIcon(doc, kTypeFileAttachment, rect, icon, texts);
    const Rect usual = AttachmentRect({}, icon, 0);
    // Comparing the sums of the sides makes the swap on a turned page irrelevant, which is why the
    // usual box can be taken for rotation 0. For an icon of 8 by 20, the box counts as large above
    // 30.8.
    if (rect.Width() + rect.Height() > kLarger * (usual.Width() + usual.Height()))
        dict->Set(kLargeIconKey, NewPdfBool(true));
    dict->Set("FS", AddFileSpecification(doc, fileName, data));
    return AddToOpenPage(doc, dict);
}

IPtr<IPdfObj> AddFileSpecification(TTavroPdfDoc& doc, const std::string& fileName, std::string_view data) {
    const IPtr<IPdfDict> parameters = NewPdfDict(), files = NewPdfDict(), specification = NewPdfDict();
    // The size before packing, not the length of the stream.
    parameters->Set("Size", NewPdfInt(std::ssize(data)));
    const IPtr<IPdfStreamObj> file = NewPdfStreamObj();
    file->Set("Type", NewPdfName("EmbeddedFile"));
    file->Set("Subtype", NewPdfName(MimeTypeForFileName(base::EncodeUtf8(PdfTextToWide(fileName)))));
    file->Set("Params", parameters);
    file->Set("Filter", NewPdfName("FlateDecode"));
    const std::string packed = DeflateBuffer(std::string(data), 1);  // while the user waits
    file->SetData(packed.data(), packed.size());
    // A stream has to be an object of its own in a PDF, so the dictionary gets what
    // AddIndirectObject returns.
    files->Set("F", AddIndirectObject(doc, file));
    specification->Set("Type", NewPdfName("Filespec"));
    specification->Set("F", NewPdfLitStr(fileName));
    specification->Set("UF", NewPdfLitStr(fileName));
    specification->Set("EF", files);
    return AddIndirectObject(doc, specification);
}

int32_t AddReply(TTavroPdfDoc& doc, int32_t target, const AnnotTexts& texts) {
    const AnnotRecord* reply = AddAnswer(doc, target, texts);
    // The record shares the dictionary with the document, so an entry set after registering still
    // takes effect.
    if (reply) reply->dict->Set("RT", NewPdfName("R"));
    return reply ? reply->handle : 0;
}

int32_t AddReviewState(TTavroPdfDoc& doc, int32_t target, const std::string& author, const std::string& state) {
    // Only the author is given. The two entries below carry the meaning, and the state is written
    // as it comes, without a check.
    const AnnotRecord* review = AddAnswer(doc, target, {author});
    if (!review) return 0;
    review->dict->Set("State", NewPdfLitStr(state));
    review->dict->Set("StateModel", NewPdfLitStr("Review"));
    return review->handle;
}

int32_t AddPopup(TTavroPdfDoc& doc, int32_t parent) {
    const AnnotRecord* annot = FindLiveAnnotation(doc, parent);
    if (!annot || !IsMarkup(AnnotType(doc, *annot))) return 0;
    // An annotation has one pop-up at most, so asking again gives the same handle.
    if (const AnnotRecord* present = PopupOf(doc, *annot)) return present->handle;
    const Rect beside = AnnotRect(ObjectSource(&doc.objects), annot->dict).value_or(Rect{});
    // It stands to the right, level with the lower edge: beside a box from (100, 200) to (150,
    // 220) it reaches from (150, 200) to (330, 300).
    const IPtr<IPdfDict> dict =
        NewAnnotDictionary("Popup", {beside.x1, beside.y0, beside.x1 + kPopupWidth, beside.y0 + kPopupHeight});
    // NewAnnotDictionary has set the print flag, which is not meant for a pop-up.
    dict->Remove("F");
    dict->Set("Parent", NewPdfRef(annot->object, 0));
    dict->Set("Open", NewPdfBool(GetBoolOr(annot->dict->Get("Open"), false)));
    const AnnotRecord& popup = AddAnnotation(doc, *annot->page, dict);
    // The link back comes last, because the pop-up has an object number only once it is
    // registered.
    annot->dict->Set("Popup", NewPdfRef(popup.object, 0));
    return popup.handle;
}

IPtr<IPdfDict> NewAnnotDictionary(std::string_view subtype, const Rect& rect) {
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Type", NewPdfName("Annot"));
    dict->Set("Subtype", NewPdfName(std::string(subtype)));
    // The corners may come in any order. They are sorted here, so the stored box has its lower
    // left corner first.
    dict->Set("Rect", MakeRectArray(Rounded(rect.Normalised())));
    dict->Set("F", NewPdfInt(kAnnotPrint));
    return dict;
}

IPtr<IPdfObj> NewAnnotName() {
    std::string name;
    // Sixteen bytes give 32 hex digits. Without the cast, a byte above 127 could arrive as a
    // negative number where char is signed.
    for (const char byte : RandomBytes16()) AppendHex(name, static_cast<uint8_t>(byte), 2);
    return NewPdfLitStr(name);
}

}  // namespace tavro
