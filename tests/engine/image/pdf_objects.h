#pragma once

#include <string>

#include "engine/cos/object_parser.h"
#include "engine/cos/object_source.h"

// Objects written as PDF text. References in them lead into a table that the test fills: "3 0 R" is its third object.
namespace tavro::test {

inline IPtr<IPdfObj> Parse(const std::string& text) {
    CosLexer lexer(NewMemoryPdfStreamFromBytes(text.data(), text.size()));
    return ParseCosObject(lexer);
}

inline IPtr<IPdfStreamObj> Stream(const std::string& dictionary, const std::string& data) {
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    const IPtr<IPdfDict> entries = AsDict(Parse(dictionary));
    for (uint32_t i = 0; i < entries->Count(); ++i) stream->Set(entries->KeyAt(i), entries->ValueAt(i));
    stream->SetData(data.data(), data.size());
    return stream;
}

}  // namespace tavro::test
