#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "engine/api/signatures.h"
#include "engine/sign/writing/incremental_update.h"

// The form's side of a signature, made in the update. Fields are named by their objects' numbers.
namespace tavro {

// Adds an annotation of the update to the /Annots of a page, from 0.
void AddToPage(IncrementalUpdate& update, int32_t annotation, int32_t pageIndex);
void RemoveFromPage(IncrementalUpdate& update, int32_t annotation, int32_t pageIndex);
// Has `change` alter the interactive form's dictionary, which is made when there is none.
void EditForm(IncrementalUpdate& update, const std::function<void(const IPtr<IPdfDict>& form)>& change);
// Sets the form's /SigFlags, and adds a new field to its /Fields unless the field is 0.
void AddToForm(IncrementalUpdate& update, int32_t field);

// An invisible field on the last page. Its name is "Signature" with the first free number from `number` on.
int32_t CreateSignatureField(IncrementalUpdate& update, int64_t number);
// Says who signed and why in a field that has a box.
void SetSignerAppearance(IncrementalUpdate& update, int32_t field, const std::u16string& signer,
                         const std::u16string& reason);

}  // namespace tavro
