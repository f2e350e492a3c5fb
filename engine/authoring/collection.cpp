/*
 * Builds the dictionaries by which a PDF shows its embedded files as a collection: one for the
 * whole document, with columns, sorting and view, and one for each file that has item values. The
 * schema and the sort entry take column names from the same helper, so that sorting refers to a
 * column the schema has. Positions in the records count from 1, the keys of the resulting map from
 * 0.
 */
#include "engine/authoring/collection.h"

#include "engine/document/records/catalog_records.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

IPtr<IPdfObj> ItemValue(const CollectionItemRecord& item) {
    const IPtr<IPdfObj> value = item.isNumber ? NewPdfReal(item.number) : NewPdfLitStr(item.text);
    // A value without a prefix stands bare; otherwise it goes under /D beside the prefix in /P,
    // which a viewer shows but leaves out of sorting.
    if (item.prefix.empty()) return value;
    const IPtr<IPdfDict> prefixed = NewPdfDict();
    prefixed->Set("D", value);
    prefixed->Set("P", NewPdfLitStr(item.prefix));
    return prefixed;
}

// The result refers into the field, so the field must outlive it.
const std::string& KeyOf(const CollectionFieldRecord& field) {
    return field.key.empty() ? field.displayName : field.key;
}

IPtr<IPdfDict> Schema(const std::vector<CollectionFieldRecord>& fields) {
    constexpr const char* kKinds[] = {"CreationDate", "Desc", "F", "ModDate", "Size", "D", "N"};
    const IPtr<IPdfDict> schema = NewPdfDict();
    for (const CollectionFieldRecord& field : fields) {
        const IPtr<IPdfDict> dict = NewPdfDict();
        // Set first, so that /Subtype has a value whatever SetNamed makes of the kind.
        dict->Set("Subtype", NewPdfName("S"));
        SetNamed(dict, "Subtype", kKinds, field.kind);
        dict->Set("N", NewPdfLitStr(field.displayName));
        if (field.editable) dict->Set("E", NewPdfBool(true));
        dict->Set("O", NewPdfInt(field.order));
        if (!field.visible) dict->Set("V", NewPdfBool(false));
        schema->Set(KeyOf(field), dict);
    }
    return schema;
}

}  // namespace

IPtr<IPdfDict> CollectionDictionary(const TTavroPdfDoc& doc) {
    constexpr const char* kViews[] = {"D", "D", "T", "H", "C"};
    const CollectionRecords& collection = doc.authoring->collection;
    const std::vector<EmbeddedFileRecord>& files = doc.catalog->embeddedFiles;
    const IPtr<IPdfDict> dict = NewPdfDict();
    // Position 1 gives index 0. Position 0 wraps to the largest size_t and fails the bounds check,
    // as does one past the end, so no /D is written.
    if (const size_t file = static_cast<size_t>(collection.initialFile) - 1; file < files.size()) {
        const EmbeddedFileRecord& initial = files[file];
        dict->Set("D", NewPdfLitStr(initial.treeKey.empty() ? initial.name : initial.treeKey));
    }
    if (!collection.schema.empty()) dict->Set("Schema", Schema(collection.schema));
    if (const size_t field = static_cast<size_t>(collection.sortField) - 1; field < collection.schema.size()) {
        const IPtr<IPdfDict> sort = NewPdfDict();
        const IPtr<IPdfArray> ascending = NewPdfArray();
        ascending->Append(NewPdfBool(false));
        sort->Set("S", NewPdfName(KeyOf(collection.schema[field])));
        // Written for descending order alone, since PDF takes ascending as the default.
        if (!collection.sortAscending) sort->Set("A", ascending);
        dict->Set("Sort", sort);
    }
    dict->Set("View", NewPdfName("D"));
    SetNamed(dict, "View", kViews, collection.view);
    return dict;
}

std::map<size_t, IPtr<IPdfDict>> CollectionItems(const CollectionRecords& collection) {
    std::map<size_t, IPtr<IPdfDict>> items;
    for (const CollectionItemRecord& item : collection.items) {
        IPtr<IPdfDict>& entries = items[static_cast<size_t>(item.file) - 1];
        // A file's first item finds the null pointer that operator[] has just made; its later
        // items share the dictionary.
        if (!entries) entries = NewPdfDict();
        entries->Set(item.key, ItemValue(item));
    }
    return items;
}

}  // namespace tavro
