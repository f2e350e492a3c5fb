/*
 * Reads and writes the entries of annotation dictionaries: rectangles, points, borders, colours,
 * line endings and texts. It also finds which appearance stream an annotation shows and with what
 * matrix that stream is placed on the page. To draw one, ShownAppearance picks the stream by the
 * state that StateShown gives, AnnotRect yields the rectangle, PlaceInRect fits the stream into
 * it, and KeepUpright turns the result where the annotation does not follow the page's rotation.
 * The functions share no state. Those that read resolve references through the ObjectSource; those
 * that write change the given dictionary in place, so the caller has to own it.
 */
#include "engine/annots/annotation_entries.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/content/operators/cached_values.h"
#include "engine/document/pages/content_writer.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Many programs write an annotation's texts in UTF-8 without the byte order mark. Text in PDFDocEncoding is hardly ever
// well-formed UTF-8, except where a sharp s stands before an ellipsis or a quotation mark.
std::u16string DecodePdfText(std::string_view bytes) {
    // In UTF-8 the byte DF can only lead a two-byte character, U+07C0 to U+07FF, so leaving out
    // every text that has it costs little. Text with the byte order mark goes straight to
    // PdfTextToWide.
    if (!bytes.starts_with("\xEF\xBB\xBF") && bytes.find('\xDF') == bytes.npos) {
        std::u16string text = base::DecodeUtf8(bytes);
        // Fewer UTF-16 units than bytes means that there is a multi-byte character: C3 A9 is two
        // bytes but one unit. Plain ASCII has as many units as bytes and takes the other way.
        // Encoding the text again and comparing proves that the bytes were well-formed and that
        // nothing was lost.
        if (text.size() < bytes.size() && base::EncodeUtf8(text) == bytes) return text;
    }
    return PdfTextToWide(bytes);
}

constexpr char kCalloutIntent[] = "FreeTextCallout";

// The place in this list is the value of TBorderStyle: ReadAnnotBorder casts the index to it, so
// the two have to keep the same order.
constexpr std::string_view kBorderStyles[] = {"S", "B", "I", "U", "D"};

// An unknown name or code counts as the first of the list.
int32_t CodeOf(std::span<const std::string_view> names, std::string_view name) {
    const auto found = std::ranges::find(names, name);
    return found == names.end() ? 0 : static_cast<int32_t>(found - names.begin());
}
std::string_view NameOf(std::span<const std::string_view> names, int32_t code) {
    // The cast makes a negative code a huge number, so the one comparison catches codes on both
    // sides of the range.
    return names[static_cast<size_t>(code) < names.size() ? static_cast<size_t>(code) : 0];
}

// Rounds finer than any device shows, but drops the noise in the last digits of a calculation.
double Rounded(double coordinate) {
    // Keeps five decimals: 12.3456789 becomes 12.34568.
    return std::round(coordinate * 1e5) / 1e5;
}

// Null when the array holds anything but numbers and, where `mayNest`, arrays of numbers.
IPtr<IPdfArray> RescaleCoordinateArray(const ObjectSource& source, const IPtr<IPdfArray>& array, const Matrix& matrix,
                                       bool mayNest = true) {
    const IPtr<IPdfArray> result = NewPdfArray();
    for (uint32_t i = 0; i < array->Size(); ++i) {
        const IPtr<IPdfObj> element = source.Resolve(array->Get(i));
        if (const IPtr<IPdfArray> list = mayNest ? AsArray(element) : nullptr) {
            // The inner call may not nest again. This bounds the depth even for an array that
            // holds a reference to itself, and a list two levels down makes the whole result null.
            const IPtr<IPdfArray> mapped = RescaleCoordinateArray(source, list, matrix, false);
            if (!mapped) return {};
            result->Append(mapped);
            continue;
        }
        // Steps on to the y of the pair, so each round of the loop uses up two numbers. A last x
        // without a y is mapped with y = 0 and written back alone, which keeps the array's length.
        const bool hasY = ++i < array->Size();
        const Point point =
            matrix.Apply(Point{GetRealOr(element, NAN), hasY ? GetRealOr(source.Resolve(array->Get(i)), NAN) : 0});
        // Testing x is enough: it is a sum with a share of both coordinates, and NaN times 0 is
        // still NaN, so a y that is no number shows here too.
        if (std::isnan(point.x)) return {};
        result->Append(NewPdfReal(Rounded(point.x)));
        if (hasY) result->Append(NewPdfReal(Rounded(point.y)));
    }
    return result;
}

// Programs that leave the drawing to the reader often do not care for /Rect: it is empty, a hair wide as that of the
// letter behind which an office program has a note, or lies somewhere else.
Rect RectToDraw(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Rect& rect) {
    constexpr double kIconSize = 20, kSmallestIcon = 1;
    const std::string subtype = source.NameKey(annotation, "Subtype");
    // The icon hangs from the top left corner: an empty rectangle at 100, 500 becomes 100 480 120
    // 500.
    if (std::min(rect.Width(), rect.Height()) < kSmallestIcon && (subtype == "Text" || subtype == "FileAttachment"))
        return {rect.x0, rect.y1 - kIconSize, rect.x0 + kIconSize, rect.y1};
    constexpr std::string_view kMarks[] = {"Highlight", "Underline", "StrikeOut", "Squiggly"};
    if (!std::ranges::count(kMarks, subtype)) return rect;
    const IPtr<IPdfArray> quads = source.ResolveKeyArray(annotation, "QuadPoints");
    const auto number = [&](uint32_t i) { return GetRealOr(source.Resolve(quads->Get(i)), 0); };
    // Mostly the first corner tells already. There can be very many, and this is asked often.
    if (!rect.IsEmpty() && quads && quads->Size() >= 2 && rect.Contains({number(0), number(1)})) return rect;
    const std::vector<Point> corners = PointsOf(source, quads);
    if (corners.empty()) return rect;
    const Rect marked = BoxAround(corners);
    // The marked area replaces a rectangle that is empty or lies wholly elsewhere. One that
    // overlaps it at all is kept, even if it covers only a part.
    return rect.IsEmpty() || rect.Intersected(marked).IsEmpty() ? marked : rect;
}

}  // namespace

// A free text with a frame gets the kind of a callout, even without the intent, and so counts as a
// drawing in IsDrawing; a plain one does not. A /BS without /W counts as width 0 here, that is, as
// no frame.
std::string AnnotKind(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const std::string subtype = source.NameKey(annotation, "Subtype");
    if (subtype != "FreeText") return subtype;
    const bool hasFrame = source.RealKey(source.ResolveKeyDict(annotation, "BS"), "W", 0) > 0;
    return hasFrame || source.NameKey(annotation, "IT") == kCalloutIntent ? kCalloutIntent : subtype;
}

// Works by exclusion: an unknown or empty kind counts as one that carries a remark.
bool CarriesRemark(std::string_view kind) {
    constexpr std::string_view kOthers[] = {"Link",   "Widget", "Watermark", "PrinterMark", "TrapNet",
                                            "Screen", "Movie",  "3D",        "RichMedia",   "Projection"};
    return std::ranges::count(kOthers, kind) == 0;
}

// Wants the kind from AnnotKind, not the bare subtype: "FreeText" is not in the list, as only
// framed free texts and callouts are drawings.
bool IsDrawing(std::string_view kind) {
    constexpr std::string_view kDrawings[] = {"Stamp",   "Ink",      "Line",  "Square",      "Circle",
                                              "Polygon", "PolyLine", "Caret", kCalloutIntent};
    return std::ranges::count(kDrawings, kind) > 0;
}

// Gives /AS, except where it names a state that /N does not have. If /V says the same as /AS and
// /N has just one state besides "Off", that one is meant: with /AS and /V both "Yes" and the
// states "Off" and "On", the result is "On".
std::string StateShown(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const std::string state = source.NameKey(annotation, "AS");
    const IPtr<IPdfDict> states = source.ResolveKeyDict(source.ResolveKeyDict(annotation, "AP"), "N");
    const bool isNamed = !states || AsStream(states) || state.empty() || state == "Off" || states->Has(state);
    if (isNamed || source.NameKey(annotation, "V") != state) return state;
    std::string only;
    for (uint32_t i = 0; i < states->Count(); ++i) {
        if (states->KeyAt(i) == "Off") continue;
        // With a second candidate the choice would be a guess, so /AS stays as it is.
        if (!only.empty()) return state;
        only = states->KeyAt(i);
    }
    return only.empty() ? state : only;
}

// Returns the entry as it stands in the dictionary, which may be a reference, so that callers can
// point to the same object; they resolve it themselves to get the stream. Null means that there is
// nothing to draw.
IPtr<IPdfObj> ShownAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const IPtr<IPdfDict> appearances = source.ResolveKeyDict(annotation, "AP");
    const IPtr<IPdfObj> normal = appearances ? appearances->Get("N") : nullptr;
    if (AsStream(source.Resolve(normal))) return normal;
    const IPtr<IPdfDict> states = source.ResolveDict(normal);
    if (!states || states->Count() == 0) return nullptr;
    // A state without an appearance shows nothing: most check boxes have none for "Off".
    const std::string state = StateShown(source, annotation);
    if (!state.empty()) return states->Get(state);
    // Without /AS the order is "Off", then the state that /V names, then the first one there is.
    if (states->Has("Off")) return states->Get("Off");
    const std::string value = source.NameKey(annotation, "V");  // of buttons that TeX makes
    return value.empty() ? states->ValueAt(0) : states->Get(value);
}

// The matrix goes on top of the form's own /Matrix, which is why the box is measured after that
// has been applied. Each axis is scaled by itself, so proportions may change. A drawn box of 0 0
// 50 20 in a rectangle of 100 200 200 220 gives the scales 2 and 1 and the shift 100, 200.
std::optional<Matrix> PlaceInRect(const ObjectSource& source, const IPtr<IPdfStreamObj>& form, const Rect& rect) {
    const std::optional<Rect> box = ReadBBox(source, form);
    if (!box) return {};
    const Rect drawn = ReadMatrix(source, form).Apply(*box), target = rect.Normalised();
    // An empty box would mean a division by zero below.
    if (drawn.IsEmpty() || target.IsEmpty()) return {};
    const double scaleX = target.Width() / drawn.Width(), scaleY = target.Height() / drawn.Height();
    return Matrix{scaleX, 0, 0, scaleY, target.x0 - drawn.x0 * scaleX, target.y0 - drawn.y0 * scaleY};
}

std::optional<SignaturePicture> PictureOfSignature(const ObjectSource& source, const IPtr<IPdfDict>& widget,
                                                   int pageRotation) {
    const IPtr<IPdfObj> shown = ShownAppearance(source, widget);
    const IPtr<IPdfStreamObj> form = AsStream(source.Resolve(shown));
    const std::optional<Rect> rect = AnnotRect(source, widget);
    if (source.IntKey(widget, "F", 0) & (kAnnotHidden | kAnnotNoView) || !form || !rect) return {};
    const std::optional<Matrix> place = PlaceInRect(source, form, *rect);
    if (!place) return {};
    const Matrix turn = StaysUpright(source, widget) ? KeepUpright(*rect, pageRotation) : Matrix();
    // The left matrix applies first: the picture is put into the rectangle and then turned about
    // that rectangle's corner. The other way round it would land elsewhere.
    return SignaturePicture{shown, widget->Get("OC"), *place * turn};
}

std::optional<Rect> AnnotRect(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const std::vector<double> corners = source.Numbers(source.ResolveKey(annotation, "Rect"));
    if (corners.size() < 4) return {};
    const Rect rect = Rect{corners[0], corners[1], corners[2], corners[3]}.Normalised();
    // An appearance is fitted into /Rect as it stands, so the rectangle is only second-guessed
    // where there is none and the reader draws by itself.
    const bool isDrawn = source.ResolveKeyDict(source.ResolveKeyDict(annotation, "AP"), "N") != nullptr;
    return isDrawn ? rect : RectToDraw(source, annotation, rect);
}

// The standard orders /RD as left, top, right, bottom, but files and other readers have it in the order of a
// rectangle's numbers.
Rect AnnotInnerRect(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const Rect outer = AnnotRect(source, annotation).value_or(Rect{});
    const std::vector<double> d = source.Numbers(source.ResolveKey(annotation, "RD"));
    // Negative margins, or margins so wide that nothing is left, are ignored. Otherwise a /Rect of
    // 0 0 100 50 with an /RD of 1 2 3 4 gives 1 2 97 46.
    if (d.size() < 4 || std::ranges::min(d) < 0) return outer;
    const Rect inner{outer.x0 + d[0], outer.y0 + d[1], outer.x1 - d[2], outer.y1 - d[3]};
    return inner.IsEmpty() ? outer : inner;
}

// The reverse of AnnotInnerRect, with the margins in the same order. Both have to change together,
// or a rectangle would shift each time it is read and written.
void SetAnnotRects(const IPtr<IPdfDict>& annotation, const Rect& outer, const Rect& inner) {
    annotation->Set("Rect", MakeRectArray(Rounded(outer)));
    const Rect d = Rounded({inner.x0 - outer.x0, inner.y0 - outer.y0, outer.x1 - inner.x1, outer.y1 - inner.y1});
    // Margins that round to zero remove /RD, so none is left over from an earlier size.
    SetOrRemove(annotation, "RD", d == Rect{} ? nullptr : MakeRectArray(d));
}

bool StaysUpright(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const bool isBareNote = !annotation->Has("AP") && source.NameKey(annotation, "Subtype") == "Text";
    return isBareNote || source.IntKey(annotation, "F", 0) & kAnnotNoRotate;
}

// Turns about the top left corner, which stays where it is. On a page rotated by 90, the rectangle
// 0 0 20 10 comes to cover 0 10 10 30.
Matrix KeepUpright(const Rect& rect, int pageRotation) {
    return Matrix::Translate(-rect.x0, -rect.y1) * Rotation(pageRotation) * Matrix::Translate(rect.x0, rect.y1);
}

Rect ShownAnnotRect(const ObjectSource& source, const IPtr<IPdfDict>& annotation, int pageRotation) {
    const Rect rect = AnnotRect(source, annotation).value_or(Rect{});
    return pageRotation && StaysUpright(source, annotation) ? KeepUpright(rect, pageRotation).Apply(rect) : rect;
}

// The reverse of ShownAnnotRect: from the area that is seen to the /Rect that produces it. With a
// rotation of 90, 0 10 10 30 gives 0 0 20 10 again.
Rect StoredAnnotRect(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Rect& shown,
                     int pageRotation) {
    if (!pageRotation || !StaysUpright(source, annotation)) return shown;
    const bool isTurned = pageRotation % 180 != 0;
    // A quarter turn swaps the sides. The turn is tried on a rectangle of the right size at the
    // origin; since its centre moves along with the rectangle, a plain shift then brings it to the
    // right place.
    const Rect sized{0, 0, isTurned ? shown.Height() : shown.Width(), isTurned ? shown.Width() : shown.Height()};
    const Rect seen = KeepUpright(sized, pageRotation).Apply(sized);
    return Matrix::Translate(shown.x0 - seen.x0, shown.y0 - seen.y0).Apply(sized);
}

void TransformAnnot(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Matrix& matrix) {
    // Comes before the points: for a text markup without an appearance, AnnotRect may work from
    // /QuadPoints, which have to be the old ones still.
    if (const std::optional<Rect> rect = AnnotRect(source, annotation)) {
        // Both rectangles are worked out before the call writes anything, so the inner one still
        // comes from the old /Rect and /RD.
        SetAnnotRects(annotation, matrix.Apply(*rect), matrix.Apply(AnnotInnerRect(source, annotation)));
    }
    for (const char* key : {"QuadPoints", "L", "Vertices", "InkList", "CL", "Path"}) {
        const IPtr<IPdfArray> points = source.ResolveKeyArray(annotation, key);
        const IPtr<IPdfArray> mapped = points ? RescaleCoordinateArray(source, points, matrix) : nullptr;
        // An array with anything but numbers in it is left as it was rather than mapped by half.
        if (mapped) annotation->Set(key, mapped);
    }
}

std::vector<Point> PointsOf(const ObjectSource& source, const IPtr<IPdfObj>& array) {
    const std::vector<double> numbers = source.Numbers(array);
    std::vector<Point> points;
    // A last number without a partner is dropped. Adding to i, instead of subtracting from the
    // size, keeps an empty list from wrapping around.
    for (size_t i = 0; i + 1 < numbers.size(); i += 2) points.push_back({numbers[i], numbers[i + 1]});
    return points;
}

IPtr<IPdfArray> MakePointArray(std::span<const Point> points) {
    const IPtr<IPdfArray> array = NewPdfArray();
    for (const Point& point : points) {
        array->Append(NewPdfReal(Rounded(point.x)));
        array->Append(NewPdfReal(Rounded(point.y)));
    }
    return array;
}

Rect BoxAround(std::span<const Point> points) {
    if (points.empty()) return {};
    // Starts at the first point and not at an empty rectangle, which would draw the origin into
    // the box.
    Rect box{points[0].x, points[0].y, points[0].x, points[0].y};
    for (const Point& point : points) box = box.United({point.x, point.y, point.x, point.y});
    return box;
}

Rect Rounded(const Rect& rect) {
    return {Rounded(rect.x0), Rounded(rect.y0), Rounded(rect.x1), Rounded(rect.y1)};
}

Rect Grown(const Rect& rect, double margin) {
    return {rect.x0 - margin, rect.y0 - margin, rect.x1 + margin, rect.y1 + margin};
}

bool IsFinite(const Rect& rect) {
    // A corner that is infinite or NaN makes the difference infinite or NaN too, so two tests
    // cover all four numbers.
    return std::isfinite(rect.Width()) && std::isfinite(rect.Height());
}

Matrix Rotation(double degrees) {
    double c = std::cos(degrees * std::numbers::pi / 180), s = std::sin(degrees * std::numbers::pi / 180);
    // The cosine of 90 degrees comes out as about 6e-17 and not 0. Rounding makes quarter turns
    // exact, so that upright rectangles stay upright and their numbers clean.
    if (std::fmod(degrees, 90) == 0) {
        c = std::round(c);
        s = std::round(s);
    }
    return {c, s, -s, c, 0, 0};
}

// Moves the corner to the origin, scales, and moves on to the target. A side without length, such
// as the height of a level line, keeps the scale 1 instead of dividing by zero: 0 0 10 0 onto 5 5
// 25 5 scales by 2 and 1.
Matrix Mapping(const Rect& from, const Rect& to) {
    return Matrix::Translate(-from.x0, -from.y0) *
           Matrix::Scale(from.Width() > 0 ? to.Width() / from.Width() : 1,
                         from.Height() > 0 ? to.Height() / from.Height() : 1) *
           Matrix::Translate(to.x0, to.y0);
}

int32_t ColorEntry(const ObjectSource& source, const IPtr<IPdfDict>& dict, const char* key) {
    return PackedColor(source.Numbers(source.ResolveKey(dict, key))).value_or(kNoColor);
}

void SetColorEntry(const IPtr<IPdfDict>& dict, const char* key, int32_t color) {
    SetOrRemove(dict, key, color == kNoColor ? nullptr : MakeColorArray(color));
}

std::string ColorOperation(const std::vector<double>& color, bool stroking) {
    // The index is the number of components: 1 is grey, 3 is RGB, 4 is CMYK. Counts without an
    // operator, 0 and 2 among them, give an empty text; the size is tested first, as it is used as
    // the index.
    constexpr std::string_view kFilling[] = {"", "g", "", "rg", "k"}, kStroking[] = {"", "G", "", "RG", "K"};
    if (color.size() >= std::size(kFilling) || kFilling[color.size()].empty()) return {};
    return ContentStreamWriter()(color, (stroking ? kStroking : kFilling)[color.size()]).text;
}

AnnotBorder ReadAnnotBorder(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    AnnotBorder border;
    const IPtr<IPdfArray> old = source.ResolveKeyArray(annotation, "Border");
    if (old) border.width = GetRealOr(source.Resolve(old->Get(2)), 1);
    if (const IPtr<IPdfDict> style = source.ResolveKeyDict(annotation, "BS")) {
        // A /BS without /W keeps the width that /Border gave.
        border.width = source.RealKey(style, "W", border.width);
        border.style = static_cast<TBorderStyle>(CodeOf(kBorderStyles, source.NameKey(style, "S")));
        // Dashes count only with the style "D"; a /D left beside another style is ignored.
        if (border.style == kBorderDashed) border.dashes = source.Numbers(style->Get("D"));
    } else if (old) {
        border.dashes = source.Numbers(old->Get(3));
        if (!border.dashes.empty()) border.style = kBorderDashed;
    }
    border.width = std::max(border.width, 0.0);
    if (border.style == kBorderDashed && border.dashes.empty()) border.dashes = {3};
    // A pattern with a negative length, or of zeros alone, cannot be drawn and is emptied, though
    // the style stays dashed. So callers have to go by the dashes too. The test for empty comes
    // first because the minimum of an empty range is undefined.
    if (!border.dashes.empty() && (std::ranges::min(border.dashes) < 0 || std::ranges::max(border.dashes) == 0)) {
        border.dashes.clear();
    }
    const IPtr<IPdfDict> effect = source.ResolveKeyDict(annotation, "BE");
    if (const double intensity = source.RealKey(effect, "I", 1); source.NameKey(effect, "S") == "C" && intensity > 0) {
        // Brings any strength down to two steps: 1.4 becomes 1, and 1.5 or more becomes 2.
        border.cloudIntensity = intensity < 1.5 ? 1 : 2;
    }
    return border;
}

// /BS overrules /Border, so a new /BS begins with the values of /Border.
void SetBorderEntry(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const char* key,
                    const IPtr<IPdfObj>& value) {
    // Works on a copy, since a style reached through a reference may belong to other annotations
    // as well.
    const IPtr<IPdfDict> old = source.ResolveKeyDict(annotation, "BS"), style = CopyOfDict(old);
    const IPtr<IPdfArray> border = source.ResolveKeyArray(annotation, "Border");
    if (!old && border && border->Size() > 2) {
        style->Set("W", border->Get(2));
        if (source.ResolveArray(border->Get(3))) {
            style->Set("S", NewPdfName("D"));
            style->Set("D", border->Get(3));
        }
    }
    // Comes after the values from /Border, so that the new value wins over them.
    SetOrRemove(style, key, value);
    annotation->Set("BS", style);
}

void SetBorderEffect(const IPtr<IPdfDict>& annotation, int32_t cloudIntensity) {
    const IPtr<IPdfDict> cloudy = NewPdfDict();
    cloudy->Set("S", NewPdfName("C"));
    // Strengths above 2 are written as 2; zero or less removes the effect altogether.
    cloudy->Set("I", NewPdfInt(std::min(cloudIntensity, 2)));
    SetOrRemove(annotation, "BE", cloudIntensity > 0 ? cloudy : nullptr);
}

std::string_view BorderStyleName(int32_t style) {
    return NameOf(kBorderStyles, style);
}

IPtr<IPdfArray> MakeLineEndings(int32_t start, int32_t end) {
    const IPtr<IPdfArray> both = NewPdfArray();
    for (const int32_t ending : {start, end}) both->Append(NewPdfName(std::string(NameOf(kLineEndingNames, ending))));
    return both;
}

std::pair<LineEnding, LineEnding> ReadLineEndings(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const auto code = [&](const IPtr<IPdfObj>& name) {
        return static_cast<LineEnding>(CodeOf(kLineEndingNames, GetNameStr(source.Resolve(name))));
    };
    const IPtr<IPdfArray> both = source.ResolveKeyArray(annotation, "LE");
    // A single name instead of an array counts as the ending at the start, with none at the end.
    return both ? std::pair(code(both->Get(0)), code(both->Get(1)))
                : std::pair(code(annotation->Get("LE")), kEndingNone);
}

double AnnotOpacity(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const double opacity = source.RealKey(annotation, "CA", 1);
    // Values outside the range count as opaque. So does NaN, for which both comparisons are false.
    return opacity >= 0 && opacity < 1 ? opacity : 1;
}

std::u16string AnnotTextEntry(const ObjectSource& source, const IPtr<IPdfDict>& dict, const char* key) {
    return DecodePdfText(source.TextBytes(source.ResolveKey(dict, key)));
}

void SetOrRemove(const IPtr<IPdfDict>& dict, const char* key, const IPtr<IPdfObj>& value) {
    // Only a null pointer removes the entry; a PDF null object is a value here and would be
    // stored.
    value ? dict->Set(key, value) : dict->Remove(key);
}

}  // namespace tavro
