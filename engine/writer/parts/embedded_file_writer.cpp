/*
 * Turns the document's embedded file records into file specification objects and returns their
 * object numbers in the order of the records. All numbers are settled first, so that collection
 * items can be attached by position before a specification is written. A record with an imported
 * specification keeps that object, and only the others get a new dictionary and a data stream.
 */
#include "engine/document/values/mime_types.h"
#include "engine/document/values/pdf_date.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

uint32_t WriteFileData(SaveContext& save, const EmbeddedFileRecord& file) {
    const IPtr<IPdfStreamObj> stream = save.DataStream(file.data);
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
    // The data becomes a stream object of its own, and /EF refers to it under /F.
    files->Set("F", Reference(WriteFileData(save, file)));
    specification->Set("Type", NewPdfName("Filespec"));
    specification->Set("F", NewPdfLitStr(file.name));
    specification->Set("UF", NewPdfLitStr(file.name));
    SetIfGiven(specification, "Desc", file.description);
    if (!file.relationship.empty()) specification->Set("AFRelationship", NewPdfName(file.relationship));
    specification->Set("EF", files);
    return specification;
}

}  // namespace

std::vector<uint32_t> WriteEmbeddedFiles(SaveContext& save) {
    const std::vector<EmbeddedFileRecord>& files = save.doc.catalog->embeddedFiles;
    std::vector<uint32_t> numbers;
    for (const EmbeddedFileRecord& file : files) {
        numbers.push_back(file.importedSpec ? save.NumberOf(file.importedSpec) : save.file.Allocate());
    }
    for (const auto& [file, entries] : save.authored.collectionItems) {
        // Items are keyed by the position of a file among the records, and a position past the end
        // is skipped.
        if (file < numbers.size()) save.file.ExtraEntries(numbers[file])->Set("CI", entries);
    }
    for (size_t i = 0; i < files.size(); ++i) {
        if (!files[i].importedSpec) save.file.Write(numbers[i], Specification(save, files[i]));
    }
    return numbers;
}

}  // namespace tavro
