// The whole reader, driven by a script.

#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <iterator>

#include "app/program/packages.h"
#include "app/shell/running_reader.h"
#include "app/shell/state.h"
#include "app/shell/window/main_window.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/ui/program.h"
#include "scripts/driver/script.h"
#include "walk/walk.h"

namespace {

using namespace rireriredor;

// A variable that is set to nothing counts as missing, so "QT_QPA_PLATFORM=" still gets the
// default in main.
bool Has(const char* variable) {
    const char* value = std::getenv(variable);
    return value && *value;
}

std::optional<std::string> ReadScriptFile(const std::string& path) {
    if (path != "-") return base::ReadWholeFile(path);
    return std::string(std::istreambuf_iterator<char>(std::cin), {});
}

// A script can end deep inside dialogs, from where nothing unwinds.
std::optional<base::TemporaryFolder> settings;
void RemoveSettings() {
    settings.reset();
}

[[noreturn]] void GiveUp(const std::string& why) {
    std::cerr << "readertool: " << why << std::endl;
    // Runs the at_quick_exit handlers but no destructors, so once main has registered
    // RemoveSettings the temporary folder goes even when a script gives up inside nested dialogs.
    std::quick_exit(1);
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 2) GiveUp("usage: readertool SCRIPT [FILE.pdf ...]; the script \"-\" is the standard input");
    // Has to come before the Session is made, as Qt picks its platform when the application object
    // is created. A value from outside wins.
    if (!Has("QT_QPA_PLATFORM")) setenv("QT_QPA_PLATFORM", "offscreen", 1);
    if (std::string_view(argv[1]).starts_with("--")) return walk::Main(argc, argv);
    const std::optional<std::string> script = ReadScriptFile(argv[1]);
    if (!script) GiveUp(std::string(argv[1]) + " cannot be read");
    // Registering before the folder exists does no harm: resetting an empty optional does nothing.
    std::at_quick_exit(RemoveSettings);
    settings.emplace();
    for (const char* folder : {"XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"}) {
        // Both variables may lead to the same temporary folder; one that the caller has set is
        // kept.
        if (!Has(folder)) setenv(folder, settings->Path().c_str(), 1);
    }
    driver::Options options{.output = &std::cout, .onFailure = GiveUp};
    if (const char* patience = std::getenv("READERTOOL_PATIENCE")) {
        // A value that is no number leaves the default patience in place.
        options.patience = static_cast<int>(base::ParseInteger(patience).value_or(options.patience));
    }
    std::vector<std::u16string> files;
    for (int i = 2; i < argc; ++i) files.push_back(base::DecodePath(argv[i]));

    const desktop::Session session(argc, argv);
    const ApplicationState state;
    InstallPackages();
    if (!OpenMainWindow()) GiveUp("the window cannot be made");
    driver::Play(driver::ReadScript(*script), options, [&] { OpenForUser(files); });
    driver::CloseWithoutSaving();
    return 0;
}
