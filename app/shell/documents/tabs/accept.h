#pragma once

namespace rireriredor {

// Which files are opened, and whether the user is asked for it.
enum class Accept {
    Anything,
    Unasked,   // no question for a password
    OnlyWhole  // no file that had to be repaired, and no question for a password
};

}  // namespace rireriredor
