#include "platform/base/file_access.h"

#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

namespace base {
namespace {

constexpr char kAccessList[] = "system.posix_acl_access";
constexpr uint32_t kListVersion = 2, kNobody = UINT32_MAX;

struct ListEntry {
    uint16_t who, rights;
    uint32_t id;
};

// Calls a function of the system that tells the size it needs when it gets no room.
template <class Call>
std::string Fetch(Call call) {
    const ssize_t size = call(nullptr, 0);
    std::string result(size > 0 ? static_cast<size_t>(size) : 0, 0);
    if (result.empty()) return result;
    const ssize_t filled = call(result.data(), result.size());
    result.resize(filled > 0 ? static_cast<size_t>(filled) : 0);
    return result;
}

std::string Attribute(const std::string& path, const char* name) {
    return Fetch([&](char* room, size_t size) { return getxattr(path.c_str(), name, room, size); });
}

}  // namespace

FileAccess::FileAccess(const std::string& path, const struct stat& status)
    : owner_(status.st_uid), group_(status.st_gid), accessList_(Attribute(path, kAccessList)) {
    const auto ofMode = [&](int shift) { return static_cast<uint16_t>(status.st_mode >> shift & 7); };
    rights_ = {{{kOwner, kNobody}, ofMode(6)}, {{kOwningGroup, kNobody}, ofMode(3)}, {{kOthers, kNobody}, ofMode(0)}};
    ListEntry entry;
    for (size_t at = sizeof kListVersion; at + sizeof entry <= accessList_.size(); at += sizeof entry) {
        std::memcpy(&entry, accessList_.data() + at, sizeof entry);
        // With an access list, the group's place in the mode holds the mask.
        const bool isMasked = entry.who == kNamedUser || entry.who == kOwningGroup || entry.who == kNamedGroup;
        const int rights = isMasked ? entry.rights & ofMode(3) : entry.rights;
        if (entry.who != kMask) rights_[{entry.who, entry.id}] = static_cast<uint16_t>(rights);
    }
    const std::string names = Fetch([&](char* room, size_t size) { return listxattr(path.c_str(), room, size); });
    for (size_t begin = 0; begin < names.size(); begin += std::strlen(names.c_str() + begin) + 1) {
        const std::string name = names.c_str() + begin;
        if (name.starts_with("user.")) notes_.emplace_back(name, Attribute(path, name.c_str()));
    }
}

// What all holders of this kind may do.
mode_t FileAccess::Least(Who who) const {
    mode_t least = 7;
    for (const auto& [holder, rights] : rights_) {
        if (holder.first == who) least &= rights;
    }
    return least;
}

// The rights without an access list: those whom it names count among the group or the others.
mode_t FileAccess::PlainMode(bool keepsGroup) const {
    const mode_t group = Least(kOwningGroup) & Least(kNamedUser);
    const mode_t others = Least(kOthers) & Least(kNamedUser) & Least(kNamedGroup);
    return Least(kOwner) << 6 | (keepsGroup ? group << 3 | others : (group & others) * 011);
}

std::string FileAccess::ListWithFormerOwners(bool keepsOwner, bool keepsGroup) const {
    std::map<Holder, uint16_t> rights = rights_;
    if (!keepsOwner) rights[{kNamedUser, owner_}] = static_cast<uint16_t>(Least(kOwner));
    if (!keepsGroup) {
        rights[{kNamedGroup, group_}] = static_cast<uint16_t>(Least(kOwningGroup));
        rights[{kOwningGroup, kNobody}] = static_cast<uint16_t>(PlainMode(false) & 7);
    }
    uint16_t& mask = rights[{kMask, kNobody}];
    for (const auto& [holder, allowed] : rights) {
        if (holder.first != kOwner && holder.first != kOthers) mask = static_cast<uint16_t>(mask | allowed);
    }
    std::string list(reinterpret_cast<const char*>(&kListVersion), sizeof kListVersion);
    for (const auto& [holder, allowed] : rights) {
        const ListEntry entry{holder.first, allowed, holder.second};
        list.append(reinterpret_cast<const char*>(&entry), sizeof entry);
    }
    return list;
}

bool FileAccess::GiveTo(int file) const {
    constexpr mode_t kNotOwner = 077;
    struct stat status;
    if (fstat(file, &status) != 0) return false;
    // Only root can give a file away, but everybody can give it to a group that he is in. One call for both would fail
    // as a whole.
    const bool keepsGroup = status.st_gid == group_ || fchown(file, static_cast<uid_t>(-1), group_) == 0;
    const bool keepsOwner = status.st_uid == owner_ || fchown(file, owner_, static_cast<gid_t>(-1)) == 0;
    fremovexattr(file, kAccessList);  // that of the folder for new files
    const mode_t mode = PlainMode(keepsGroup);
    // Phones, cloud and network drives often have fixed rights.
    if (fchmod(file, mode) != 0 && (fstat(file, &status) != 0 || status.st_mode & kNotOwner & ~mode)) return false;
    if (!accessList_.empty()) {
        const std::string list = keepsOwner && keepsGroup ? accessList_ : ListWithFormerOwners(keepsOwner, keepsGroup);
        fsetxattr(file, kAccessList, list.data(), list.size(), 0);
    }
    for (const auto& [name, value] : notes_) fsetxattr(file, name.c_str(), value.data(), value.size(), 0);
    return true;
}

}  // namespace base
