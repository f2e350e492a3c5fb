/*
 * Turns encryption settings and the protection found in a file into words for display. One path
 * describes a set of denied rights in a single line; the other opens a file on disk through a
 * temporary EngineDocument and lists what the engine reports as pairs of name and value. Both read
 * the same table of rights, in which a set bit means that the right is denied. No state outlives a
 * call.
 */
#include "app/protect/passwords/security_summary.h"

#include <cstdio>

#include "app/protect/saving/engine_document.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "engine/api/imports.h"
#include "engine/api/signatures.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using namespace tavro;

// Printing is missing here because it has three outcomes instead of two, so both users of this
// table work it out themselves before their loop.
constexpr struct {
    int32_t bit;
    const char16_t *brief, *full;
} kRights[] = {{kDenyChanging, u"Changing", u"Changing the Document"},
               {kDenyCommenting, u"Commenting", u"Commenting"},
               {kDenyFormFilling, u"Form filling", u"Form Field Fill-in or Signing"},
               {kDenyCopying, u"Copying", u"Content Copying"},
               {kDenyAccessibility, u"Accessibility", u"Content Accessibility"},
               {kDenyAssembly, u"Page assembly", u"Document Assembly"}};

const char16_t* YesOrNo(bool isSo) {
    return isSo ? u"Yes" : u"No";
}

// Shows the same 32 bits as a signed number and in hex: -44 gives "-44 (0xFFFFFFD4)".
std::u16string FlagsText(int32_t permissions) {
    char text[32];
    std::snprintf(text, sizeof text, "%d (0x%08X)", permissions, static_cast<uint32_t>(permissions));
    return base::DecodeUtf8(text);
}

}  // namespace

std::u16string EncryptionMethodName(int32_t keyStrength) {
    constexpr const char16_t* kNames[] = {u"RC4 40-bit",  u"RC4 128-bit",      u"RC4 128-bit (extended permissions)",
                                          u"AES 128-bit", u"AES 256-bit (R5)", u"AES 256-bit (R6)"};
    // The cast turns a negative number into a huge one, so one comparison guards both ends: 5
    // gives the last name, while -1 and 6 give "-".
    return static_cast<size_t>(keyStrength) < std::size(kNames) ? kNames[keyStrength] : u"-";
}

std::u16string PermissionSummary(int32_t denied) {
    const auto entry = [&](std::u16string name, int32_t bit) {
        return name + (denied & bit ? u": not allowed" : u": allowed");
    };
    std::u16string text = entry(u"Printing", kDenyPrinting);
    // Low resolution is worth a word only where printing is allowed at all.
    if (!(denied & kDenyPrinting) && (denied & kDenyFinePrinting)) text += u" (low resolution)";
    for (const auto& right : kRights) text += u"; " + entry(right.brief, right.bit);
    return text;
}

std::vector<SecurityProperty> SecurityPropertiesOfFile(const std::u16string& path, const std::string& password) {
    EngineDocument file;
    // The empty password is tried first, to learn whether the file opens without one. A file that
    // cannot be opened at all sets this too, which is why the rows below combine it with
    // isEncrypted.
    const bool needsPassword = !file.OpenSourceFile(path, "");
    const bool isOpen = !needsPassword || file.OpenSourceFile(path, password);
    // Zeroed, so that for a file that was not opened no bit is set and its rights read as allowed.
    TImportEncryption encryption{};
    encryption.structSize = sizeof encryption;
    const bool isEncrypted = isOpen && pdfGetImportEncryption(file.handle, &encryption) && encryption.encrypted;
    const auto denies = [&](int32_t bit) { return (static_cast<int32_t>(encryption.deniedPermissions) & bit) != 0; };

    std::vector<SecurityProperty> rows = {
        {u"Security Method", isEncrypted ? u"Password Security" : u"No Security"},
        {u"Encryption", isEncrypted ? EncryptionMethodName(encryption.cipher) : u"None"},
        {u"Open Password", YesOrNo(isEncrypted && needsPassword)},
        {u"Permissions Password",
         YesOrNo(isEncrypted && HasPermissionsPassword(file.handle, needsPassword ? password : ""))},
        {u"Printing", denies(kDenyPrinting)       ? u"Not Allowed"
                      : denies(kDenyFinePrinting) ? u"Low Resolution"
                                                  : u"Allowed"}};
    for (const auto& right : kRights) rows.push_back({right.full, denies(right.bit) ? u"Not Allowed" : u"Allowed"});
    if (isEncrypted) {
        rows.push_back({u"Permission Flags (/P)", FlagsText(pdfImportPermissions(file.handle))});
        rows.push_back({u"Metadata", denies(kMetadataInClear) ? u"Not Encrypted" : u"Encrypted"});
    }
    if (isOpen) {
        rows.push_back({u"XFA Form", YesOrNo(pdfImportHasXfa(file.handle) > 0)});
        rows.push_back({u"Portfolio", YesOrNo(pdfImportIsPortfolio(file.handle) > 0)});
    }
    rows.push_back({u"Digital Signature", pdfImportSignatureCount(file.handle) > 0  ? u"Signed (not verified)"
                                          : pdfImportHasSignatureField(file.handle) ? u"Signature field present"
                                                                                    : u"None"});
    return rows;
}

}  // namespace rireriredor::protect
