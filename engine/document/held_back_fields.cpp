#include "engine/document/held_back_fields.h"

#include <algorithm>
#include <utility>

#include "engine/document/fields.h"
#include "engine/document/records/output_records.h"

namespace tavro {

HeldBackFields::HeldBackFields(TTavroPdfDoc& doc, const std::vector<int32_t>& signedNow)
    : doc_(doc), all_(std::exchange(doc.signing->heldBackFields, {})) {
    for (const int32_t field : all_) {
        if (!std::ranges::count(signedNow, field) && DeleteField(doc, field)) absent_.push_back(field);
    }
    if (!absent_.empty()) doc.signing->update = nullptr;  // it may have been made with them
}

HeldBackFields::~HeldBackFields() {
    for (const int32_t field : absent_) RestoreField(doc_, field);
    if (!absent_.empty()) doc_.signing->update = nullptr;
    doc_.signing->heldBackFields = all_;
}

std::vector<int32_t> HeldBackWidgets(const TTavroPdfDoc& doc) {
    std::vector<int32_t> widgets;
    for (const int32_t field : doc.signing->heldBackFields) {
        if (const FormFieldEntry* entry = doc.forms->Fields.Find(field)) widgets.push_back(entry->WidgetAnnotHandle);
    }
    return widgets;
}

}  // namespace tavro
