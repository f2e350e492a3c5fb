/*
 * Reads a preference by its name, with true as the fallback for "restoreView" and "continuous"
 * only.
 */
#include "app/shell/preferences.h"

#include <string_view>

#include "app/shell/settings.h"
#include "platform/base/text.h"

namespace rireriredor {

bool ReadPreference(const char* name) {
    const std::string_view text = name;
    return ReadSettingBool(base::DecodeUtf8(text), text == "restoreView" || text == "continuous");
}

}  // namespace rireriredor
