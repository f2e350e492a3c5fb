#include "platform/base/user.h"

#include <pwd.h>
#include <unistd.h>

#include <vector>

namespace base {

std::string UserName() {
    constexpr size_t kRoom = 16384;
    std::vector<char> texts(kRoom);
    passwd entry{}, *found = nullptr;
    getpwuid_r(geteuid(), &entry, texts.data(), texts.size(), &found);
    return found ? found->pw_name : "";
}

}  // namespace base
