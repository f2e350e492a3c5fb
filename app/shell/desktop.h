#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What the desktop offers every program: others that open a file, and the clipboard.
namespace rireriredor {

// Opens a file, a folder or an address with the program that the desktop has for it. False when there is none.
bool OpenWithDesktop(const std::u16string& target);

std::string ClipboardPicture();             // as a PNG file, with its transparency; empty for none
std::u16string ClipboardText();             // its lines end with "\n"
uint32_t ClipboardChanges();                // another number whenever somebody has copied something
std::vector<std::u16string> CopiedFiles();  // in a file manager
// The following functions ask at most once for each change of the clipboard. That file managers add the names of copied
// files makes no text.
bool HasClipboardText();
bool HasCopiedFiles();

}  // namespace rireriredor
