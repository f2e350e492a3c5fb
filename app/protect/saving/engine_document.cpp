#include "app/protect/saving/engine_document.h"

#include <utility>

#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "platform/base/text.h"

namespace rireriredor::protect {

using namespace tavro;

EngineDocument::EngineDocument() : handle(pdfNewPDF()) {
    SetErrorCallback(handle, this, CollectEngineMessage);
    pdfCreateNewPDF(handle, nullptr);
}

EngineDocument::~EngineDocument() {
    pdfDeleteDocument(handle);
}

bool EngineDocument::OpenSourceFile(const std::u16string& path, const std::string& password) {
    return OpenImportFile(handle, path.c_str(), 0, password.c_str()) == 0;
}

bool EngineDocument::ImportSourceFile(const std::u16string& path, const std::string& password, std::u16string& error) {
    pdfSetImportFlags(handle, kImportForEditing | kImportOutline | kImportDocInfo);
    pdfSetDocFlags(handle, kDocLazyContent | kDocLazyAnnotations);
    if (!OpenSourceFile(path, password)) {
        error = ComposeEngineError(u"Could not open for import:\n" + path);
        return false;
    }
    if (ImportPDFFile(handle) > 0) return true;
    error = ComposeEngineError(u"Nothing could be imported from the document.");
    return false;
}

std::u16string EngineDocument::ComposeEngineError(const std::u16string& text) {
    const std::lock_guard guard(lock_);
    return text + base::DecodeUtf8(std::exchange(messages_, {}));
}

int32_t EngineDocument::CollectEngineMessage(void* self, int32_t code, const char* text, uint32_t) {
    constexpr size_t kMostBytes = 4000;
    auto& document = *static_cast<EngineDocument*>(self);
    const std::lock_guard guard(document.lock_);
    if (document.messages_.size() < kMostBytes) {
        document.messages_ += "\n[" + std::to_string(code) + "] " + (text ? text : "(no message)");
    }
    return 0;
}

}  // namespace rireriredor::protect
