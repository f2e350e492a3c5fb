/*
 * Changes options through the preferences dialog and checks what is stored and what the reader
 * then does with it. Cancelled or senseless entries must not stick, and settings that can also be
 * changed elsewhere, such as the layout or the ruler's unit, must agree with the dialog.
 */
#include "app/shell/settings/preferences.h"
#include "app/rendering/document_view.h"
#include "app/shell/settings/settings.h"

#include "app/shell/package.h"
#include "platform/ui/window.h"
#include "reader/reader_test.h"

namespace rireriredor {
namespace {

using Preferring = ReaderTest;

TEST_F(Preferring, TakesEffect) {
    Run({"key Ctrl+K", "set Default zoom = 150 %", "set Layout = Single Page", "set Wheel lines = 7",
         "set Page display units = Inches", "set Author name = Ada", "press OK"});
    // After the restart the values can only come from the stored settings.
    Restart();
    Open(ThreePages());
    EXPECT_EQ(ShownZoomPercent(), 150);
    EXPECT_EQ(View().Mode(), LayoutMode::SinglePage);
    EXPECT_FALSE(ReadPreference("continuous"));
    EXPECT_EQ(PreferredUnit(), Unit::Inches);
    const POINT at = Reader::Point(1, 100, 750);
    ui_test::Wheel(Window(), at.x, at.y, -WHEEL_DELTA);
    // One notch scrolls 7 lines of 16 units each, 112 before scaling.
    EXPECT_EQ(ScrollY(), 7 * Scaled(16));

    Run({"command f-tool-rectangle", "page 1 drag 100 600 200 650", "key Ctrl+S"});
    // qpdf marks text strings in its JSON with "u:", so this finds the author in the saved file.
    EXPECT_NE(Judge({"qpdf", "--json", Path("document.pdf")}).find("u:Ada"), std::string::npos);

    // The File view's switches stand for the same two things.
    WritePreference("continuous", true);
    WritePreference("fitWidth", true);
    EXPECT_EQ(PreferredLayout(), LayoutMode::Continuous);
    // 0 stands for fitting the width, which takes the place of the 150 % chosen above.
    EXPECT_EQ(PreferredZoomPercent(), 0);
}

TEST_F(Preferring, KeepsNeitherWhatWasCancelledNorNonsense) {
    WriteSettingDword(u"DefaultZoom", 110);
    Run({"command f-prefs-dialog", "set Author name = Ada", "press Cancel"});
    EXPECT_EQ(ReadSettingString(u"Author", u"none"), u"none");
    Run({"command f-prefs-dialog", "set Wheel lines = 250", "press OK"});
    // The default of -1 tells a stored 0 from a missing value: OK replaced both 250 lines and the
    // zoom of 110 with 0.
    EXPECT_EQ(ReadSettingDword(u"WheelLines", -1), 0);
    EXPECT_EQ(ReadSettingDword(u"DefaultZoom", -1), 0);
    EXPECT_EQ(ReadSettingString(u"ocrLang", u""), u"eng");
}

TEST_F(Preferring, AUnitThatWasChosenOnTheRulersIsShownAndCanBeChanged) {
    Run({"command f-prefs-dialog", "set Page display units = Centimetres", "press OK"});
    WriteRulerUnit(static_cast<int32_t>(Unit::Inches));
    // OK without a change must keep the unit set on the rulers and not bring back Centimetres.
    Run({"command f-prefs-dialog", "press OK"});
    EXPECT_EQ(PreferredUnit(), Unit::Inches);
    Run({"command f-prefs-dialog", "set Page display units = Centimetres", "press OK"});
    EXPECT_EQ(PreferredUnit(), Unit::Centimetres);
}

}  // namespace
}  // namespace rireriredor
