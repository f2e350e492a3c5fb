#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

namespace rireriredor::protect {

enum SignatureAppearance : int { kStandardBox, kTypedName, kPicture };

// In parts of the box's width and height, from its top left corner as the page is shown.
using Stroke = std::vector<tavro::Point>;

struct SignaturePlacement {
    int32_t page = 0;
    tavro::Rect box{};      // in the page's user space
    std::u16string text{};  // the typed name or the signer's; it names the field too
    int appearance = kStandardBox;
    std::u16string imagePath{};
    std::vector<Stroke> strokes{};
};

struct PlacedField {
    SignaturePlacement placement;
    int32_t field = 0;  // 0 when it could not be made
    int32_t ink = 0;    // the annotation with the strokes, if any
};

PlacedField AddPlacedSignatureField(tavro::Handle document, const SignaturePlacement& placement);

// The same in the active document, as an edit that can be undone. Says so when it fails.
void PlaceSignatureField(const SignaturePlacement& placement);
// The signature fields that were placed since the file was opened or saved, and still exist. The last is the one to
// sign.
std::vector<PlacedField> ActivePlacements();

}  // namespace rireriredor::protect
