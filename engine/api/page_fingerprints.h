#pragma once

#include <cstdint>
#include <string>

#include "engine/api/handles.h"

namespace tavro {

// By what it draws a page is known in other copies of its document, wherever it stands there. Comments, a save and an
// insertion into another document leave that as it is.
struct TPageFingerprint {
    std::string content;   // of its operations and its pictures; empty for a page that draws nothing
    std::string pictures;  // where they fill the page, as those of a scan do: text that was recognised comes and goes
    friend bool operator==(const TPageFingerprint&, const TPageFingerprint&) = default;
};
TPageFingerprint pdfGetPageFingerprint(Handle document, int32_t page);  // from 1

}  // namespace tavro
