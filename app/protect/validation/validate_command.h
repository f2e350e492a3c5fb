#pragma once

namespace rireriredor::protect {

bool FileCarriesSignatures();  // the active document's file
void ValidateSignatures();

}  // namespace rireriredor::protect
