/*
 * Draws an annotation from its dictionary into a form XObject. The subtype picks a drawing
 * function from a table, and that function fills a canvas with content, resources, the bounds of
 * what it drew and any extra room it asks for. The rectangle is worked out from these and from the
 * RectFit before the form is built, since it becomes the form's /BBox. Opacity and blending come
 * from a graphics state in the content itself or from a transparency group around the form.
 */
#include "engine/annots/appearance/generated_appearance.h"

#include <algorithm>

#include "engine/annots/appearance/canvas.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

// What decides an annotation's rectangle.
enum class Extent { Points, InnerBox, Given };

// Rows that end after the function take the defaults: even a tight fit starts from the given
// rectangle and only adds what the drawing covers. A kind that multiplies carries blend mode and
// opacity in its own content.
constexpr struct Kind {
    std::string_view subtype;
    void (*draw)(AppearanceCanvas&);
    Extent extent = Extent::Given;
    bool multiplies = false;
} kKinds[] = {{"Square", DrawSquare, Extent::InnerBox},
              {"Circle", DrawCircle, Extent::InnerBox},
              {"FreeText", DrawFreeText, Extent::InnerBox},
              {"Line", DrawLine, Extent::Points},
              {"Ink", DrawInk, Extent::Points},
              {"Polygon", DrawPolygon, Extent::Points},
              {"PolyLine", DrawPolyLine, Extent::Points},
              {"Highlight", DrawHighlight, Extent::Points, true},
              {"Underline", DrawUnderline, Extent::Points},
              {"StrikeOut", DrawStrikeOut, Extent::Points},
              {"Squiggly", DrawSquiggly, Extent::Points},
              {"Redact", DrawRedactionMark, Extent::Points},
              {"Text", DrawNote},
              {"Sound", DrawSound},
              {"FileAttachment", DrawAttachment},
              {"Caret", DrawCaret},
              {"Stamp", DrawStamp}};

IPtr<IPdfDict> DictWith(const char* key, const IPtr<IPdfObj>& value) {
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set(key, value);
    return dict;
}

// The form XObject is not compressed before it is saved: most are replaced by the next change.
IPtr<IPdfStreamObj> NewForm(const std::string& content, const Rect& box, const IPtr<IPdfDict>& resources) {
    const IPtr<IPdfStreamObj> form = NewPdfStreamObj();
    form->Set("Type", NewPdfName("XObject"));
    form->Set("Subtype", NewPdfName("Form"));
    form->Set("BBox", MakeRectArray(box));
    form->Set("Resources", resources);
    form->SetData(content.data(), content.size());
    return form;
}

// In a graphics state /CA governs strokes and /ca fills, so both are set to fade lines and areas
// alike.
IPtr<IPdfDict> StateOf(double opacity, bool multiplies) {
    const IPtr<IPdfDict> state = DictWith("Type", NewPdfName("ExtGState"));
    if (multiplies) state->Set("BM", NewPdfName("Multiply"));
    state->Set("CA", NewPdfReal(opacity));
    state->Set("ca", NewPdfReal(opacity));
    return state;
}

// Whether one rectangle holds another, but for the last digits that programs leave out.
bool Holds(const Rect& outer, const Rect& inner) {
    // An outer edge at 100 still holds an inner one at 100.04, but not one at 100.06.
    constexpr double kTolerance = 0.05;
    const Rect grown = Grown(outer, kTolerance);
    return grown.Contains({inner.x0, inner.y0}) && grown.Contains({inner.x1, inner.y1});
}

}  // namespace

std::optional<GeneratedAppearance> GenerateAnnotAppearance(const TextFonts& fonts, const IPtr<IPdfDict>& annotation,
                                                           int pageRotation, RectFit fit) {
    const ObjectSource& source = fonts.source;
    const Kind* kind = std::ranges::find(kKinds, source.NameKey(annotation, "Subtype"), &Kind::subtype);
    const std::optional<Rect> given = AnnotRect(source, annotation);
    if (kind == std::end(kKinds) || !given) return {};
    AppearanceCanvas canvas(fonts, annotation, pageRotation);
    kind->draw(canvas);

    // Whether the drawing is blank must be read here: the operator that is put in front of a
    // multiplying kind's content further down would make it look drawn.
    GeneratedAppearance result{{}, *given, AnnotInnerRect(source, annotation), canvas.content.text.empty()};
    if (fit == RectFit::Tight && kind->extent == Extent::InnerBox) result.rect = result.inner;
    if (fit == RectFit::Tight && kind->extent == Extent::Points) result.rect = canvas.bounds.value_or(*given);
    // Only the bounds decide whether a kept rectangle must grow, but once it grows it takes in the
    // room as well. With a right edge at 100, bounds up to 100.03 leave it alone, while bounds up
    // to 110 and room up to 115 move it to 115.
    if (canvas.bounds && !(fit == RectFit::Keep && Holds(*given, *canvas.bounds)))
        result.rect = result.rect.United(canvas.bounds->United(canvas.room.value_or(*canvas.bounds)));
    result.rect = Rounded(result.rect);
    if (kind->extent == Extent::Points) result.inner = result.rect;

    const double opacity = AnnotOpacity(source, annotation);
    if (kind->multiplies) {
        canvas.resources->Set("ExtGState", DictWith("GS0", StateOf(opacity, true)));
        canvas.content.text.insert(0, "/GS0 gs\n");
    }
    result.form = NewForm(canvas.content.text, result.rect, canvas.resources);
    // A multiplying kind already has its opacity in GS0; a group around it would apply the opacity
    // twice.
    const bool multipliesAsAWhole = !kind->multiplies && annotation->Has(kMultipliesKey);
    if ((opacity < 1 || multipliesAsAWhole) && !kind->multiplies)
        result.form = FadedForm(result.form, result.rect, opacity, multipliesAsAWhole);
    // The mark goes on last because FadedForm may have put a new outer form in place, and
    // HasGeneratedAppearance looks at the outermost one.
    result.form->Set(kGeneratedKey, NewPdfBool(true));
    return result;
}

IPtr<IPdfStreamObj> FormShowing(const char* name, const IPtr<IPdfObj>& form, const Rect& box) {
    return NewForm(ContentStreamWriter()(name, "Do").text, box, DictWith("XObject", DictWith(name, form)));
}

// Readers do not apply an annotation's /CA to its appearance stream. As a transparency group, the appearance is no
// darker where its parts overlap.
IPtr<IPdfStreamObj> FadedForm(const IPtr<IPdfStreamObj>& form, const Rect& box, double opacity, bool multiplies) {
    // This changes the form that is passed in. A picture from elsewhere is therefore wrapped with
    // FormShowing first, so that its own dictionary stays untouched.
    form->Set("Group", DictWith("S", NewPdfName("Transparency")));
    const IPtr<IPdfDict> resources = DictWith("ExtGState", DictWith("GSa", StateOf(opacity, multiplies)));
    resources->Set("XObject", DictWith(kFadedName, form));
    return NewForm(ContentStreamWriter()("GSa", "gs")(kFadedName, "Do").text, box, resources);
}

}  // namespace tavro
