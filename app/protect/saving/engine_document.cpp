/*
 * Owns one engine handle from construction to destruction, with an empty PDF begun on it, into
 * which a file on disk can be opened.
 */
#include "app/protect/saving/engine_document.h"

#include "engine/api/documents.h"
#include "engine/api/imports.h"

namespace rireriredor::protect {

EngineDocument::EngineDocument() : handle(tavro::pdfNewPDF()) {
    tavro::pdfCreateNewPDF(handle, nullptr);
}

EngineDocument::~EngineDocument() {
    tavro::pdfDeleteDocument(handle);
}

// The engine answers 0 for success.
bool EngineDocument::OpenSourceFile(const std::u16string& path, const std::string& password) {
    return tavro::OpenImportFile(handle, path.c_str(), 0, password.c_str()) == 0;
}

}  // namespace rireriredor::protect
