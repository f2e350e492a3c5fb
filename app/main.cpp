#include <vector>

#include "app/comments/hooks.h"
#include "app/export/hooks.h"
#include "app/forms/hooks.h"
#include "app/layout/hooks.h"
#include "app/pages/hooks.h"
#include "app/panels/hooks.h"
#include "app/protect/hooks.h"
#include "app/readaloud/hooks.h"
#include "app/shell/diagnostics.h"
#include "app/shell/running_reader.h"
#include "app/shell/state.h"
#include "app/shell/window/main_window.h"
#include "app/tools/hooks.h"
#include "app/viewing/hooks.h"
#include "app/write/hooks.h"
#include "platform/base/message_door.h"
#include "platform/ui/program.h"

namespace rireriredor {
namespace {

int WinMain(const std::vector<std::u16string>& files) {
    if (HandOverToRunningReader(files)) return 0;
    ApplicationState state;
    // They are asked in this order, and later ones paint above earlier ones.
    features::SetPackages({write::Hooks(), tools::Hooks(), comments::Hooks(), layout::Hooks(), view::Hooks(),
                           readaloud::Hooks(), panels::Hooks(), forms::Hooks(), pages::Hooks(), protect::Hooks(),
                           misc::Hooks()});
    if (!OpenMainWindow()) return 1;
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
