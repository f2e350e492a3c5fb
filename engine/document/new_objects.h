#pragma once

#include <string_view>

#include "engine/document/document.h"
#include "engine/document/values/pdf_text.h"

// Shorthands for code that builds PDF objects.
namespace tavro {

// A text string (ISO 32000-2, 7.9.2.2).
inline IPtr<IPdfObj> NewTextString(std::u16string_view text) {
    return NewPdfLitStr(EncodePdfText(text));
}

// A dictionary with its /Type and, where one is given, its /Subtype.
inline IPtr<IPdfDict> NewTypedDict(const char* type, const char* subtype = nullptr) {
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Type", NewPdfName(type));
    if (subtype) dict->Set("Subtype", NewPdfName(subtype));
    return dict;
}

// Makes the value an indirect object of the document, and returns the reference to it.
inline IPtr<IPdfObj> AddIndirectObject(TTavroPdfDoc& doc, const IPtr<IPdfObj>& value) {
    return NewPdfRef(static_cast<int32_t>(doc.objects.Append(value)), 0);
}

}  // namespace tavro
