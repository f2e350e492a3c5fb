#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/base/files.h"
#include "platform/ui/program.h"

// The body of main() for tests with windows: one session for all of them, with a settings folder of its own.
inline int RunTestsInSession(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    const base::TemporaryFolder folder;
    if (folder.Path().empty()) return 1;
    setenv("XDG_CONFIG_HOME", folder.Path().c_str(), 1);
    setenv("CUPS_SERVER", "/nonexistent", 1);  // nothing may go to the machine's printers
    const desktop::Session session(argc, argv);
    return RUN_ALL_TESTS();
}
