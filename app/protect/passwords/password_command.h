/*
 * Lets the user change or remove the active document's password security.
 */
#pragma once

namespace rireriredor::protect {

void ApplyPasswordSecurity();

}  // namespace rireriredor::protect
