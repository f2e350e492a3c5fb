#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/handles.h"

// What files that carry comments from one document to another need beyond TAnnotationInfo.
namespace tavro {

// The style of a free text as such files hold it. Either may be empty.
struct TFreeTextStrings {
    std::string defaultAppearance;
    std::u16string defaultStyle;
};
int32_t pdfGetFreeTextStrings(Handle document, int32_t annotation, TFreeTextStrings* strings);
int32_t pdfSetFreeTextStrings(Handle document, int32_t annotation, const TFreeTextStrings* strings);

// What pdfSetLineLeaders and pdfSetLineCaption set.
struct TLineDetails {
    double leaderLength = 0, leaderExtension = 0, leaderOffset = 0;
    bool caption = false;
};
int32_t pdfGetLineDetails(Handle document, int32_t annotation, TLineDetails* details);

// Replaces all strokes of an ink annotation; it is drawn once, however many there are.
int32_t pdfSetInkStrokes(Handle document, int32_t annotation, const std::vector<std::vector<float>>& strokes);

}  // namespace tavro
