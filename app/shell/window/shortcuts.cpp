/*
 * Parses a key combination by stripping modifier prefixes until none matches and looking up what
 * remains as one key name. Matching is exact and case-sensitive, and the modifiers may come in any
 * order.
 */
#include "app/shell/window/shortcuts.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

struct Modifier {
    std::string_view prefix;
    bool Shortcut::*flag;
};
constexpr Modifier kModifiers[] = {
    {"Ctrl+", &Shortcut::control}, {"Shift+", &Shortcut::shift}, {"Alt+", &Shortcut::alt}};

struct NamedKey {
    std::string_view name;
    int key;
};
constexpr NamedKey kKeys[] = {{"+", VK_OEM_PLUS},    {"-", VK_OEM_MINUS},    {"Home", VK_HOME},  {"End", VK_END},
                              {"Page Up", VK_PRIOR}, {"Page Down", VK_NEXT}, {"Tab", VK_TAB},    {"Delete", VK_DELETE},
                              {"Insert", VK_INSERT}, {"Enter", VK_RETURN},   {"Esc", VK_ESCAPE}, {"Space", VK_SPACE}};

// Returns 0 for an unknown name. Digits and capital letters are their own virtual key codes. "F"
// alone counts as a letter and "F5" gives VK_F1 + 4, while "F05" and "F25" are refused.
int KeyFromName(std::string_view name) {
    const bool oneLetter =
        name.size() == 1 && ((name[0] >= '0' && name[0] <= '9') || (name[0] >= 'A' && name[0] <= 'Z'));
    if (oneLetter) return name[0];
    if (name.size() > 1 && name[0] == 'F' && name[1] != '0') {
        const auto number = base::ParseInteger(name.substr(1));
        return number && *number >= 1 && *number <= 24 ? VK_F1 + static_cast<int>(*number) - 1 : 0;
    }
    const auto* key = std::ranges::find(kKeys, name, &NamedKey::name);
    return key == std::end(kKeys) ? 0 : key->key;
}

}  // namespace

bool ParseShortcut(std::string_view text, Shortcut& shortcut) {
    Shortcut result;
    for (bool more = true; more;) {
        const auto* modifier =
            std::ranges::find_if(kModifiers, [&](const Modifier& m) { return text.starts_with(m.prefix); });
        more = modifier != std::end(kModifiers);
        if (!more) break;
        // A repeated modifier, as in "Ctrl+Ctrl+S", fails.
        if (result.*modifier->flag) return false;
        result.*modifier->flag = true;
        text.remove_prefix(modifier->prefix.size());
    }
    // In "Ctrl++" the prefix takes the first plus and the second is left as the key. An empty rest
    // gives 0, and the caller's shortcut then stays as it was.
    result.key = KeyFromName(text);
    if (result.key) shortcut = result;
    return result.key != 0;
}

}  // namespace rireriredor
