#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/api/fields.h"
#include "engine/document/document.h"
#include "engine/document/records/form_records.h"

// New fields. From the start they are what imported ones are: a dictionary in the object table, which is a widget
// annotation of its page. Rectangles are in default user space; the result is the field's handle.
namespace tavro {

struct TNewField {
    TFieldType type = kFieldText;
    std::u16string name;  // a radio button joins the group of this name; the number is then its own
    int32_t flags = 0, maxLength = 0;
    std::u16string onState = u"Yes";
    std::vector<TFieldOption> options;
};

// A field with its widget. With a `parent` it stands inside that group or field, as "parent.name"; the result is 0 when
// that can have no kids. A radio button joins the group of its name.
int32_t AddField(TTavroPdfDoc& doc, const TNewField& field, TTavroPdfPage& page, const Rect& rect, int32_t parent = 0);
// A field that has no widget until AddWidget gives it one. With kFieldOther it only groups the fields inside of it.
int32_t AddFieldGroup(TTavroPdfDoc& doc, const TNewField& field, int32_t parent = 0);
// Adds one more place in which a field shows its value. The result is the handle of that kid.
int32_t AddWidget(TTavroPdfDoc& doc, int32_t field, TTavroPdfPage& page, const Rect& rect,
                  const std::u16string& onState = {});
int32_t AddPushButton(TTavroPdfDoc& doc, const std::u16string& name, const std::u16string& caption, TTavroPdfPage& page,
                      const Rect& rect);

// Packets are written in the order in which they came, and one of the same name is replaced. They are taken to hold
// the values that the fields have now: after a further change the saved file goes without them.
void SetXfaPacket(TTavroPdfDoc& doc, XfaPacket packet);

bool SetButtonIcon(TTavroPdfDoc& doc, int32_t handle, int32_t icon, std::string_view imageFile);
bool SetFieldBorderWidth(TTavroPdfDoc& doc, int32_t handle, double width);
bool SetFieldFlags(TTavroPdfDoc& doc, int32_t handle, int32_t flags, bool replace);
// Opens a template with a frame and the word in it, which is turned counter-clockwise by as many degrees more; 0 when
// there is none.
int32_t BeginFieldAppearance(TTavroPdfDoc& doc, int32_t handle, std::u16string_view word, int32_t turn = 0);

}  // namespace tavro
