#include "engine/api/documents.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/catalog.h"
#include "engine/document/output.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/handed_out.h"
#include "engine/document/records/output_records.h"
#include "engine/document/values/pdf_text.h"
#include "platform/base/text.h"

namespace tavro {

bool RefuseOpenPage(const TTavroPdfDoc& doc, const std::string& call) {
    constexpr int32_t kOpenPageCode = 3;
    constexpr uint32_t kOpenPageFlags = 0x4000000;
    if (!doc.isOpen || doc.openPage < 0) return false;
    doc.messages.ReportMessage(kOpenPageCode, kOpenPageFlags, call + ": Open page detected!");
    return true;
}

void ReportException(Handle document) noexcept {
    constexpr int32_t kFailureCode = 1;
    const auto report = [document](const char* what) {
        try {
            if (auto* doc = DocFromHandle(document)) return doc->messages.ReportMessage(kFailureCode, 0, what);
        } catch (...) {  // no memory for the message either
        }
        std::fprintf(stderr, "engine: %s\n", what);
    };
    try {
        throw;
    } catch (const std::exception& error) {
        report(error.what());
    } catch (...) {
        report("unknown error");
    }
}

Handle pdfNewPDF() {
    try {
        return static_cast<LObject*>(new TTavroPdfDoc);
    } catch (...) {
        ReportException(nullptr);
        return nullptr;
    }
}

int32_t pdfDeleteDocument(Handle document) {
    auto* doc = DocFromHandle(document);
    if (!doc || !HandleRegistry::Unregister(doc)) return 0;
    delete doc;
    return -1;
}

const char* pdfEngineVersion() {
    return "2.4.2";
}

int32_t pdfCreateNewPDF(Handle document, const char16_t* path) {
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return CreateNewPDF(doc, base::EncodeUtf8(WideArgument(path))); });
}

int32_t pdfCreateNewPDF(Handle document, const char* path) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return CreateNewPDF(doc, ByteArgument(path)); });
}

int32_t pdfCreateNewPDF(Handle document, std::nullptr_t) {
    return pdfCreateNewPDF(document, static_cast<const char*>(nullptr));
}

int32_t pdfHasDocument(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return doc.isOpen; });
}

int32_t SetOutputFile(Handle document, const char16_t* path) {
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return SetOutputFile(doc, base::EncodeUtf8(WideArgument(path))); });
}

int32_t DiscardDocument(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return DiscardDocument(doc); });
}

int32_t pdfGetDocFlags(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return static_cast<int32_t>(doc.flags); });
}

int32_t pdfSetDocFlags(Handle document, uint32_t flags) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        SetDocFlags(doc, flags);
        return true;
    });
}

int32_t pdfSetDocInfo(Handle document, uint32_t key, const char16_t* value) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        return value && SetDocInfo(doc, static_cast<int32_t>(key), EncodePdfText(value));
    });
}

int32_t pdfSetModifiedNow(Handle document) {
    return ChangeDocument(document, RenewModificationDate);
}

int32_t pdfSetXmpMetadata(Handle document, const void* bytes, uint32_t length) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        doc.output->XmpMetadata.assign(static_cast<const char*>(bytes), bytes ? length : 0);
        doc.output->hasOwnMetadata = true;
        return true;
    });
}

int32_t pdfSetMetadata(Handle document, int32_t, int32_t, const void* bytes, uint32_t length) {
    return pdfSetXmpMetadata(document, bytes, length);
}

int32_t SetErrorCallback(Handle document, void* userData, ErrorCallback callback) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        doc.messages.SetCallback(userData, callback);
        return true;
    });
}

int32_t pdfMessageCount(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return doc.messages.Count(); });
}

int32_t pdfGetMessage(Handle document, int32_t index, TPdfMessage* message) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        LoggedMessage logged;
        if (!message || !doc.messages.Get(index, logged)) return false;
        doc.handedOut->message = logged.text;
        *message = {message->structSize, doc.handedOut->message.c_str(), {0, 0}, 0, logged.code, logged.flags};
        return true;
    });
}

const char* pdfLastMessage(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) -> const char* {
        doc.handedOut->lastMessage = doc.messages.Last();
        return doc.handedOut->lastMessage.empty() ? nullptr : doc.handedOut->lastMessage.c_str();
    });
}

}  // namespace tavro
