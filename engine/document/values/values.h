#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/cos/object.h"

namespace tavro {

// Values that records are turned into over and over.

IPtr<IPdfArray> MakeRealArray(std::initializer_list<double> values);
IPtr<IPdfArray> MakeRealArray(std::span<const float> values);
IPtr<IPdfArray> MakeRectArray(const Rect& rect);
IPtr<IPdfArray> MakeColorArray(int32_t packed);  // 0x00BBGGRR
std::vector<double> ColorComponents(int32_t packed);
std::optional<int32_t> PackedColor(std::vector<double> components);  // grey, RGB or CMYK; nothing for anything else
// How a measured length is shown: `factor` leads to the unit.
IPtr<IPdfDict> BuildNumberFormat(const std::string& unit, double factor);

// How many records there are. A new one's handle is often the count with it.
template <class Records>
int32_t CountOf(const Records& records) {
    return static_cast<int32_t>(records.size());
}

// Sets the name that stands in a table for a code, and nothing for a code outside of it.
void SetNamed(const IPtr<IPdfDict>& dict, const char* key, std::span<const char* const> names, int32_t code);
// Sets a string, unless it is empty.
void SetIfGiven(const IPtr<IPdfDict>& dict, const char* key, const std::string& text);
IPtr<IPdfArray> MakeNameArray(std::span<const std::string> names);
// A stream with the data, compressed as DeflateBuffer takes `compression`; as it is for 0 or less, and when empty.
IPtr<IPdfStreamObj> NewDataStream(std::string_view data, int32_t compression);

}  // namespace tavro
