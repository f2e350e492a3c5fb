#pragma once

// All that a feature package sees of the shell. The shell's own state (state.h) is not behind any of these.
//
// Included where they are needed: app/chrome/command_names.h (cmd::kSave ...), settings/settings.h, dialogs/*.h,
// services/*.h (what packages offer each other), documents/saving/saving.h, window/window_chrome.h and
// app/chrome/sidebar.h (panels), app/chrome/theme.h.

#include "app/shell/dialogs/messages.h"              // Warn, Ask
#include "app/shell/documents/editing/edit_scope.h"  // round every change
#include "app/shell/documents/editing/undo.h"
#include "app/shell/documents/tabs/active.h"     // the active document, its path and serial
#include "app/shell/documents/tabs/tab_state.h"  // PerTab, PerDocument
#include "app/shell/documents/tabs/tabs.h"       // opening files, the list of tabs
#include "app/shell/feature_hooks.h"             // what the shell calls; the table of commands
#include "app/shell/navigation/navigation.h"     // page, zoom, rotation, scrolling
#include "app/shell/navigation/page_ids.h"       // pages, wherever they are moved
#include "app/shell/navigation/selection.h"      // selected text, the hand
#include "app/shell/navigation/view_mapping.h"   // between pages and the window
#include "app/shell/paths.h"
#include "app/shell/window/bands.h"   // the window, its bands, invalidating
#include "app/shell/window/mouse.h"   // what a press began
#include "app/shell/window/timers.h"  // Timer, RunLater
#include "app/shell/window/wait_cursor.h"
