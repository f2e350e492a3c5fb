/*
 * Finds out which programs and printers the exports can reach, and whether the fake mode replaces
 * them. FindOfficeTargets looks anew at each call, while ProbeOfficeTargets keeps its first
 * answer, so a printer added later is seen only by the former. The Evernote tool is sought by
 * listing possible paths, those from the registry first, and taking the first one that exists on
 * disk.
 */
#include "app/export/targets/outside_targets.h"

#include <algorithm>

#include "app/export/targets/office_conversion.h"
#include "app/shell/documents/printing/printer_job.h"
#include "app/shell/paths.h"
#include "app/shell/settings/settings.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/user_folders.h"

namespace rireriredor::exports {
namespace {

constexpr char kEnScript[] = "ENScript.exe";

// An installation is recorded as the tool itself, as the client beside it, or as their folder.
std::string EnScriptOf(const std::string& recorded) {
    // A recorded "Evernote.exe" is swapped for the tool in the same folder, and any other name is
    // taken as a folder. The result is only a guess; FindEnScriptPath checks that the file exists.
    const std::string name = base::FileName(recorded);
    if (base::EqualsNoCaseAsciiCStr(name, kEnScript)) return recorded;
    const bool isClient = base::EqualsNoCaseAsciiCStr(name, "Evernote.exe");
    return base::JoinPath(isClient ? base::Directory(recorded) : recorded, kEnScript);
}

std::vector<std::string> EnScriptCandidates() {
    std::vector<std::string> candidates;
    // On 64-bit Windows, 32-bit programs have their entries under WOW6432Node, so both places are
    // read.
    for (const char16_t* key : {u"SOFTWARE\\Evernote\\Evernote", u"SOFTWARE\\WOW6432Node\\Evernote\\Evernote"}) {
        for (const char16_t* value : {u"EvernotePath", u"InstallPath", u"Path", u"InstallDir", u""}) {
            const std::u16string recorded = ReadProgramSetting(key, value);
            if (!recorded.empty()) candidates.push_back(EnScriptOf(base::EncodeUtf8(recorded)));
        }
    }
    for (const char* variable : {"ProgramFiles", "ProgramFiles(x86)", "LOCALAPPDATA"}) {
        const char* folder = std::getenv(variable);
        // An unset variable gives a null pointer, which must not reach JoinPath.
        if (!folder || !*folder) continue;
        for (const char* below : {"Evernote/Evernote", "Programs/Evernote"}) {
            candidates.push_back(base::JoinPath(base::JoinPath(folder, below), kEnScript));
        }
    }
    return candidates;
}

}  // namespace

OfficeTargetAvailability FindOfficeTargets() {
    const bool fake = IsOfficeFakeMode();
    // The fake mode short-circuits the search for Word, but the printers and the Evernote tool are
    // still really looked up.
    OfficeTargetAvailability found{.word = fake || IsOfficeInstalled(),
                                   .xpsPrinter = PrinterExists(XpsPrinter()),
                                   .oneNotePrinter = FindPrinterContaining(u"OneNote"),
                                   .enScriptPath = FindEnScriptPath()};
    if (fake && found.enScriptPath.empty()) found.enScriptPath = u"(fake) ENScript.exe";
    return found;
}

const OfficeTargetAvailability& ProbeOfficeTargets() {
    // Initialised once, even when several threads make the first call together.
    static const OfficeTargetAvailability found = FindOfficeTargets();
    return found;
}

bool IsOfficeFakeMode() {
    constexpr size_t kLongestValue = 7;
    const char* value = std::getenv("TR_OFFICE_FAKE");
    // Only the first character and the length count: "1" and "1abc" switch the mode on, "true"
    // does not, nor does a value of eight characters.
    return value && *value == '1' && std::string_view(value).size() <= kLongestValue;
}

std::u16string GetOfficeFakeFolder() {
    constexpr char kName[] = "rireriredor_office_fake";
    std::string folder = base::JoinPath(base::SystemTemporaryFolder(), kName);
    // The folder's name can be guessed, so another user may have created it first.
    if (!base::MakePrivateFolder(folder)) base::MakePrivateFolder(folder = base::JoinPath(base::CacheFolder(), kName));
    return base::DecodeUtf8(folder + '/');
}

std::u16string FindEnScriptPath() {
    const std::vector<std::string> candidates = EnScriptCandidates();
    const auto found = std::ranges::find_if(candidates, base::FileExists);
    return found == candidates.end() ? u"" : AbsolutePath(base::DecodeUtf8(*found));
}

bool PrinterExists(const std::u16string& name) {
    return std::ranges::count(PrinterNames(), base::Folded(name), base::Folded) > 0;
}

std::u16string FindPrinterContaining(const std::u16string& fragment) {
    for (const std::u16string& name : PrinterNames()) {
        // An empty fragment would be found in the first name, so it matches nothing instead.
        if (!fragment.empty() && base::Folded(name).find(base::Folded(fragment)) != std::u16string::npos) return name;
    }
    return {};
}

}  // namespace rireriredor::exports
