#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "app/shell/documents/editing/edit_scope.h"
#include "engine/api/geometry.h"
#include "engine/api/handles.h"

namespace rireriredor::protect {

inline constexpr char16_t kPlaceLabel[] = u"Place signature field";  // of the step

enum SignatureAppearance : int { kStandardBox, kTypedName, kPicture };

// A stroke's points, in parts of the width of the canvas that it was drawn on, from the top left corner.
using Stroke = std::vector<tavro::Point>;

struct SignaturePlacement {
    int32_t page = 0;
    tavro::Rect box{};         // in the page's user space
    int32_t viewRotation = 0;  // in which it was placed
    std::u16string text{};     // the typed name or the signer's; it names the field too
    int appearance = kStandardBox;
    std::u16string imagePath{};
    std::vector<Stroke> strokes{};
};

// Makes the placement's field in the active document, which stands on the screen alone until it is signed. It is no
// step of the history: ChangeProtection makes one of it, together with its signature. 0 when it can't be made, with the
// reason.
int32_t PlaceSignatureField(const SignaturePlacement& placement, std::u16string& problem);
// Empty signature fields that the form has for its signers.
std::vector<int32_t> WaitingFields();

// For as long as a copy is written, the document has the field that is signed there.
class FieldOfCopy {
  public:
    explicit FieldOfCopy(const SignaturePlacement& placement);
    ~FieldOfCopy();
    FieldOfCopy(const FieldOfCopy&) = delete;
    FieldOfCopy& operator=(const FieldOfCopy&) = delete;

    int32_t Number() const { return number_; }  // 0 when it could not be made
    const std::u16string& Problem() const { return problem_; }

  private:
    EditScope scope_;
    std::u16string problem_;
    int32_t number_ = 0;
};

}  // namespace rireriredor::protect
