#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/api/signatures.h"
#include "engine/sign/writing/incremental_update.h"

// The form's side of a signature, made in the update. Fields are named by their objects' numbers.
namespace tavro {

// What happens to the annotations of one page.
struct ListChanges {
    std::map<uint32_t, int32_t> replaced;  // by their places in the list, from 0; 0 for one that is gone
    std::vector<int32_t> added;
};
// Writes the /Annots of a page, which gets a list of its own, since several pages may share one.
void ChangeList(IncrementalUpdate& update, int32_t page, const ListChanges& changes);
// Has `change` alter the interactive form's dictionary, which is made when there is none.
void EditForm(IncrementalUpdate& update, const std::function<void(const IPtr<IPdfDict>& form)>& change);
// Usage rights end with the first change (12.8.2.3). Left there, some readers call the file damaged.
void DropUsageRights(IncrementalUpdate& update);
// Sets the form's /SigFlags, and adds a new field to its /Fields unless the field is 0.
void AddToForm(IncrementalUpdate& update, int32_t field);

// The object that a field has its box in: itself, or an object of its own.
int32_t BoxOfField(IncrementalUpdate& update, int32_t field);
// An invisible field on the last page. Its name is "Signature" with the first free number from `number` on.
int32_t CreateSignatureField(IncrementalUpdate& update, int64_t number);
// Says who signed and why in a field that has a box.
void SetSignerAppearance(IncrementalUpdate& update, int32_t field, const std::u16string& signer,
                         const std::u16string& reason);

}  // namespace tavro
