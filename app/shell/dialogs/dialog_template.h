#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/dialogs.h"

namespace rireriredor {

// A dialog written in code, in the desktop's interface font. Lengths are dialog units.
class DialogTemplate {
  public:
    DialogTemplate(std::u16string_view title, int width, int height);
    // `atom` is one of BUTTON_ATOM, EDIT_ATOM and so on. The focus begins at the first item with WS_TABSTOP.
    DialogTemplate& Add(WORD atom, DWORD style, DWORD exStyle, int x, int y, int width, int height, int id,
                        std::u16string_view text = {});
    const DLGTEMPLATE* Data() const { return words_.data(); }

  private:
    void Word(int value) { words_.push_back(static_cast<uint16_t>(value)); }
    void Double(DWORD value);
    void Text(std::u16string_view text);
    std::vector<DLGTEMPLATE> words_;
};

std::u16string DialogItemText(HWND dialog, int id);

}  // namespace rireriredor
