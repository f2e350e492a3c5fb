#pragma once

#include <string_view>

#include "app/annotwriters/records/shape.h"
#include "app/chrome/painter.h"
#include "engine/api/annotation_icons.h"
#include "engine/api/geometry.h"

// The icons of notes and attachments for panels and menus. On a page the engine draws the same programs.
namespace rireriredor::tools {

// Plays a tavro::IconProgram's operators; `color` stands for its "%C%". Whether it painted anything.
bool DrawIconStream(const Painter& painter, const tavro::Matrix& toPixels, std::string_view program, int32_t color,
                    double opacity = 1);
// Draws the icon as large as it fits, in the middle of the rectangle.
void DrawIconProgram(const Painter& painter, const RECT& within, const tavro::IconProgram& icon, int32_t color,
                     double opacity = 1);

// An icon number that is out of range gives the nearest icon.
const tavro::IconProgram& NoteIconProgram(int32_t icon);
const tavro::IconProgram& AttachmentIconProgram(int32_t icon);

}  // namespace rireriredor::tools
