#pragma once

#include <atomic>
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
    bool printed = true;
    bool locked = false;  // nobody who looks at the document can switch it
};
// Layer N stands at N - 1.
std::vector<TLayerListing> pdfListLayers(Handle document);
// Rows of a list of layers, in the order and the groups that the file wants shown.
struct TLayerRow {
    std::u16string text;
    int32_t layer = 0;  // 0 for the heading of a group
    int32_t depth = 0;
};
std::vector<TLayerRow> pdfListLayerRows(Handle document);
// Switches a layer for who looks at the document: on the screen, in print and in search. What excludes it is switched
// off. A saved file keeps the layers' own states. False for a locked layer.
int32_t pdfShowLayer(Handle document, int32_t layer, int32_t on);

int32_t pdfHasSwitchedLayers(Handle document);  // since it was opened

struct TAttachmentListing {
    std::u16string name;           // as the file has it: it may hold a path, or anything else
    std::optional<uint64_t> size;  // nothing where only unpacking a large file would tell it
};
// The embedded files of the import source; nothing when there is none.
std::optional<std::vector<TAttachmentListing>> pdfListImportAttachments(Handle document);
// The bytes of one of them, from 0; nothing when they cannot be had whole.
std::optional<std::string> pdfReadImportAttachment(Handle document, size_t index);
// The files that are pinned to pages, as far as their annotations have been imported.
struct TPinnedFile : TAttachmentListing {
    int32_t annotation = 0;
};
std::vector<TPinnedFile> pdfListPinnedFiles(Handle document);

// The names of the fonts in the resources of the file's pages, each once and without the tag of a subset: at most
// `limit`, in UTF-8, of those that were found until `cancel` has become true.
std::vector<std::string> pdfListImportFonts(Handle document, int32_t limit, const std::atomic<bool>* cancel = nullptr);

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
