/*
 * Shows the preferences in a dialog and, if the user confirms it, writes them and lays the window
 * out again. A Values object is filled from the settings when it is made, its fields are handed to
 * the controls, and Store takes the result from it after the dialog has run. Nothing is written
 * when the user cancels.
 */
#include "app/shell/settings/preferences_dialog.h"

#include <algorithm>
#include <array>

#include "app/shell/dialogs/dialog.h"
#include "app/shell/services/pages.h"
#include "app/shell/settings/lost_settings.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/settings.h"
#include "app/shell/window/bands.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/settings.h"

namespace rireriredor {
namespace {

// A choice is kept as its position in this list, and ZoomTexts has the same order. The 0, which is
// Fit Width, has to stay first: IndexOfZoom falls back to it.
constexpr std::array kZooms = {0, 50, 75, 100, 125, 150, 200, 300, 400};

enum Id { kZoom = 2001, kLayout, kRestore, kAuthor, kServer, kLanguage, kWheel, kUnits, kPointer };

// 125 gives 4. A percentage that isn't in the list, such as 110, gives 0 and so shows as Fit
// Width.
int IndexOfZoom(int32_t percent) {
    const auto* zoom = std::ranges::find(kZooms, percent);
    return zoom == kZooms.end() ? 0 : static_cast<int>(zoom - kZooms.begin());
}

Dialog::Texts ZoomTexts() {
    Dialog::Texts texts;
    for (const int zoom : kZooms) texts.push_back(zoom ? base::DecodeUtf8(base::FormatInt(zoom) + " %") : u"Fit Width");
    return texts;
}

// The preferences as the controls show them.
struct Values {
    // The choices are int, not bool or an enum, because they are positions in their lists: for the
    // layout 0 is Continuous and 1 is Single Page.
    int zoom = IndexOfZoom(PreferredZoomPercent());
    int singlePage = PreferredLayout() == LayoutMode::SinglePage;
    bool restoreSession = ReadSettingBool(kRestoreSessionSetting, false);
    // Read directly rather than by AuthorName, so that a name which was never set shows as empty
    // and the login name isn't stored as the user's choice.
    std::u16string author = ReadSettingString(kAuthorSetting, u"");
    std::u16string server = ReadSettingString(kTimeStampServerSetting, u"");
    std::u16string language = ReadSettingString(kOcrLanguageSetting, kUsualOcrLanguage);
    std::u16string wheelLines = base::IntToWide(PreferredWheelLines());
    int unit = static_cast<int>(PreferredUnit());
    int touch = IsTouchMode();
};

void Store(const Values& values) {
    // A negative position counts as the first entry and can't index outside the array.
    WritePreferredZoomPercent(kZooms[static_cast<size_t>(std::max(values.zoom, 0))]);
    // Writing "continuous" also applies the layout to the view, so it is done only if the choice
    // differs. With continuous stored and Single Page chosen, both sides are true and false is
    // written.
    if (ReadPreference("continuous") == (values.singlePage > 0)) WritePreference("continuous", values.singlePage <= 0);
    WriteSettingDword(u"DefaultLayout", values.singlePage > 0);
    WriteSettingBool(kRestoreSessionSetting, values.restoreSession);
    WriteSettingString(kAuthorSetting, values.author);
    WriteSettingString(kTimeStampServerSetting, values.server);
    WriteSettingString(kOcrLanguageSetting, values.language);
    // What isn't a number, or is above the limit, such as 250, is stored as 0, which leaves the
    // lines to the desktop.
    const int64_t lines = base::ParseInteger(base::EncodeUtf8(values.wheelLines)).value_or(0);
    WriteSettingDword(u"WheelLines", lines >= 0 && lines <= kMostWheelLines ? static_cast<int32_t>(lines) : 0);
    WritePreferredUnit(static_cast<Unit>(values.unit));
    WriteMouseMode(values.touch > 0);
}

}  // namespace

bool PreferencesDialog() {
    Values values;
    Dialog dialog(u"Preferences");
    dialog.BeginGroup(u"Documents");
    dialog.Choice(u"Default zoom:", ZoomTexts(), values.zoom).Id(kZoom);
    dialog.Choice(u"Layout:", {u"Continuous", u"Single Page"}, values.singlePage).Id(kLayout).Beside();
    dialog.Check(u"Restore the last session's tabs when RirerIredor starts", values.restoreSession).Id(kRestore);
    dialog.BeginGroup(u"Comments, signing, OCR");
    dialog.Text(u"Author name:", values.author).Id(kAuthor);
    dialog.Text(u"Time-stamp server URL:", values.server).Id(kServer);
    dialog.Text(u"OCR language (tesseract):", pages::RecognisedLanguages(), values.language).Id(kLanguage);
    dialog.BeginGroup(u"Display and input");
    dialog.Choice(u"Page display units:", {std::begin(kUnitNames), std::end(kUnitNames)}, values.unit).Id(kUnits);
    dialog.Text(u"Wheel lines:", values.wheelLines).Id(kWheel).Digits().Width(60).Beside();
    dialog.Choice(u"Pointer:", {u"Mouse mode", u"Touch mode (larger hit targets)"}, values.touch).Id(kPointer);
    dialog.EndGroup();
    // Saving here is a test: the note tells before the user changes anything whether the settings
    // can be kept.
    dialog.Note((desktop::SaveSettings() ? u"Stored per user under " : u"Not kept for the next time; can't write ") +
                base::DecodeUtf8(base::ConfigFolder()) + u".");
    if (!dialog.Run()) return false;
    Store(values);
    // The new values are in the settings by now, so this saves them again if needed, and the
    // layout below goes by them.
    WarnOfLostSettings();
    Relayout();
    InvalidateWindow();
    return true;
}

}  // namespace rireriredor
