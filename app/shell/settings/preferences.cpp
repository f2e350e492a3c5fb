/*
 * Maps the preferences to stored settings and reads them anew at each call, so that a change
 * counts from the next read on. Some have no setting of their own or share one: "fitWidth" is a
 * zoom of 0, the layout is kept under two names, and the unit under two, of which the rulers'
 * wins. What is out of range is replaced on reading.
 */
#include "app/shell/settings/preferences.h"

#include <algorithm>
#include <string_view>

#include "app/shell/navigation/navigation.h"
#include "app/shell/settings/settings.h"
#include "platform/base/text.h"
#include "platform/base/user.h"

namespace rireriredor {
namespace {

constexpr char16_t kRulerUnitSetting[] = u"view.rulerUnit";

}  // namespace

bool ReadPreference(const char* name) {
    const std::string_view text = name;
    if (text == "fitWidth") return !PreferredZoomPercent();
    // Single page in DefaultLayout overrules "continuous"; otherwise that setting decides, and a
    // missing one means yes.
    if (text == "continuous" && ReadSettingBool(u"DefaultLayout", false)) return false;
    return ReadSettingBool(base::DecodeUtf8(text), text == "restoreView" || text == "continuous");
}

void WritePreference(const char* name, bool value) {
    if (std::string_view(name) == "fitWidth") return WritePreferredZoomPercent(value ? 0 : 100);
    WriteSettingBool(base::DecodeUtf8(name), value);
    if (std::string_view(name) != "continuous") return;
    WriteSettingBool(u"DefaultLayout", !value);
    // Comes after both writes, because PreferredLayout reads the two settings back.
    SetPageLayout(PreferredLayout());
}

LayoutMode PreferredLayout() {
    return ReadPreference("continuous") ? LayoutMode::Continuous : LayoutMode::SinglePage;
}

int32_t PreferredZoomPercent() {
    return std::max(ReadSettingDword(u"DefaultZoom", 0), 0);
}

void WritePreferredZoomPercent(int32_t percent) {
    WriteSettingDword(u"DefaultZoom", percent);
}

int32_t PreferredWheelLines() {
    const int32_t lines = ReadSettingDword(u"WheelLines", 0);
    return lines > 0 && lines <= kMostWheelLines ? lines : 0;
}

Unit PreferredUnit() {
    // Stands for a missing setting, since 0 is a unit. A stored 7 is clamped to 2, Inches.
    constexpr int32_t kNone = INT32_MIN;
    const int32_t ofRulers = ReadSettingDword(kRulerUnitSetting, kNone);
    if (ofRulers != kNone) return static_cast<Unit>(std::clamp(ofRulers, 0, kRulerUnits - 1));
    const auto unit = static_cast<Unit>(ReadSettingDword(u"Units", 0));
    return unit >= Unit::Points && unit <= Unit::Centimetres ? unit : Unit::Points;
}

void WritePreferredUnit(Unit unit) {
    // PreferredUnit looks at the rulers' setting first, so if it stayed, the unit written below
    // would have no effect.
    SettingsGroup().Delete(kRulerUnitSetting);
    WriteSettingDword(u"Units", static_cast<int32_t>(unit));
}

void WriteRulerUnit(int32_t unit) {
    WriteSettingDword(kRulerUnitSetting, unit < kRulerUnits ? unit : 0);
}

std::u16string AuthorName() {
    const std::u16string name = ReadSettingString(kAuthorSetting, u"");
    if (!name.empty()) return name;
    static const std::u16string login = base::DecodeUtf8(base::FullUserName());
    return login.empty() ? u"RirerIredor" : login;
}

int HitReach(int pixels) {
    return IsTouchMode() ? 2 * pixels : pixels;
}

}  // namespace rireriredor
