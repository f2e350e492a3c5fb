#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "app/shell/documents/editing/edit_scope.h"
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
};

// Makes the placement's field in the active document as an edit that can be undone, in place of those that were placed
// before: one signature waits for the save, and a box that nobody signs must not look signed. Without a placement they
// go all the same. Says so when it fails.
void PlaceSignatureField(const SignaturePlacement* placement);
// The signature fields that were placed since the file was opened or saved, and still exist. The last is the one to
// sign.
std::vector<PlacedField> ActivePlacements();
// Those that the form has for its signers and nobody has signed.
std::vector<int32_t> WaitingFields();

// For as long as a copy is written, the document has the field that is signed there, and none that waits for the save.
class FieldsOfCopy {
  public:
    explicit FieldsOfCopy(const SignaturePlacement* placement);
    ~FieldsOfCopy();
    FieldsOfCopy(const FieldsOfCopy&) = delete;
    FieldsOfCopy& operator=(const FieldsOfCopy&) = delete;

    int32_t Signed() const { return signed_; }  // 0 without a placement, and when it could not be made

  private:
    const std::vector<PlacedField> waiting_ = ActivePlacements();
    std::optional<EditScope> scope_;
    int32_t signed_ = 0;
};

}  // namespace rireriredor::protect
