#include "app/reading_aids/view_settings.h"

#include <algorithm>

#include "app/shell/settings/settings.h"

namespace rireriredor::reading_aids {

Setting::Setting(const char16_t* name, int32_t otherwise, int32_t highest)
    : name_(name), value_(ReadSettingDword(name, otherwise)) {
    value_ = highest == 1 ? value_ != 0 : std::clamp(value_, 0, highest);
}

void Setting::Set(int32_t value) {
    WriteSettingDword(name_, value_ = value);
}

}  // namespace rireriredor::reading_aids
