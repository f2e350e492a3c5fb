#pragma once

#include <cstddef>
#include <string_view>

#include "engine/api/annotation_codes.h"

// The words that the writer and the reader of XFDF (ISO 19444-1) share.
namespace rireriredor::comments {

constexpr struct XfdfElement {
    tavro::TAnnotType type;
    std::string_view name;
} kXfdfElements[] = {{tavro::kTypeCaret, "caret"},       {tavro::kTypeCircle, "circle"},
                     {tavro::kTypeFreeText, "freetext"}, {tavro::kTypeHighlight, "highlight"},
                     {tavro::kTypeInk, "ink"},           {tavro::kTypeLine, "line"},
                     {tavro::kTypePolygon, "polygon"},   {tavro::kTypePolyLine, "polyline"},
                     {tavro::kTypeSquare, "square"},     {tavro::kTypeSquiggly, "squiggly"},
                     {tavro::kTypeStamp, "stamp"},       {tavro::kTypeStrikeOut, "strikeout"},
                     {tavro::kTypeText, "text"},         {tavro::kTypeUnderline, "underline"}};

// The limit of a whole file, so that what is written can be read. Tags take far more memory than texts and pictures,
// and have a limit of their own.
constexpr size_t kLargestXfdf = 128 << 20;

// The names of alignments in the order of TFreeTextAlign.
constexpr std::string_view kXfdfAlignments[] = {"left", "centered", "right"};
// The stamps that every reader can draw.
constexpr std::string_view kXfdfStamps[] = {
    "Approved", "AsIs",     "Confidential", "Departmental",     "Draft",       "Experimental",
    "Expired",  "Final",    "ForComment",   "ForPublicRelease", "NotApproved", "NotForPublicRelease",
    "Sold",     "TopSecret"};
// The bits of /F, from the lowest on.
constexpr std::string_view kXfdfFlags[] = {"invisible", "hidden",   "print",  "nozoom",       "norotate",
                                           "noview",    "readonly", "locked", "togglenoview", "lockedcontents"};

}  // namespace rireriredor::comments
