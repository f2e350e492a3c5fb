#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "platform/ui/program.h"

// One session for all tests, with a settings folder of its own.
int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    char folder[] = "/tmp/chrome-settings-XXXXXX";
    if (!mkdtemp(folder)) return 1;
    setenv("XDG_CONFIG_HOME", folder, 1);
    int result;
    {
        desktop::Session session(argc, argv);
        result = RUN_ALL_TESTS();
    }
    std::filesystem::remove_all(folder);
    return result;
}
