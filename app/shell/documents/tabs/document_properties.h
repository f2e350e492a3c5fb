#pragma once

#include "app/chrome/host.h"

namespace rireriredor {

// Facts about the active document for the File view; nothing without one.
ui::DocumentProperties ReadDocumentProperties();

}  // namespace rireriredor
