#include <string_view>

#include "engine/document/values/pdf_date.h"
#include "engine/writer/writer_parts.h"
#include "platform/base/files.h"

namespace tavro {
namespace {

constexpr struct {
    std::string_view extension;
    const char* type;
} kTypes[] = {{".pdf", "application/pdf"}, {".xml", "text/xml"},    {".txt", "text/plain"},
              {".csv", "text/csv"},        {".html", "text/html"},  {".json", "application/json"},
              {".jpg", "image/jpeg"},      {".jpeg", "image/jpeg"}, {".png", "image/png"},
              {".tif", "image/tiff"},      {".tiff", "image/tiff"}};

const char* MimeTypeForFileName(const std::string& name) {
    const std::string extension = base::Extension(name);
    for (const auto& known : kTypes) {
        if (known.extension == extension) return known.type;
    }
    return "application/octet-stream";
}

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

uint32_t WriteSpecification(SaveContext& save, const EmbeddedFileRecord& file) {
    const IPtr<IPdfDict> specification = NewPdfDict(), files = NewPdfDict();
    files->Set("F", Reference(WriteFileData(save, file)));
    specification->Set("Type", NewPdfName("Filespec"));
    specification->Set("F", NewPdfLitStr(file.name));
    specification->Set("UF", NewPdfLitStr(file.name));
    if (!file.description.empty()) specification->Set("Desc", NewPdfLitStr(file.description));
    if (!file.relationship.empty()) specification->Set("AFRelationship", NewPdfName(file.relationship));
    specification->Set("EF", files);
    return save.file.Add(specification);
}

}  // namespace

void WriteEmbeddedFiles(SaveContext& save) {
    for (EmbeddedFileRecord& file : save.doc.catalog.embeddedFiles) {
        file.filespecObjectNumber =
            static_cast<int32_t>(file.importedSpec ? save.NumberOf(file.importedSpec) : WriteSpecification(save, file));
    }
}

}  // namespace tavro
