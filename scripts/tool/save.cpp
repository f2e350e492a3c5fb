#include <string>

#include "engine/api/outline.h"
#include "engine/api/save.h"
#include "opened_file.h"
#include "platform/base/files.h"
#include "verbs.h"

using namespace tavro;

namespace {

ToolError LastProblem(Handle document) {
    const char* message = pdfLastMessage(document);
    return ToolError(message ? message : "the file has no pages");
}

}  // namespace

void Save(Arguments arguments) {
    const OpenedFile file(arguments[0], arguments.size() > 2 ? arguments[2] : nullptr);
    pdfImportBookmarks(file.document);
    pdfImportDocInfo(file.document);
    pdfImportCatalog(file.document);
    uint32_t length = 0;
    const void* bytes = pdfSaveToMemory(file.document, &length);
    if (!bytes) throw LastProblem(file.document);
    std::string error;
    if (!base::WriteFileSafely(arguments[1], {static_cast<const char*>(bytes), length}, &error)) throw ToolError(error);
}

void Decrypt(Arguments arguments) {
    const char* password = arguments.size() > 2 ? arguments[2] : nullptr;
    const OpenedFile file(arguments[0], password);
    if (pdfDecryptPDF(file.document, base::DecodeUtf8(arguments[1]).c_str(), 0, password) > 0) return;
    throw LastProblem(file.document);
}
