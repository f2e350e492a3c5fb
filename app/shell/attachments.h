#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

// The name of an embedded file is whatever the document says. These make it safe to show, to write and to open.
namespace rireriredor {

// The name as it is shown, without the characters that hide or turn what is read, and not too long for a message.
std::u16string AttachmentDisplayName(std::u16string_view name);

struct SafeFileName {
    std::u16string fileName;   // can be created in a folder, on any desktop's file system
    std::u16string extension;  // in lower case with its dot, or empty
    bool changed = false, hadDirectionMarks = false;
};
SafeFileName SanitizeAttachmentFileName(std::u16string_view name);

// A type that runs as a program when it is opened.
bool IsBlockedExtension(std::u16string_view extension);

// Where an attachment of the active document is written in order to be opened. Every attachment has a place of its own,
// and a copy that was changed there stays as it is.
std::u16string ExtractionPath(const SafeFileName& name, std::string_view bytes);
// Opens an attachment with the program that the desktop has for it, unless it is of a type that runs or `mayOpen`,
// which asks the user, declines. The caller says what has failed.
struct OpenedAttachment {
    enum Result { Done, NotWritten, NotStarted } result = Done;  // Done also when it was not to be opened
    std::u16string path{};                                       // of its copy, if one was written
};
OpenedAttachment OpenAttachmentOutside(std::u16string_view name, const std::optional<std::string>& bytes,
                                       const std::function<bool(const SafeFileName&)>& mayOpen);
// The document lives on under another name, and so do the user's own copies of its attachments.
void ShareExtractions(const std::u16string& from, const std::u16string& to);
// Why an attachment of the active document gives no bytes, for its user.
std::u16string UnreadableAttachmentText();
bool IsAttachmentProbe();     // TR_ATTACH_PROBE is set: a copy is written, and no program started
void RemoveOldExtractions();  // but none that was changed

}  // namespace rireriredor
