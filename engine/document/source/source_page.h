#pragma once

#include <cstdint>

namespace tavro {

// A page of an opened file, whether or not that file is still open. Where it stands in the document, if it does, is
// asked when it is needed (PageOfSource), so that it stays right when pages are moved or deleted.
struct SourcePage {
    uint32_t source = 0;  // ImportSource::id; 0 for none
    int32_t index = -1;   // from 0
    explicit operator bool() const { return source != 0 && index >= 0; }
    friend bool operator==(const SourcePage&, const SourcePage&) = default;
};

// An object of the document's table that stands for a page: copied values refer to pages by such objects.
struct PagePlaceholder {
    uint32_t objectNumber;
    SourcePage page;
};

}  // namespace tavro
