#include "engine/document/values/mime_types.h"
#include "engine/document/values/pdf_date.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

uint32_t WriteFileData(SaveContext& save, const EmbeddedFileRecord& file) {
    const IPtr<IPdfStreamObj> stream = DataStream(save.doc, file.data);
    const IPtr<IPdfDict> parameters = NewPdfDict();
    parameters->Set("Size", NewPdfInt(static_cast<int64_t>(file.data.size())));
    parameters->Set("ModDate", NewPdfLitStr(FormatPdfDateNow()));
    stream->Set("Type", NewPdfName("EmbeddedFile"));
    stream->Set("Subtype", NewPdfName(MimeTypeForFileName(file.name)));
    stream->Set("Params", parameters);
    return save.file.Add(stream);
}

IPtr<IPdfDict> Specification(SaveContext& save, const EmbeddedFileRecord& file) {
    const IPtr<IPdfDict> specification = NewPdfDict(), files = NewPdfDict();
    files->Set("F", Reference(WriteFileData(save, file)));
    specification->Set("Type", NewPdfName("Filespec"));
    specification->Set("F", NewPdfLitStr(file.name));
    specification->Set("UF", NewPdfLitStr(file.name));
    SetIfGiven(specification, "Desc", file.description);
    if (!file.relationship.empty()) specification->Set("AFRelationship", NewPdfName(file.relationship));
    specification->Set("EF", files);
    return specification;
}

IPtr<IPdfObj> ItemValue(const CollectionItemRecord& item) {
    const IPtr<IPdfObj> value = item.isNumber ? NewPdfReal(item.number) : NewPdfLitStr(item.text);
    if (item.prefix.empty()) return value;
    const IPtr<IPdfDict> prefixed = NewPdfDict();
    prefixed->Set("D", value);
    prefixed->Set("P", NewPdfLitStr(item.prefix));
    return prefixed;
}

void AddCollectionItems(SaveContext& save, const std::vector<uint32_t>& numbers) {
    for (const CollectionItemRecord& item : save.doc.catalog.collection.items) {
        const size_t file = static_cast<size_t>(item.file) - 1;
        if (file >= numbers.size()) continue;
        const IPtr<IPdfDict> entries = save.file.ExtraEntries(numbers[file]);
        if (!entries->Has("CI")) entries->Set("CI", NewPdfDict());
        AsDict(entries->Get("CI"))->Set(item.key, ItemValue(item));
    }
}

const std::string& KeyOf(const CollectionFieldRecord& field) {
    return field.key.empty() ? field.displayName : field.key;
}

IPtr<IPdfDict> Schema(const std::vector<CollectionFieldRecord>& fields) {
    constexpr const char* kKinds[] = {"CreationDate", "Desc", "F", "ModDate", "Size", "D", "N"};
    const IPtr<IPdfDict> schema = NewPdfDict();
    for (const CollectionFieldRecord& field : fields) {
        const IPtr<IPdfDict> dict = NewPdfDict();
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

std::vector<uint32_t> WriteEmbeddedFiles(SaveContext& save) {
    const std::vector<EmbeddedFileRecord>& files = save.doc.catalog.embeddedFiles;
    std::vector<uint32_t> numbers;
    for (const EmbeddedFileRecord& file : files) {
        numbers.push_back(file.importedSpec ? save.NumberOf(file.importedSpec) : save.file.Allocate());
    }
    if (save.doc.catalog.collection.isCollection) AddCollectionItems(save, numbers);
    for (size_t i = 0; i < files.size(); ++i) {
        if (!files[i].importedSpec) save.file.Write(numbers[i], Specification(save, files[i]));
    }
    return numbers;
}

IPtr<IPdfDict> CollectionDictionary(const CatalogRecords& records) {
    constexpr const char* kViews[] = {"D", "D", "T", "H", "C"};
    const CollectionRecords& collection = records.collection;
    const IPtr<IPdfDict> dict = NewPdfDict();
    if (const size_t file = static_cast<size_t>(collection.initialFile) - 1; file < records.embeddedFiles.size()) {
        const EmbeddedFileRecord& initial = records.embeddedFiles[file];
        dict->Set("D", NewPdfLitStr(initial.treeKey.empty() ? initial.name : initial.treeKey));
    }
    if (!collection.schema.empty()) dict->Set("Schema", Schema(collection.schema));
    if (const size_t field = static_cast<size_t>(collection.sortField) - 1; field < collection.schema.size()) {
        const IPtr<IPdfDict> sort = NewPdfDict();
        const IPtr<IPdfArray> ascending = NewPdfArray();
        ascending->Append(NewPdfBool(false));
        sort->Set("S", NewPdfName(KeyOf(collection.schema[field])));
        if (!collection.sortAscending) sort->Set("A", ascending);
        dict->Set("Sort", sort);
    }
    dict->Set("View", NewPdfName("D"));
    SetNamed(dict, "View", kViews, collection.view);
    return dict;
}

}  // namespace tavro
