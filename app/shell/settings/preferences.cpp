#include "app/shell/settings/preferences.h"

#include <string_view>

#include "app/shell/reading/navigation.h"
#include "app/shell/settings/settings.h"
#include "platform/base/text.h"

namespace rireriredor {

bool ReadPreference(const char* name) {
    const std::string_view text = name;
    return ReadSettingBool(base::DecodeUtf8(text), text == "restoreView" || text == "continuous");
}

void WritePreference(const char* name, bool value) {
    WriteSettingBool(base::DecodeUtf8(name), value);
    if (std::string_view(name) == "continuous") SetPageLayout(PreferredLayout());
}

LayoutMode PreferredLayout() {
    return ReadPreference("continuous") ? LayoutMode::Continuous : LayoutMode::SinglePage;
}

}  // namespace rireriredor
