#pragma once

namespace rireriredor::protect {

bool FileCarriesSignatures();  // that of the active document
void ValidateSignatures();

}  // namespace rireriredor::protect
