/*
 * Makes and reads names that consist of a tool's tag, a number for this run and a count. The run's
 * number is drawn once and then reused, and its fixed width is what KindOfName goes by.
 */
#include "app/annotwriters/document/shape_names.h"

#include <charconv>

#include "platform/base/numbers.h"
#include "platform/base/system.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

constexpr size_t kRunDigits = 8;
constexpr char16_t kSecondPart = u'+';

const std::u16string& ThisRun() {
    static const std::u16string run = [] {
        uint32_t number = 0;
        if (!base::RandomBytes(&number, sizeof number)) number = static_cast<uint32_t>(base::MonotonicMilliseconds());
        char digits[kRunDigits];
        // The added bit keeps the first hex digit from being 0, so eight digits are written: 0xabc
        // becomes 10000abc.
        std::to_chars(digits, digits + kRunDigits, number | 0x10000000, 16);
        return u'-' + base::DecodeUtf8({digits, kRunDigits}) + u'-';
    }();
    return run;
}

}  // namespace

std::u16string NewShapeName(ToolKind kind) {
    static int64_t count = 0;
    return std::u16string(ToolKindTag(kind)) + ThisRun() + base::IntToWide(++count);
}

std::u16string SecondPartName(const std::u16string& name) {
    return name + kSecondPart;
}

std::optional<ToolKind> KindOfName(std::u16string_view name) {
    const size_t run = name.find(u'-');
    // In "FsCross-1f3a9c02-7" the dashes stand at 7 and 16, which is 7 + 8 + 1. A run of another
    // length fails.
    if (run == name.npos || name.rfind(u'-') != run + kRunDigits + 1 || name.back() == kSecondPart) return std::nullopt;
    const ToolKind kind = ToolKindOfTag(name.substr(0, run));
    return ShapeTypeOfKind(kind) == ShapeType::None ? std::nullopt : std::optional(kind);
}

}  // namespace rireriredor::tools
