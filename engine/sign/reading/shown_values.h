#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/annots/fields/field_view.h"
#include "engine/sign/reading/page_pictures.h"

namespace tavro {

class Interpreter;

// Whether fields look like what they hold.
class ShownValues {
  public:
    ShownValues();
    ~ShownValues();

    // Whether the appearance of a text or choice field draws the value, as it is or as the field's own script formats
    // it, and nothing besides. A push button has its caption for a value.
    bool AreSaidBy(const FieldView& widget, Overflow overflow = Overflow::Refused);

  private:
    std::optional<std::u16string> Formatted(const FieldView& field, const std::u16string& value);

    std::unique_ptr<Interpreter> interpreter_;  // made for the first script
    bool isSpent_ = false;
};

// Whether a check box or radio button is in the state that its field's value names.
bool IsInStateOfValue(const FieldView& widget);

}  // namespace tavro
