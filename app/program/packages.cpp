#include "app/program/packages.h"

#include "app/comments/hooks.h"
#include "app/export/hooks.h"
#include "app/forms/hooks.h"
#include "app/layout/hooks.h"
#include "app/pages/hooks.h"
#include "app/panels/hooks.h"
#include "app/protect/hooks.h"
#include "app/readaloud/hooks.h"
#include "app/tools/hooks.h"
#include "app/viewing/hooks.h"
#include "app/write/hooks.h"

namespace rireriredor {

void InstallPackages() {
    // They are asked in this order, and later ones paint above earlier ones.
    features::SetPackages({write::Hooks(), tools::Hooks(), comments::Hooks(), layout::Hooks(), view::Hooks(),
                           readaloud::Hooks(), panels::Hooks(), forms::Hooks(), pages::Hooks(), protect::Hooks(),
                           misc::Hooks()});
}

}  // namespace rireriredor
