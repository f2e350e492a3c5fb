#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// Takes over what the catalogue of the document's file holds: named destinations, labels, scripts, threads, structure,
// attachments and how the document wants to be shown. Once for each file; false when there is no file.
bool ImportCatalog(TTavroPdfDoc& doc);

// The entries of the catalogue that no record holds.
void ImportCatalogSettings(TTavroPdfDoc& doc, OpenedSource& source);
// Whether the file has a form or a structure tree, which can be taken over only after all annotations.
bool RefersToAnnotations(const OpenedSource& source);

// An entry of the /EmbeddedFiles tree, in the objects of its file.
struct ListedFile {
    std::string key, name;        // PDF text strings
    IPtr<IPdfObj> specification;  // perhaps a reference
    IPtr<IPdfObj> stream;         // null for a file that lies outside the document
};
std::vector<ListedFile> ReadListedFiles(const OpenedSource& source);

// An entry of /Threads, likewise.
struct ListedThread {
    struct Bead {
        IPtr<IPdfObj> object;
        SourcePage page;
        Rect box;
    };
    IPtr<IPdfObj> object;
    IPtr<IPdfDict> info;
    std::string title;
    std::vector<Bead> beads;
};
std::vector<ListedThread> ReadListedThreads(OpenedSource& source);

}  // namespace tavro
