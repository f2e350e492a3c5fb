#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "app/annotwriters/stamps/stamp_spec.h"

// The ready-made stamps, and how the user's own are made.
namespace rireriredor::tools {

std::span<const StampSpec> StandardStamps();
int32_t StandardStampCount();
const StampSpec& StandardStampAt(int32_t index);  // the first one for an index that there is not

// The sections of the gallery. What lies behind the catalogue is the user's own.
enum class StampGroup { Dynamic, Standard, SignHere, Custom };
StampGroup StampGroupOf(int32_t index);
const char16_t* StampGroupName(StampGroup group);

StampSpec TextStampSpec(const std::u16string& text, bool dynamic);
StampSpec ImageStampSpec(const std::u16string& path, double width, double height);  // 144 and 96 for no size
// The stamp in another colour, with a darker border and a text that can be read on that colour.
StampSpec RecolorStampSpec(StampSpec spec, int32_t color);
float StampBorderWidth(const StampSpec& spec);  // its own, or that of its style

std::u16string DynamicStampText(int64_t secondsSince1970, const std::u16string& prefix);
std::u16string SecondLineNow(const StampSpec& spec, const std::u16string& author);  // empty unless it is dynamic

}  // namespace rireriredor::tools
