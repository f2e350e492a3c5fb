#pragma once

#include <cstdint>
#include <string>

#include "app/chrome/painter.h"

// A line over the pages that says something while the hands go on, and goes by itself.
namespace rireriredor::forms {

void ShowNotice(const std::u16string& text, int32_t field = 0);  // beside that field, or at the foot of the window
void PaintNotice(const Painter& painter);
void DropOldNotice();  // with every tick

}  // namespace rireriredor::forms
