/*
 * Turns an attachment's name and bytes into a file that the desktop can open.
 * OpenAttachmentOutside cleans the name, stops listed types, asks the caller's `mayOpen`, has the
 * copy written and starts the program for it. State lies in the folder names on disk: a hash of
 * the bytes first written, then a hash of the document's path. From these the code later tells
 * whether the user has changed a copy and to which document it belongs. ShareExtractions gives the
 * folders a second name when the document's path changes, and RemoveOldExtractions deletes old
 * folders whose files still match their hash.
 */
#include "app/shell/attachments.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "app/shell/desktop.h"
#include "app/shell/dialogs/messages.h"
#include "app/shell/documents/tabs/active.h"
#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/window/bands.h"
#include "platform/base/files.h"
#include "platform/base/folder_entries.h"
#include "platform/base/foreign_text.h"
#include "platform/base/handed_over_files.h"
#include "platform/base/hash.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/user_folders.h"

namespace rireriredor {
namespace {

// Lists of words, with a blank on both sides of each.
constexpr std::u16string_view kBlockedExtensions =
    u" .com .cpl .dll .drv .efi .exe .ocx .pif .scr .sys .xll .appinstaller .appref-ms .appx .appxbundle .msi .msix "
    u".msixbundle .msp .mst .msu .bat .btm .cmd .job .ws .wsb .hta .js .jse .sct .vb .vbe .vbs .wsc .wsf .wsh .msh "
    u".msh1 .msh1xml .msh2 .msh2xml .mshxml .ps1 .ps1xml .ps2 .ps2xml .psc1 .psc2 .psd1 .psm1 .ahk .au3 .class .jar "
    u".jsp .pl .py .pyc .pyo .pyw .pyz .rb .app .bash .command .csh .ksh .sh .zsh .desktop .inf .ins .isp "
    u".library-ms .lnk .reg .scf .search-ms .settingcontent-ms .shb .shs .theme .themepack .url .website .cer .crt "
    u".der .p12 .pfx .chm .diagcab .diagcfg .diagpkg .hlp .its .msc .ade .adp .bas .mad .maf .mag .mam .maq .mar "
    u".mas .mat .mau .mav .maw .mda .mdb .mde .mdt .mdw .mdz .prg .vsmacros .img .iso .vhd .vhdx ";
// Compared with the part of a name before its first dot, in lower case. The blank at the end of
// each line of the literal parts the last word from the first of the next line, so a new line of
// words needs one too.
constexpr std::u16string_view kDeviceNames =
    u" con prn aux nul conin$ conout$ com1 com2 com3 com4 com5 com6 com7 com8 com9 "
    u"lpt1 lpt2 lpt3 lpt4 lpt5 lpt6 lpt7 lpt8 lpt9 ";

// The subfolder of a cache folder that holds one folder for each extraction. Writing, sharing and
// removing all look under this name, so a change here leaves earlier copies unfound.
constexpr char kFolder[] = "attachments";
constexpr char16_t kUnnamed[] = u"attachment";
// Both count UTF-16 units, and the extension's length includes its dot. A longer extension is
// treated as part of the stem, so at least 95 of the 128 units remain for the stem.
constexpr size_t kLongestExtension = 33, kLongestFileName = 128;
constexpr size_t kMostFileNameBytes = 220;  // file systems allow 255, and the temporary file's name is longer

// The blanks around the word make the match a whole one: ".ps" does not match inside ".ps1". A
// word with a blank in it is turned away first, since ".bat .cmd" would otherwise be found across
// two entries.
bool IsListed(std::u16string_view list, const std::u16string& word) {
    return word.find(u' ') == std::u16string::npos && list.find(u' ' + word + u' ') != std::u16string_view::npos;
}

// Characters without a shape of their own: zero-width ones, joiners, the byte order mark, and the
// marks that set the direction of text. With U+202E in it, for instance, the end of a name is
// displayed backwards, so that the extension seen is not the real one.
bool IsInvisible(char16_t c) {
    return c == 0x061C || (c >= 0x200B && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) ||
           (c >= 0x2060 && c <= 0x2064) || (c >= 0x2066 && c <= 0x2069) || c == 0xFEFF;
}

// Besides the C0 and C1 controls these are the line and paragraph separators, which would break a
// name into lines.
bool IsControl(char16_t c) {
    return c < u' ' || (c >= 0x7F && c <= 0x9F) || c == 0x2028 || c == 0x2029;
}

// Touches A to Z alone, so the result depends on no locale and the length stays the same.
std::u16string LowerAscii(std::u16string text) {
    for (char16_t& c : text) c = c >= u'A' && c <= u'Z' ? static_cast<char16_t>(c - u'A' + u'a') : c;
    return text;
}

// When nothing but the given characters is there, the search gives npos, and npos + 1 is 0, so the
// whole text goes.
void TrimEnd(std::u16string& text, const char16_t* characters) {
    text.erase(text.find_last_not_of(characters) + 1);
}

// Shortens a text, but never between the halves of a surrogate pair.
void CutTo(std::u16string& text, size_t length) {
    // The resize may leave a high surrogate at the end without its partner. It is dropped too, so
    // the result can be one unit shorter than asked.
    if (text.size() <= length) return;
    text.resize(length);
    if (!text.empty() && text.back() >= 0xD800 && text.back() <= 0xDBFF) text.pop_back();
}

// Gives the last extension with its dot, in lower case: "a.tar.GZ" gives ".gz". A dot at the very
// beginning starts no extension, so ".profile" has none.
std::u16string KeptExtension(const std::u16string& name) {
    const size_t dot = name.rfind(u'.');
    return dot == std::u16string::npos || dot == 0 || name.size() - dot > kLongestExtension
               ? u""
               : LowerAscii(name.substr(dot));
}

// Whether a name means a device on other desktops, to which the file may travel.
bool IsReservedDeviceName(const std::u16string& name) {
    // Device names count whatever extension follows, so "con.tar.gz" is judged by "con". Blanks
    // before the dot are ignored as well, as in "con .txt".
    std::u16string stem = LowerAscii(name.substr(0, name.find(u'.')));
    TrimEnd(stem, u" \t");
    // The superscript digits 1 to 3 count as plain digits in the names of ports, so they are
    // replaced before the lookup.
    for (char16_t& c : stem) c = c == u'\u00B9' ? u'1' : c == u'\u00B2' ? u'2' : c == u'\u00B3' ? u'3' : c;
    return IsListed(kDeviceNames, stem);
}

// Only the stem is cut, so the type of the file survives. The first cut counts UTF-16 units, and
// the loop then takes one character at a time until the UTF-8 form fits as well: 100 characters of
// three bytes each are short enough for the first limit but not for the second. The extension has
// at most 33 units, which is under 220 bytes, so the loop ends. The extension comes back in lower
// case, so "Report.PDF" becomes "Report.pdf".
std::u16string Shortened(const std::u16string& name) {
    const std::u16string extension = KeptExtension(name);
    std::u16string stem = name.substr(0, name.size() - extension.size());
    CutTo(stem, kLongestFileName - extension.size());
    while (base::EncodeUtf8(stem + extension).size() > kMostFileNameBytes) CutTo(stem, stem.size() - 1);
    return (stem.empty() ? kUnnamed : stem) + extension;
}

// The part of a folder's name that stands for the document. ShareExtractions searches for it, with
// the dash, and puts another in its place.
std::string FolderEnd(const std::u16string& document) {
    return '-' + base::HashText(base::EncodeUtf8(document));
}

// The name of an attachment's folder. It begins with what the file in it was at first, so that a changed one can be
// told, and names its document.
std::string FolderName(std::string_view bytes) {
    return base::HashText(bytes) + FolderEnd(ActivePath());
}

// Where an earlier copy lies, or there is room for one.
std::u16string PathInFolder(const SafeFileName& name, const std::string& folder, size_t size) {
    // The caches are searched for an existing copy before a place for a new one is asked for.
    // Otherwise a copy in one cache would be missed when the new place is in another, and the
    // user's changes with it.
    const std::string rest = base::JoinPath(folder, base::EncodeUtf8(name.fileName));
    for (const std::string& cache : base::CacheFolders()) {
        const std::string path = base::JoinPath(base::JoinPath(cache, kFolder), rest);
        if (base::FileExists(path)) return base::DecodeUtf8(path);
    }
    return base::DecodeUtf8(base::JoinPath(base::HandOverFolder(kFolder, size), rest));
}

// Compares the hash of the file's present bytes with the beginning of its folder's name. A file
// that is absent or cannot be read counts as unchanged. This works only while the folder's name
// begins with the hash of what was first written, which FolderName and the numbered folders keep
// to.
bool IsChangedExtraction(const std::u16string& path) {
    const std::string file = base::EncodeUtf8(path);
    const std::optional<std::string> bytes = base::FileExists(file) ? base::ReadWholeFile(file) : std::nullopt;
    return bytes && !base::FileName(base::Directory(file)).starts_with(base::HashText(*bytes));
}

void WarnOfBlockedAttachment(std::u16string_view name, const std::u16string& extension) {
    const std::u16string text =
        u"\"" + AttachmentDisplayName(name) + u"\"\n\nThis attachment is a " + extension +
        u" file, a type that can run programs on your computer. RirerIredor will not extract or open it.\n\n"
        u"If you trust the source of this document, select the file in the Attachments panel at the left edge of the "
        u"window, press \"Save As...\" there, and open it yourself.";
    Warn(text, u"Attachment blocked");
}

// Writes the attachment, marked as foreign, and gives its path. When the user has changed an earlier copy, he is asked
// which one he wants: no path when neither.
OpenedAttachment ExtractAttachment(const SafeFileName& name, std::string_view bytes) {
    const std::string folder = FolderName(bytes);
    std::u16string path = PathInFolder(name, folder, bytes.size());
    if (IsChangedExtraction(path)) {
        const Answer answer =
            AskOrCancel(u"You have changed this attachment since it was opened. Your copy is\n\n    " + path +
                            u"\n\nDo you want to open your copy? \"No\" opens the attachment as it is "
                            u"in the document, and your copy stays where it is.",
                        u"Open Attachment");
        if (answer == Answer::Yes) return {.path = path};
        if (answer == Answer::Cancel) return {};
        // Takes the first numbered folder whose copy is absent or unchanged, beginning with "-2".
        // The number goes to the end of the name, so the content's hash still leads and the
        // document's part can still be found in it.
        for (int number = 2; IsChangedExtraction(path); ++number)
            path = PathInFolder(name, folder + '-' + base::FormatInt(number), bytes.size());
    }
    const std::string file = base::EncodeUtf8(path);
    // A copy that is there at this point has not been found changed, so it serves again without
    // being written.
    if (base::FileExists(file)) return {.path = path};  // it may be open already
    std::error_code ignored;
    // An existing folder is no failure here, and a real one shows in the write that follows. Just
    // the last folder of the path is made, so its parent has to exist.
    std::filesystem::create_directory(base::Directory(file), ignored);
    if (!base::WritePrivateFile(file, bytes)) return {OpenedAttachment::NotWritten};
    base::WriteZoneIdentifier(file);
    return {.path = path};
}

}  // namespace

std::u16string AttachmentDisplayName(std::u16string_view name) {
    const std::u16string shown = base::OneLine(name);
    return shown.empty() ? u"(unnamed attachment)" : shown;
}

// The order of the steps matters. Invisible characters go first, because one behind a final dot
// would keep that dot from being trimmed. The folders are cut off before the forbidden characters
// are replaced, and the reserved names are looked up after the name has its final stem. For
// example "docs/a?.TXT. " becomes "a?.TXT. ", then "a_.TXT. ", then "a_.TXT" and at last "a_.txt".
// A name of which nothing remains becomes "attachment".
SafeFileName SanitizeAttachmentFileName(std::u16string_view name) {
    SafeFileName safe;
    std::u16string text(name);
    // True for any character that was removed here, a zero-width space included, and not for marks
    // of direction alone.
    safe.hadDirectionMarks = std::erase_if(text, IsInvisible) > 0;
    // Both kinds of slash end a folder. Without one the search gives npos, npos + 1 is 0, and
    // nothing is erased.
    text.erase(0, text.find_last_of(u"/\\") + 1);
    const auto isForbidden = [](char16_t c) {
        return IsControl(c) || std::u16string_view(u"\"*:<>?|").find(c) != std::u16string_view::npos;
    };
    std::ranges::replace_if(text, isForbidden, u'_');
    TrimEnd(text, u". ");
    text.erase(0, text.find_first_not_of(u' '));
    safe.fileName = Shortened(text);
    if (IsReservedDeviceName(safe.fileName)) safe.fileName.insert(0, 1, u'_');
    // Read from the finished name, so that the type that is checked is the type of the file that
    // gets written.
    safe.extension = KeptExtension(safe.fileName);
    // Compared with the name as it came, so a folder that was cut off or an extension put in lower
    // case counts as a change.
    safe.changed = safe.fileName != name;
    return safe;
}

bool IsBlockedExtension(std::u16string_view extension) {
    return IsListed(kBlockedExtensions,
                    LowerAscii((extension.starts_with(u'.') ? u"" : u".") + std::u16string(extension)));
}

// Links the folders of the former path under the present one and moves nothing, so both names lead
// to the same copies.
void ShareExtractions(const std::u16string& from, const std::u16string& to) {
    namespace fs = std::filesystem;
    std::error_code error, ignored;
    const std::string former = FolderEnd(from), present = FolderEnd(to);
    // Collected first and linked afterwards, so that the new links do not turn up in the folder
    // that is being read.
    std::vector<fs::path> shared;
    for (const std::string& cache : base::CacheFolders()) {
        for (fs::directory_iterator folder(base::JoinPath(cache, kFolder), error), end; !error && folder != end;
             folder.increment(error)) {
            if (folder->path().filename().string().find(former) != std::string::npos) shared.push_back(folder->path());
        }
    }
    for (const fs::path& folder : shared) {
        std::string name = folder.filename().string();
        name.replace(name.find(former), former.size(), present);
        // The target is the bare folder name, which the link resolves beside itself, so the pair
        // stays valid when the cache moves. A name that exists already is left as it is.
        fs::create_directory_symlink(folder.filename(), folder.parent_path() / name, ignored);
    }
}

std::u16string UnreadableAttachmentText() {
    const DocumentFacts* facts = FindDocumentFacts(ActiveDocument());
    return facts && facts->hasLockedAttachments
               ? u"This attachment is encrypted. To read it, open the document again and give its password."
               : u"This attachment cannot be read: it is damaged, or larger than 512 MB.";
}

// The variable counts as soon as it is set, even to nothing.
bool IsAttachmentProbe() {
    return std::getenv("TR_ATTACH_PROBE");
}

// Names the first place that ExtractAttachment tries. The numbered folders for changed copies are
// not considered.
std::u16string ExtractionPath(const SafeFileName& name, std::string_view bytes) {
    return PathInFolder(name, FolderName(bytes), bytes.size());
}

OpenedAttachment OpenAttachmentOutside(std::u16string_view name, const std::optional<std::string>& bytes,
                                       const std::function<bool(const SafeFileName&)>& mayOpen) {
    const SafeFileName safe = SanitizeAttachmentFileName(name);
    // Comes before the bytes are looked at and before the question, so a listed type is reported
    // as blocked even when it cannot be read, and the user is not asked about something that will
    // not open.
    if (IsBlockedExtension(safe.extension)) {
        WarnOfBlockedAttachment(name, safe.extension);
        return {};
    }
    if (!bytes) return {OpenedAttachment::NotWritten};
    if (!mayOpen(safe)) return {};
    OpenedAttachment opened = ExtractAttachment(safe, *bytes);
    // An empty path means that nothing was written or that the user cancelled, and then `result`
    // already says which.
    if (!opened.path.empty() && !IsAttachmentProbe() && !OpenWithDesktop(opened.path))
        opened.result = OpenedAttachment::NotStarted;
    return opened;
}

void RemoveOldExtractions() {
    namespace fs = std::filesystem;
    const auto yesterday = fs::file_time_type::clock::now() - std::chrono::hours(24);
    std::error_code error, ignored;
    std::vector<fs::path> old;
    // Tells whether the file still is what was extracted. One changed file keeps its whole folder,
    // while a folder without entries passes and is removed.
    const auto isOwn = [](const std::string& file) { return !IsChangedExtraction(base::DecodeUtf8(file)); };
    for (const std::string& cache : base::CacheFolders()) {
        for (fs::directory_iterator folder(base::JoinPath(cache, kFolder), error), end; !error && folder != end;
             folder.increment(error)) {
            if (folder->last_write_time(ignored) >= yesterday) continue;
            if (std::ranges::all_of(base::EntriesOf(folder->path()), isOwn)) old.push_back(folder->path());
        }
    }
    // Deleted only after the walk, as removing entries during it could disturb the iterator. For a
    // link made by ShareExtractions, remove_all takes the link and not what it points to.
    for (const fs::path& folder : old) fs::remove_all(folder, ignored);
}

}  // namespace rireriredor
