#pragma once

#include <functional>
#include <string>
#include <vector>

#include "app/shell/services/service.h"

namespace rireriredor::panels {

// One signature field as validation has found it, in the words that the user reads.
struct ValidationRow {
    std::u16string field, status, signer, chain, time, modified;
};
struct ValidationColumn {
    const char16_t* title;
    std::u16string ValidationRow::*text;
    int width;  // at 96 dpi
};
inline constexpr ValidationColumn kValidationColumns[] = {
    {u"Field", &ValidationRow::field, 110},   {u"Signature", &ValidationRow::status, 155},
    {u"Signer", &ValidationRow::signer, 165}, {u"Certificate chain", &ValidationRow::chain, 110},
    {u"Signed", &ValidationRow::time, 145},   {u"Modified since", &ValidationRow::modified, 100}};
// Shows what validation found in the Digital Signatures panel, at once and whenever the active document's file is open,
// for as long as it stays as it is. The summary is asked for again when the document changes.
inline Service<void(std::function<std::u16string()> summary, const std::vector<ValidationRow>& rows)>
    RememberSignatureValidation;

}  // namespace rireriredor::panels
