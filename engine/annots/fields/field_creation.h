#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/api/fields.h"
#include "engine/document/document.h"

// New fields. From the start they are what imported ones are: a dictionary in the object table, which is a widget
// annotation of its page. Rectangles are in default user space; the result is the field's handle.
namespace tavro {

int32_t AddField(TTavroPdfDoc& doc, const TNewField& field, TTavroPdfPage& page, const Rect& rect);
int32_t AddPushButton(TTavroPdfDoc& doc, const std::u16string& name, const std::u16string& caption, TTavroPdfPage& page,
                      const Rect& rect);

bool SetButtonIcon(TTavroPdfDoc& doc, int32_t handle, int32_t icon, std::string_view imageFile);
bool SetFieldBorderWidth(TTavroPdfDoc& doc, int32_t handle, double width);
bool SetFieldFlags(TTavroPdfDoc& doc, int32_t handle, int32_t flags, bool replace);
// Opens a template with a frame and the word in it; 0 when there is none.
int32_t BeginFieldAppearance(TTavroPdfDoc& doc, int32_t handle, std::u16string_view word);

}  // namespace tavro
