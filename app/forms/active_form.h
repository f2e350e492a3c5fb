#pragma once

#include <functional>
#include <optional>
#include <string>

#include "app/forms/model/field_scripts.h"
#include "app/forms/model/form_model.h"
#include "app/shell/trace_log.h"
#include "platform/base/geometry.h"

// The form of the document that is shown.
namespace rireriredor::forms {

inline constexpr char16_t kFormFieldTitle[] = u"Form field";

bool HasFormFields();          // without reading the fields
FormModel* KnownFormModel();   // null until it has been read
FormModel* EnsureFormModel();  // null without fields. The next edit of the document may replace it
// Called after every edit of the document: pages may have moved, fields may have come, gone or got their old values
// back.
void FollowEdit();

// One edit of values, and one step of undo: `change`, then the calculations and formats that follow from it. When it
// answers false, it must have set nothing. `page` is where the user has acted; 0 for the whole form.
bool EditForm(const std::u16string& label, int32_t page, const std::function<bool(FormModel&, FieldScripts&)>& change);

// Whether other pages have calculated fields of a form that has fields on these, which ascend.
bool AreCalculatedElsewhere(const std::vector<int32_t>& pages);

// Where a field is, in client coordinates of the main window.
std::optional<RECT> FieldWindowRect(const FormField& field);
const FormField* FieldAtPoint(int x, int y);  // the smallest fillable one there

inline const TraceLog FormsLog("TR_FORMS_LOG");

}  // namespace rireriredor::forms
