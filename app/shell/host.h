#pragma once

#include "app/chrome/host.h"

// How the window chrome reaches the shell.
namespace rireriredor {

ui::Host* AppHost();
ui::DocHost* AppDocHost();
ui::BackstageHost* AppBackstageHost();

}  // namespace rireriredor
