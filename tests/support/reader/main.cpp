#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "platform/base/files.h"
#include "platform/ui/program.h"
#include "platform/ui/settings.h"

namespace {

// Each test begins as the program's first start does.
class FreshSettings final : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        desktop::RemoveSettings(u"Software");
        for (const auto& entry : std::filesystem::directory_iterator(base::ConfigFolder())) {
            if (entry.path().filename() != "settings.ini") std::filesystem::remove_all(entry);
        }
    }
};

}  // namespace

// One session for all tests.
int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    const base::TemporaryFolder folder;
    for (const char* variable : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"}) {
        setenv(variable, folder.Path().c_str(), 1);
    }
    setenv("CUPS_SERVER", "/nonexistent", 1);  // nothing may go to the machine's printers
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    testing::UnitTest::GetInstance()->listeners().Append(new FreshSettings);
    const desktop::Session session(argc, argv);
    return RUN_ALL_TESTS();
}
