#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/annots/fields/field_view.h"
#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"
#include "engine/document/records/form_records.h"

// Filling a form. A handle names a field or one of its widgets; the value is set on the field, and all its widgets show
// it at once. False, and nothing changed, when there is no such field or it takes no such value.
namespace tavro {

FieldView ViewOf(const TTavroPdfDoc& doc, const FormFieldEntry& entry);
std::string GetOnStateName(TTavroPdfDoc& doc, const FormFieldEntry& widget);
std::u16string ExportOfState(TTavroPdfDoc& doc, const FormFieldEntry& widget);
TFieldVisibility VisibilityOf(const FieldView& widget);

// Sets a value by the field's type: a text, the name of a state, or the options that are chosen. No value at all clears
// it.
bool SetFieldValue(TTavroPdfDoc& doc, int32_t handle, const std::vector<std::u16string>& values);
bool SetFieldDisplay(TTavroPdfDoc& doc, int32_t handle, const std::u16string& text);
bool SetCheckBoxState(TTavroPdfDoc& doc, int32_t handle, bool on);
// The field's buttons go off for `pressed`, a field of the same name: the two are one group, and have one value.
bool ReleaseButtonsFor(TTavroPdfDoc& doc, int32_t handle, int32_t pressed);
bool SelectFieldOptions(TTavroPdfDoc& doc, int32_t handle, const std::vector<int32_t>& indices);
bool OfferOptions(TTavroPdfDoc& doc, int32_t handle, const std::vector<TFieldOption>& options);
bool SetDefaultOption(TTavroPdfDoc& doc, int32_t handle, int32_t index);
bool ResetField(TTavroPdfDoc& doc, int32_t handle);
// Makes what a form with /NeedAppearances leaves to whoever shows it.
void SupplyAppearance(TTavroPdfDoc& doc, FormFieldEntry& widget);
// With /NeedAppearances, other readers would throw our appearances away and draw the values in fonts that may lack
// their characters. So those of the whole form are made here, and the flag is cleared.
void SupplyAppearances(TTavroPdfDoc& doc);
bool SetFieldVisibility(TTavroPdfDoc& doc, int32_t handle, TFieldVisibility visibility);
// Changes the entries of a widget that go into a file: a password that was typed stays out, and so do the stars that
// would claim that it is there.
void HideTypedPassword(const TTavroPdfDoc& doc, const AnnotRecord& annot, const IPtr<IPdfDict>& widget);
// Likewise: some programs show nothing of a field whose table of looks by state is an object of its own. Returns
// whether it was one.
bool PutLooksInPlace(const ObjectSource& source, const IPtr<IPdfDict>& widget);

}  // namespace tavro
