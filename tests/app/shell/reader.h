#pragma once

// The fixture, and the shell's own state, which only the shell's tests look at.

#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/host.h"
#include "app/shell/navigation/find.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/state.h"
#include "app/shell/window/main_window.h"
#include "platform/ui/clipboard.h"
#include "reader/reader_test.h"
