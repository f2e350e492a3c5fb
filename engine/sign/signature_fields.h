#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "engine/cos/parser_context.h"

namespace tavro {

struct SignatureField {
    std::u16string name;      // fully qualified
    int32_t object = 0;       // 0 for a field that is no object of its own
    IPtr<IPdfDict> value;     // the signature dictionary; null while the field is empty
    int32_t valueObject = 0;  // the object in whose text that stands
};

struct FormOutline {
    std::vector<SignatureField> signatureFields;  // in the order of the form
    // Signatures that neither the form nor a page leads to. Nobody shows them, but a save must not break them.
    std::vector<SignatureField> strays;
    std::map<int32_t, std::u16string> others;  // objects of fields and widgets to take values, with their full names
    std::vector<std::u16string> topNames;      // of fields of any kind
};

// What the interactive form leads to (ISO 32000-2, 12.7.5.5), and signatures that an update has put on a page without
// telling the form: these are found by a look through the whole file. Text that looks like one can stand in any
// attachment.
enum class Forgotten { Wanted, LeftOut };
FormOutline EnumSignatureFields(PdfParserContext& file, Forgotten forgotten = Forgotten::Wanted);

}  // namespace tavro
