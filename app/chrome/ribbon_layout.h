#pragma once

#include <string>
#include <vector>

#include "app/chrome/ribbon_tables.h"
#include "platform/ui/types.h"

namespace rireriredor {

// Measures at 96 dpi.
constexpr int kCaptionHeight = 42, kTabRowHeight = 32, kRibbonBodyHeight = 92;
constexpr int kLargeIcon = 28, kSmallIcon = 17;

// A large button's label on one or two lines, of about the same width.
std::vector<std::u16string> LabelLines(const RibbonButton& button, int dpi);

struct PlacedButton {
    const RibbonButton* button;
    RECT rect;
};

struct RibbonLayout {
    std::vector<PlacedButton> buttons;
    std::vector<int> separators;                // hairlines between the groups
    std::vector<const RibbonButton*> overflow;  // whole groups from the right that did not fit
    RECT more;                                  // the button that shows them; empty when all fit
};
RibbonLayout LayOutTab(const char* tab, int width, int top, int dpi);

}  // namespace rireriredor
