#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "platform/ui/program.h"

// One session for all tests, with a settings folder of its own.
int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    char folder[] = "/tmp/ui-settings-XXXXXX";
    if (!mkdtemp(folder)) return 1;
    setenv("XDG_CONFIG_HOME", folder, 1);
    setenv("CUPS_SERVER", "/nonexistent", 1);  // nothing may go to the machine's printers
    int result;
    {
        desktop::Session session(argc, argv);
        result = RUN_ALL_TESTS();
    }
    std::filesystem::remove_all(folder);
    return result;
}
