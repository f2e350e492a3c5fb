/*
 * Records templates, places them by handle, manages their watermark marks, and places or describes
 * images from files and memory. Content drawn between the begin and end calls goes into the
 * template, so the two have to be paired before it is placed. Both ways of placing an image meet
 * in AddAndPlace, and both ways of describing one meet in DescribeImage, so files and buffers are
 * treated alike once their bytes are at hand.
 */
#include "engine/api/templates.h"

#include "engine/document/api/api_frame.h"
#include "engine/generate/placed_images.h"
#include "engine/generate/templates.h"
#include "engine/image/files/image_file.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// A null pointer gives an empty view whatever the length says. The view owns nothing, so the
// caller's buffer has to last as long as it is used.
std::string_view Bytes(const void* bytes, uint32_t length) {
    return {static_cast<const char*>(bytes), bytes ? length : 0};
}

// An unknown handle gives a default box instead of an error, and the width and height calls report
// the size of that.
Rect TemplateBox(const TTavroPdfDoc& doc, int32_t handle) {
    const TemplateRecord* record = FindTemplate(doc, handle);
    return record ? record->bbox : Rect{};
}

// Returns the image's number only if it was also placed, and 0 otherwise, which PlaceImageFile
// takes as its cue to report a message.
int32_t AddAndPlace(TTavroPdfDoc& doc, const Rect& box, std::string_view file) {
    const int32_t image = AddImage(doc, file);
    return PlaceImage(doc, image, box.x0, box.y0, box.Width(), box.Height()) ? image : 0;
}

int32_t DescribeImage(Handle document, std::string_view file, int32_t* width, int32_t* height, int32_t* bitsPerPixel,
                      int32_t* hasColor) {
    return ReadDocument(document, [&](const TTavroPdfDoc&) {
        ImageData image;
        if (!DescribeImageMemory(file, image)) return false;
        // Sizes are given as the image is seen: one stored as 4000 by 3000 that lies on its side
        // is reported as 3000 by 4000.
        if (image.LiesOnItsSide()) std::swap(image.width, image.height);
        // Each result is optional, and a null pointer skips it. When the image can't be described,
        // none of them is touched.
        if (width) *width = image.width;
        if (height) *height = image.height;
        // Bits of the whole pixel, not of one component: 8 bits with 3 components give 24, with 4
        // components 32.
        if (bitsPerPixel) *bitsPerPixel = image.bitsPerComponent * image.components;
        // One component counts as grey, any other number as colour.
        if (hasColor) *hasColor = image.components != 1;
        return true;
    });
}

}  // namespace

int32_t pdfBeginTemplate(Handle document, double width, double height) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return BeginTemplate(doc, width, height); });
}

int32_t pdfBeginGroupTemplate(Handle document, double width, double height) {
    // Differs from pdfBeginTemplate only in the group option; it is ended by the same
    // pdfEndTemplate.
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return BeginTemplate(doc, width, height, {.isGroup = true}); });
}

int32_t pdfEndTemplate(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return EndTemplate(doc); });
}

double pdfTemplateWidth(Handle document, int32_t handle) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) { return TemplateBox(doc, handle).Width(); });
}

double pdfTemplateHeight(Handle document, int32_t handle) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) { return TemplateBox(doc, handle).Height(); });
}

int32_t pdfPlaceTemplate(Handle document, int32_t handle, double x, double y, double width, double height) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return PlaceTemplate(doc, handle, x, y, width, height); });
}

int32_t pdfMarkWatermarkTemplate(Handle document, int32_t handle, const char* mark) {
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return MarkWatermarkTemplate(doc, handle, ByteArgument(mark)); });
}

std::vector<std::string> pdfGetWatermarks(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) { return WatermarksOf(doc, page); });
}

int32_t pdfRemoveWatermark(Handle document, int32_t page, const char* mark) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // A null mark goes on as no mark at all, which keeps it apart from a mark that is an empty
        // text.
        return RemoveWatermarks(doc, page, mark ? std::optional<std::string>(mark) : std::nullopt);
    });
}

int32_t PlaceImageFile(Handle document, double x, double y, double width, double height, const char16_t* path) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const std::string name = base::EncodeUtf8(WideArgument(path));
        const std::optional<std::string> file = base::ReadWholeFile(name);
        // The box is made of corners, so x 10 and width 100 give 10 to 110, and AddAndPlace takes
        // the width back out of it. A file that can't be read skips this step.
        const int32_t image = file ? AddAndPlace(doc, {x, y, x + width, y + height}, *file) : 0;
        // One message covers a file that can't be read, an image that can't be used and a
        // placement that fails. The name in it is in UTF-8.
        if (!image) doc.messages.ReportMessage(0, 0, "Cannot load image file: " + name);
        return image;
    });
}

int32_t PlaceImageBuffer(Handle document, double x, double y, double width, double height, const void* bytes,
                         uint32_t length) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        return AddAndPlace(doc, {x, y, x + width, y + height}, Bytes(bytes, length));
    });
}

int32_t GetImageFileInfo(Handle document, const char16_t* path, int32_t* width, int32_t* height, int32_t* bitsPerPixel,
                         int32_t* hasColor) {
    // The file is read before the document is entered. If that fails, the result is 0 and no
    // message is left, unlike in PlaceImageFile.
    const std::optional<std::string> file = base::ReadWholeFile(base::EncodeUtf8(WideArgument(path)));
    return file ? DescribeImage(document, *file, width, height, bitsPerPixel, hasColor) : 0;
}

// The unnamed number after the length is accepted but has no effect.
int32_t GetImageBufferInfo(Handle document, const void* bytes, uint32_t length, int32_t, int32_t* width,
                           int32_t* height, int32_t* bitsPerPixel, int32_t* hasColor) {
    return DescribeImage(document, Bytes(bytes, length), width, height, bitsPerPixel, hasColor);
}

}  // namespace tavro
