#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/annotwriters/stamps/stamp_spec.h"

// What a stamp's annotation remembers of how it was drawn, so that it can be drawn in another colour or font when the
// file is opened again. The opacity is an entry of the annotation itself, and an image is never read a second time.
namespace rireriredor::tools {

struct StampRecord {
    StampSpec spec;
    std::u16string secondLine;
    friend bool operator==(const StampRecord&, const StampRecord&) = default;
};

std::u16string EncodeStampRecord(const StampRecord& record);
std::optional<StampRecord> DecodeStampRecord(std::u16string_view text);  // nothing for a damaged one

}  // namespace rireriredor::tools
