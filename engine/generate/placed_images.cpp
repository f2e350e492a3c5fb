/*
 * Turns image files into image objects of a document, draws them, and offers smaller versions for
 * saving. AddImage looks for the file among the document's images, then in a picture kept for the
 * whole process, and only then decodes it. Each image has a record with its object, its
 * orientation and the largest size it was drawn in. PlaceImage raises that size, and
 * DownsampleImages reads it later to tell how many pixels are needed, so it has to run after the
 * drawing is done.
 */
#include "engine/generate/placed_images.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <mutex>

#include "engine/document/layers.h"
#include "engine/document/new_objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/drawing_state.h"
#include "engine/document/records/output_records.h"
#include "engine/document/records/resource_records.h"
#include "engine/document/resources.h"
#include "engine/document/values/values.h"
#include "engine/generate/content_builder.h"
#include "engine/generate/graphics_states.h"
#include "engine/generate/image_encoding.h"
#include "engine/generate/page_resources.h"
#include "engine/image/files/image_file.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

// Leads, by the orientation less one, from the image as it is stored to how it is seen, both in the unit square.
constexpr Matrix kUpright[] = {{1, 0, 0, 1, 0, 0},   {-1, 0, 0, 1, 1, 0}, {-1, 0, 0, -1, 1, 1}, {1, 0, 0, -1, 0, 1},
                               {0, -1, -1, 0, 1, 1}, {0, -1, 1, 0, 0, 1}, {0, 1, 1, 0, 0, 0},   {0, 1, -1, 0, 1, 0}};

std::string_view BytesOf(const std::vector<uint8_t>& bytes) {
    // Only a view: the vector must outlive it and stay unchanged.
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Whether a JPEG file has any rows: only its header has been read so far, and it may end there.
bool ShowsAnything(std::string_view jpeg) {
    // Reading one row at reduced size is enough to tell. When the reader can't be opened, the
    // buffer is empty and the result false.
    const std::unique_ptr<base::JpegReader> reader = base::JpegReader::Open(jpeg, {.reduce = 8});
    std::vector<uint8_t> row(reader ? size_t{reader->width} * static_cast<size_t>(reader->components) : 0);
    return reader && reader->ReadRow(row.data());
}

IPtr<IPdfStreamObj> ImageObject(const ImageData& image, int32_t components, int32_t bits) {
    const IPtr<IPdfStreamObj> object = NewPdfStreamObj();
    object->Set("Type", NewPdfName("XObject"));
    object->Set("Subtype", NewPdfName("Image"));
    object->Set("Width", NewPdfInt(image.width));
    object->Set("Height", NewPdfInt(image.height));
    // Any count of components but 1 and 4 is described as RGB.
    object->Set("ColorSpace", NewPdfName(components == 1   ? "DeviceGray"
                                         : components == 4 ? "DeviceCMYK"
                                                           : "DeviceRGB"));
    object->Set("BitsPerComponent", NewPdfInt(bits));
    return object;
}

void SetOptions(TTavroPdfDoc& doc, const ImageOptions& options, const IPtr<IPdfDict>& image) {
    TieToOptionalContent(doc, image, options.optionalContent);
    if (options.interpolate) image->Set("Interpolate", NewPdfBool(true));
    SetNamed(image, "Intent", kRenderingIntents, options.renderingIntent);
    const IPtr<IPdfArray> key = NewPdfArray();
    // The limits go in as they come, a lowest and a highest for each component: an RGB image takes
    // six numbers.
    for (const int32_t limit : options.colorKey) key->Append(NewPdfInt(limit));
    if (key->Size()) image->Set("Mask", key);
    if (!options.decode.empty()) image->Set("Decode", MakeRealArray(options.decode));
}

uint32_t AddImageObjects(TTavroPdfDoc& doc, const ImageData& image, const ImageOptions& options) {
    const bool isJpeg = image.kind == 1;
    // A JPEG is stored as its file, hence the fixed 8 bits; other pixels keep the depth they were
    // read with.
    const IPtr<IPdfStreamObj> object = ImageObject(image, image.components, isJpeg ? 8 : image.bitsPerComponent);
    if (image.invertedCmyk) {
        const IPtr<IPdfArray> decode = NewPdfArray();
        // Gives 1 0 four times, one pair for each CMYK component, so that a stored 0 is read as
        // full ink and 255 as none.
        for (int i = 0; i < 8; ++i) decode->Append(NewPdfInt(i % 2 ? 0 : 1));
        object->Set("Decode", decode);
    }
    // Comes after the Decode for inverted CMYK, so a Decode among the options replaces that one.
    SetOptions(doc, options, object);
    // Many programs write an alpha channel that hides nothing, which would only slow other readers down.
    if (image.hasAlpha && std::ranges::any_of(image.alpha, [](uint8_t opacity) { return opacity != 255; })) {
        const IPtr<IPdfStreamObj> mask = NewDataStream(BytesOf(image.alpha), doc.output->compression);
        // The mask is described as a gray image of the same width and height, with one byte of
        // opacity for each pixel.
        SetEntries(mask, ImageObject(image, 1, 8));
        object->Set("SMask", AddIndirectObject(doc, mask));
    }
    if (isJpeg) {
        object->Set("Filter", NewPdfName("DCTDecode"));
        // The file's own bytes are the stream's data, without a second compression.
        object->SetData(image.pixels.data(), image.pixels.size());
    } else {
        EncodeImageStreamData(image, options.compression, doc.output->compression, doc.output->jpegQuality, object);
    }
    return doc.objects.Append(object);
}

int32_t AddLoadedImage(TTavroPdfDoc& doc, const ImageData& data, const ImageOptions& options) {
    // Tested before anything is appended, so a JPEG without rows leaves no object or record
    // behind.
    if (data.kind == 1 && !ShowsAnything(BytesOf(data.pixels))) return 0;
    ImageRecord record;
    record.object = static_cast<int32_t>(AddImageObjects(doc, data, options));
    record.orientation = data.orientation;
    doc.resources->images.push_back(record);
    return static_cast<int32_t>(doc.resources->images.size());
}

// Packing a large picture takes seconds, and it is wanted several times: to see whether it can be read, under the
// pointer, and on the page. So the last one is kept, whichever document had it.
class LastPicture {
  public:
    void Keep(const TTavroPdfDoc& doc, const ImageRecord& record) {
        const std::lock_guard guard(lock_);
        record_ = record;
        // Where the picture was drawn in this document says nothing about the next one, which
        // starts with no size.
        record_.placedWidth = record_.placedHeight = 0;
        image_ = AsStream(doc.objects.Get(static_cast<uint32_t>(record.object)));
        const IPtr<IPdfObj> mask = image_ ? image_->Get("SMask") : nullptr;
        // The reference has a meaning in this document only, so the mask's stream itself is kept.
        mask_ = mask ? AsStream(doc.objects.Get(static_cast<uint32_t>(RefObjNum(mask)))) : nullptr;
        compression_ = doc.output->compression;
    }

    // Adds the kept image to a document as a new one; 0 when it is of another file.
    int32_t AddTo(TTavroPdfDoc& doc, size_t fileHash, size_t fileSize) const {
        const std::lock_guard guard(lock_);
        const bool isSame = image_ && record_.fileHash == fileHash && record_.fileSize == fileSize;
        // The data was packed under the compression of the document it came from. Another setting
        // means it has to be packed anew.
        if (!isSame || compression_ != doc.output->compression) return 0;
        const IPtr<IPdfStreamObj> image = CopyOf(image_);
        // The SMask entry gets a number of this document's table. It's set on a copy, since the
        // kept stream belongs to another document's image as well and its entry must stay.
        if (mask_) image->Set("SMask", AddIndirectObject(doc, CopyOf(mask_)));
        doc.resources->images.push_back(record_);
        // The copied record still has the object number from the other document, which must be
        // replaced before anyone uses it.
        doc.resources->images.back().object = static_cast<int32_t>(doc.objects.Append(image));
        return static_cast<int32_t>(doc.resources->images.size());
    }

  private:
    static IPtr<IPdfStreamObj> CopyOf(const IPtr<IPdfStreamObj>& stream) {
        const IPtr<IPdfStreamObj> copy = NewPdfStreamObj();
        SetEntries(copy, stream);
        // The dictionary is separate but the data is shared, which spares a copy of a large
        // picture.
        copy->ShareDataOf(*stream);
        return copy;
    }

    // Mutable because AddTo is const and has to lock too: documents on different threads may reach
    // the one kept picture.
    mutable std::mutex lock_;
    ImageRecord record_;
    int32_t compression_ = 0;
    IPtr<IPdfStreamObj> image_, mask_;
};

LastPicture& TheLastPicture() {
    static LastPicture last;
    return last;
}

// The size of a picture in points, as it is seen. Cameras and screens write up to 96 dots an inch into any picture:
// that is no size. Nor is more than any scanner has.
Point PaperSize(const ImageData& image) {
    constexpr double kOfScreen = 96, kFinest = 12800, kLongSide = 841.89, kShortSide = 595.276;
    Point size{static_cast<double>(image.width), static_cast<double>(image.height)};
    // Both resolutions must be believable. A missing one, given as 0, fails the test as well. 2480
    // by 3508 pixels at 300 dots an inch become 595.2 by 841.92 points.
    if (std::min(image.dpiX, image.dpiY) > kOfScreen && std::max(image.dpiX, image.dpiY) <= kFinest) {
        size = {size.x * 72 / image.dpiX, size.y * 72 / image.dpiY};
    } else {
        // The smallest factor wins, so the picture is never larger than at 96 dots an inch or than
        // the sheet. 400 by 300 pixels take 0.75 and become 300 by 225 points; 4000 by 3000 take
        // 595.276 / 3000 and become about 793.7 by 595.3.
        const double scale =
            std::min({72 / kOfScreen, kLongSide / std::max(size.x, size.y), kShortSide / std::min(size.x, size.y)});
        size = {size.x * scale, size.y * scale};
    }
    // Swapped last, because the resolutions belong to the stored axes.
    return image.LiesOnItsSide() ? Point{size.y, size.x} : size;
}

// A fax or a scan in black and white, which takes less room with a bit for each pixel.
bool IsBilevel(const ImageData& image) {
    return image.kind == 0 && image.components == 1 && image.bitsPerComponent == 8 && !image.hasAlpha &&
           std::ranges::all_of(image.pixels, [](uint8_t gray) { return gray == 0 || gray == 255; });
}

}  // namespace

int32_t AddImage(TTavroPdfDoc& doc, std::string_view file, const ImageOptions& options) {
    // Records don't tell which options an image was added with, so only images without any are
    // shared.
    const bool isShared = options == ImageOptions();
    std::vector<ImageRecord>& images = doc.resources->images;
    const size_t hash = std::hash<std::string_view>()(file);
    const auto known = std::find_if(images.begin(), images.end(), [&](const ImageRecord& image) {
        return isShared && image.fileHash == hash && image.fileSize == file.size();
    });
    if (known != images.end()) return static_cast<int32_t>(known - images.begin()) + 1;
    if (const int32_t image = isShared ? TheLastPicture().AddTo(doc, hash, file.size()) : 0) return image;
    ImageData data;
    const int32_t image = LoadImageMemory(file, data) ? AddLoadedImage(doc, data, options) : 0;
    if (!image) return 0;
    // The record is the one that AddLoadedImage has just appended. A hash of 0 marks an image with
    // options, which a later plain call should not share.
    images.back().fileHash = isShared ? hash : 0;
    images.back().fileSize = file.size();
    // Must follow the two assignments above: AddTo compares the hash and size in the kept copy of
    // the record.
    if (isShared) TheLastPicture().Keep(doc, images.back());
    return image;
}

int32_t AddImagePages(TTavroPdfDoc& doc, std::string_view file, const TImagePageStep& goesOn) {
    const std::vector<int32_t> frames = PagesOfImageFile(file);
    int32_t count = 0;
    for (const int32_t frame : frames) {
        // Gets the number of pictures done so far and the total: for three pictures 0 of 3, 1 of 3
        // and 2 of 3.
        if (goesOn && !goesOn(count++, static_cast<int32_t>(frames.size()))) return 0;
        ImageData data;
        const bool isLoaded = LoadImageMemory(file, data, frame);
        ImageOptions options;
        if (IsBilevel(data)) options.compression = kImageBilevelFlate;
        const int32_t image = isLoaded ? AddLoadedImage(doc, data, options) : 0;
        if (!image || !AddPage(doc)) return 0;
        const Point size = PaperSize(data);
        SetPageWidth(doc, size.x);
        SetPageHeight(doc, size.y);
        const bool isPlaced = PlaceImage(doc, image, 0, 0, size.x, size.y);
        // The page is closed before the result is looked at, so it doesn't stay open after a
        // failure.
        CloseOpenPage(doc);
        if (!isPlaced) return 0;
        // Infinity replaces the width that PlaceImage has recorded, and no later placing can lower
        // it. That is how these pictures keep all their dots in DownsampleImages.
        doc.resources->images.back().placedWidth = HUGE_VAL;
    }
    return static_cast<int32_t>(frames.size());
}

bool PlaceImage(TTavroPdfDoc& doc, int32_t image, double x, double y, double width, double height) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    const int32_t index = image ? FindImage(doc, image) : -1;  // 0 is what a failed AddImage gives
    if (!target || index < 0) return false;
    ImageRecord& record = doc.resources->images[static_cast<size_t>(index)];
    // A template can be shown in any size.
    const Matrix& m = target->content.state.matrix;
    // For a template the final size isn't known, so it counts as infinite.
    const double unit = doc.drawing->openTemplates.empty() ? target->page.userUnit : HUGE_VAL;
    // The length of the transformed axis is what counts, so turning the content changes nothing:
    // with a = 0 and b = 2 a width of 100 still becomes 200 units.
    double seenWidth = std::abs(width) * std::hypot(m.a, m.b) * unit;
    double seenHeight = std::abs(height) * std::hypot(m.c, m.d) * unit;
    const Matrix& turn = kUpright[record.orientation - 1];
    // A zero here means a quarter turn, where the stored rows run along the seen height. An image
    // seen 300 wide and 200 high is then recorded as 200 by 300, to be compared with its stored
    // pixels.
    if (turn.a == 0) std::swap(seenWidth, seenHeight);
    // The largest placing decides: drawn 100 and then 400 points wide, the image needs the pixels
    // for 400.
    record.placedWidth = std::max(record.placedWidth, seenWidth);
    record.placedHeight = std::max(record.placedHeight, seenHeight);
    target->DrawXObjectMatrix(ResourceName(doc, target->page, "XObject", "Im", record.object), {0, 0, 1, 1},
                              target->BoxAt(x, y, width, height), turn);
    return true;
}

void DownsampleImages(const TTavroPdfDoc& doc, ObjectChanges& changes) {
    // There are 72 points to an inch. At a resolution of 144 that makes 2 dots a point, and an
    // image placed 200 points wide needs 400 pixels.
    const double dotsPerPoint = doc.output->imageResolution / 72.0;
    for (const ImageRecord& record : doc.resources->images) {
        const double width = record.placedWidth * dotsPerPoint, height = record.placedHeight * dotsPerPoint;
        const IPtr<IPdfStreamObj> image = AsStream(doc.objects.Get(static_cast<uint32_t>(record.object)));
        // Skips images that were never placed, whose size is 0. Written as a negation, the test
        // also catches NaN, which a resolution of 0 times an infinite size gives.
        if (!image || !(width > 0 && height > 0)) continue;
        if (const auto reduced = DownsampleJpegImage(image, width, height, doc.output->jpegQuality)) {
            // The document itself keeps the full image; the smaller one goes only into the
            // changes, under the same object number.
            changes[record.object] = reduced;
        }
    }
}

}  // namespace tavro
