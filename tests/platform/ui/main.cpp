#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "platform/ui/program.h"

// One session for all tests, with a settings folder of its own.
int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    char folder[] = "/tmp/ui-settings-XXXXXX";
    if (!mkdtemp(folder)) return 1;
    setenv("XDG_CONFIG_HOME", folder, 1);
    int result;
    {
        desktop::Session session(argc, argv);
        result = RUN_ALL_TESTS();
    }
    return std::system(("rm -r " + std::string(folder)).c_str()) ? 1 : result;
}
