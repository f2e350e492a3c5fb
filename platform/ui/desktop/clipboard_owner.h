#pragma once

namespace desktop {

// What is on the clipboard comes from the program that copied it. While that hangs, Qt waits for each answer five
// seconds and asks many times, and the window stands still: who needs the clipboard asks here first.
bool IsClipboardAnswering();

}  // namespace desktop
