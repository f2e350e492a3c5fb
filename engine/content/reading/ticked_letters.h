#pragma once

#include "engine/content/reading/page_text.h"

namespace tavro {

constexpr char16_t kTick = 0x2612;

// Many forms have their boxes as letters. Makes those ticked ones that a field lies on which is on.
void TickLetters(PageText& page);

}  // namespace tavro
