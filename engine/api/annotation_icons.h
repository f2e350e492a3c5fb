#pragma once

#include "engine/api/annotation_codes.h"

namespace tavro {

// Operators of a content stream that draw within `width` by `height`; "%C%" stands for setting the icon's own colour
// for filling.
struct IconProgram {
    const char* name;
    const char* program;
    float width, height;
};
extern const IconProgram NoteIconPrograms[kNoteOtherIcon];
extern const IconProgram AttachmentIconPrograms[kAttachOtherIcon];

}  // namespace tavro
