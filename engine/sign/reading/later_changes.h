#pragma once

#include <set>
#include <string>
#include <vector>

#include "engine/cos/parser_context.h"

namespace tavro {

struct LaterChanges {
    // Where the signatures before them leave this to others:
    std::vector<std::u16string> filledIn{}, overwritten{};  // fields by their names
    bool comment = false;
    bool goFurther = false;
};

// How the bytes behind the first `signedLength` ones of a file change the document that those are. What signing brings
// with it is no such change: further signatures and time stamps in fields of their own or in fields that waited for
// them, validation data, and the date of the change (ISO 32000-2, 12.8.2.2.2). `brokenFields` hold what only looks like
// a signature: anybody can put that, with its picture, on a page.
LaterChanges FindLaterChanges(const IPtr<IPdfStream>& file, PdfParserContext& now, int64_t signedLength,
                              const std::string& password, const std::set<int32_t>& brokenFields);

}  // namespace tavro
