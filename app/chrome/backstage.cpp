/*
 * Lays out, paints and serves a view with a column of navigation at the left and one page beside
 * it, all in a single window whose one child is a scroll bar. Build turns the current page and
 * what the host reports into a flat list of items with rectangles, looks and actions. Painting,
 * hit testing, keyboard focus and what screen readers are told all work from that list, and many
 * actions end by building it again. Init has to come before Show, and Show before ShowProperties,
 * because Show goes back to the Open page.
 */
#include "app/chrome/backstage.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "app/chrome/commands.h"
#include "app/chrome/control_input.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/controls.h"

namespace rireriredor {
namespace {

// Measures at 96 dpi.
constexpr int kNavigation = 208, kNavigationRow = 36, kLeastNavigationRow = 22, kNavigationTop = 12;
constexpr int kIcon = 18, kCorner = 5;
constexpr int kContentLeft = 40, kContentTop = 28, kContentWidth = 720, kRow = 30, kFileRow = 50, kButton = 32;
constexpr int kSwatch = 40, kLabelWidth = 160, kWheelStep = 90;
constexpr int kTextSize = 13, kSmallText = 12, kTitleSize = 24;

enum class Page : uint8_t { Open, Properties, Share, Skins, Preferences };
// Decides how PaintItem draws an item and which role TellFocus reports. Whether it can be pressed
// depends on `enabled` and `run` instead.
enum class Look : uint8_t { Navigation, Separator, Title, Heading, File, Button, Tick, Swatch, Fact, Text };

// Filled by position in several places, so a new field belongs at the end, or those initialisers
// must change too. Rectangles are in client pixels, already scaled and scrolled.
struct Item {
    Look look;
    RECT rect;
    std::u16string text, detail;
    // Tested with *icon, so it has to point to a string: empty for no picture, never null.
    const char* icon = "";
    bool enabled = true, chosen = false;
    COLORREF colour = 0;
    std::function<void()> run = {};  // none: only to look at
};

// The name is the key handed to the host; the label is what the user reads.
struct Preference {
    const char* name;
    const char16_t* label;
};
constexpr Preference kPreferences[] = {
    {"restoreView", u"Open documents where I left them"},
    {"continuous", u"Show pages one below the other"},
    {"fitWidth", u"Fit new documents to the width of the window"},
    {"multiInstance", u"Open documents in windows of their own"},
    {"smooth", u"Scroll smoothly"},
};

// The position is the section number on which BuildProperties branches, so the order here and
// there must stay the same.
constexpr const char16_t* kSections[] = {u"Description", u"Security", u"Fonts", u"Advanced"};
// Indexed by the skin number that also goes to SkinColor and to the skin command, so the order
// must follow those numbers.
constexpr const char16_t* kSkinNames[kSkinCount] = {u"Violet", u"Indigo", u"Blue", u"Teal",  u"Green", u"Amber",
                                                    u"Orange", u"Red",    u"Pink", u"Slate", u"Custom"};

}  // namespace

// The window keeps the address of this object in its user data, so it must stay in place for as
// long as the window exists.
struct Backstage::State {
    HWND main = nullptr, window = nullptr, bar = nullptr;
    ui::BackstageHost* host = nullptr;
    ui::Host* commands = nullptr;
    IconCache* icons = nullptr;
    int dpi = 96;
    Page page = Page::Open;
    // Scroll positions and the height are in pixels at the current dpi. The page and the
    // navigation scroll apart from each other.
    int section = 0, scroll = 0, contentHeight = 0, navigationScroll = 0;
    std::optional<ui::DocumentProperties> properties;  // kept while they are shown: finding the fonts takes its time
    std::vector<Item> items;
    // Indexes into `items`, -1 for none. They keep their meaning across a rebuild as far as the
    // navigation goes: it comes first and has the same 13 entries each time, so the items of a
    // page start at 13.
    int hovered = -1, focused = -1, pressed = -1;
    int y = 0;  // where the next item of the page goes

    int Px(int length) const { return ScaleToDpi(length, dpi); }
    Font TextFont(int size = kTextSize, int weight = kRegular) const { return ChromeFont(size, dpi, weight); }

    // ---- Content

    void Build() {
        // The document may have gone since the page was chosen; the page cannot be filled without
        // one.
        if (page == Page::Properties && !host->HasDocument()) page = Page::Open;
        if (page == Page::Properties && !properties) {
            properties.emplace();  // for who paints or lays this out meanwhile
            properties = host->GetProperties();
        }
        // Has to come before the page is built: it empties the list, and it shifts all that is in
        // the list by the scroll position of the navigation.
        FitNavigation();
        // Items are placed where they appear after scrolling, so those above the visible part get
        // negative tops.
        y = Px(kContentTop) - scroll;
        switch (page) {
            case Page::Open:
                BuildOpen();
                break;
            case Page::Properties:
                BuildProperties();
                break;
            case Page::Share:
                BuildShare();
                break;
            case Page::Skins:
                BuildSkins();
                break;
            case Page::Preferences:
                BuildPreferences();
                break;
        }
        // Adding the scroll position back makes the height independent of it. With a scroll of 100
        // at 96 dpi y starts at -72; after 500 pixels of items it is 428, and the height is 428 +
        // 100 + 28 = 556.
        contentHeight = y + scroll + Px(kContentTop);
        // The new list may be shorter. The indexes are set directly, without Mark, because the
        // whole window is repainted below.
        hovered = std::min(hovered, static_cast<int>(items.size()) - 1);
        focused = std::min(focused, static_cast<int>(items.size()) - 1);
        PlaceScrollBar();
        InvalidateRect(window, nullptr, FALSE);
    }

    void PlaceScrollBar() const {
        RECT client;
        GetClientRect(window, &client);
        SCROLLINFO info;
        info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS;
        // The range includes its last value. For a height of 900 in a client area of 600 this
        // gives 899 with a page of 600, so the greatest position is 300, the same limit that
        // ScrollBy applies.
        info.nMax = contentHeight - 1;
        info.nPage = static_cast<UINT>(client.bottom);
        info.nPos = scroll;
        SetScrollInfo(bar, SB_CTL, &info, TRUE);
        const int width = GetSystemMetrics(SM_CXVSCROLL);
        // Starts at 1 to leave free the border line that Paint draws along the top.
        MoveWindow(bar, client.right - width, 1, width, client.bottom - 1, TRUE);
        ShowWindow(bar, contentHeight > client.bottom ? SW_SHOWNOACTIVATE : SW_HIDE);
    }

    // Places the rows of the navigation. In a low window they move together, and those that still have no room are
    // scrolled to.
    void FitNavigation() {
        RECT client;
        GetClientRect(window, &client);
        items.clear();
        // First tries rows of full height. At 96 dpi they take 12 + 11 * 38 + 2 * 13 = 456 pixels,
        // so a window 400 high has an excess of 56.
        int excess = BuildNavigation(Px(kNavigationRow)) - client.bottom;
        if (excess > 0) {
            const int rows = static_cast<int>(std::ranges::count(items, Look::Navigation, &Item::look));
            items.clear();
            // Rounds up the share that each row gives away, so that the rest is not left over. An
            // excess of 56 over 11 rows takes 6 from each: rows of 30 need 390 pixels and fit into
            // 400. In a window 250 high the share is 19, the limit of 22 applies, and 302 - 250 =
            // 52 pixels remain to be scrolled.
            const int fitting = Px(kNavigationRow) - (excess + rows - 1) / rows;
            excess = BuildNavigation(std::max(fitting, Px(kLeastNavigationRow))) - client.bottom;
        }
        // Also takes care of what ScrollNavigationBy adds without checking, and returns to 0 once
        // everything fits.
        navigationScroll = std::clamp(navigationScroll, 0, std::max(excess, 0));
        for (Item& item : items) OffsetRect(&item.rect, 0, -navigationScroll);
    }

    // Returns where it ends.
    int BuildNavigation(int rowHeight) {
        const bool open = host->HasDocument();
        int top = Px(kNavigationTop);
        // Places one row at `top` and moves on by its height and a gap of 2. The gap does not
        // shrink with the rows, which keeps the sum in FitNavigation exact.
        const auto add = [&](const char* icon, const std::u16string& text, bool enabled, std::function<void()> run,
                             bool chosen = false) {
            const RECT rect{Px(8), top, Px(kNavigation) - Px(8), top + rowHeight};
            items.push_back({Look::Navigation, rect, text, u"", icon, enabled, chosen, 0, std::move(run)});
            top += rowHeight + Px(2);
        };
        const auto addPage = [&](const char* icon, const char16_t* text, bool enabled, Page target) {
            add(
                icon, text, enabled, [this, target] { Choose(target); }, page == target);
        };
        // Back to the document first: what follows may ask something.
        const auto addCommand = [&](const char* icon, int32_t command) {
            add(icon, CommandLabel(command), CanRun(command), [this, command] {
                host->CloseBackstage();
                commands->Execute(command, 0);
            });
        };
        const auto separate = [&] {
            items.push_back(
                {Look::Separator, {Px(20), top + Px(5), Px(kNavigation) - Px(20), top + Px(5) + 1}, u"", u""});
            top += Px(13);
        };
        addPage("open-file", u"Open", true, Page::Open);
        addPage("document-properties", u"Properties", open, Page::Properties);
        separate();
        addCommand("save", cmd::kSave);
        addCommand("save-as", cmd::kSaveAs);
        addCommand("print", cmd::kPrint);
        addCommand("batch-print", cmd::kBatchPrint);
        // The page is of use as soon as one of its two commands can run; its buttons check their
        // own.
        addPage("share", u"Share", CanRun(cmd::kEmailCurrentTab) || CanRun(cmd::kEmailAllTabs), Page::Share);
        addCommand("revert", cmd::kRevert);
        addCommand("close", cmd::kClose);
        separate();
        addPage("skins", u"Skins", true, Page::Skins);
        addPage("preferences", u"Preferences", true, Page::Preferences);
        return top;
    }

    bool CanRun(int32_t command) const { return commands->IsEnabled(command); }

    // Used for a change of page, and also when the same page is chosen again: dropping the
    // properties makes Build ask the host for fresh ones.
    void Choose(Page target) {
        page = target;
        properties.reset();
        scroll = 0;
        Build();
    }

    int Left() const { return Px(kNavigation) + Px(kContentLeft); }
    int Right() const {
        RECT client;
        GetClientRect(window, &client);
        // At 96 dpi the content starts at 248. A client width of 1200 gives 968, the full 720; one
        // of 600 gives 560, which leaves the margin of 40; one of 300 would give 260, so the
        // minimum width of 100 applies and the result is 348.
        return std::max(std::min(Left() + Px(kContentWidth), client.right - Px(kContentLeft)), Left() + Px(100));
    }

    // Appends an item of full width at y and moves y below it. The reference it returns is good
    // only until something else is added, since the vector may then move its items.
    Item& Add(Look look, const std::u16string& text, int height, int gap = 0) {
        items.push_back({look, {Left(), y, Right(), y + height}, text, u""});
        y += height + gap;
        return items.back();
    }

    // Buttons stand beside each other until the line is full.
    void AddButtons(const std::vector<Item>& buttons) {
        int x = Left();
        for (const Item& button : buttons) {
            // With a picture the extra width covers the 40 before the text and 18 after it;
            // without one it leaves 16 on either side of the centred text.
            const int width = TextWidth(button.text, TextFont()) + Px(*button.icon ? 58 : 32);
            // A button that is wider than the line still gets placed: without the second condition
            // a first button would move down and leave an empty line.
            if (x + width > Right() && x > Left()) x = Left(), y += Px(kButton) + Px(8);
            items.push_back(button);
            items.back().rect = {x, y, x + width, y + Px(kButton)};
            x += width + Px(8);
        }
        y += Px(kButton) + Px(20);
    }

    static Item Button(const char* icon, const std::u16string& text, bool enabled, std::function<void()> run,
                       bool chosen = false) {
        return {Look::Button, {}, text, u"", icon, enabled, chosen, 0, std::move(run)};
    }

    // Runs the command with the view still open, unlike the commands of the navigation, which
    // close it first.
    Item CommandButton(const char* icon, const std::u16string& text, int32_t command) {
        return Button(icon, text, CanRun(command), [this, command] { commands->Execute(command, 0); });
    }

    void BuildOpen() {
        Add(Look::Title, u"Open", Px(34), Px(18));
        Add(Look::Heading, u"Computer", Px(20), Px(10));
        std::vector<Item> folders;
        folders.push_back(Button("open-file", u"Browse\u2026", true, [this] { host->OpenDialog(u""); }));
        const std::string path = base::EncodeUtf8(host->GetPath());
        // A document without a path has no folder to offer, so Browse then stands alone.
        if (host->HasDocument() && !path.empty()) {
            const std::u16string folder = base::DecodePath(base::Directory(path));
            folders.push_back(Button("computer", base::DecodeUtf8(base::FileName(base::Directory(path))), true,
                                     [this, folder] { host->OpenDialog(folder); }));
        }
        AddButtons(folders);

        const std::vector<std::u16string> recent = host->GetRecent();
        Add(Look::Heading, u"Recent Documents", Px(20), Px(8));
        if (recent.empty()) Add(Look::Text, u"Documents that you open are listed here.", Px(24));
        for (const std::u16string& file : recent) {
            const std::string name = base::EncodeUtf8(file);
            Item& row = Add(Look::File, base::DecodeUtf8(base::FileName(name)), Px(kFileRow), Px(2));
            // Moves the edge out by the 8 pixels at which PaintItem draws the picture, so that the
            // picture and not the highlight lines up with the headings.
            row.rect.left -= Px(8);
            row.detail = base::DecodeUtf8(base::Directory(name));
            row.icon = "pdf-file";
            // Holds a copy of the path, because `recent` is gone by the time the row is pressed.
            // The view is closed before the document is opened.
            row.run = [this, file] {
                host->CloseBackstage();
                host->OpenPath(file);
            };
        }
        if (recent.empty()) return;
        y += Px(12);
        AddButtons({Button("", u"Clear List", true, [this] {
            host->ClearRecent();
            Build();
        })});
    }

    void BuildProperties() {
        Add(Look::Title, u"Properties", Px(34), Px(18));
        std::vector<Item> sections;
        for (int i = 0; i < static_cast<int>(std::size(kSections)); ++i) {
            sections.push_back(Button(
                "", kSections[i], true,
                [this, i] {
                    // Calls Build and not Choose, so the properties already fetched serve the
                    // other sections too.
                    section = i;
                    scroll = 0;
                    Build();
                },
                section == i));
        }
        AddButtons(sections);
        const auto addFacts = [&](const std::vector<ui::PropertyRow>& rows) {
            // A value the document does not have is shown as a dash, so that the row does not look
            // broken off.
            for (const auto& [label, value] : rows)
                Add(Look::Fact, label, Px(kRow)).detail = value.empty() ? u"\u2013" : value;
        };
        if (section == 0) {
            addFacts(properties->description);
            y += Px(14);
            addFacts(properties->dates);
        } else if (section == 1) {
            addFacts(properties->security);
        } else if (section == 2) {
            for (const std::u16string& font : properties->fonts) Add(Look::Text, font, Px(26));
            if (properties->fonts.empty()) Add(Look::Text, u"No fonts are listed for this document.", Px(26));
        } else {
            addFacts(properties->advanced);
        }
    }

    void BuildShare() {
        Add(Look::Title, u"Share", Px(34), Px(18));
        Add(Look::Text, u"Send a copy with the mail program of this computer.", Px(24), Px(12));
        AddButtons({CommandButton("email-tab", u"Email This Document", cmd::kEmailCurrentTab),
                    CommandButton("email-all-tabs", u"Email All Open Documents", cmd::kEmailAllTabs)});
    }

    void BuildSkins() {
        Add(Look::Title, u"Skins", Px(34), Px(18));
        Add(Look::Heading, u"Mode", Px(20), Px(10));
        const bool dark = host->IsDark();
        // Returns an action that holds its own copy of `on`, one for each button. Build follows,
        // since the mark for the chosen mode is part of the items.
        const auto setDark = [this](bool on) {
            return [this, on] {
                host->SetDark(on);
                Build();
            };
        };
        AddButtons({Button("day", u"Light", true, setDark(false), !dark),
                    Button("night", u"Dark", true, setDark(true), dark)});
        Add(Look::Heading, u"Colour", Px(20), Px(10));
        int x = Left();
        for (int32_t skin = 0; skin < kSkinCount; ++skin) {
            // 40 + 22 = 62 at 96 dpi, just the width PaintItem gives the name below, so
            // neighbouring names touch but do not overlap. In a line of 400 six swatches take 372
            // and the seventh wraps.
            const int pitch = Px(kSwatch) + Px(22);
            if (x + pitch > Right() && x > Left()) x = Left(), y += Px(kSwatch) + Px(30);
            Item swatch{Look::Swatch, {x, y, x + Px(kSwatch), y + Px(kSwatch)}, kSkinNames[skin], u""};
            swatch.enabled = CanRun(cmd::kSkin);
            swatch.chosen = skin == CurrentSkin();
            swatch.colour = SkinColor(skin);
            swatch.run = [this, skin] {
                commands->Execute(cmd::kSkin, skin);
                Build();
            };
            items.push_back(std::move(swatch));
            x += pitch;
        }
        // The 30 below a swatch hold its name, drawn from 6 to 22, and 8 of space.
        y += Px(kSwatch) + Px(30);
    }

    void BuildPreferences() {
        Add(Look::Title, u"Preferences", Px(34), Px(18));
        for (const Preference& preference : kPreferences) {
            Item& row = Add(Look::Tick, preference.label, Px(kRow), Px(2));
            // The tick box is drawn 6 pixels into the row, so this puts the box itself at the left
            // edge of the content.
            row.rect.left -= Px(6);
            row.chosen = host->GetPreference(preference.name);
            // The reference stays good because it refers to an entry of kPreferences, which lives
            // as long as the program.
            row.run = [this, &preference] {
                host->SetPreference(preference.name, !host->GetPreference(preference.name));
                Build();
            };
        }
        y += Px(16);
        AddButtons({CommandButton("preferences", u"More Preferences\u2026", cmd::kPreferences)});
    }

    // ---- Input

    bool CanPress(int index) const {
        // An index of -1 or beyond the end is refused, so callers may pass hovered, focused or
        // pressed as they are. Headings, facts and plain text have no action, and mouse and
        // keyboard both pass over them.
        return index >= 0 && index < static_cast<int>(items.size()) && items[static_cast<size_t>(index)].enabled &&
               items[static_cast<size_t>(index)].run;
    }

    int At(int x, int pointY) const {
        for (int i = 0; i < static_cast<int>(items.size()); ++i) {
            if (CanPress(i) && PtInRect(&items[static_cast<size_t>(i)].rect, {x, pointY})) return i;
        }
        return -1;
    }

    // Changes `hovered` or `focused` and repaints only the two items concerned. Items that are out
    // of range are skipped, as after a rebuild.
    void Mark(int& state, int to) {
        if (state == to) return;
        for (const int index : {state, to}) {
            if (index < 0 || index >= static_cast<int>(items.size())) continue;
            RECT around = items[static_cast<size_t>(index)].rect;
            // The ring around a swatch reaches 4 pixels beyond its rectangle and has to be wiped
            // out as well.
            InflateRect(&around, Px(4), Px(4));
            InvalidateRect(window, &around, FALSE);
        }
        state = to;
        // Compares addresses to learn which of the two was passed. The new value must be stored by
        // now, since TellFocus reads it from the field.
        if (&state == &focused) TellFocus();
    }

    // Tells screen readers what has the focus.
    void TellFocus() const {
        if (focused < 0) return SetPaintedFocus(window, nullptr);
        const Item& item = items[static_cast<size_t>(focused)];
        const PaintedRole role = item.look == Look::Tick         ? PaintedRole::CheckBox
                                 : item.look == Look::Navigation ? PaintedRole::Tab
                                                                 : PaintedRole::Button;
        const std::u16string name = item.text.empty() ? item.detail : item.text;
        // Points into `name`, which therefore has to live until the call below is done.
        const PAINTEDCONTROL control{focused, name.c_str(), role, item.chosen, item.rect};
        SetPaintedFocus(window, &control);
    }

    void Press(int index) {
        if (!CanPress(index)) return;
        // Running the stored function itself would not do: an action that calls Build clears the
        // list and would destroy the function while it runs.
        const std::function<void()> run = items[static_cast<size_t>(index)].run;  // the list may be built anew
        run();
    }

    // Goes on from the focused item in the direction of `step`, 1 or -1, past what cannot be
    // pressed and round at either end.
    void MoveFocus(int step) {
        const int count = static_cast<int>(items.size());
        // With nothing focused a step forward goes from -1 to 0. A step back has to start from 0
        // to reach the last item; from -1 it would land on the one before.
        int at = focused < 0 && step < 0 ? 0 : focused;
        // At most one full round, so it ends when nothing can be pressed, and an empty list never
        // reaches the division by count.
        for (int tried = 0; tried < count; ++tried) {
            at = (at + step + count) % count;
            if (!CanPress(at)) continue;
            Mark(focused, at);
            return ShowItem(at);
        }
    }

    void ShowItem(int index) {
        RECT client;
        GetClientRect(window, &client);
        // A copy, since scrolling builds the list anew and a reference into it would no longer
        // hold.
        const RECT rect = items[static_cast<size_t>(index)].rect;
        const auto show = [&](int distance) {
            rect.left < Px(kNavigation) ? ScrollNavigationBy(distance) : ScrollBy(distance);
        };
        // In a client area 600 high a row that ends at 650 is scrolled by 62, which leaves 12
        // pixels below it.
        if (rect.bottom > client.bottom) show(rect.bottom - client.bottom + Px(12));
        if (rect.top < 0) show(rect.top - Px(12));
    }

    void ScrollNavigationBy(int distance) {
        // May go out of range for a moment; FitNavigation, called from Build, brings it back.
        navigationScroll += distance;
        Build();
        MarkUnderPointer();
    }

    // The rows have moved under it.
    void MarkUnderPointer() {
        // Scrolling need not come with a mouse message, so the position is asked for here.
        POINT at;
        GetCursorPos(&at);
        ScreenToClient(window, &at);
        Mark(hovered, At(at.x, at.y));
    }

    void ScrollBy(int distance) {
        RECT client;
        GetClientRect(window, &client);
        const int target = std::clamp(scroll + distance, 0, std::max(contentHeight - client.bottom, 0));
        // At either end nothing moves, which saves building and painting everything again.
        if (target == scroll) return;
        scroll = target;
        Build();
        MarkUnderPointer();
    }

    void OnScrollBar(int code) {
        // The bar reports a position to go to, while ScrollBy takes a distance; no position means
        // there is nothing to do.
        if (const auto position = WantedScrollPosition(bar, code, Px(kRow))) ScrollBy(*position - scroll);
    }

    bool OnKey(int key) {
        switch (key) {
            case VK_ESCAPE:
                host->CloseBackstage();
                return true;
            case VK_TAB:
                MoveFocus(GetKeyState(VK_SHIFT) < 0 ? -1 : 1);
                return true;
            case VK_UP:
            case VK_LEFT:
                MoveFocus(-1);
                return true;
            case VK_DOWN:
            case VK_RIGHT:
                MoveFocus(1);
                return true;
            case VK_PRIOR:
            case VK_NEXT:
                // Goes the way of a click on the bar, so keys and bar move by the same page.
                OnScrollBar(key == VK_PRIOR ? SB_PAGEUP : SB_PAGEDOWN);
                return true;
            case VK_RETURN:
            case VK_SPACE:
                // Does nothing while no item has the focus, since Press refuses -1.
                Press(focused);
                return true;
        }
        return false;
    }

    // ---- Painting

    void Paint(HDC dc, const RECT& update) const {
        RECT client;
        GetClientRect(window, &client);
        const ChromeColours& colours = CurrentChromeColours();
        const Painter painter(dc, dpi);
        const int edge = Px(kNavigation);
        painter.Fill({edge, 0, client.right, client.bottom}, colours.window);
        for (int i = 0; i < static_cast<int>(items.size()); ++i) PaintIfNeeded(painter, i, update, false);
        // Drawn after the page and before the rows of the navigation, so that nothing of a page
        // item that reaches out of its rectangle shows in the column. The line along the top
        // likewise covers content scrolled beneath it.
        painter.Fill({0, 0, edge, client.bottom}, colours.band);
        painter.Fill({edge - 1, 0, edge, client.bottom}, colours.border);
        painter.Fill({0, 0, client.right, 1}, colours.border);
        for (int i = 0; i < static_cast<int>(items.size()); ++i) PaintIfNeeded(painter, i, update, true);
    }

    void PaintIfNeeded(const Painter& painter, int index, const RECT& update, bool navigation) const {
        const Item& item = items[static_cast<size_t>(index)];
        // Only rows of the navigation end within its width, as the content starts 40 beyond it,
        // less the 8 by which some rows are moved out. So the rectangle tells which pass an item
        // belongs to.
        if (navigation != (item.rect.right <= Px(kNavigation))) return;
        RECT around = item.rect, part;
        // Some looks draw outside their rectangle, most of all the name of a swatch, which ends 22
        // below it. Without this margin a partial repaint could leave out such a piece.
        InflateRect(&around, Px(24), Px(24));
        if (IntersectRect(&part, &around, &update)) PaintItem(painter, item, index);
    }

    void PaintItem(const Painter& painter, const Item& item, int index) const {
        const ChromeColours& colours = CurrentChromeColours();
        const RECT& rect = item.rect;
        const COLORREF ink = item.enabled ? colours.text : colours.disabledText;
        const bool near = index == hovered;
        // Draws the icon in the height of the item, grey when it is disabled. The size is given at
        // 96 dpi, while `left` is in pixels already.
        const auto picture = [&](int left, int size) {
            const COLORREF colour = item.enabled ? colours.picture : colours.disabledText;
            painter.Icon(icons->GetIcon(item.icon, Px(size), colour), {left, rect.top, left + Px(size), rect.bottom},
                         Px(size));
        };
        switch (item.look) {
            case Look::Separator:
                painter.Fill(rect, colours.separator);
                break;
            case Look::Title:
                painter.Text(item.text, rect, TextFont(kTitleSize, kSemibold), ink);
                break;
            case Look::Heading:
                painter.Text(item.text, rect, TextFont(kTextSize, kSemibold), colours.secondaryText);
                break;
            case Look::Text:
                painter.Text(item.text, rect, TextFont(), ink);
                break;
            case Look::Navigation:
                if (item.chosen || near) painter.Rounded(rect, kCorner, item.chosen ? colours.pressed : colours.hover);
                picture(rect.left + Px(12), kIcon);
                painter.Text(item.text, {rect.left + Px(42), rect.top, rect.right, rect.bottom},
                             TextFont(kTextSize, item.chosen ? kSemibold : kRegular), ink);
                break;
            case Look::File: {
                if (near) painter.Rounded(rect, kCorner, colours.hover);
                picture(rect.left + Px(8), 24);
                const int left = rect.left + Px(44), middle = rect.top + Px(26);
                painter.Text(item.text, {left, rect.top + Px(6), rect.right - Px(8), middle}, TextFont(), ink);
                painter.Text(item.detail, {left, middle, rect.right - Px(8), rect.bottom - Px(5)}, TextFont(kSmallText),
                             colours.secondaryText);
                break;
            }
            case Look::Button: {
                const COLORREF fill = item.chosen ? colours.pressed : near ? colours.hover : colours.window;
                painter.Rounded(rect, kCorner, fill, item.chosen ? colours.accent : colours.separator);
                if (*item.icon) picture(rect.left + Px(14), kIcon);
                // Beside a picture the text starts at 40, which is 14 + 18 for the picture and 8
                // of space; without one it is centred over the whole button.
                painter.Text(item.text,
                             {rect.left + (*item.icon ? Px(40) : 0), rect.top, rect.right - (*item.icon ? Px(10) : 0),
                              rect.bottom},
                             TextFont(), ink, *item.icon ? TextAlign::Left : TextAlign::Centre);
                break;
            }
            case Look::Tick:
                PaintTick(painter, item, near);
                break;
            case Look::Swatch: {
                // A chosen swatch keeps its full colour even when skins cannot be changed, so the
                // current one can still be recognised.
                painter.Rounded(rect, 8,
                                item.enabled || item.chosen ? item.colour : Mix(item.colour, colours.window, 0.7));
                RECT ring = rect;
                InflateRect(&ring, Px(4), Px(4));
                if (item.chosen || near) painter.Frame(ring, 11, item.chosen ? item.colour : colours.separator, Px(2));
                painter.Text(item.text,
                             {rect.left - Px(11), rect.bottom + Px(6), rect.right + Px(11), rect.bottom + Px(22)},
                             TextFont(11), colours.secondaryText, TextAlign::Centre);
                break;
            }
            case Look::Fact:
                painter.Text(item.text, {rect.left, rect.top, rect.left + Px(kLabelWidth), rect.bottom}, TextFont(),
                             colours.secondaryText);
                painter.Text(item.detail, {rect.left + Px(kLabelWidth), rect.top, rect.right, rect.bottom}, TextFont(),
                             ink);
                painter.Fill({rect.left, rect.bottom - 1, rect.right, rect.bottom}, colours.border);
                break;
        }
        // The frame depends on the window's focus as well, which is why Handle repaints on
        // WM_SETFOCUS and WM_KILLFOCUS.
        if (index == focused && GetFocus() == window) painter.Frame(rect, kCorner, colours.accent, Px(2));
    }

    void PaintTick(const Painter& painter, const Item& item, bool near) const {
        const ChromeColours& colours = CurrentChromeColours();
        if (near) painter.Rounded(item.rect, kCorner, colours.hover);
        const int size = Px(16), top = (item.rect.top + item.rect.bottom - size) / 2, left = item.rect.left + Px(6);
        const RECT box{left, top, left + size, top + size};
        painter.Rounded(box, 3, item.chosen ? colours.accent : colours.window,
                        item.chosen ? colours.accent : colours.secondaryText);
        if (item.chosen) {
            // Turns a share of the box into a coordinate: with left at 100 and a size of 16, 0.26
            // becomes 100 + 4.16 - 0.5 = 103.66.
            const auto at = [&](int start, double share) { return static_cast<float>(start + size * share - 0.5); };
            const float width = static_cast<float>(size) / 9;
            const COLORREF white = RGB(255, 255, 255);
            // Two strokes that share the point (0.43, 0.70), so the tick has no gap at its corner
            // and scales with the box.
            painter.Line(at(left, 0.26), at(top, 0.53), at(left, 0.43), at(top, 0.70), white, width);
            painter.Line(at(left, 0.43), at(top, 0.70), at(left, 0.75), at(top, 0.33), white, width);
        }
        painter.Text(item.text, {box.right + Px(10), item.rect.top, item.rect.right, item.rect.bottom}, TextFont(),
                     colours.text);
    }

    // ---- Window

    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_NCCREATE) {
            SetWindowLongPtrW(window, GWLP_USERDATA,
                              reinterpret_cast<LONG_PTR>(reinterpret_cast<CREATESTRUCTW*>(lParam)->lpCreateParams));
        }
        auto* state = reinterpret_cast<State*>(GetWindowLongPtrW(window, GWLP_USERDATA));
        // `window` is set only when CreateWindowExW has returned, so messages sent during creation
        // get the default treatment. What Handle does not take goes there too.
        if (state && state->window && state->Handle(message, wParam, lParam)) return 0;
        return DefWindowProcW(window, message, wParam, lParam);
    }

    bool Handle(UINT message, WPARAM wParam, LPARAM lParam) {
        const int x = GET_X_LPARAM(lParam), pointY = GET_Y_LPARAM(lParam);
        switch (message) {
            case WM_PAINT: {
                PAINTSTRUCT paint;
                const HDC dc = BeginPaint(window, &paint);
                Paint(dc, paint.rcPaint);
                EndPaint(window, &paint);
                return true;
            }
            case WM_SIZE:
                // Show sizes the window while it is hidden and then builds itself, so building
                // here as well would do the work twice.
                if (IsWindowVisible(window)) Build();
                return true;
            case WM_MOUSEMOVE: {
                TRACKMOUSEEVENT track;
                track.dwFlags = TME_LEAVE;
                // Windows sends WM_MOUSELEAVE once for each request, so it is asked for again at
                // every move. Otherwise the highlight could stay after the pointer has left.
                track.hwndTrack = window;
                TrackMouseEvent(&track);
                Mark(hovered, At(x, pointY));
                return true;
            }
            case WM_MOUSELEAVE:
                Mark(hovered, -1);
                return true;
            case WM_LBUTTONDOWN:
                SetFocus(window);
                // Takes away the keyboard's frame when the mouse is used. The next arrow key or
                // Tab then starts from the first or last item.
                Mark(focused, -1);
                pressed = At(x, pointY);
                return true;
            case WM_LBUTTONUP:
                // Counts as a click only if the button is released on the item where it went down.
                // The field is cleared first, since the action may rebuild the list or handle
                // further messages.
                if (const int index = std::exchange(pressed, -1); index >= 0 && index == At(x, pointY)) Press(index);
                return true;
            case WM_MOUSEWHEEL: {
                POINT at{x, pointY};
                // The wheel message gives screen coordinates, unlike the other mouse messages
                // here. The result decides which of the two parts is scrolled.
                ScreenToClient(window, &at);
                // A positive delta means away from the user, hence the minus. One notch of 120
                // moves 90 pixels up at 96 dpi, and a finer step of 40 moves 30.
                const int distance = -MulDiv(GET_WHEEL_DELTA_WPARAM(wParam), Px(kWheelStep), WHEEL_DELTA);
                at.x < Px(kNavigation) ? ScrollNavigationBy(distance) : ScrollBy(distance);
                return true;
            }
            case WM_VSCROLL:
                OnScrollBar(LOWORD(wParam));
                return true;
            case WM_KEYDOWN:
                // Swallows the repeats of a key held down, so that a tick is not switched to and
                // fro and a button not run again and again.
                if ((lParam & kKeyWasDown) && (wParam == VK_RETURN || wParam == VK_SPACE)) return true;
                if (!IsShortcut(static_cast<int>(wParam))) return OnKey(static_cast<int>(wParam));
                host->CloseBackstage();  // what the shortcut does is to be seen
                SendMessageW(main, message, wParam, lParam);
                return true;
            case WM_SETFOCUS:
            case WM_KILLFOCUS:
                InvalidateRect(window, nullptr, FALSE);
                return true;
        }
        return false;
    }
};

Backstage::Backstage() : state_(std::make_unique<State>()) {}
Backstage::~Backstage() {
    // Done while the state is still there, since the window procedure uses it for the messages
    // sent during destruction. The scroll bar goes with its parent.
    if (state_->window) DestroyWindow(state_->window);
}

void Backstage::Init(HWND main, ui::BackstageHost* host, IconCache* icons, ui::Host* commands) {
    static const ATOM known = [] {
        WNDCLASSEXW type;
        type.lpfnWndProc = State::Procedure;
        type.hCursor = LoadCursorW(nullptr, IDC_ARROW);
        type.lpszClassName = u"RirerIredorFileView";
        return RegisterClassExW(&type);
    }();
    State& s = *state_;
    // Set before the window exists, because the handlers use these pointers without a check. They
    // are not owned here and must outlive the view.
    s.main = main;
    s.host = host;
    s.icons = icons;
    s.commands = commands;
    if (known) {
        s.window = CreateWindowExW(0, u"RirerIredorFileView", u"File", WS_CHILD | WS_CLIPSIBLINGS | WS_TABSTOP, 0, 0,
                                   10, 10, main, nullptr, nullptr, &s);
        // A child of the view and not of the main window, so its WM_VSCROLL arrives in Handle. It
        // is made hidden, and PlaceScrollBar gives it its place.
        s.bar = CreateWindowExW(0, u"SCROLLBAR", u"", WS_CHILD | SBS_VERT, 0, 0, 10, 10, s.window, nullptr, nullptr,
                                nullptr);
    }
}

void Backstage::SetDpi(int dpi) {
    state_->dpi = dpi;
    // While hidden nothing is built: Show does that with the dpi stored here.
    if (IsVisible()) state_->Build();
}

void Backstage::SetRect(const RECT& rect) {
    SetWindowPos(state_->window, HWND_TOP, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top,
                 SWP_NOACTIVATE);
}

void Backstage::Show(bool show, const RECT& rect) {
    State& s = *state_;
    if (!show) {
        ShowWindow(s.window, SW_HIDE);
        return;
    }
    // Each opening starts afresh on the Open page, whatever was shown before.
    s.page = Page::Open;
    s.section = s.scroll = s.navigationScroll = 0;
    s.hovered = s.focused = -1;
    // Comes before Build, which takes the width and height of the client area for its layout.
    SetRect(rect);
    s.Build();
    ShowWindow(s.window, SW_SHOW);
    SetFocus(s.window);
}

void Backstage::ShowProperties() {
    // Without a document Build falls back to the Open page.
    state_->Choose(Page::Properties);
}

void Backstage::OnDocumentChanged() {
    // Only drops what was read; nothing is repainted here. The next Build on the Properties page
    // fetches the new values, for instance through Refresh.
    state_->properties.reset();
}

bool Backstage::IsVisible() const {
    // Also false when a parent window is hidden, and when Init could not make the window.
    return state_->window && IsWindowVisible(state_->window);
}

HWND Backstage::Window() const {
    return state_->window;
}

void Backstage::Refresh() {
    if (!IsVisible()) return;
    // Raises the view above its siblings without moving, resizing or activating it, then Build
    // takes in what has changed.
    SetWindowPos(state_->window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    state_->Build();
}

}  // namespace rireriredor
