#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace base {

// Who may do what with a file, and the notes that programs have attached to it: what a new file has to take over from
// the one that it replaces.
class FileAccess {
  public:
    FileAccess(const std::string& path, const struct stat& status);

    // What everybody may do, whoever owns the file. A new one can have it from its first moment.
    mode_t CommonMode() const { return PlainMode(false); }
    // Gives these rights to a new file of the writer's own. What cannot be kept opens it to nobody who could not open
    // the old one. False when the disk gives it more rights than that and lets nobody change them.
    bool GiveTo(int file) const;

  private:
    // Kinds of holders as the access list in the file's attributes numbers them, in the order that it has.
    enum Who : uint16_t { kOwner = 1, kNamedUser = 2, kOwningGroup = 4, kNamedGroup = 8, kMask = 16, kOthers = 32 };
    using Holder = std::pair<uint16_t, uint32_t>;  // with the number of a user or group that is named

    mode_t Least(Who who) const;
    mode_t PlainMode(bool keepsGroup) const;
    std::string ListWithFormerOwners(bool keepsOwner, bool keepsGroup) const;

    const uid_t owner_;
    const gid_t group_;
    std::string accessList_;             // as it stands in the attribute; mostly empty
    std::map<Holder, uint16_t> rights_;  // of 7, behind the mask
    std::vector<std::pair<std::string, std::string>> notes_;
};

}  // namespace base
