#include <vector>

#include "app/shell/diagnostics.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/main_window.h"
#include "app/shell/running_reader.h"
#include "app/shell/state.h"
#include "platform/base/message_door.h"
#include "platform/ui/program.h"

using namespace rireriredor;

namespace {

// Each package has its place here: they are asked in this order, and later ones paint above earlier ones.
constexpr FeatureHooks kPackages[] = {
    {"write"},  {"tools"}, {"comments"}, {"layout"},  {"view"}, {"readaloud"},
    {"panels"}, {"forms"}, {"pages"},    {"protect"}, {"misc"},
};

}  // namespace

int main(int argc, char** argv) {
    const desktop::Session session(argc, argv);
    StartupPhase("desktop session");
    std::vector<std::u16string> files = desktop::Arguments();
    files.erase(files.begin());
    if (HandOverToRunningReader(files)) return 0;
    ApplicationState state;
    features::SetPackages(kPackages);
    if (!OpenMainWindow()) return 1;
    const auto door = TakeFilesOfLaterStarts();
    return RunMainWindow(files);
}
