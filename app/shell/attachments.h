#pragma once

#include <string>
#include <string_view>

// The name of an embedded file is whatever the document says. These make it safe to show, to write and to open.
namespace rireriredor {

// Without the characters that hide or turn what is read, and not too long for a message.
std::u16string AttachmentDisplayName(std::u16string_view name);

struct SafeFileName {
    std::u16string fileName;   // can be created in a folder, on any desktop's file system
    std::u16string extension;  // in lower case with its dot, or empty
    bool changed = false, hadDirectionMarks = false;
};
SafeFileName SanitizeAttachmentFileName(std::u16string_view name);

// A type that runs as a program when it is opened.
bool IsBlockedExtension(std::u16string_view extension);
void WarnOfBlockedAttachment(std::u16string_view name);

// Where an attachment is written in order to be opened, and writing it there, marked as foreign.
std::u16string ExtractionPath(const SafeFileName& name);
bool ExtractAttachment(const SafeFileName& name, std::string_view bytes);
void RemoveOldExtractions();

}  // namespace rireriredor
