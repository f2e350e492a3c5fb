#include <unistd.h>

#include <cstdlib>
#include <string>
#include <vector>

#include "app/program/packages.h"
#include "app/shell/diagnostics.h"
#include "app/shell/running_reader.h"
#include "app/shell/state.h"
#include "app/shell/window/main_window.h"
#include "platform/base/desktop_entry.h"
#include "platform/base/loose_threads.h"
#include "platform/base/single_instance.h"
#include "platform/base/text.h"
#include "platform/ui/program.h"
#include "platform/ui/settings.h"

namespace rireriredor {
namespace {

int WinMain(const std::vector<std::u16string>& files) {
    if (HandOverToRunningReader(files)) return 0;
    // First of all, for those that start at the same moment.
    const auto door = TakeFilesOfLaterStarts();
    if (door && !door->IsOpen() && HandOverToRunningReader(files)) return 0;
    ApplicationState state;
    InstallPackages();
    if (!OpenMainWindow(files.empty() ? std::u16string() : files.front())) return 1;
    SetProgramOfFurtherWindows(base::ProgramPath());
    return RunMainWindow(files);
}

// Starts the program again in the place of this one, which has ended.
void StartAgainWith(const std::vector<std::u16string>& files) {
    std::vector<std::string> arguments{base::ProgramPath()};
    for (const std::u16string& file : files) arguments.push_back(base::EncodeUtf8(file));
    std::vector<char*> pointers;
    for (std::string& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    execv(pointers[0], pointers.data());
}

}  // namespace
}  // namespace rireriredor

int main(int argc, char** argv) {
    const desktop::Session session(argc, argv);
    rireriredor::StartupStep("desktop session");
    std::vector<std::u16string> files = desktop::Arguments();
    if (!files.empty()) files.erase(files.begin());
    const int result = rireriredor::WinMain(files);
    desktop::SaveSettings();
    if (const auto late = rireriredor::FilesThatCameTooLate(); !late.empty()) rireriredor::StartAgainWith(late);
    if (base::IsAnyLoose()) std::_Exit(result);  // it may never end, and would find the program half taken down
    return result;
}
