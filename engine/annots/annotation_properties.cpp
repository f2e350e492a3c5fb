/*
 * Changes the entries of one annotation and brings what depends on them up to date: appearance,
 * date, measured text and name. A setter opens a Change, which looks the annotation up and
 * converts to false when it cannot be used, then writes its entries and ends with Done,
 * DoneWithNewLook or DoneWithGivenLook, depending on whether the picture can stay. The Change
 * notes the old measured text and name when it is made, so it has to come before the entries are
 * written. The setters for flags, the open state and grouping skip this ending and leave the date
 * alone.
 */
#include "engine/annots/annotation_properties.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/annots/annotation_creation.h"
#include "engine/annots/annotation_entries.h"
#include "engine/annots/annotation_names.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/annots/free_text_entries.h"
#include "engine/annots/measurements.h"
#include "engine/document/annotations.h"
#include "engine/document/new_objects.h"
#include "engine/document/values/pdf_date.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

// SetAnnotString uses the kind of text as index here, so the order has to match codes such as
// kAnnotContents.
constexpr const char* kTextKeys[] = {"T", "Contents", "NM", "Subj", "DS", "RC", "CreationDate", "M"};

// One annotation while it is changed. False when there is none, or none of the types that were asked for.
struct Change {
    Change(TTavroPdfDoc& document, int32_t handle, std::initializer_list<TAnnotType> types = {})
        : doc(document), table(&doc.objects), annot(FindLiveAnnotation(doc, handle)) {
        if (!annot) return;
        type = AnnotType(doc, *annot);
        // An empty list takes any type. When the type is not in the list, dict stays null, which
        // makes the Change false, while annot and type are set.
        if (types.size() == 0 || std::ranges::count(types, type)) dict = annot->dict;
        if (!dict) return;
        result = MeasuredText(table, dict);
        if (IsMarkup(type) && AnnotTextEntry(table, dict, "NM").empty()) standIn = StandInNameOf(doc, *annot);
    }
    explicit operator bool() const { return dict != nullptr; }
    bool IsLink() const { return AnnotSubtype(doc, *annot) == "Link"; }
    int PageRotation() const { return annot->page->Geometry().Rotate(); }

    bool IsPicture() const { return dict && HasOwnPicture(doc, *annot); }

    bool Done() const {
        if (!standIn.empty() && !dict->Has("NM")) dict->Set("NM", NewPdfLitStr(EncodePdfText(standIn)));
        dict->Set("M", NewPdfLitStr(FormatPdfDateNow()));
        return true;
    }
    bool DoneWithNewLook(RectFit fit = RectFit::Tight) const {
        // A new picture is drawn from the entries. A background or border that the old picture did
        // not show would suddenly appear, so these entries are adjusted first, while the old
        // picture is still there to compare with.
        if (type == kTypeFreeText && HasUnseenBackground(doc, *annot)) dict->Remove("C");
        if (type == kTypeFreeText && HasUnseenBorder(doc, *annot)) SetBorderEntry(table, dict, "W", NewPdfReal(0));
        return DoneWithGivenLook(fit);
    }
    bool DoneWithGivenLook(RectFit fit = RectFit::Tight) const {
        // The contents come first, as the appearance may show them in a label.
        if (dict->Has("Measure")) RenewMeasuredContents(table, dict, result);
        RenewAppearance(doc, *annot, fit);
        return Done();
    }

    TTavroPdfDoc& doc;
    const ObjectSource table;
    AnnotRecord* const annot;
    TAnnotType type = kTypeUnknown;
    IPtr<IPdfDict> dict;
    std::u16string result;   // of a measurement, before the change
    std::u16string standIn;  // the name by which other copies know what has none of its own
};

// Sets the width in a link's /Border; the corner radii and dashes there stay.
void SetLinkBorder(const Change& change, double width) {
    const IPtr<IPdfArray> old = change.table.ResolveKeyArray(change.dict, "Border"), border = NewPdfArray();
    // /Border holds two radii, the width and perhaps dashes: with a width of 4, [2 2 1 [3]]
    // becomes [2 2 4 [3]]. An array that is missing or too short gives [0 0 4].
    for (uint32_t i = 0; i < 2; ++i) border->Append(old && old->Size() > 2 ? old->Get(i) : NewPdfInt(0));
    border->Append(NewPdfReal(width));
    if (old && old->Size() > 3) border->Append(old->Get(3));
    change.dict->Set("Border", border);
}

// Callers keep rectangles in single precision.
bool HaveOneSize(const Rect& a, const Rect& b) {
    constexpr double kTolerance = 0.01;
    return std::abs(a.Width() - b.Width()) < kTolerance && std::abs(a.Height() - b.Height()) < kTolerance;
}

// The border of an annotation whose picture is stretched: the entry says how wide the strokes are seen then.
void StretchBorder(const Change& change, const Matrix& stretch) {
    // A width of 2 under a mean scale of 1.5 is written as 3.
    const double width = ReadAnnotBorder(change.table, change.dict).width * stretch.MeanScale();
    SetBorderEntry(change.table, change.dict, "W", NewPdfReal(width));
}

// Strokes that another program has drawn smoothly are stretched with their picture. False when the new ones are others.
bool StretchStrokes(const Change& change, std::span<const std::vector<Point>> strokes) {
    constexpr double kTolerance = 0.05;
    if (!HasSmoothStrokes(change.doc, *change.annot)) return false;
    const IPtr<IPdfArray> list = change.table.ResolveKeyArray(change.dict, "InkList");
    std::vector<Point> old, now;
    for (uint32_t i = 0; list && i < list->Size(); ++i) {
        const std::vector<Point> points = PointsOf(change.table, list->Get(i));
        if (i >= strokes.size() || points.size() != strokes[i].size()) return false;
        old.insert(old.end(), points.begin(), points.end());
        now.insert(now.end(), strokes[i].begin(), strokes[i].end());
    }
    // No old points also covers a missing list, so the size is asked only of one that exists. It
    // differs here when strokes were added.
    if (old.empty() || list->Size() != strokes.size()) return false;
    const Matrix stretch = Mapping(BoxAround(old), BoxAround(now));
    for (size_t i = 0; i < old.size(); ++i) {
        // Matching boxes do not prove matching shapes, so each point is tested: where (0, 0) and
        // (10, 10) became (0, 0) and (20, 10), a point at (5, 5) must now be at (10, 5), give or
        // take the tolerance.
        const Point expected = stretch.Apply(old[i]);
        if (std::hypot(expected.x - now[i].x, expected.y - now[i].y) > kTolerance) return false;
    }
    // This is the first write: on false, the entries are as they were and the caller sets the new
    // strokes itself.
    TransformAnnot(change.table, change.dict, stretch);
    StretchBorder(change, stretch);
    return true;
}

}  // namespace

AnnotRecord* FindLiveAnnotation(TTavroPdfDoc& doc, int32_t handle) {
    AnnotRecord* annot = FindAnnotation(doc, handle);
    // A record can be found by its handle after its annotation has left the page; a page index
    // below 0 tells.
    return annot && annot->PageIndex() >= 0 ? annot : nullptr;
}

bool SetAnnotRect(TTavroPdfDoc& doc, int32_t handle, const Rect& rect) {
    const Change change(doc, handle);
    if (!change || !IsFinite(rect)) return false;
    // Callers give the rectangle as seen on the turned page, and /Rect may differ from it for what
    // stays upright.
    const Rect wanted = StoredAnnotRect(change.table, change.dict, rect.Normalised(), change.PageRotation());
    const Rect old = AnnotRect(change.table, change.dict).value_or(Rect{});
    const Matrix mapping = Mapping(old, wanted);
    const bool isSmooth = HasSmoothStrokes(doc, *change.annot);
    const bool isPicture = !HaveOneSize(old, wanted) && (isSmooth || change.IsPicture());
    TransformAnnot(change.table, change.dict, mapping);
    change.dict->Set("Rect", MakeRectArray(Rounded(wanted)));
    // A move alone needs no new picture, since readers fit the appearance into /Rect.
    if (HaveOneSize(old, wanted)) return change.Done();
    if (isSmooth) StretchBorder(change, mapping);
    if (change.type == kTypeFreeText) ScaleSlantedTextBox(change.table, change.dict, mapping);
    // A picture that is to be kept is left for the reader to stretch into the new /Rect; others
    // are drawn anew for the new size.
    return isPicture ? change.Done() : change.DoneWithNewLook(RectFit::Grow);
}

bool SetAnnotFrame(TTavroPdfDoc& doc, int32_t handle, const Rect& rect) {
    const Change change(doc, handle);
    if (!change || !IsFinite(rect)) return false;
    const Rect old = AnnotRect(change.table, change.dict).value_or(Rect{});
    const Rect wanted = StoredAnnotRect(change.table, change.dict, rect.Normalised(), change.PageRotation());
    if (Rounded(wanted) == old) return true;
    const bool hasBox = change.type == kTypeSquare || change.type == kTypeCircle || change.type == kTypeFreeText;
    // For these types the shape or text stays where it is and only the margin round it changes;
    // for others the two rectangles are one.
    const Rect inner = hasBox ? AnnotInnerRect(change.table, change.dict) : wanted;
    // The outer rectangle must not cut into the inner one: with an inner side from 10 to 90, a
    // wanted one from 20 to 100 becomes 10 to 100.
    SetAnnotRects(change.dict, wanted.United(inner), inner);
    return change.DoneWithNewLook(RectFit::Keep);
}

bool SetAnnotVertices(TTavroPdfDoc& doc, int32_t handle, std::span<const Point> points) {
    const Change change(doc, handle, {kTypeLine, kTypePolygon, kTypePolyLine, kTypeFreeText});
    // With the lower limit of two below, a line takes exactly two points and a callout two or
    // three; polygons and polylines take any number from two.
    const size_t most = change.type == kTypeLine ? 2 : change.type == kTypeFreeText ? 3 : points.size();
    if (!change || points.size() < 2 || points.size() > most) return false;
    const char* key = change.type == kTypeLine ? "L" : change.type == kTypeFreeText ? "CL" : "Vertices";
    change.dict->Set(key, MakePointArray(points));
    change.dict->Remove("Path");  // /Path would overrule the points
    return change.DoneWithNewLook();
}

bool SetAnnotQuadPoints(TTavroPdfDoc& doc, int32_t handle, std::span<const Point> points) {
    const Change change(doc, handle);
    if (!change || points.empty()) return false;
    change.dict->Set("QuadPoints", MakePointArray(points));
    change.dict->Set("Rect", MakeRectArray(Rounded(BoxAround(points))));
    return change.DoneWithNewLook();
}

bool SetInkStroke(TTavroPdfDoc& doc, int32_t handle, int32_t stroke, std::span<const Point> points) {
    const Change change(doc, handle, {kTypeInk});
    // No points means that the stroke is to be removed; a single one makes no stroke.
    if (!change || points.size() == 1) return false;
    if (stroke == 0 && StretchStrokes(change, std::array{std::vector<Point>(points.begin(), points.end())}))
        return change.Done();
    const IPtr<IPdfArray> old = change.table.ResolveKeyArray(change.dict, "InkList"), strokes = NewPdfArray();
    std::vector<std::vector<Point>> oldPoints;
    const uint32_t count = old ? static_cast<uint32_t>(old->Size()) : 0;
    const uint32_t place = stroke == kNewStroke ? count : static_cast<uint32_t>(stroke);
    // A new stroke needs points, and a given place must exist; a negative one has become huge by
    // the cast and fails too.
    if (stroke == kNewStroke ? points.empty() : place >= count) return false;
    // With two strokes, a new one has place 2 and the loop runs to 2, where it is appended without
    // reading the old list. Removing 1 of a, b, c leaves a and c.
    for (uint32_t i = 0; i < std::max(count, place + 1); ++i) {
        if (i != place) strokes->Append(old->Get(i));
        if (i == place && !points.empty()) strokes->Append(MakePointArray(points));
        if (points.empty()) oldPoints.push_back(PointsOf(change.table, old->Get(i)));
    }
    if (!strokes->Size()) return false;
    change.dict->Set("InkList", strokes);
    // If the stroke can be taken out of the present picture, the others keep their look; otherwise
    // the drawing is made anew.
    if (points.empty() && TakeDrawnStroke(doc, *change.annot, oldPoints, place)) return change.Done();
    return change.DoneWithNewLook();
}

bool SetInkStrokes(TTavroPdfDoc& doc, int32_t handle, std::span<const std::vector<Point>> strokes) {
    const Change change(doc, handle, {kTypeInk});
    if (!change || strokes.empty()) return false;
    if (StretchStrokes(change, strokes)) return change.Done();
    const IPtr<IPdfArray> list = NewPdfArray();
    for (const std::vector<Point>& stroke : strokes) list->Append(MakePointArray(stroke));
    change.dict->Set("InkList", list);
    return change.DoneWithNewLook();
}

bool SetAnnotColor(TTavroPdfDoc& doc, int32_t handle, bool ofBorder, int32_t color) {
    const Change change(doc, handle);
    if (!change || change.IsPicture()) return false;
    if (change.type == kTypeFreeText) {
        SetFreeTextColor(change.table, change.dict, color == kNoColor ? 0 : color);
    } else {
        const bool hasOneColor = change.type == kTypeText || change.type == kTypeFileAttachment;
        SetColorEntry(change.dict, ofBorder || hasOneColor ? "C" : "IC", color);
        // Without the entry a line's present appearance would say how its ends are filled.
        if (!ofBorder && color == kNoColor && IsLineType(change.type)) change.dict->Set("IC", NewPdfArray());
    }
    const double width = ReadAnnotBorder(change.table, change.dict).width;
    // The width is given as both old and new, so only the colour changes. No colour cannot be
    // painted and leads to a new look.
    if (color != kNoColor && RepaintSmoothStrokes(doc, *change.annot, {color, width, width})) return change.Done();
    return change.DoneWithNewLook();
}

bool SetAnnotOpacity(TTavroPdfDoc& doc, int32_t handle, double opacity) {
    const Change change(doc, handle);
    if (!change) return false;
    // Read before /CA is overwritten, because RenewOpacity is given the old value.
    const double old = AnnotOpacity(change.table, change.dict);
    // 1.7 becomes 1 and -0.2 becomes 0. NaN would pass through clamp, so it is caught first and
    // counts as opaque.
    change.dict->Set("CA", NewPdfReal(std::isnan(opacity) ? 1 : std::clamp(opacity, 0.0, 1.0)));
    if (change.dict->Has("ca")) change.dict->Set("ca", change.dict->Get("CA"));
    RenewOpacity(doc, *change.annot, old);
    return change.Done();
}

bool SetAnnotIcon(TTavroPdfDoc& doc, int32_t handle, int32_t index) {
    const Change change(doc, handle);
    if (!change) return false;
    const std::string name(AnnotIconName(AnnotSubtype(doc, *change.annot), index));
    if (change.type == kTypeStamp && name != change.table.NameKey(change.dict, "Name")) change.dict->Remove("AP");
    if (change.type == kTypeFileAttachment) {
        const Rect old = ShownAnnotRect(change.table, change.dict, change.PageRotation());
        const int32_t oldIndex = AnnotIconIndex("FileAttachment", change.table.NameKey(change.dict, "Name"));
        const Rect usual = AttachmentRect({}, oldIndex, change.PageRotation());
        // A large icon keeps its scale: seen 40 high where 20 is usual, it becomes twice the usual
        // size of the new icon. The corner at x0, y0 is handed on as it was.
        const double scale = change.dict->Has(kLargeIconKey) ? old.Height() / usual.Height() : 1;
        const Rect sized = AttachmentRect({old.x0, old.y0}, index, change.PageRotation(), scale);
        change.dict->Set(
            "Rect", MakeRectArray(Rounded(StoredAnnotRect(change.table, change.dict, sized, change.PageRotation()))));
    }
    return SetAnnotIconName(doc, handle, name);
}

bool SetAnnotIconName(TTavroPdfDoc& doc, int32_t handle, const std::string& name) {
    const Change change(doc, handle);
    if (!change || name.empty()) return false;
    change.dict->Set("Name", NewPdfName(name));
    return change.DoneWithNewLook();
}

bool SetAnnotTurns(TTavroPdfDoc& doc, int32_t handle, int32_t turns) {
    const Change change(doc, handle, {kTypeStamp, kTypeCaret});
    if (!change || !HasGeneratedAppearance(change.table, change.dict)) return false;
    // The mask takes any number to 0 to 3, so -1 means 3. On a page turned by 90, 3 turns give 90
    // + 270 = 360, hence 0, and the entry goes.
    const int degrees = (change.PageRotation() + 90 * (turns & 3)) % 360;
    SetOrRemove(change.dict, "Rotate", degrees ? NewPdfInt(degrees) : nullptr);
    return change.DoneWithNewLook();
}

bool SetAnnotBorderWidth(TTavroPdfDoc& doc, int32_t handle, double width) {
    const Change change(doc, handle);
    if (!change || change.IsPicture()) return false;
    // Negative, infinite and NaN widths all become 0.
    width = width > 0 && std::isfinite(width) ? width : 0;
    const double old = ReadAnnotBorder(change.table, change.dict).width;
    if (change.IsLink()) SetLinkBorder(change, width);
    // A link has its width in /Border; its /BS is written only when present, since readers then go
    // by that instead.
    if (!change.IsLink() || change.dict->Has("BS")) SetBorderEntry(change.table, change.dict, "W", NewPdfReal(width));
    const int32_t color = ColorEntry(change.table, change.dict, "C");
    if (RepaintSmoothStrokes(doc, *change.annot, {color == kNoColor ? 0 : color, old, width})) return change.Done();
    return change.DoneWithNewLook();
}

bool SetAnnotBorderStyle(TTavroPdfDoc& doc, int32_t handle, int32_t style) {
    const Change change(doc, handle);
    if (!change || change.IsPicture()) return false;
    SetBorderEntry(change.table, change.dict, "S", NewPdfName(std::string(BorderStyleName(style))));
    return change.DoneWithNewLook();
}

bool SetAnnotDashPattern(TTavroPdfDoc& doc, int32_t handle, std::span<const float> lengths) {
    const Change change(doc, handle);
    if (!change || change.IsPicture()) return false;
    SetBorderEntry(change.table, change.dict, "D", lengths.empty() ? nullptr : MakeRealArray(lengths));
    return change.DoneWithNewLook();
}

bool SetAnnotBorderEffect(TTavroPdfDoc& doc, int32_t handle, int32_t intensity) {
    const Change change(doc, handle);
    if (!change || change.IsPicture()) return false;
    SetBorderEffect(change.dict, intensity);
    return change.DoneWithNewLook();
}

bool SetAnnotLineEndings(TTavroPdfDoc& doc, int32_t handle, int32_t start, int32_t end) {
    const Change change(doc, handle, {kTypeLine, kTypePolyLine, kTypeFreeText});
    if (!change || (change.type != kTypeFreeText && change.IsPicture())) return false;
    const IPtr<IPdfArray> both = MakeLineEndings(start, end);
    change.dict->Set("LE", change.type == kTypeFreeText ? both->Get(0) : both);
    return change.DoneWithNewLook();
}

bool SetLineLeaders(TTavroPdfDoc& doc, int32_t handle, double length, double extension, double offset) {
    const Change change(doc, handle, {kTypeLine});
    // One test serves for all three: an infinity or NaN among them makes the sum infinite or NaN.
    if (!change || !std::isfinite(length + extension + offset)) return false;
    // /LL may be negative, for leaders on the other side of the line; the other two are kept only
    // above 0.
    SetOrRemove(change.dict, "LL", length != 0 ? NewPdfReal(length) : nullptr);
    SetOrRemove(change.dict, "LLE", extension > 0 ? NewPdfReal(extension) : nullptr);
    SetOrRemove(change.dict, "LLO", offset > 0 ? NewPdfReal(offset) : nullptr);
    return change.DoneWithNewLook();
}

bool SetLineCaption(TTavroPdfDoc& doc, int32_t handle, bool shown, double size) {
    const Change change(doc, handle, {kTypeLine});
    if (!change) return false;
    SetOrRemove(change.dict, "Cap", shown ? NewPdfBool(true) : nullptr);
    SetOrRemove(change.dict, kCaptionSizeKey, shown && size > 0 ? NewPdfReal(size) : nullptr);
    return change.DoneWithNewLook();
}

bool SetFreeTextStyle(TTavroPdfDoc& doc, int32_t handle, const TFreeTextStyle& style, const Rect* box) {
    const Change change(doc, handle, {kTypeFreeText});
    if (!change || (box && (!IsFinite(*box) || box->Normalised().IsEmpty()))) return false;
    const int pageRotation = change.PageRotation();
    const TextFrame old = ReadTextFrame(change.table, change.dict);
    const TextFrame frame =
        TextFrame::OfBox(box ? box->Normalised() : old.Box(pageRotation), pageRotation, style.rotation);
    WriteFreeTextStyle(change.table, change.dict, style);
    WriteTextFrame(change.table, change.dict, frame);
    // The style just written is meant to be seen, so the entries are not adjusted to the old
    // picture as in DoneWithNewLook.
    return change.DoneWithGivenLook();
}

bool SetFreeTextStrings(TTavroPdfDoc& doc, int32_t handle, const std::string& appearance, const std::string& style) {
    const Change change(doc, handle, {kTypeFreeText});
    if (!change) return false;
    if (!appearance.empty()) change.dict->Set("DA", NewPdfLitStr(appearance));  // /DA is required in a free text
    SetOrRemove(change.dict, "DS", style.empty() ? nullptr : NewPdfLitStr(style));
    return change.DoneWithNewLook();
}

bool SetFreeTextCallout(TTavroPdfDoc& doc, int32_t handle, Point anchor, double kneeOffset, int32_t ending) {
    const Change change(doc, handle, {kTypeFreeText});
    if (!change || !std::isfinite(anchor.x + anchor.y + kneeOffset)) return false;
    change.dict->Set("IT", NewPdfName("FreeTextCallout"));
    change.dict->Set("CL", MakePointArray(ReadTextFrame(change.table, change.dict).CalloutLine(anchor, kneeOffset)));
    return SetAnnotLineEndings(doc, handle, ending, kEndingNone);
}

bool SetAnnotFlags(TTavroPdfDoc& doc, int32_t handle, int32_t flags) {
    const Change change(doc, handle);
    if (change) change.dict->Set("F", NewPdfInt(flags));
    return static_cast<bool>(change);
}

bool SetAnnotOpen(TTavroPdfDoc& doc, int32_t handle, bool open) {
    const Change change(doc, handle);
    if (!change) return false;
    // Opening goes through AddPopup, while closing touches only a popup that is there already.
    const AnnotRecord* popup = open ? doc.annots->Find(AddPopup(doc, handle)) : PopupOf(doc, *change.annot);
    if (popup) popup->dict->Set("Open", NewPdfBool(open));
    if (change.type == kTypeText || change.type == kTypePopup || change.dict->Has("Open")) {
        change.dict->Set("Open", NewPdfBool(open));
    }
    return true;
}

bool SetAnnotString(TTavroPdfDoc& doc, int32_t handle, int32_t kind, const std::string& text) {
    const Change change(doc, handle);
    if (!change) return false;
    // The cast makes negative kinds huge, so they too fall back to the contents.
    if (static_cast<size_t>(kind) >= std::size(kTextKeys)) kind = kAnnotContents;
    const std::u16string old = AnnotTextEntry(change.table, change.dict, kTextKeys[kind]);
    const IPtr<IPdfDict> entries = NewPdfDict();
    entries->Set(kTextKeys[kind], NewPdfLitStr(text));
    // The new bytes go through the same reader as the old ones, in a dictionary of their own, so
    // that equal text in another encoding does not count as a change.
    const std::u16string given = AnnotTextEntry(change.table, entries, kTextKeys[kind]);
    std::vector<FreeTextPart> parts;
    // The parts are worked out from the entries as they are, before the new contents replace the
    // old.
    if (kind == kAnnotContents && change.type == kTypeFreeText)
        parts = FreeTextPartsFor(change.table, change.dict, given);
    const bool isDate = kind == kAnnotCreationDate || kind == kAnnotModificationDate;
    SetOrRemove(change.dict, kTextKeys[kind], isDate && text.empty() ? nullptr : entries->Get(kTextKeys[kind]));
    const bool isNew = old != given;
    // Done would overwrite a modification date that was just set, so dates end here, and so does
    // text that stayed the same.
    if (!isNew || isDate) return true;
    // Readers prefer the rich text (/RC), which would go on showing the old comment.
    if (kind == kAnnotContents && change.type == kTypeFreeText) {
        WriteFreeTextParts(change.table, change.dict, parts);
    } else if (kind == kAnnotContents) {
        change.dict->Remove("RC");
    }
    // Only a free text, a measurement's label and a line's caption are taken to show their text on
    // the page; elsewhere the picture stays.
    const bool showsText = change.type == kTypeFreeText || change.dict->Has(kLabelSizeKey) ||
                           GetBoolOr(change.table.ResolveKey(change.dict, "Cap"), false);
    const bool isShown = showsText && (kind == kAnnotContents || kind == kAnnotDefaultStyle || kind == kAnnotRichText);
    return isShown ? change.DoneWithNewLook() : change.Done();
}

bool GroupAnnot(TTavroPdfDoc& doc, int32_t handle, int32_t target) {
    const Change change(doc, handle);
    const AnnotRecord* answered = FindLiveAnnotation(doc, target);
    // Grouping an annotation with one that depends on it would close a circle of references.
    if (!change || !answered || std::ranges::count(WithDependents(doc, *change.annot), answered)) return false;
    change.dict->Set("IRT", NewPdfRef(answered->object, 0));
    change.dict->Set("RT", NewPdfName("Group"));
    NoteAnnotReferences(doc, *change.annot);
    return true;
}

}  // namespace tavro
