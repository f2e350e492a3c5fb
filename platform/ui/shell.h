#pragma once

// The desktop around the program: dropped files and other programs.

#include "platform/ui/types.h"

// Files dropped on a window that accepts them (or on a child of it that does not) arrive as WM_DROPFILES, whose wParam
// is the HDROP. It can be sent on to another window; whoever handles it finishes it.
using HDROP = struct DropHandle*;
// The name's length in characters; with file 0xFFFFFFFF the number of files.
UINT DragQueryFileW(HDROP drop, UINT file, LPWSTR name, UINT size);
void DragFinish(HDROP drop);

// Opens a file, folder or web address with the program that the desktop has for it. Above 32 it worked; 2 when the file
// is missing, 31 when nothing is associated with it. Nothing is ever started through a command shell.
INT_PTR ShellExecuteW(HWND owner, LPCWSTR verb, LPCWSTR file, LPCWSTR parameters, LPCWSTR folder, int show);
