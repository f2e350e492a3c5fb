#pragma once

// What the ribbon offers, in the order in which it shows it.

#include <cstdint>
#include <span>

namespace rireriredor {

enum class RibbonButtonKind : uint8_t {
    Command,
    Menu,   // all of it opens the drop-down
    Split,  // the picture runs the command, the label opens the drop-down
};

struct RibbonButton {
    const char* tab;
    int32_t group;  // from 1 in each tab
    const char* icon;
    const char* label;
    const char* commandId;  // empty: only a drop-down
    bool isSmall;
    RibbonButtonKind kind;
    const char* menuId;  // empty: none
};
std::span<const RibbonButton> RibbonButtons();

constexpr uint32_t kMenuSeparator = 1, kMenuHeading = 8;
struct RibbonMenuItem {
    const char* menuId;
    const char* icon;
    const char* label;
    const char* commandId;
    const char* subMenuId;  // another menu of this table, or empty
    uint32_t flags;
    int32_t argument;
};
std::span<const RibbonMenuItem> RibbonMenuItems();

// The tabs in their order.
std::span<const char* const> RibbonTabs();

// The commands that the caption can show as buttons; empty for any other number.
constexpr int32_t kQatItemCount = 9;
const char* QatItemId(int32_t item);

}  // namespace rireriredor
