#include "engine/generate/placed_images.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/cos/filters.h"
#include "engine/document/resources.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/page_resources.h"
#include "engine/image/files/image_file.h"

namespace tavro {
namespace {

std::string_view BytesOf(const std::vector<uint8_t>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

IPtr<IPdfStreamObj> ImageObject(const ImageData& image, int32_t components, int32_t bits) {
    const IPtr<IPdfStreamObj> object = NewPdfStreamObj();
    object->Set("Type", NewPdfName("XObject"));
    object->Set("Subtype", NewPdfName("Image"));
    object->Set("Width", NewPdfInt(image.width));
    object->Set("Height", NewPdfInt(image.height));
    object->Set("ColorSpace", NewPdfName(components == 1   ? "DeviceGray"
                                         : components == 4 ? "DeviceCMYK"
                                                           : "DeviceRGB"));
    object->Set("BitsPerComponent", NewPdfInt(bits));
    return object;
}

void SetSamples(const IPtr<IPdfStreamObj>& object, const std::vector<uint8_t>& samples) {
    const std::string data = DeflateBuffer(BytesOf(samples), 6);
    object->Set("Filter", NewPdfName("FlateDecode"));
    object->SetData(data.data(), data.size());
}

uint32_t AddImageObjects(TTavroPdfDoc& doc, const ImageData& image) {
    const bool isJpeg = image.kind == 1;
    const IPtr<IPdfStreamObj> object = ImageObject(image, image.components, isJpeg ? 8 : image.bitsPerComponent);
    if (image.invertedCmyk) {
        const IPtr<IPdfArray> decode = NewPdfArray();
        for (int i = 0; i < 8; ++i) decode->Append(NewPdfInt(i % 2 ? 0 : 1));
        object->Set("Decode", decode);
    }
    if (image.hasAlpha) {
        const IPtr<IPdfStreamObj> mask = ImageObject(image, 1, 8);
        SetSamples(mask, image.alpha);
        object->Set("SMask", NewPdfRef(static_cast<int32_t>(doc.objects.Append(mask)), 0));
    }
    if (isJpeg) {
        object->Set("Filter", NewPdfName("DCTDecode"));
        object->SetData(image.pixels.data(), image.pixels.size());
    } else {
        SetSamples(object, image.pixels);
    }
    return doc.objects.Append(object);
}

}  // namespace

int32_t AddImage(TTavroPdfDoc& doc, std::string_view file) {
    std::vector<ImageRecord>& images = doc.resources.images;
    const size_t hash = std::hash<std::string_view>()(file);
    const auto known = std::find_if(images.begin(), images.end(), [&](const ImageRecord& image) {
        return image.fileHash == hash && image.fileSize == file.size();
    });
    if (known != images.end()) return static_cast<int32_t>(known - images.begin()) + 1;
    ImageData data;
    if (!LoadImageMemory(file, data)) return 0;
    ImageRecord record;
    record.object = static_cast<int32_t>(AddImageObjects(doc, data));
    record.width = static_cast<uint32_t>(data.width);
    record.height = static_cast<uint32_t>(data.height);
    record.fileHash = hash;
    record.fileSize = file.size();
    images.push_back(record);
    return static_cast<int32_t>(images.size());
}

bool PlaceImage(TTavroPdfDoc& doc, int32_t image, double x, double y, double width, double height) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    const int32_t index = image ? FindImage(doc, image) : -1;  // 0 is what a failed AddImage gives
    if (!target || index < 0) return false;
    ImageRecord& record = doc.resources.images[static_cast<size_t>(index)];
    record.placedWidth = std::max(record.placedWidth, std::abs(width));
    record.placedHeight = std::max(record.placedHeight, std::abs(height));
    target->DrawXObjectMatrix(ResourceName(doc, target->page, "XObject", "Im", record.object), {0, 0, 1, 1},
                              target->BoxAt(x, y, width, height));
    return true;
}

}  // namespace tavro
