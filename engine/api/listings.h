#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// Layers, attachments and articles as a reader lists them. Nothing is imported for that, and nothing changes.
namespace tavro {

struct TLayerListing {
    std::u16string name;
    bool visible = true;  // on the screen
};
// Layer N stands at N - 1.
std::vector<TLayerListing> pdfListLayers(Handle document);

struct TAttachmentListing {
    std::u16string name;  // as the file has it: it may hold a path, or anything else
    uint64_t size = 0;
};
// The embedded files of the import source; nothing when there is none.
std::optional<std::vector<TAttachmentListing>> pdfListImportAttachments(Handle document);
// The bytes of one of them, from 0; nothing when they cannot be had whole.
std::optional<std::string> pdfReadImportAttachment(Handle document, size_t index);

struct TArticleListing {
    struct Bead {
        int32_t page = 0;  // of the document, from 1; 0 when it is on none
        Rect box;
    };
    std::u16string title;
    std::vector<Bead> beads;
};
// The article threads of the import source.
std::vector<TArticleListing> pdfListImportArticles(Handle document);

}  // namespace tavro
