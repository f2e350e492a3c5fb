/*
 * Turns the stream of an image into a description of its samples and a source of rows.
 * ReadImageSamples first tries to unpack a plain deflated picture row by row; if that is declined,
 * it runs the general filters, and the codec they leave over decides which reader goes on. The
 * reader that takes the picture fills in size, components and bits, and leaves the data in `text`,
 * `bytes`, `jpeg` or `inflated`. NextRow then serves rows from whichever is set, so it must not be
 * called before a reader has succeeded: the length of a row follows from the description.
 */
#include "engine/image/image_samples.h"

#include <algorithm>
#include <bit>
#include <span>
#include <utility>

#include "engine/image/coding/ccitt_fax.h"
#include "engine/image/color/color_space_kinds.h"
#include "engine/image/jbig2/jbig2.h"
#include "engine/image/jpx/jpx_decoder.h"

namespace tavro {
namespace {

// Takes the dictionary at its word, with 8 bits where it says nothing. Bits such as 3 or 32 are
// refused. `samples` is filled in even then, which does no harm because the reader that runs next
// writes over it.
bool DescribePlainSamples(const ImageHeader& header, ImageSamples& samples) {
    samples.bits = samples.depth = header.bits ? header.bits : 8;
    samples.components = header.components;
    samples.width = samples.fullWidth = header.width;
    samples.height = samples.fullHeight = header.height;
    return std::has_single_bit(static_cast<unsigned>(samples.bits)) && samples.bits <= 16;
}

bool ReadPlainSamples(std::string data, const ImageHeader& header, ImageSamples& samples) {
    if (!DescribePlainSamples(header, samples)) return false;
    if (samples.components == 0) {
        // Without a colour space the amount of data tells.
        const uint64_t plane = (uint64_t{header.width} * static_cast<uint64_t>(samples.bits) + 7) / 8 * header.height;
        // At 10 by 10 pixels of 8 bits a plane is 100 bytes: 400 bytes or more give 4 components,
        // 300 to 399 give 3, anything less gives 1. Surplus bytes at the end therefore do not
        // change the result unless they fill a whole plane.
        samples.components = data.size() >= 4 * plane ? 4 : data.size() >= 3 * plane ? 3 : 1;
    }
    // Moved before the checks, which look at `text`. A row may be up to twice as long as all the
    // data, or 64 KiB if that is more, so a small picture that was cut short still shows.
    samples.text = std::move(data);
    // A few bytes can claim rows of any length.
    return !samples.text.empty() && samples.RowBytes() <= std::max<uint64_t>(2 * samples.text.size(), 1 << 16);
}

// The value of a key that may also stand as an array of one.
IPtr<IPdfObj> SingleValue(const ObjectSource& source, const IPtr<IPdfDict>& dict, const char* key) {
    const IPtr<IPdfObj> value = source.ResolveKey(dict, key);
    const IPtr<IPdfArray> array = AsArray(value);
    // The element is resolved too, as it may be a reference. A longer array comes back as it is,
    // and the caller has to look out for it.
    return array && array->Size() == 1 ? source.Resolve(array->Get(0)) : value;
}

// The usual picture: deflated and nothing else, with a predictor whose rows are the picture's. All else, and data that
// does not begin as it should, is left to the general filters.
bool OpenInflatedSamples(const ObjectSource& source, const IPtr<IPdfStreamObj>& image, const ImageHeader& header,
                         ImageSamples& samples) {
    // In bytes. It also keeps the row length within an int, which the layout below needs.
    constexpr uint64_t kLongestRow = 1 << 20;
    const IPtr<IPdfObj> parameters = SingleValue(source, image, "DecodeParms");
    if (GetNameStr(SingleValue(source, image, "Filter")) != "FlateDecode" || AsArray(parameters) || image->Has("DP"))
        return false;
    // Without a colour space the components are 0 and so is the row length. Such a picture goes to
    // ReadPlainSamples, which can count all of its data.
    if (!DescribePlainSamples(header, samples) || samples.RowBytes() == 0 || samples.RowBytes() > kLongestRow)
        return false;

    // The limits keep the products below within 64 bits, whatever the file says.
    const auto number = [&](const char* key, int usual) {
        return static_cast<int>(std::clamp<int64_t>(source.IntKey(AsDict(parameters), key, usual), 1, 1 << 24));
    };
    // Without a predictor only the length of a row matters, so its bytes pass for columns of one
    // 8-bit colour.
    InflatedRows::Layout layout{number("Predictor", 1), static_cast<int>(samples.RowBytes()), 1, 8, header.height};
    if (layout.predictor > 1) {
        layout = {layout.predictor, number("Columns", 1), number("Colors", 1), number("BitsPerComponent", 8),
                  header.height};
        const int64_t pixelBits = int64_t{layout.colors} * layout.bits;
        // The predictor's rows must be as long as the picture's. 100 pixels of 3 colours with 8
        // bits make (100 * 24 + 7) / 8 = 300 bytes on both sides; if Columns is absent it counts
        // as 1, which makes 3 bytes, and the general filters take over.
        if (pixelBits > 512 || static_cast<uint64_t>(layout.columns * pixelBits + 7) / 8 != samples.RowBytes())
            return false;
    }
    // InflatedRows keeps only views of the packed bytes, so they are stored in `samples` next to
    // it.
    samples.packed = StreamBytes(image);
    auto rows = std::make_unique<InflatedRows>(std::vector{samples.packed.View()});
    rows->Start(layout);
    // This unpacks the first batch, so data that is broken from the start is noticed while the
    // general filters can still be tried. `inflated` is set only after that, because NextRow
    // prefers it to all other sources.
    if (rows->AtEnd()) return false;
    samples.inflated = std::move(rows);
    return true;
}

bool DecodeDctWithGdiplus(std::string data, const IPtr<IPdfDict>& parameters, const ObjectSource& source,
                          const ImageHeader& header, ImageSamples& samples) {
    // Stored before the reader is opened, since the reader goes on reading from `text` while
    // NextRow asks for rows.
    samples.text = std::move(data);
    // The reduction is rounded down to a power of two, at most 8: 7 becomes 4 and 20 becomes 8.
    // Indexed pictures stay at full size because a mean of two palette indexes is not a colour
    // between them. A ColorTransform that is absent is passed on as -1.
    samples.jpeg = base::JpegReader::Open(
        samples.text,
        {.colourTransform =
             static_cast<int>(std::clamp<int64_t>(source.IntKey(parameters, "ColorTransform", -1), -1, 1)),
         .reduce = header.isIndexed ? 1 : static_cast<int>(std::bit_floor(std::clamp(header.reduce, 1u, 8u))),
         .width = header.width,
         .height = header.height});
    if (!samples.jpeg) return false;
    // From here on the sizes of the JPEG itself count, not those of the dictionary.
    samples.fullWidth = samples.jpeg->fullWidth;
    samples.fullHeight = samples.jpeg->fullHeight;
    samples.width = samples.jpeg->width;
    samples.height = samples.jpeg->height;
    samples.components = samples.jpeg->components;
    samples.bits = samples.depth = 8;
    return true;
}

std::shared_ptr<const ColorSpace> OwnColors(const JpxPicture& picture) {
    const std::shared_ptr<const ColorSpace> profile =
        picture.isLab ? NewLabSpace(kD50, {-85, 85, -75, 125}) : NewIccSpace(picture.profile);
    // A profile that cannot be read or has another number of components than the picture, say 3
    // for a grey one, gives way to the device space with the right number.
    return profile && profile->ColorSpaceComponents() == picture.components ? profile
                                                                            : ColorSpace::Device(picture.components);
}

bool ReadJpxSamples(const std::string& data, const ImageHeader& header, ImageSamples& samples) {
    JpxPicture picture;
    if (!DecodeJpx(data,
                   {header.reduce, header.isIndexed, 0, header.components, uint64_t{header.width} * header.height},
                   picture))
        return false;
    samples.fullWidth = picture.fullWidth;
    samples.fullHeight = picture.fullHeight;
    samples.width = picture.width;
    samples.height = picture.height;
    samples.components = picture.components;
    samples.bits = picture.bits;
    // Indexes count with the bits they have in the file: 4-bit indexes have depth 4 even if they
    // arrive in 8-bit samples. Other samples use all their bits.
    samples.depth = header.isIndexed ? std::min(picture.fileBits, 8) : picture.bits;
    samples.ownColors = OwnColors(picture);
    samples.alpha = std::move(picture.alpha);
    samples.isPremultiplied = picture.isPremultiplied;
    samples.bytes = std::move(picture.samples);
    return true;
}

// Both codecs for black and white give 1 for black, where a PDF expects 0.
void KeepBits(std::vector<uint8_t> bits, bool blackIs1, const ImageHeader& header, uint32_t columns,
              ImageSamples& samples) {
    // With BlackIs1 the codec's bits already stand as the PDF wants them.
    samples.isInverted = !blackIs1;
    samples.width = samples.fullWidth = std::min(header.width, columns);
    samples.height = samples.fullHeight = header.height;
    // The rows are as long as the codec wrote them, not as the picture is wide. For a picture of
    // 1000 pixels in a fax of 1728 columns that is 216 bytes; the 125 that follow from the width
    // would make each row start inside the one before.
    samples.rowBytes = (uint64_t{columns} + 7) / 8;
    samples.components = samples.bits = samples.depth = 1;
    samples.bytes = std::move(bits);
}

bool ReadFaxSamples(const std::string& data, const IPtr<IPdfDict>& parameters, const ObjectSource& source,
                    const ImageHeader& header, ImageSamples& samples) {
    CcittFaxParameters fax;
    // Only the sign of K chooses the coding.
    fax.k = static_cast<int>(std::clamp<int64_t>(source.IntKey(parameters, "K", 0), -1, 1));
    // The usual width of a fax cannot be meant for a picture that is wider.
    const int64_t columns = source.IntKey(parameters, "Columns", std::max(1728u, header.width));
    // If Columns is absent, a picture 1000 wide gets 1728 and one 2480 wide gets 2480. A value
    // that is not positive or does not fit falls back to the width of the picture.
    fax.columns = columns > 0 && columns <= INT32_MAX ? static_cast<uint32_t>(columns) : header.width;
    fax.rows = header.height;
    fax.encodedByteAlign = GetBoolOr(source.ResolveKey(parameters, "EncodedByteAlign"), false);
    std::vector<uint8_t> bits;
    if (!DecodeCcittFax(data, fax, bits)) return false;
    const bool blackIs1 = GetBoolOr(source.ResolveKey(parameters, "BlackIs1"), false);
    KeepBits(std::move(bits), blackIs1, header, fax.columns, samples);
    return true;
}

bool ReadJbig2Samples(const std::string& data, const IPtr<IPdfDict>& parameters, const ObjectSource& source,
                      const ImageHeader& header, ImageSamples& samples) {
    const IPtr<IPdfObj> shared = source.ResolveKey(parameters, "JBIG2Globals");
    std::vector<uint8_t> bits;
    // The string of the globals is a temporary that lives until the call returns, which is long
    // enough as only `bits` is kept.
    if (!DecodeJbig2(data, shared ? source.GetDecodedStream(shared) : "", header.width, header.height, bits))
        return false;
    // JBIG2 has no BlackIs1, so the bits always have to be turned round.
    KeepBits(std::move(bits), false, header, header.width, samples);
    return true;
}

}  // namespace

const uint8_t* ImageSamples::NextRow() {
    // The order matters: with `jpeg` set, `text` holds coded data and must not be handed out as
    // samples.
    if (inflated) return inflated->Next();
    const uint64_t size = RowBytes();
    if (jpeg) {
        row_.resize(size);
        return jpeg->ReadRow(row_.data()) ? row_.data() : nullptr;
    }
    const std::span<const uint8_t> data = text.empty()
                                              ? std::span(std::as_const(bytes))
                                              : std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size());
    if (position_ >= data.size()) return nullptr;
    // `position_` moves on by a whole row even if less is left; the check above then ends the
    // picture at the next call.
    const std::span<const uint8_t> rest = data.subspan(std::exchange(position_, position_ + size));
    // Whole rows are handed out in place, and only a short one is copied. With 250 bytes and rows
    // of 100, two come straight from the data, the third is 50 bytes and 50 zeros, and then comes
    // null.
    if (rest.size() >= size) return rest.data();
    row_.assign(rest.begin(), rest.end());
    row_.resize(size);
    return row_.data();
}

bool ReadImageSamples(const ObjectSource& source, const IPtr<IPdfStreamObj>& image, const ImageHeader& header,
                      ImageSamples& samples) {
    if (OpenInflatedSamples(source, image, header, samples)) return true;
    ImageCodec codec;
    std::string data = source.GetDecodedStream(image, codec);
    // No name means that the filters have undone everything and the data is samples already.
    if (codec.name.empty()) return ReadPlainSamples(std::move(data), header, samples);
    if (codec.name == "DCTDecode")
        return DecodeDctWithGdiplus(std::move(data), codec.parameters, source, header, samples);
    if (codec.name == "JPXDecode") return ReadJpxSamples(data, header, samples);
    if (codec.name == "CCITTFaxDecode") return ReadFaxSamples(data, codec.parameters, source, header, samples);
    if (codec.name == "JBIG2Decode") return ReadJbig2Samples(data, codec.parameters, source, header, samples);
    return false;
}

}  // namespace tavro
