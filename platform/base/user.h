#pragma once

#include <string>

namespace base {

std::string UserName();  // the one by which the user logs in; empty when the system knows none

}  // namespace base
