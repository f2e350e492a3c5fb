/*
 * Shows at the window's bottom what the next save will add to the document, with a button to call
 * off a single item. UpdateWaitingBar creates the bar when something first waits, refreshes its
 * text and reserves its band, and PlaceWaitingBar then moves it there or hides it. Text and menu
 * both come from WhatWaits, so they name the same items.
 */
#include "app/protect/waiting_bar.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/protect/pending_protection.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/package.h"
#include "app/shell/window/controls.h"
#include "engine/api/fields.h"
#include "platform/base/numbers.h"

namespace rireriredor::protect {
namespace {

constexpr char kBand[] = "waiting";
constexpr int kHeight = 30, kTextSize = 12, kMargin = 8, kButtonHeight = 22;

struct Waiting {
    std::u16string text;
    Protection rest;  // what waits without it
};

// A signature counts as visible only if it has a field, the field's data can be read, and it lies
// on a page with a rectangle that is not empty. The order matters, as the data is filled in by the
// call before.
std::u16string TextOf(const SignatureSettings& signature) {
    tavro::TFieldInfo field;
    const bool isSeen = signature.field && tavro::pdfGetFieldInfo(ActiveDocument(), signature.field, &field) &&
                        field.page > 0 && !field.rect.IsEmpty();
    return isSeen ? u"signature by " + signature.signerName + u" on page " + base::IntToWide(field.page)
                  : u"invisible signature by " + signature.signerName;
}

// Each entry starts as a copy of everything and loses just its own item. With two signatures and a
// time stamp, the first entry's rest is the second signature and the time stamp.
std::vector<Waiting> WhatWaits() {
    const Protection all = ActiveProtection();
    std::vector<Waiting> waiting;
    for (size_t i = 0; i < all.signatures.size(); ++i) {
        Waiting& signature = waiting.emplace_back(TextOf(all.signatures[i]), all);
        signature.rest.signatures.erase(signature.rest.signatures.begin() + static_cast<ptrdiff_t>(i));
    }
    if (!all.timeStampServer.empty()) waiting.emplace_back(u"time stamp", all).rest.timeStampServer.clear();
    if (all.encryption) waiting.emplace_back(u"password security", all).rest.encryption.reset();
    return waiting;
}

class WaitingBar final : public ChildWindow {
  public:
    WaitingBar() : ChildWindow(u"TavroWaitingBar") {}

    // False when nothing waits.
    bool Update() {
        std::u16string text;
        for (const Waiting& each : WhatWaits()) text += (text.empty() ? u"With the next save:  " : u",  ") + each.text;
        // The exchange stores the new text and returns the old one, so the bar is painted again
        // only when the text differs.
        if (std::exchange(text_, text) != text_) Repaint();
        return !text_.empty();
    }

  private:
    void OnResize() override {
        const Font font = ChromeFont(kTextSize, WindowDpi());
        const RECT client = ClientRect();
        const int width = TextWidth(callOff_.Text(), font) + Scaled(24),
                  top = (client.bottom - Scaled(kButtonHeight)) / 2;
        // Kept for Paint, which ends the text before the button, and for CallOff, which opens the
        // menu there.
        left_ = client.right - width - Scaled(kMargin);
        callOff_.SetFont(font);
        callOff_.Place({left_, top, left_ + width, top + Scaled(kButtonHeight)});
    }

    void Paint(const Painter& painter) override {
        const ChromeColours& colours = CurrentChromeColours();
        const RECT client = ClientRect();
        painter.Fill(client, colours.band);
        painter.Line({0, 0}, {client.right, 0}, colours.separator);
        painter.Text(text_, {Scaled(kMargin), 0, left_ - Scaled(kMargin), client.bottom},
                     ChromeFont(kTextSize, WindowDpi()), colours.text);
    }

    void CallOff() {
        PopupMenu menu;
        for (const Waiting& each : WhatWaits()) {
            // The entry is gone after the loop, so the menu item owns its copy of the rest.
            menu.Add(u"Without the " + each.text, [rest = each.rest] { ChangeProtection(u"Call Off", rest); });
        }
        menu.Show(Window(), {left_, 0});
        FocusPages();
    }

    std::u16string text_;
    int left_ = 0;  // of the button
    PushButton callOff_{*this, u"Call Off...", [this] { CallOff(); }};
};

std::unique_ptr<WaitingBar> bar;

}  // namespace

void UpdateWaitingBar() {
    // Without a bar there is nothing to take away. An existing one has to go on even when nothing
    // waits, so that its band shrinks to 0.
    if (!bar && !HasPendingProtection(ActiveTab())) return;
    if (!bar) bar = std::make_unique<WaitingBar>();
    ReserveBand(kBand, Side::Bottom, bar->Update() ? Scaled(kHeight) : 0);
    PlaceWaitingBar();
}

void PlaceWaitingBar() {
    if (!bar) return;
    const RECT band = BandRect(kBand);
    IsRectEmpty(&band) ? bar->Hide() : bar->Place(band, ChildWindow::Order::Bottom);  // the File view covers it
}

// A later UpdateWaitingBar creates a new bar if something waits then.
void DestroyWaitingBar() {
    bar.reset();
}

}  // namespace rireriredor::protect
