#pragma once

#include <cstdint>

#include "engine/api/handles.h"

// What a document holds besides its pages.
namespace tavro {

// Actions by their owner: 1 annotation, 2 bookmark, 3 document, 4 field, 5 page.
int32_t pdfActionLinkCount(Handle document, int32_t ownerKind, int32_t owner);
// The script of the owner's action at `index`, from 0, in UTF-8; null when that action is no script.
const char* pdfGetActionLinkJavaScript(Handle document, int32_t ownerKind, int32_t owner, int32_t index,
                                       uint32_t* length, int32_t* flag, int32_t* event);

int32_t pdfTemplateCount(Handle document);

struct TEmbeddedFileInfo {
    const void* data;
    uint32_t dataLength;
    const void* name;  // UTF-16 or bytes
    int32_t nameIsUtf16;
};
int32_t pdfAttachmentCount(Handle document);
int32_t GetEmbeddedFileInfo(Handle document, int32_t file, TEmbeddedFileInfo* info);

struct TLayerInfo {
    uint32_t structSize;
    int32_t layer;
    int32_t kind;      // always 4
    const char* name;  // UTF-8
    const void* reserved;
    int32_t hasDetails;
    int32_t reserved2[3];
};
static_assert(sizeof(TLayerInfo) == 48);
int32_t pdfLayerCount(Handle document);
int32_t GetLayerInfo(Handle document, int32_t layer, TLayerInfo* info);
int32_t SetLayerState(Handle document, int32_t layer, int32_t on);

}  // namespace tavro
