#include "app/annotwriters/stamps/stamp_record.h"

#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/text_fields.h"

namespace rireriredor::tools {
namespace {

// Files hold the fields in this order, each number with a blank behind it. Then come the font's name and the second
// line, each with a line feed behind it, and the text.
template <class Spec, class Visit>
void ForEachNumber(Spec& spec, const Visit& visit) {
    const auto all = [&](auto&... field) { (visit(field), ...); };
    all(spec.style, spec.fillColor, spec.borderColor, spec.textColor, spec.icon, spec.width, spec.height,
        spec.stampNameIndex, spec.dynamic, spec.lineWidth, spec.dashStyle, spec.fontSize, spec.bold, spec.italic,
        spec.outlineText);
}

}  // namespace

std::u16string EncodeStampRecord(const StampRecord& record) {
    std::string numbers;
    ForEachNumber(record.spec, [&](auto field) { numbers += base::FormatShortest(static_cast<double>(field)) + ' '; });
    return base::DecodeUtf8(numbers) + record.spec.fontName + u'\n' + record.secondLine + u'\n' + record.spec.text;
}

std::optional<StampRecord> DecodeStampRecord(std::u16string_view text) {
    constexpr double kLargest = 0xFFFFFF;
    StampRecord record;
    bool isSound = true;
    ForEachNumber(record.spec, [&]<class Field>(Field& field) {
        const std::optional<double> number = base::ParseReal(base::EncodeUtf8(base::TakeUpTo(text, u" ")));
        isSound = isSound && number && std::abs(*number) <= kLargest;
        if (isSound) field = static_cast<Field>(*number);
    });
    record.spec.fontName = base::TakeUpTo(text, u"\n");
    record.secondLine = base::TakeUpTo(text, u"\n");
    record.spec.text = text;
    const StampSpec& spec = record.spec;
    isSound = isSound && spec.style >= StampStyle::Dynamic && spec.style <= StampStyle::Image && spec.width > 0 &&
              spec.height > 0;
    return isSound ? std::optional(std::move(record)) : std::nullopt;
}

}  // namespace rireriredor::tools
