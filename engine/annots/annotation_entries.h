#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/annotation_codes.h"
#include "engine/api/geometry.h"
#include "engine/cos/object_source.h"

// What the entries of an annotation's dictionary mean (ISO 32000-2, 12.5), for all that read or write them.
namespace tavro {

// Keys of our own, for what the standard has none.
constexpr char kLargeIconKey[] = "TavroLargeIcon";      // the icon of a note or attachment fills its rectangle
constexpr char kLabelSizeKey[] = "TavroLabelSize";      // a measurement shows its contents in a box, in this size
constexpr char kLabelTurnsKey[] = "TavroLabelTurns";    // in quarters anticlockwise from upright on the shown page
constexpr char kCaptionSizeKey[] = "TavroCaptionSize";  // of a line's caption
constexpr char kTextBoxKey[] = "TavroTextBox";          // width and height of a free text that stands at a slant
constexpr char kMultipliesKey[] = "TavroMultiplies";    // what lies below shows through, as under a highlighter
constexpr char kViewportKey[] = "TavroViewport";        // a measurement's viewport has this name; in one, marks it so
constexpr char kGeneratedKey[] = "TavroGenerated";      // in a form: it shows nothing but its annotation's entries

// The subtype. A free text that points at something or has a frame is a remark: FreeTextCallout. All others are typed
// on the page.
std::string AnnotKind(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
bool CarriesRemark(std::string_view kind);  // not links, fields and what else is part of the page
bool IsDrawing(std::string_view kind);      // stamps, shapes, ink, callouts

// /AS. Where a box that is ticked names a state for which it has no appearance, the only one that it has besides /Off
// is meant: one office program writes /Yes for both its value and its state, and calls the appearance /on.
std::string StateShown(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
// The normal appearance of that state, unresolved: a reference, or the form itself. Null when there is none.
IPtr<IPdfObj> ShownAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation);

// Leads from a form to where it fills a rectangle of the page; nothing when either is empty.
std::optional<Matrix> PlaceInRect(const ObjectSource& source, const IPtr<IPdfStreamObj>& form, const Rect& rect);

// What a signature field shows, for the page's own content: a signature is lost on pages that leave its file, but what
// was seen of it was a part of its page. Nothing when it shows nothing.
struct SignaturePicture {
    IPtr<IPdfObj> form, layer;  // as the widget has them; the layer may be null
    Matrix toUser;
};
std::optional<SignaturePicture> PictureOfSignature(const ObjectSource& source, const IPtr<IPdfDict>& widget,
                                                   int pageRotation);

std::optional<Rect> AnnotRect(const ObjectSource& source, const IPtr<IPdfDict>& annotation);  // normalised
// The rectangle less its /RD: where the shape or the text itself lies.
Rect AnnotInnerRect(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
void SetAnnotRects(const IPtr<IPdfDict>& annotation, const Rect& outer, const Rect& inner);
// Whether an annotation has the flag NoRotate, or counts as if it had: a note that the reader draws (ISO 32000-2,
// 12.5.6.4).
bool StaysUpright(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
// Undoes the turn of a page about the rectangle's top left corner, for what stays upright.
Matrix KeepUpright(const Rect& rect, int pageRotation);
// Where an annotation is seen on a page with the given /Rotate, and the /Rect that puts it there.
Rect ShownAnnotRect(const ObjectSource& source, const IPtr<IPdfDict>& annotation, int pageRotation);
Rect StoredAnnotRect(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Rect& shown, int pageRotation);
// Transforms an annotation's /Rect and all its points. An array that holds anything but numbers stays as it is.
void TransformAnnot(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Matrix& matrix);

std::vector<Point> PointsOf(const ObjectSource& source, const IPtr<IPdfObj>& array);
IPtr<IPdfArray> MakePointArray(std::span<const Point> points);
Rect BoxAround(std::span<const Point> points);
Rect Grown(const Rect& rect, double margin);
// A rectangle without the noise in the last digits of a calculation and of single precision, which would fill the file.
Rect Rounded(const Rect& rect);
bool IsFinite(const Rect& rect);
Matrix Rotation(double degrees);                   // counter-clockwise, and exact for quarters
Matrix Mapping(const Rect& from, const Rect& to);  // a side of no length is not stretched

int32_t ColorEntry(const ObjectSource& source, const IPtr<IPdfDict>& dict, const char* key);  // kNoColor without one
void SetColorEntry(const IPtr<IPdfDict>& dict, const char* key, int32_t color);
// The operation that sets a grey, RGB or CMYK colour; empty for any other number of components.
std::string ColorOperation(const std::vector<double>& color, bool stroking);

struct AnnotBorder {
    double width = 1;
    TBorderStyle style = kBorderSolid;
    std::vector<double> dashes;  // none unless it is dashed
    int32_t cloudIntensity = 0;
};
AnnotBorder ReadAnnotBorder(const ObjectSource& source, const IPtr<IPdfDict>& annotation);
// Sets an entry of /BS, or takes it away for null.
void SetBorderEntry(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const char* key,
                    const IPtr<IPdfObj>& value);
void SetBorderEffect(const IPtr<IPdfDict>& annotation, int32_t cloudIntensity);
std::string_view BorderStyleName(int32_t style);

IPtr<IPdfArray> MakeLineEndings(int32_t start, int32_t end);
// The line endings (/LE) at the start and at the end. A callout has one name in place of the two, for its start.
std::pair<LineEnding, LineEnding> ReadLineEndings(const ObjectSource& source, const IPtr<IPdfDict>& annotation);

double AnnotOpacity(const ObjectSource& source, const IPtr<IPdfDict>& annotation);  // from 0 to 1
std::u16string AnnotTextEntry(const ObjectSource& source, const IPtr<IPdfDict>& dict, const char* key);

// Takes the entry away for null.
void SetOrRemove(const IPtr<IPdfDict>& dict, const char* key, const IPtr<IPdfObj>& value);

}  // namespace tavro
