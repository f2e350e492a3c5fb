/*
 * Reads the names of the effective user from the system's user database.
 */
#include "platform/base/user.h"

#include <pwd.h>
#include <unistd.h>

#include <vector>

namespace base {

namespace {

std::string OfUser(char* passwd::*field) {
    constexpr size_t kRoom = 16384;
    std::vector<char> texts(kRoom);
    passwd entry{}, *found = nullptr;
    getpwuid_r(geteuid(), &entry, texts.data(), texts.size(), &found);
    // `found` stays null on an error as well as for an unknown user. The field points into
    // `texts`, so it is copied before that goes.
    return found && found->*field ? found->*field : "";
}

}  // namespace

std::string UserName() {
    return OfUser(&passwd::pw_name);
}

std::string FullUserName() {
    const std::string details = OfUser(&passwd::pw_gecos);  // the name, an office, telephone numbers
    const std::string name = details.substr(0, details.find(','));
    // "Ann Lee,Room 5" gives "Ann Lee"; blanks alone give the login name.
    return name.find_first_not_of(' ') == name.npos ? UserName() : name;
}

}  // namespace base
