#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/shell/services/service.h"
#include "engine/api/geometry.h"
#include "platform/base/geometry.h"

namespace rireriredor::forms {

struct ImportedFormData {
    bool isRead = false;       // the file is FDF or XFDF form data
    bool isFdf = false;        // and not XFDF
    std::u16string leftOut{};  // for the user: which values the form did not take; empty when it took them all
};
// Fills the active document's form from an FDF or XFDF file, with its calculations, as one step of undo.
inline Service<ImportedFormData(std::string_view file)> ImportFormData;

// Whether other pages have calculated fields of a form that has fields on these. They stay as they are without them.
inline Service<bool(const std::vector<int32_t>& pages)> CalculatesElsewhere;

// A line at the foot of the pages, which goes by itself.
inline Service<void(const std::u16string& text)> SayInPassing;

// The place, in its page's user space, of the field that a press there would fill.
inline Service<std::optional<tavro::Rect>(POINT at)> FieldAt;
// Presses the field at a point, for whoever is about to move the pages; whether there was one.
inline Service<bool(POINT at)> PressFieldAt;

// Ends the field that is being typed into, for what begins elsewhere on the pages. True: it refuses its value, and
// keeps the keyboard.
inline Service<bool()> StaysInField;

// Holds the field that is being typed into before it is committed, and leaves the user there: the answer takes the next
// letters to that field.
inline Service<std::function<void()>()> HoldField;

}  // namespace rireriredor::forms
