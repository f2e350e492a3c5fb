/*
 * Gives page content the names by which it uses objects of the document's table, and takes such
 * names away. Both public functions go through CategoryOf, which creates what is missing and puts
 * a direct copy in place of a referenced category before names change.
 */
#include "engine/generate/page_resources.h"

#include "engine/document/objects.h"
#include "engine/document/pages/pages.h"

namespace tavro {
namespace {

IPtr<IPdfDict> ResourcesOf(TTavroPdfDoc& doc, TTavroPdfPage& page) {
    EnsurePageContent(page);
    if (const IPtr<IPdfDict> known = AsDict(doc.objects.Get(static_cast<uint32_t>(page.resourcesObject)))) return known;
    // The number is stored with the page, so the next call finds this dictionary and appends no
    // second one.
    const IPtr<IPdfDict> resources = NewPdfDict();
    page.resourcesObject = static_cast<int32_t>(doc.objects.Append(resources));
    return resources;
}

// The page's own dictionary of a category: one that stands behind a reference may belong to other pages too.
IPtr<IPdfDict> CategoryOf(TTavroPdfDoc& doc, TTavroPdfPage& page, const char* category) {
    const IPtr<IPdfDict> resources = ResourcesOf(doc, page);
    const IPtr<IPdfObj> value = resources->Get(category);
    const IPtr<IPdfDict> known = ObjectSource(&doc.objects).ResolveDict(value);
    if (known && !RefObjNum(value)) return known;
    const IPtr<IPdfDict> own = NewPdfDict();
    // Only the entries are copied; the references in them still lead to the same objects. Without
    // a known dictionary the loop doesn't run and the new one starts empty.
    for (uint32_t i = 0; known && i < known->Count(); ++i) own->Set(known->KeyAt(i), known->ValueAt(i));
    resources->Set(category, own);
    return own;
}

}  // namespace

std::string ResourceName(TTavroPdfDoc& doc, TTavroPdfPage& page, const char* category, const std::string& prefix,
                         int32_t object) {
    const IPtr<IPdfDict> names = CategoryOf(doc, page, category);
    for (uint32_t i = 0; i < names->Count(); ++i) {
        if (RefObjNum(names->ValueAt(i)) == object) return names->KeyAt(i);
    }
    uint64_t number = 1;
    while (names->Has(prefix + std::to_string(number))) ++number;
    // Gaps are filled: with Im1 and Im3 taken, the next name is Im2.
    std::string name = prefix + std::to_string(number);
    names->Set(name, NewPdfRef(object, 0));
    return name;
}

void RemoveResource(TTavroPdfDoc& doc, TTavroPdfPage& page, const char* category, const std::string& name) {
    CategoryOf(doc, page, category)->Remove(name);
}

}  // namespace tavro
