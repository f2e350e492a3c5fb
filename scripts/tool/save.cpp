/*
 * Opens a document, applies page changes where they are asked for, and writes the result to a
 * second path. Saving and page changes import bookmarks and document info right after opening and
 * the catalog just before the copy is written, while decryption goes straight from the opened file
 * to the output. When an engine call for importing, saving or decrypting fails, the engine's last
 * message goes to the user as a ToolError.
 */
#include <cstdio>
#include <string>

#include "engine/api/pages.h"
#include "engine/api/save.h"
#include "opened_file.h"
#include "platform/base/text.h"
#include "verbs.h"

using namespace tavro;

namespace {

ToolError LastProblem(Handle document) {
    // A null message must not reach ToolError, since building a runtime_error from a null string
    // is undefined.
    const char* message = pdfLastMessage(document);
    return ToolError(message ? message : "the file has no pages");
}

void WriteOut(Handle document, const char* path) {
    pdfImportCatalog(document);
    if (!pdfSaveCopy(document, base::DecodePath(path).c_str())) throw LastProblem(document);
}

bool AppendFile(Handle document, const std::string& path) {
    if (OpenImportFile(document, base::DecodePath(path).c_str(), 0, nullptr) != 0) throw LastProblem(document);
    const int32_t pages = ImportPDFFile(document);
    // Closed before the count is judged, so an import that brought no pages also releases the
    // file.
    CloseImportFile(document);
    return pages > 0;
}

bool ChangePages(Handle document, const std::string& change) {
    constexpr std::string_view kInsert = "insert:";
    int from = 0, to = 0;
    if (std::sscanf(change.c_str(), "delete:%d", &from) == 1) return pdfDeletePage(document, from) >= 0;
    if (std::sscanf(change.c_str(), "move:%d:%d", &from, &to) == 2) return pdfMovePage(document, from, to) != 0;
    return change.starts_with(kInsert) && AppendFile(document, change.substr(kInsert.size()));
}

}  // namespace

void Save(Arguments arguments) {
    const OpenedFile file(arguments[0], arguments.size() > 2 ? arguments[2] : nullptr);
    pdfImportBookmarks(file.document);
    pdfImportDocInfo(file.document);
    WriteOut(file.document, arguments[1]);
}

void Pages(Arguments arguments) {
    const OpenedFile file(arguments[0], nullptr);
    pdfImportBookmarks(file.document);
    pdfImportDocInfo(file.document);
    // The changes run in the order given on one open document. The first that fails ends the run
    // before WriteOut, so no half-changed copy is written.
    for (const std::string change : arguments.subspan(2)) {
        if (!ChangePages(file.document, change)) throw ToolError("cannot " + change);
    }
    WriteOut(file.document, arguments[1]);
}

void Decrypt(Arguments arguments) {
    const char* password = arguments.size() > 2 ? arguments[2] : nullptr;
    const OpenedFile file(arguments[0], password);
    if (pdfDecryptPDF(file.document, base::DecodePath(arguments[1]).c_str(), 0, password) > 0) return;
    throw LastProblem(file.document);
}
