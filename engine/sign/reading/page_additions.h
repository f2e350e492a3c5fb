#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "engine/api/signatures.h"
#include "engine/sign/reading/page_pictures.h"

namespace tavro {

// What a comparison has found to be new on a page.
struct NewOnPage {
    struct Signature {
        std::u16string field;
        Rect place;  // in the page's user space
    };
    std::vector<Signature> signatures;
    std::set<std::u16string> fields;  // that were filled in or changed
    int32_t comments = 0;
    std::vector<ExtraForm> looks;   // of all these, in today's order
    std::vector<int32_t> replaced;  // what of the signed page's /Annots looks otherwise today, or is gone
};

// Says of it what can be seen. Nobody is to judge from here whether the page still means the same: that takes a reader,
// who gets to know what came, next to which words, and which ones it covers.
LaterOnPage Describe(PagePictures& pictures, int32_t page, const NewOnPage& added);

}  // namespace tavro
