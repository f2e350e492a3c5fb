#include <vector>

#include "app/program/packages.h"
#include "app/shell/diagnostics.h"
#include "app/shell/running_reader.h"
#include "app/shell/state.h"
#include "app/shell/window/main_window.h"
#include "platform/base/desktop_entry.h"
#include "platform/base/single_instance.h"
#include "platform/ui/program.h"

namespace rireriredor {
namespace {

int WinMain(const std::vector<std::u16string>& files) {
    if (HandOverToRunningReader(files)) return 0;
    ApplicationState state;
    InstallPackages();
    if (!OpenMainWindow()) return 1;
    SetProgramOfFurtherWindows(base::ProgramPath());
    const auto door = TakeFilesOfLaterStarts();
    return RunMainWindow(files);
}

}  // namespace
}  // namespace rireriredor

int main(int argc, char** argv) {
    const desktop::Session session(argc, argv);
    rireriredor::StartupStep("desktop session");
    std::vector<std::u16string> files = desktop::Arguments();
    if (!files.empty()) files.erase(files.begin());
    return rireriredor::WinMain(files);
}
