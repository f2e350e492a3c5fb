#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/document/document.h"
#include "engine/document/records/dict_entry.h"

namespace tavro {

class DocImporter;

// What a saved file holds in place of objects of the document's table, by their numbers; the table itself stays as it
// is. An empty pointer leaves the object out, and with it every reference to it.
using ObjectChanges = std::unordered_map<int32_t, IPtr<IPdfObj>>;

// A new object number in the document's table, holding null until something is stored there. What is stored comes from
// elsewhere: from now on the document counts as holding content whose conformance nobody has checked.
uint32_t AppendObjectSlot(TTavroPdfDoc& doc);

// Copies a dictionary's entries but those that the document holds in another way.
OtherEntries CopyOtherEntries(DocImporter& importer, const IPtr<IPdfDict>& dict,
                              std::initializer_list<std::string_view> modelled);

// Every object of the table that stands for a page, so that references in copied values lead to the page itself.
std::vector<PagePlaceholder> PagePlaceholders(const TTavroPdfDoc& doc);
int32_t AddPagePlaceholder(TTavroPdfDoc& doc, const TTavroPdfPage& page);  // for any page, one that was made here too
int32_t PageOfPlaceholder(const TTavroPdfDoc& doc, int32_t object);        // its index now; -1 when there is none

}  // namespace tavro
