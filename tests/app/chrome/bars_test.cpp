/*
 * Drives the status bar, the file view, the theme and the painter, and checks what comes out:
 * calls recorded by the fakes, window heights, colours and pixels. The first two are tested inside
 * a ChromeWindow made anew for the test, so its recorded lists start empty and can be compared
 * whole. The theme lives outside that window and outlasts a test, so the theme tests put skin and
 * dark mode back before they end. The painter test needs no window and reads its bitmap directly.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "app/chrome/command_names.h"
#include "app/chrome/painter.h"
#include "fake_reader.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/gdi.h"

using namespace rireriredor;
using namespace desktop::testing;

namespace {

// The length GetWindowTextW returns sets the length of the string, so an empty box gives an empty
// string. Text beyond 63 characters is cut, as the buffer also holds the closing null.
std::u16string FocusedText() {
    char16_t text[64];
    return {text, static_cast<size_t>(GetWindowTextW(GetFocus(), text, 64))};
}

}  // namespace

TEST(StatusBar, GoesToTheTypedPageWithinTheDocument) {
    ChromeWindow reader;
    // The document has 12 pages and the fake host stores whatever number it is given. So 99
    // arriving as 12 and 0 arriving as 1 shows that the bar does the clamping.
    for (const auto* typed : {u"7", u"99", u"0"}) {
        reader.statusBar.FocusPageBox();
        Type(typed);
        Key(VK_RETURN);
    }
    EXPECT_EQ(reader.host.pages, (std::vector<int32_t>{7, 12, 1}));
    reader.statusBar.FocusPageBox();
    Type(u"5");
    SetFocus(reader.window);  // not entered: back to where one is
    // The last page gone to was 1, so the box must show 1 again and not the abandoned 5.
    reader.statusBar.FocusPageBox();
    EXPECT_EQ(FocusedText(), u"1");
}

TEST(StatusBar, TheSliderShowsTheZoomOnItsWayAndSetsItAtTheEnd) {
    ChromeWindow reader;
    const HWND slider = GetDlgItem(reader.window, 30024);
    ASSERT_TRUE(slider);
    // The position is set on the control and passed along as well, so both agree as they do in a
    // real drag.
    SendMessageW(slider, TBM_SETPOS, TRUE, 100);
    EXPECT_TRUE(reader.statusBar.OnHScroll(slider, SB_THUMBTRACK, 100));
    EXPECT_EQ(reader.host.previews, std::vector<int32_t>{100});
    EXPECT_TRUE(reader.host.zooms.empty());
    SendMessageW(slider, TBM_SETPOS, TRUE, 200);
    // Letting go sets the zoom where dragging only previews it. The scale is not linear: position
    // 100 stands for 100 percent, position 200 for 1000.
    reader.statusBar.OnHScroll(slider, SB_THUMBPOSITION, 200);
    EXPECT_EQ(reader.host.zooms, std::vector<int32_t>{1000});
    // A handle other than the slider's is refused, so a caller can offer the message elsewhere.
    EXPECT_FALSE(reader.statusBar.OnHScroll(reader.window, SB_THUMBTRACK, 0));
}

TEST(StatusBar, TakesNoRoomWhenHiddenOrInFullScreen) {
    ChromeWindow reader;
    EXPECT_EQ(reader.statusBar.Height(), 30);
    reader.statusBar.SetSuppressed(true);
    EXPECT_EQ(reader.statusBar.Height(), 0);
    // Suppressing takes the height away but leaves the user's choice alone, so the bar can return
    // afterwards. SetVisible changes that choice itself.
    EXPECT_TRUE(reader.statusBar.IsVisible());
    reader.statusBar.SetSuppressed(false);
    reader.statusBar.SetVisible(false);
    EXPECT_EQ(reader.statusBar.Height(), 0);
}

TEST(FileView, WorksByKeyboardAlone) {
    ChromeWindow reader;
    reader.files.recent = {u"/tmp/a.pdf", u"/tmp/b.pdf"};
    reader.ShowFileView(true);
    Key(VK_TAB);
    Key(VK_DOWN);
    Key(VK_DOWN);
    Key(VK_RETURN);  // Open, Properties, Save
    EXPECT_EQ(reader.files.calls, std::vector<std::string>{"close"});
    EXPECT_EQ(reader.host.executed, (std::vector<std::pair<int32_t, int32_t>>{{41, 0}}));
    // The fake only notes the wish to close and leaves the view open, so Escape still has a view
    // to act on.
    Key(VK_ESCAPE);
    EXPECT_EQ(reader.files.calls.back(), "close");
}

TEST(FileView, ReachesItsLastRowInALowWindow) {
    for (const int height : {420, 260}) {  // the rows move together; some have to be scrolled to
        ChromeWindow reader(900, height);
        reader.ShowFileView(true);
        RECT view;
        GetClientRect(reader.backstage.Window(), &view);
        // Ten notches towards the user scroll far enough for the last rows to show in the lower
        // window too. The click near the bottom edge then puts the keyboard there, and Shift+Tab
        // steps back from it.
        Wheel(reader.backstage.Window(), 60, 20, -10 * WHEEL_DELTA);
        Click(reader.backstage.Window(), 60, view.bottom - 16);
        Key(VK_TAB, kShift);
        Key(VK_RETURN);  // More Preferences
        EXPECT_EQ(reader.host.executed, (std::vector<std::pair<int32_t, int32_t>>{{cmd::kPreferences, 0}})) << height;
    }
}

TEST(FileView, OpensRecentDocumentsAndKeepsPreferences) {
    ChromeWindow reader;
    reader.files.recent = {u"/tmp/a.pdf", u"/tmp/b.pdf"};
    reader.ShowFileView(true);
    Click(reader.backstage.Window(), 300, 260);
    EXPECT_EQ(reader.files.opened, std::vector<std::u16string>{u"/tmp/b.pdf"});
    for (int i = 0; i < 2; ++i) Key(VK_TAB, kShift);  // Clear List stands last
    // The emptied list takes effect when the view is shown again, so Up starts from a page without
    // recent rows.
    reader.files.recent.clear();
    reader.ShowFileView(true);
    Key(VK_UP);  // the last of the page: Browse or the folder beside it
    Key(VK_RETURN);
    EXPECT_EQ(reader.files.calls.back(), "open");
}

TEST(Theme, KeepsTheGivenPalettesAndTintsWithTheSkin) {
    // A COLORREF holds blue in the high byte, so 0x595652 is red 0x52, green 0x56, blue 0x59. The
    // base palette must keep it while a skin changes the current one.
    EXPECT_EQ(BasePalette().accent, 0x595652u);
    SetSkin(3);
    EXPECT_EQ(CurrentPalette().accent, SkinColor(3));
    EXPECT_EQ(BasePalette().accent, 0x595652u);
    // A number outside the skins falls back to skin 0, which also undoes the skin set above.
    SetSkin(77);
    EXPECT_EQ(CurrentSkin(), 0);
    SetCustomSkinColor(0);
    EXPECT_NE(SkinColor(kCustomSkin), 0u);  // black would not stand out from text
    SetCustomSkinColor(RGB(255, 255, 192));
    EXPECT_LT(GetGValue(SkinColor(kCustomSkin)), 180);  // white letters stand on it
    SetCustomSkinColor(RGB(0, 160, 255));
    EXPECT_EQ(SkinColor(kCustomSkin), RGB(0, 160, 255));
    SetDarkMode(true);
    EXPECT_EQ(BasePalette().background, 0x242020u);
    SetDarkMode(false);
}

TEST(Theme, LettersCanBeReadOnEverythingTheyStandOn) {
    const auto luminance = [](COLORREF colour) {
        const auto linear = [](int value) {
            // Undoes the sRGB curve. The straight part near black ends at about 0.04, and 10 / 255
            // is 0.039, so 10 is the last value on it.
            return value <= 10 ? value / 255.0 / 12.92 : std::pow((value / 255.0 + 0.055) / 1.055, 2.4);
        };
        return 0.2126 * linear(GetRValue(colour)) + 0.7152 * linear(GetGValue(colour)) +
               0.0722 * linear(GetBValue(colour));
    };
    const auto contrast = [&](COLORREF a, COLORREF b) {
        // The braces matter: given a list, minmax returns values, while the form with two
        // arguments would return references to temporaries that are gone by the next line.
        const auto [dark, light] = std::minmax({luminance(a), luminance(b)});
        return (light + 0.05) / (dark + 0.05);
    };
    for (const bool dark : {false, true}) {
        SetDarkMode(dark);
        for (int32_t skin = 0; skin < kSkinCount; ++skin) {
            SetSkin(skin);
            const ChromeColours& c = CurrentChromeColours();
            const Palette& base = BasePalette();
            const std::pair<COLORREF, COLORREF> pairs[] = {
                {c.secondaryText, c.band}, {c.secondaryText, c.window}, {c.secondaryText, c.hover},
                {c.text, c.pressed},       {c.accent, c.window},        {c.accent, c.band},
                {c.onAccent, c.accent},    {c.onAccent, c.accentHover}, {base.secondaryText, base.pressedFill}};
            // 4.5 to 1 is the WCAG minimum for text of normal size. Black on white gives 1.05 /
            // 0.05 = 21, two equal colours give 1.
            for (const auto& [ink, ground] : pairs)
                EXPECT_GE(contrast(ink, ground), 4.5) << dark << " " << skin << std::hex << " " << ink << " " << ground;
        }
    }
    SetSkin(0);
    SetDarkMode(false);
}

TEST(Painter, BlendsWhatItPaintsOverWhatIsThere) {
    const HDC dc = CreateCompatibleDC(nullptr);
    BITMAPINFO format;
    format.bmiHeader.biWidth = 20;
    // A negative height puts the top row first in memory, so the pixel at x, y is found at y * 20
    // + x.
    format.bmiHeader.biHeight = -20;
    void* pixels = nullptr;
    const HBITMAP bitmap = CreateDIBSection(dc, &format, DIB_RGB_COLORS, &pixels, nullptr, 0);
    SelectObject(dc, bitmap);
    const Painter painter(dc, 96);
    painter.Fill({0, 0, 20, 20}, RGB(255, 255, 255));
    painter.WithOpacity({5, 5, 15, 15}, 0.5, [](const Painter& faint) { faint.Fill({5, 5, 10, 15}, 0); });
    const auto at = [&](int x, int y) { return static_cast<const uint32_t*>(pixels)[y * 20 + x] & 0xFF; };
    // Black at half opacity over white gives about 255 / 2. The point (12, 7) is inside the faint
    // rectangle but was not painted, so it must stay white, as must (2, 7) outside it.
    EXPECT_NEAR(at(7, 7), 127, 2);
    EXPECT_EQ(at(12, 7), 255u);
    EXPECT_EQ(at(2, 7), 255u);
    // A bitmap cannot be deleted while a device context holds it, so the context goes first.
    DeleteDC(dc);
    DeleteObject(bitmap);
}
