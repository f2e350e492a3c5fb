/*
 * Builds the small PDF objects that records turn into: arrays of numbers and names, colours,
 * number formats and data streams. Colours travel as packed integers with red in the lowest byte,
 * and ColorComponents and PackedColor convert them to fractions and back.
 */
#include "engine/document/values/values.h"

#include "engine/cos/filters.h"

#include <charconv>

namespace tavro {
namespace {

// The number that the caller wrote: 0.1f is not to become 0.100000001490116.
double Widened(float value) {
    char text[32];
    double wide = 0;
    // to_chars gives the shortest digits that lead back to the same float, here "0.1", and these
    // are read again as a double.
    std::from_chars(text, std::to_chars(text, text + sizeof text, value).ptr, wide);
    return wide;
}

}  // namespace

IPtr<IPdfArray> MakeRealArray(std::initializer_list<double> values) {
    const IPtr<IPdfArray> array = NewPdfArray();
    for (const double value : values) array->Append(NewPdfReal(value));
    return array;
}

IPtr<IPdfArray> MakeRealArray(std::span<const float> values) {
    const IPtr<IPdfArray> array = NewPdfArray();
    for (const float value : values) array->Append(NewPdfReal(Widened(value)));
    return array;
}

IPtr<IPdfArray> MakeRectArray(const Rect& rect) {
    return MakeRealArray({rect.x0, rect.y0, rect.x1, rect.y1});
}

IPtr<IPdfArray> MakeColorArray(int32_t packed) {
    const std::vector<double> rgb = ColorComponents(packed);
    return MakeRealArray({rgb[0], rgb[1], rgb[2]});
}

std::vector<double> ColorComponents(int32_t packed) {
    // 0x000080FF gives 1, about 0.502 and 0.
    return {(packed & 0xFF) / 255.0, (packed >> 8 & 0xFF) / 255.0, (packed >> 16 & 0xFF) / 255.0};
}

std::optional<int32_t> PackedColor(std::vector<double> c) {
    if (c.size() == 1) c = {c[0], c[0], c[0]};
    // CMYK to RGB without a colour profile: {0, 1, 1, 0} becomes {1, 0, 0}, which packs to
    // 0x0000FF. Grey has three components by now and passes by.
    if (c.size() == 4) c = {(1 - c[0]) * (1 - c[3]), (1 - c[1]) * (1 - c[3]), (1 - c[2]) * (1 - c[3])};
    if (c.size() != 3) return {};
    int32_t color = 0;
    // Clamped first, so that no component spills into its neighbour's bits; adding 0.5 rounds, so
    // 0.5 becomes 128.
    for (size_t i = 0; i < 3; ++i) color |= static_cast<int32_t>(std::clamp(c[i], 0.0, 1.0) * 255 + 0.5) << (8 * i);
    return color;
}

IPtr<IPdfDict> BuildNumberFormat(const std::string& unit, double factor) {
    const IPtr<IPdfDict> format = NewPdfDict();
    format->Set("Type", NewPdfName("NumberFormat"));
    format->Set("U", NewPdfLitStr(unit));
    format->Set("C", NewPdfReal(factor));
    return format;
}

void SetNamed(const IPtr<IPdfDict>& dict, const char* key, std::span<const char* const> names, int32_t code) {
    // A negative code becomes a huge number in the cast, so one comparison rejects both ends.
    if (static_cast<size_t>(code) < names.size()) dict->Set(key, NewPdfName(names[static_cast<size_t>(code)]));
}

void SetIfGiven(const IPtr<IPdfDict>& dict, const char* key, const std::string& text) {
    if (!text.empty()) dict->Set(key, NewPdfLitStr(text));
}

IPtr<IPdfArray> MakeNameArray(std::span<const std::string> names) {
    const IPtr<IPdfArray> array = NewPdfArray();
    for (const std::string& name : names) array->Append(NewPdfName(name));
    return array;
}

IPtr<IPdfStreamObj> NewDataStream(std::string_view data, int32_t compression) {
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    std::string compressed;
    if (compression > 0 && !data.empty()) {
        stream->Set("Filter", NewPdfName("FlateDecode"));
        // `data` now views `compressed`, which is declared outside of this block because it has to
        // live until SetData has read it.
        data = compressed = DeflateBuffer(data, compression);
    }
    stream->SetData(data.data(), data.size());
    return stream;
}

}  // namespace tavro
