/*
 * Connects a producer of bytes to a DiskWriter and boils the outcome down to a bool and an error
 * text.
 */
#include "app/shell/documents/saving/safe_save.h"

#include <cstdlib>
#include <cstring>

#include "app/shell/documents/saving/disk_writer.h"

namespace rireriredor {

bool IsSaveFailureInjected(std::u16string* error) {
    constexpr size_t kLongestValue = 7;
    const char* value = std::getenv("TR_INJECT_SAVE_FAIL");
    // Accepts up to seven characters that begin with 1, so "1" and "1abc" count, but "0" doesn't.
    if (!value || value[0] != '1' || std::strlen(value) > kLongestValue) return false;
    if (error) *error = u"Injected failure (TR_INJECT_SAVE_FAIL): the document was not replaced.";
    return true;
}

bool SafeSave(const std::function<bool(const PieceWriter&)>& produce, const std::u16string& target,
              std::u16string* error, const std::atomic<bool>* cancelled) {
    if (error) *error = target.empty() ? u"No file name." : u"";
    if (target.empty()) return false;
    DiskWriter disk(target, cancelled);
    // Stops at the first failure. The injected one comes after all bytes were produced but before
    // Commit, so the target stays untouched.
    const bool isWritten = disk.Error().empty() && produce([&](std::string_view piece) { return disk.Write(piece); }) &&
                           !IsSaveFailureInjected(error) && disk.Commit();
    // A reason from the disk replaces what the producer has set.
    if (const std::u16string reason = disk.Error(); error && !reason.empty()) *error = reason;
    return isWritten;
}

bool SafeSave(std::string_view bytes, const std::u16string& target, std::u16string* error) {
    return SafeSave([&](const PieceWriter& write) { return write(bytes); }, target, error);
}

}  // namespace rireriredor
