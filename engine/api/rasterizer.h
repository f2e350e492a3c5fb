#pragma once

#include <cstdint>

#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// A page stretched over a bitmap, for pictures of the program itself.
namespace tavro {

// Draws the open page, or the first one, at once.
Handle CreateRasterizer(Handle document, void** rows, void* pixels, uint32_t width, uint32_t height, int32_t stride,
                        int32_t pixelFormat);
void DeleteRasterizer(Handle* rasterizer);

// Draws on nothing in place of white paper: formats with alpha get colours multiplied by it, the others a black ground.
constexpr uint32_t kRasterTransparent = 0x800;

struct TRasterRenderInfo {
    int32_t structSize;  // 240
    uint32_t flags;      // kRasterTransparent, kRenderThinLines
    uint32_t scaleMode;  // up to 2: `pageToPixels` has the smaller scale in both directions
    int32_t reserved;
    int32_t left, top, right, bottom;  // the pixels to change; all when it is empty
    Matrix base;                       // applied to the page; one that can't be inverted counts as none
    Matrix pageToPixels;               // out
    int32_t reserved2[16];
    int32_t textBytes, xobjects;  // out: what the page's content shows
    int32_t reserved3;
    int32_t paths;
    int32_t reserved4[6];
    int32_t textBytesAgain;
    int32_t reserved5;
};
static_assert(sizeof(TRasterRenderInfo) == 240);
// Draws the page with this handle, else the open page, else the last one.
int32_t pdfRenderPage(Handle document, Handle page, Handle rasterizer, TRasterRenderInfo* info);

}  // namespace tavro
