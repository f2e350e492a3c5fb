#include "engine/api/contents.h"

#include <algorithm>

#include "engine/document/api/api_frame.h"
#include "engine/document/catalog.h"
#include "engine/document/layers.h"
#include "engine/document/records/action_records.h"
#include "engine/document/records/handed_out.h"
#include "engine/document/records/resource_records.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

bool BelongsTo(const ActionLink& link, int32_t ownerKind, int32_t owner) {
    return link.ownerKind == ownerKind && link.ownerId == owner;
}

}  // namespace

int32_t pdfActionLinkCount(Handle document, int32_t ownerKind, int32_t owner) {
    return AskAnnotations(document, [&](TTavroPdfDoc& doc) {
        return static_cast<int32_t>(
            std::count_if(doc.actions->links.begin(), doc.actions->links.end(),
                          [&](const ActionLink& link) { return BelongsTo(link, ownerKind, owner); }));
    });
}

const char* pdfGetActionLinkJavaScript(Handle document, int32_t ownerKind, int32_t owner, int32_t index,
                                       uint32_t* length, int32_t* flag, int32_t* event) {
    if (!length || !flag || !event) return nullptr;
    *length = 0;
    *flag = *event = 0;
    return AskAnnotations(document, [&](TTavroPdfDoc& doc) -> const char* {
        for (const ActionLink& link : doc.actions->links) {
            if (!BelongsTo(link, ownerKind, owner) || index-- > 0) continue;
            const size_t action = static_cast<size_t>(link.actionNumber) - 1;
            if (action >= doc.actions->actions.size() || doc.actions->actions[action].type != kActionJavaScript) break;
            doc.handedOut->script = doc.actions->actions[action].text1;
            *length = static_cast<uint32_t>(doc.handedOut->script.size());
            *event = link.event;
            return doc.handedOut->script.c_str();
        }
        return nullptr;
    });
}

int32_t pdfTemplateCount(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return CountOf(doc.resources->templates); });
}

int32_t pdfAttachmentCount(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return CountOf(doc.catalog->embeddedFiles); });
}

int32_t GetEmbeddedFileInfo(Handle document, int32_t number, TEmbeddedFileInfo* info) {
    if (!info) return 0;
    *info = {};
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        HandedOut& out = *doc.handedOut;
        const auto file = static_cast<uint32_t>(number);
        if (!GetEmbeddedFileData(doc, file, out.fileData) || !GetEmbeddedFileName(doc, file, out.fileName))
            return false;
        info->data = out.fileData.empty() ? nullptr : out.fileData.data();
        info->dataLength = static_cast<uint32_t>(out.fileData.size());
        info->name = out.fileName.c_str();
        if (out.fileName.starts_with("\xFE\xFF")) {
            out.fileNameWide = PdfTextToWide(out.fileName);
            info->name = out.fileNameWide.c_str();
            info->nameIsUtf16 = -1;
        }
        return true;
    });
}

int32_t pdfLayerCount(Handle document) {
    return ReadDocument(document, [](const TTavroPdfDoc& doc) { return CountOf(doc.layers->layers); });
}

int32_t GetLayerInfo(Handle document, int32_t number, TLayerInfo* info) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        if (!info || !GetLayerName(doc, number, doc.handedOut->layerName)) return false;
        *info = {};
        info->layer = number;
        info->kind = 4;
        info->name = doc.handedOut->layerName.c_str();
        info->hasDetails = -1;
        return true;
    });
}

int32_t SetLayerState(Handle document, int32_t layer, int32_t on) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return SetLayerState(doc, layer, on != 0); });
}

}  // namespace tavro
