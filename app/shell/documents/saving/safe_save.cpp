#include "app/shell/documents/saving/safe_save.h"

#include <cstdlib>
#include <cstring>

#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor {

bool IsSaveFailureInjected(std::u16string* error) {
    constexpr size_t kLongestValue = 7;
    const char* value = std::getenv("TR_INJECT_SAVE_FAIL");
    if (!value || value[0] != '1' || std::strlen(value) > kLongestValue) return false;
    if (error) *error = u"Injected failure (TR_INJECT_SAVE_FAIL): the document was not replaced.";
    return true;
}

bool SafeSave(const std::function<bool(const PieceWriter&)>& produce, const std::u16string& target,
              std::u16string* error) {
    if (error) *error = target.empty() ? u"No file name." : u"";
    if (target.empty()) return false;
    base::SafeFileWriter file(base::EncodeUtf8(target));
    const auto fail = [&](const char16_t* step) {
        if (error) *error = step + (u"\n" + base::DecodeUtf8(base::SystemErrorText(file.ErrorNumber())));
        return false;
    };
    if (file.ErrorNumber()) {
        // The writer has no temporary file when it has refused the target itself.
        return fail(file.TemporaryPath().empty() ? u"The document could not be replaced:"
                                                 : u"Could not create a file next to the document:");
    }
    const bool isProduced = produce([&](std::string_view piece) { return file.Write(piece.data(), piece.size()); });
    if (!file.Flush()) return fail(u"The file could not be written:");
    if (!isProduced || IsSaveFailureInjected(error)) return false;
    return file.Commit() || fail(u"The document could not be replaced:");
}

bool SafeSave(std::string_view bytes, const std::u16string& target, std::u16string* error) {
    return SafeSave([&](const PieceWriter& write) { return write(bytes); }, target, error);
}

}  // namespace rireriredor
