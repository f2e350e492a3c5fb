#pragma once

#include <string>

#include "app/rendering/layout_mode.h"

namespace rireriredor {

// What the File view offers: "restoreView" opens documents where they were left, "continuous" shows pages one below the
// other, "fitWidth" fits new documents to the whole width, "multiInstance" gives every start of the program a window of
// its own, "smooth" scrolls smoothly.
bool ReadPreference(const char* name);
void WritePreference(const char* name, bool value);  // and applies it

// What the Preferences dialog offers. Its layout is "continuous" under another name, and without a zoom it is
// "fitWidth".
LayoutMode PreferredLayout();
int32_t PreferredZoomPercent();  // for a document that is opened for the first time; 0 fits it to the width
void WritePreferredZoomPercent(int32_t percent);
constexpr int32_t kMostWheelLines = 100;
int32_t PreferredWheelLines();  // 0: as the desktop says
enum class Unit : int32_t { Points, Millimetres, Inches, Centimetres };
inline constexpr const char16_t* kUnitNames[] = {u"Points", u"Millimetres", u"Inches", u"Centimetres"};
constexpr int32_t kRulerUnits = 3;  // that the rulers offer themselves
// The unit that was chosen last, on the rulers or in the preferences.
Unit PreferredUnit();
void WriteRulerUnit(int32_t unit);
void WritePreferredUnit(Unit unit);
std::u16string AuthorName();  // signs all that the user adds: the one that was set, or else that of the login
// Settings that packages read as well.
inline constexpr char16_t kAuthorSetting[] = u"Author", kTimeStampServerSetting[] = u"TsaUrl",
                          kRestoreSessionSetting[] = u"RestoreSession";
inline constexpr char16_t kOcrLanguageSetting[] = u"ocrLang", kUsualOcrLanguage[] = u"eng";
int HitReach(int pixels);  // how near the pointer has to come to something small: twice as far in touch mode

}  // namespace rireriredor
