#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/base/files.h"
#include "platform/ui/program.h"

// One session for all tests, with a settings folder of its own.
int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    const base::TemporaryFolder settings;
    setenv("XDG_CONFIG_HOME", settings.Path().c_str(), 1);
    setenv("XDG_RUNTIME_DIR", settings.Path().c_str(), 1);  // where a second start looks for the first
    const desktop::Session session(argc, argv);
    return RUN_ALL_TESTS();
}
