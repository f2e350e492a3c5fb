#pragma once

#include <string>

namespace base {

std::string UserName();      // the one by which the user logs in; empty when the system knows none
std::string FullUserName();  // as people write it, or else the same

}  // namespace base
