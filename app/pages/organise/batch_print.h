#pragma once

namespace rireriredor::pages {

void BatchPrintCommand();  // several files, one after the other

}  // namespace rireriredor::pages
