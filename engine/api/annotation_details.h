#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// What a program that keeps or exchanges comments needs beyond TAnnotationInfo.
namespace tavro {

// The style of a free text as such files hold it. Each may be empty.
struct TFreeTextStrings {
    std::string defaultAppearance;
    std::u16string defaultStyle;
    std::u16string richText;  // only read here; pdfSetAnnotString sets it, after the contents
};
int32_t pdfGetFreeTextStrings(Handle document, int32_t annotation, TFreeTextStrings* strings);
int32_t pdfSetFreeTextStrings(Handle document, int32_t annotation, const TFreeTextStrings* strings);

// What pdfSetLineLeaders and pdfSetLineCaption set.
struct TLineDetails {
    double leaderLength = 0, leaderExtension = 0, leaderOffset = 0;
    bool caption = false, isCaptionAbove = false;  // not in the line
};
int32_t pdfGetLineDetails(Handle document, int32_t annotation, TLineDetails* details);
int32_t pdfSetCaptionAbove(Handle document, int32_t annotation, int32_t above);  // of a line that shows its caption

// How a stamp or a caret is turned: see pdfSetAnnotTurns.
int32_t pdfGetAnnotTurns(Handle document, int32_t annotation);

// All that a measurement says of its units, such as hectares or feet with inches, as XML. Empty for the units that
// TAnnotMeasurement can name; setting one replaces only those.
std::string pdfGetMeasureUnits(Handle document, int32_t annotation);
int32_t pdfSetMeasureUnits(Handle document, int32_t annotation, std::string_view xml);

// Gives an annotation the rectangle that another program has kept for it. The shape stays where it is, and the
// rectangle grows where it would cut something off.
int32_t pdfSetAnnotFrame(Handle document, int32_t annotation, double x, double y, double width, double height);

// Whether the picture of an ink annotation has a line there, which may run beside the points of its strokes.
int32_t pdfIsInkDrawnAt(Handle document, int32_t annotation, double x, double y, double reach);
// Replaces all strokes of an ink annotation; it is drawn once, however many there are.
int32_t pdfSetInkStrokes(Handle document, int32_t annotation, const std::vector<std::vector<float>>& strokes);

// The picture that it shows, as XFDF carries it (ISO 19444-1): XML, before it is put into base64. Empty when there is
// none, when the other entries say as much, and for one of many megabytes; setting fails for what is no appearance.
std::string pdfGetAnnotAppearance(Handle document, int32_t annotation);
// The picture fills `rect`, or else the rectangle that the annotation has.
int32_t pdfSetAnnotAppearance(Handle document, int32_t annotation, std::string_view xml, const Rect* rect = nullptr);

// A text that the application keeps with an annotation for its own use. It is saved, copied and taken back with it, and
// no reader shows it.
int32_t pdfSetAnnotPrivateText(Handle document, int32_t annotation, std::u16string_view text);
std::u16string pdfGetAnnotPrivateText(Handle document,
                                      int32_t annotation);  // empty when it has none, or another picture since

}  // namespace tavro
