#include "engine/document/values/values.h"

#include <charconv>

namespace tavro {
namespace {

// The number that the caller wrote: 0.1f is not to become 0.100000001490116.
double Widened(float value) {
    char text[32];
    double wide = 0;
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
    return MakeRealArray({(packed & 0xFF) / 255.0, (packed >> 8 & 0xFF) / 255.0, (packed >> 16 & 0xFF) / 255.0});
}

IPtr<IPdfDict> BuildNumberFormat(const std::string& unit, double factor) {
    const IPtr<IPdfDict> format = NewPdfDict();
    format->Set("Type", NewPdfName("NumberFormat"));
    format->Set("U", NewPdfLitStr(unit));
    format->Set("C", NewPdfReal(factor));
    return format;
}

IPtr<IPdfDict> CopyOfDict(const IPtr<IPdfDict>& dict) {
    const IPtr<IPdfDict> copy = NewPdfDict();
    SetEntries(copy, dict);
    return copy;
}

void SetEntries(const IPtr<IPdfDict>& dict, const IPtr<IPdfDict>& entries) {
    for (uint32_t i = 0; entries && i < entries->Count(); ++i) dict->Set(entries->KeyAt(i), entries->ValueAt(i));
}

}  // namespace tavro
