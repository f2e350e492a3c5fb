#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/api/signatures.h"
#include "engine/cos/parser_context.h"

namespace tavro {

// A signature of today's file.
struct KnownSignature {
    std::string value;      // of /Contents
    int64_t signedEnd = 0;  // where the bytes end that it covers
    bool isSound = false;   // it was checked, and it is that of its certificate's owner
    bool isBroken = false;  // it only looks like one: anybody can put that, with its picture, on a page
    bool isTimeStamp = false;
};

struct LaterChanges {
    // What the signatures before the changes leave to others:
    std::vector<std::u16string> filledIn{}, overwritten{};  // fields by their names
    std::vector<PresetChange> presets{};                    // of those that were filled in
    bool hasNewComments = false;
    bool hasOtherComments = false;  // those that were signed are different, or gone
    std::vector<std::u16string> signatures{};
    std::vector<LaterOnPage> pages{};
    bool goFurther = false;
    std::u16string cause{};  // of that, in a sentence for the user
};

// How the bytes behind the first `signedLength` ones of a file change the document that those are. Both states of it
// are compared from the trailer down, each page with all that it shows and prints. What signing brings with it is no
// change: further signatures and time stamps, validation data, and the date (ISO 32000-2, 12.8.2.2.2). Where something
// came that is seen, the page is named with it.
LaterChanges FindLaterChanges(const IPtr<IPdfStream>& file, PdfParserContext& now, int64_t signedLength,
                              const std::string& password, std::span<const KnownSignature> signatures,
                              CheckDepth depth);

}  // namespace tavro
