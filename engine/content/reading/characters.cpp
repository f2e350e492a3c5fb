#include "engine/content/reading/characters.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace tavro {

namespace {

constexpr std::pair<char16_t, char16_t> kAccents[] = {
    {u'^', 0x302},  {u'`', 0x300},  {u'~', 0x303},  {0x0A8, 0x308}, {0x0AF, 0x304}, {0x0B4, 0x301},
    {0x0B8, 0x327}, {0x2C6, 0x302}, {0x2C7, 0x30C}, {0x2C9, 0x304}, {0x2CA, 0x301}, {0x2CB, 0x300},
    {0x2D8, 0x306}, {0x2D9, 0x307}, {0x2DA, 0x30A}, {0x2DB, 0x328}, {0x2DC, 0x303}, {0x2DD, 0x30B},
};

}  // namespace

void AppendPlain(std::u16string& text, char16_t unit) {
    const bool isForm = (unit >= 0xFB00 && unit < 0xFE00) || (unit >= 0xFE70 && unit < 0xFEFF);
    const std::u16string letters = isForm ? Decomposition(unit) : std::u16string();
    if (letters.empty()) {
        text += unit;
        return;
    }
    text.append(letters, letters.size() > 1 && letters[0] == u' ');  // a mark that stands by itself
}

char16_t CombiningAccent(char16_t unit) {
    if (unit > 0x2DD || (unit < 0xA8 && unit != u'^' && unit != u'`' && unit != u'~')) return 0;
    const auto found = std::ranges::find(kAccents, unit, [](const auto& row) { return row.first; });
    return found == std::end(kAccents) ? u'\0' : found->second;
}

}  // namespace tavro
