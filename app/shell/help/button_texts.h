#pragma once

#include "app/chrome/ribbon_tables.h"

namespace rireriredor {

// One sentence on what a button of the ribbon is for; empty where its label says it all.
const char* ButtonExplanation(const RibbonButton& button);

}  // namespace rireriredor
