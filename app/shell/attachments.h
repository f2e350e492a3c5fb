#pragma once

#include <optional>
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

// Where an attachment of the active document is written in order to be opened. Every attachment has a place of its own,
// and a copy that was changed there stays as it is.
std::u16string ExtractionPath(const SafeFileName& name, std::string_view bytes);
// Writes it there, marked as foreign, and gives its path. When the user has changed an earlier copy, he is asked which
// one he wants: nothing when neither, and `failed` says whether the file could not be written.
std::optional<std::u16string> ExtractAttachment(const SafeFileName& name, std::string_view bytes, bool& failed);
void RemoveOldExtractions();  // but none that was changed

}  // namespace rireriredor
