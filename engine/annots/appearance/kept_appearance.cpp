/*
 * Replaces, keeps or adapts an annotation's normal appearance when its entries change. Regenerate
 * first copies into the entries what only the old picture says, then has a new one drawn and puts
 * it in place. A picture that must stay is faded in one of two ways: by new opacities inside
 * copies of its forms, or by two nested wrappers that UnfadedAppearance can take off again. The
 * mark of the generator and the drawnAppearance of the record tell whose picture is present, so
 * both have to be kept up to date.
 */
#include "engine/annots/appearance/kept_appearance.h"

#include <algorithm>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/annotation_properties.h"
#include "engine/annots/appearance/drawn_strokes.h"
#include "engine/annots/appearance/shown_things.h"
#include "engine/annots/free_text_entries.h"
#include "engine/annots/measurements.h"
#include "engine/content/operators/cached_values.h"
#include "engine/document/annotations.h"
#include "engine/document/values/values.h"
#include "engine/generate/templates.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// A faded picture that was kept lies two levels deep: the outer form shows Faded, and that shows
// Unfaded, the picture itself. A generated form that is faded has the first level only, which is
// how the two are told apart.
constexpr char kUnfadedName[] = "Unfaded";

// The rollover and down appearances go, since they would show the old look.
void SetAppearance(const IPtr<IPdfDict>& annotation, const IPtr<IPdfObj>& form) {
    const IPtr<IPdfDict> appearances = NewPdfDict();
    appearances->Set("N", form);
    annotation->Set("AP", appearances);
    // /AS chooses among several states under /N, and /N is now a single form.
    annotation->Remove("AS");
}

IPtr<IPdfObj> FormNamed(const ObjectSource& source, const IPtr<IPdfObj>& form, const char* name) {
    const IPtr<IPdfDict> forms =
        source.ResolveKeyDict(source.ResolveKeyDict(source.ResolveDict(form), "Resources"), "XObject");
    return forms ? forms->Get(name) : nullptr;
}

// The area that a form XObject covers when it is shown; nothing for any other object.
std::optional<Rect> BoxOfForm(const ObjectSource& source, const IPtr<IPdfObj>& value) {
    const IPtr<IPdfStreamObj> form = AsStream(source.Resolve(value));
    const std::optional<Rect> box = ReadBBox(source, form);
    // /BBox is in the form's own space, so /Matrix has to be applied: a box of 100 by 50 under a
    // quarter turn covers 50 by 100.
    return box ? std::optional(ReadMatrix(source, form).Apply(*box)) : std::nullopt;
}

IPtr<IPdfObj> TurnedForm(const IPtr<IPdfObj>& form, const Rect& box, const Matrix& turn) {
    // Without a turn the very same object comes back, so no needless wrapper is added.
    if (turn == Matrix{}) return form;
    const IPtr<IPdfStreamObj> turned = FormShowing("Turned", form, box);
    // The matrix goes on the wrapper and leaves the /Matrix of the inner form in force. It needs
    // no translation, because a reader moves and scales the turned box into /Rect.
    turned->Set("Matrix", MakeRealArray({turn.a, turn.b, turn.c, turn.d, 0.0, 0.0}));
    return turned;
}

// With an old opacity of 0.5, a picture drawn with 0.505 counts as faded by it, and one drawn with
// 0.52 does not.
constexpr double kOpacityTolerance = 0.01;

// Whether a picture is drawn with its annotation's opacity. Some programs leave that to the reader.
bool IsDrawnWith(const TTavroPdfDoc& doc, const IPtr<IPdfObj>& form, double opacity) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfStreamObj> picture = AsStream(table.Resolve(form));
    return picture && std::abs(WhatFormShows(doc.cache, table, picture)->opacity - opacity) < kOpacityTolerance;
}

// The form with another opacity wherever it is drawn with the old one, also by forms within it; null when it is not.
IPtr<IPdfStreamObj> WithOpacity(const ObjectSource& source, const IPtr<IPdfObj>& value, double old, double opacity,
                                int depth = 0) {
    // The passed form is at depth 0, so five levels are searched. The limit also ends the search
    // in forms that show each other in a circle.
    constexpr int kDeepest = 4;
    const IPtr<IPdfStreamObj> form = AsStream(source.Resolve(value));
    const IPtr<IPdfDict> resources = source.ResolveKeyDict(form, "Resources");
    if (!resources || depth > kDeepest) return nullptr;
    // Gives a copy of one resource category with the changed entries laid over it, or null when
    // `renew` changed none. The null tells the caller that this category can stay as it is.
    const auto renewed = [&](const char* key, const auto& renew) {
        const IPtr<IPdfDict> entries = source.ResolveKeyDict(resources, key), changed = NewPdfDict();
        for (uint32_t i = 0; entries && i < entries->Count(); ++i) {
            if (const IPtr<IPdfObj> entry = renew(entries->ValueAt(i))) changed->Set(entries->KeyAt(i), entry);
        }
        if (!changed->Count()) return IPtr<IPdfDict>();
        const IPtr<IPdfDict> all = CopyOfDict(entries);
        SetEntries(all, changed);
        return all;
    };
    const IPtr<IPdfDict> states = renewed("ExtGState", [&](const IPtr<IPdfObj>& entry) {
        const IPtr<IPdfDict> state = source.ResolveDict(entry), faded = state ? CopyOfDict(state) : nullptr;
        bool isFaded = false;
        for (const char* key : {"ca", "CA"}) {
            // A missing key counts as 1, the default of PDF. Each key is compared by itself: with
            // an old opacity of 0.5, a state with /ca 0.5 and /CA 1 gets a new /ca only.
            if (!state || std::abs(source.RealKey(state, key, 1) - old) > kOpacityTolerance) continue;
            faded->Set(key, NewPdfReal(opacity));
            isFaded = true;
        }
        return isFaded ? IPtr<IPdfObj>(faded) : nullptr;
    });
    const IPtr<IPdfDict> forms = renewed("XObject", [&](const IPtr<IPdfObj>& entry) {
        // A nested form that does not use the old opacity gives null and so keeps its present
        // entry.
        return IPtr<IPdfObj>(WithOpacity(source, entry, old, opacity, depth + 1));
    });
    if (!states && !forms) return nullptr;
    const IPtr<IPdfDict> own = CopyOfDict(resources);
    if (states) own->Set("ExtGState", states);
    if (forms) own->Set("XObject", forms);
    // The original is not changed, since other objects may refer to it. The content names its
    // states and forms, and those names stay the same, so the copy can use the same data.
    // /Resources must be set after the other entries, or the old ones would replace it.
    const IPtr<IPdfStreamObj> copy = NewPdfStreamObj();
    SetEntries(copy, form);
    copy->ShareDataOf(*form);
    copy->Set("Resources", own);
    return copy;
}

// The fonts of the document, with the one that the present appearance brings under the name that the annotation has for
// it.
TextFonts FontsFor(TTavroPdfDoc& doc, const AnnotRecord& annot) {
    TextFonts fonts(doc);
    if (AnnotType(doc, annot) != kTypeFreeText) return fonts;
    // The font is looked up in the present appearance, so this has to run before SetAppearance
    // replaces that.
    const IPtr<IPdfStreamObj> form = AsStream(fonts.source.Resolve(ShownAppearance(fonts.source, annot.dict)));
    if (const IPtr<IPdfObj> font = EmbeddedTextFont(doc.cache, fonts.source, annot.dict, form)) {
        // The dictionary is copied before the font is added, so that whoever else holds it does
        // not see the addition.
        fonts.ofForm = fonts.ofForm ? CopyOfDict(fonts.ofForm) : NewPdfDict();
        fonts.kept = base::EncodeUtf8(ReadFreeTextStyle(fonts.source, annot.dict).font);
        fonts.ofForm->Set(fonts.kept, font);
    }
    return fonts;
}

// An icon that is drawn here stands upright as its page is shown, where the old one was seen.
void StandIconUpright(const ObjectSource& source, const AnnotRecord& annot) {
    constexpr std::string_view kIcons[] = {"Text", "FileAttachment", "Sound"};
    const int pageRotation = annot.page->Geometry().Rotate();
    const int64_t flags = source.IntKey(annot.dict, "F", 0);
    // On an unturned page, or with the flag already set, the icon stands upright anyway.
    if (!pageRotation || flags & kAnnotNoRotate || !std::ranges::count(kIcons, source.NameKey(annot.dict, "Subtype")))
        return;
    // The place is taken while the old flags and /Rect still hold. Then the flag is set and /Rect
    // is computed back from that place, so that the icon does not jump.
    const Rect shown = ShownAnnotRect(source, annot.dict, pageRotation);
    annot.dict->Set("F", NewPdfInt(flags | kAnnotNoRotate));
    annot.dict->Set("Rect", MakeRectArray(Rounded(StoredAnnotRect(source, annot.dict, shown, pageRotation))));
}

// False when the appearance stays.
bool Regenerate(TTavroPdfDoc& doc, AnnotRecord& annot, RectFit fit) {
    const ObjectSource table(&doc.objects);
    if (const IPtr<IPdfObj> present = UnfadedAppearance(table, annot.dict)) {
        const TAnnotType type = AnnotType(doc, annot);
        const bool hasOwn = type == kTypeStamp || type == kTypeSound || type == kTypeRedact;
        // Stamps, sounds and redactions may carry a picture of their own. It is replaced only when
        // it bears the generator's mark.
        const bool isPicture = hasOwn && !HasGeneratedAppearance(table, annot.dict);
        // What was drawn through CreateAnnotAP is recognised by being the same object as the one
        // in the record, whatever the subtype.
        if (isPicture || present == annot.drawnAppearance) return false;
        // Many programs say in the picture alone that a stroke is a highlighter's.
        const IPtr<IPdfStreamObj> form = AsStream(table.Resolve(present));
        // The entry written here is what GenerateAnnotAppearance reads to blend the new form. Once
        // the old picture is gone, nothing else would tell.
        if (form && !form->Has(kGeneratedKey) && WhatFormShows(doc.cache, table, form)->isBlended)
            annot.dict->Set(kMultipliesKey, NewPdfBool(true));
    }
    StandIconUpright(table, annot);
    // This and the steps up to the drawing read the old appearance, so they must come before
    // SetAppearance. Entries that are already there for the angle and the label size win over what
    // the picture says.
    SayFillOfEnds(doc, annot.dict);
    // So far only the old picture may say how the text stands.
    if (const double angle = TextAngle(table, annot.dict); angle != 0 && !annot.dict->Has("Rotate"))
        annot.dict->Set("Rotate", NewPdfReal(angle));
    // From here on the result of a measurement of another program stands in the label.
    const double labelSize = MeasureLabelSize(doc, annot.dict);
    const bool isCaption = GetBoolOr(table.ResolveKey(annot.dict, "Cap"), false);
    // With /Cap the result is written as the line's caption; a label size would make it appear a
    // second time.
    if (labelSize > 0 && !isCaption && !annot.dict->Has(kLabelSizeKey))
        annot.dict->Set(kLabelSizeKey, NewPdfReal(labelSize));
    const auto generated =
        GenerateAnnotAppearance(FontsFor(doc, annot), annot.dict, annot.page->Geometry().Rotate(), fit);
    if (!generated) return false;
    SetAppearance(annot.dict, generated->form);
    // An unchanged rectangle is not written again, so the entries that go with it stay as they
    // were.
    if (generated->rect != AnnotRect(table, annot.dict)) SetAnnotRects(annot.dict, generated->rect, generated->inner);
    return true;
}

}  // namespace

// Follows Faded and then Unfaded. If either is missing, the shown appearance itself is the answer,
// as for a generated form that is faded.
IPtr<IPdfObj> UnfadedAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const IPtr<IPdfObj> shown = ShownAppearance(source, annotation);
    const IPtr<IPdfObj> inner = FormNamed(source, FormNamed(source, shown, kFadedName), kUnfadedName);
    return inner ? inner : shown;
}

void RenewAppearance(TTavroPdfDoc& doc, AnnotRecord& annot, RectFit fit) {
    Regenerate(doc, annot, fit);
}

// The annotation must already hold the new /CA, while `old` is the opacity before the change. The
// old value is needed to find out whether the picture was drawn with it.
void RenewOpacity(TTavroPdfDoc& doc, AnnotRecord& annot, double old) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfObj> form = UnfadedAppearance(table, annot.dict);
    // What shows nothing but the entries is drawn anew. Any other picture stays as it is, but for its opacity.
    if ((!form || HasGeneratedAppearance(table, annot.dict)) && Regenerate(doc, annot, RectFit::Grow)) return;
    // Without a form that has a box there is nothing to wrap, and the appearance stays.
    const std::optional<Rect> box = BoxOfForm(table, form);
    if (!box) return;
    const double opacity = AnnotOpacity(table, annot.dict);
    // A picture drawn with 0.5 must not get a group of 0.8 for a new /CA of 0.8, or it would show
    // at 0.4. Its own 0.5 is replaced by 0.8 instead. This is not tried for an old opacity of 1,
    // for a picture that is already wrapped, or for one that a caller has drawn.
    const bool isFadedItself = old < 1 && form == ShownAppearance(table, annot.dict) && form != annot.drawnAppearance &&
                               IsDrawnWith(doc, form, old);
    if (const auto faded = isFadedItself ? WithOpacity(table, form, old, opacity) : nullptr)
        return SetAppearance(annot.dict, faded);
    // At full opacity the picture goes back without wrappers. Each fading starts from the
    // unwrapped picture, so repeated changes neither nest nor multiply. FormShowing stands between
    // because FadedForm writes a /Group into the form it is given.
    SetAppearance(annot.dict, opacity < 1 ? FadedForm(FormShowing(kUnfadedName, form, *box), *box, opacity) : form);
}

bool TakeDrawnStroke(const TTavroPdfDoc& doc, const AnnotRecord& annot, std::span<const std::vector<Point>> strokes,
                     size_t stroke) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfStreamObj> form = AsStream(table.Resolve(ShownAppearance(table, annot.dict)));
    const std::optional<Rect> rect = AnnotRect(table, annot.dict);
    // A generated picture is refused here, as it can be drawn anew from the entries.
    if (!form || !rect || form->Has(kGeneratedKey)) return false;
    const std::optional<DrawnStrokes> left = WithoutStroke(doc.cache, table, {form, *rect}, strokes, stroke);
    if (!left) return false;
    SetAppearance(annot.dict, left->form);
    // The form and the rectangle belong together: without the stroke the picture may cover another
    // area, and a reader would stretch it into the old /Rect.
    annot.dict->Set("Rect", MakeRectArray(left->rect));
    return true;
}

void SayFillOfEnds(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& annotation) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfStreamObj> form = AsStream(table.Resolve(ShownAppearance(table, annotation)));
    const int32_t fill = UnsaidFillOfEnds(doc.cache, table, annotation, form);
    // Without a finding /IC is left alone, so a colour that is already there is not lost.
    if (fill != kNoColor) SetColorEntry(annotation, "IC", fill);
}

bool RepaintSmoothStrokes(TTavroPdfDoc& doc, const AnnotRecord& annot, const StrokePen& pen) {
    if (!HasSmoothStrokes(doc, annot)) return false;
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfObj> form = UnfadedAppearance(table, annot.dict);
    const std::optional<Rect> rect = AnnotRect(table, annot.dict);
    // Whether there were wrappers has to be noted before the appearance is replaced. WithPen works
    // on the bare picture, and the wrappers are then built again around the result with its new
    // box.
    const bool isFaded = form != ShownAppearance(table, annot.dict);
    const auto drawn = rect ? WithPen(doc.cache, table, {AsStream(table.Resolve(form)), *rect}, pen) : std::nullopt;
    const std::optional<Rect> box = drawn ? BoxOfForm(table, drawn->form) : std::nullopt;
    if (!box) return false;
    const double opacity = AnnotOpacity(table, annot.dict);
    SetAppearance(annot.dict,
                  isFaded ? FadedForm(FormShowing(kUnfadedName, drawn->form, *box), *box, opacity) : drawn->form);
    annot.dict->Set("Rect", MakeRectArray(drawn->rect));
    return true;
}

// Turns what is shown, with any fading wrappers around it, and leaves /Rect to the caller. Each
// further turn adds another wrapper. An appearance that is no form with a box stays.
void TurnAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Matrix& turn) {
    const IPtr<IPdfObj> form = ShownAppearance(source, annotation);
    if (const std::optional<Rect> box = BoxOfForm(source, form))
        SetAppearance(annotation, TurnedForm(form, *box, turn));
}

bool HasGeneratedAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const IPtr<IPdfDict> form = source.ResolveDict(ShownAppearance(source, annotation));
    return form && form->Has(kGeneratedKey);
}

// What a caller has drawn through CreateAnnotAP gives false, although Regenerate keeps it too.
bool HasOwnPicture(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfObj> form = UnfadedAppearance(table, annot.dict);
    return form && form != annot.drawnAppearance &&
           ShowsMoreThanEntries(doc.cache, table, annot.dict, AsStream(table.Resolve(form)));
}

bool HasUnseenBackground(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const ObjectSource table(&doc.objects);
    return HasUnseenBackground(doc.cache, table, annot.dict,
                               AsStream(table.Resolve(UnfadedAppearance(table, annot.dict))));
}

bool HasUnseenBorder(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const ObjectSource table(&doc.objects);
    return HasUnseenBorder(doc.cache, table, annot.dict, AsStream(table.Resolve(UnfadedAppearance(table, annot.dict))));
}

bool HasSmoothStrokes(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfStreamObj> form = AsStream(table.Resolve(UnfadedAppearance(table, annot.dict)));
    // The generator joins the points of an ink annotation with straight lines, so a single curve
    // in a picture without its mark is enough.
    return form && !form->Has(kGeneratedKey) && table.NameKey(annot.dict, "Subtype") == "Ink" &&
           WhatFormShows(doc.cache, table, form)->curves > 0;
}

// The caller draws into the template after this returns, so the appearance refers to the
// template's object and not to finished content. An invalid handle is reported; a template that
// cannot be opened just gives -1.
int32_t CreateAnnotAP(TTavroPdfDoc& doc, int32_t handle) {
    constexpr int32_t kInvalidHandle = 40;
    constexpr uint32_t kCallersFault = 0x8000000;
    AnnotRecord* annot = FindLiveAnnotation(doc, handle);
    if (!annot) {
        doc.messages.ReportMessage(kInvalidHandle, kCallersFault, "CreateAnnotAP: Invalid handle!");
        return -1;
    }
    const ObjectSource table(&doc.objects);
    // A stamp stands as it was set, even when its page was turned since.
    const TextFrame frame = AnnotType(doc, *annot) == kTypeStamp
                                ? ReadTextFrame(table, annot->dict)
                                : TextFrame::OfBox(AnnotRect(table, annot->dict).value_or(Rect{}), 0, 0);
    const int32_t drawn = BeginTemplate(doc, frame.width, frame.height);
    if (drawn <= 0) return -1;
    const TemplateRecord& record = *FindTemplate(doc, drawn);
    // The record must hold the very object that goes into /AP, since later checks compare the two.
    // For a turned frame that is the wrapper and not the template's own reference.
    annot->drawnAppearance = TurnedForm(NewPdfRef(record.object, 0), record.bbox, Rotation(frame.angle));
    SetAppearance(annot->dict, annot->drawnAppearance);
    return drawn;
}

}  // namespace tavro
