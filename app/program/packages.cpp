#include "app/program/packages.h"

#include "app/comments/hooks.h"
#include "app/export/hooks.h"
#include "app/forms/hooks.h"
#include "app/pages/hooks.h"
#include "app/panels/hooks.h"
#include "app/protect/hooks.h"
#include "app/readaloud/hooks.h"
#include "app/reading_aids/hooks.h"
#include "app/snapshot/hooks.h"
#include "app/split_view/hooks.h"
#include "app/tools/hooks.h"

namespace rireriredor {

void InstallPackages() {
    // Packages are asked in this order, and later ones paint above earlier ones.
    features::SetPackages({tools::Hooks(), comments::Hooks(), split_view::Hooks(), reading_aids::Hooks(),
                           readaloud::Hooks(), panels::Hooks(), forms::Hooks(), pages::Hooks(), protect::Hooks(),
                           snapshot::Hooks(), exports::Hooks()});
}

}  // namespace rireriredor
