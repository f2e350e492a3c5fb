/*
 * Remembers what the files of the current folder looked like and decides after a step of the
 * reader whether a change on the disk was allowed. Settle compares stamps with the disk, judges a
 * file that has changed by what the user named, what the reader said and which unsaved tabs show
 * it, and then takes the new state as the known one. Check settles, hands over the results and
 * clears the evidence for the next step. LetOthersWrite settles first, so that writes of the
 * reader are not taken for those of another program, and then records its own changes as known.
 */
#include "folder.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <sstream>
#include <utility>

#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/state.h"
#include "platform/base/handed_over_files.h"
#include "platform/base/process.h"
#include "platform/base/text.h"

namespace rireriredor::walk {
namespace {

namespace fs = std::filesystem;

constexpr int kQpdfWarnings = 3;

// An entry field shows the end of a line as a blank.
std::string InEntryField(std::string path) {
    constexpr std::string_view kLineSeparator = "\u2028";
    for (size_t at; (at = path.find(kLineSeparator)) != path.npos;) path.replace(at, kLineSeparator.size(), " ");
    return path;
}

// Writes into a file itself, unlike base::WriteFileSafely: who has it open sees it change.
void WriteInto(const std::string& path, std::string_view bytes) {
    std::ofstream(path, std::ios::binary | std::ios::trunc) << bytes;
}

}  // namespace

std::vector<std::string> FilesInFolder() {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(".")) {
        // A link that leads round in a circle would make the overload without an error code throw;
        // with it the entry just counts as no regular file.
        std::error_code isLoop;  // of links
        if (entry.is_regular_file(isLoop)) names.push_back(entry.path().filename());
    }
    // The system lists entries in no fixed order. Sorted, the same random index means the same
    // file again.
    std::ranges::sort(names);
    return names;
}

std::vector<std::string> OpenedAttachments() {
    std::vector<std::string> paths;
    std::error_code none;
    for (const auto& entry : fs::recursive_directory_iterator(base::HandOverFolder("attachments"), none)) {
        if (entry.is_regular_file() && base::Extension(entry.path().native()) == ".pdf") paths.push_back(entry.path());
    }
    std::ranges::sort(paths);
    return paths;
}

std::optional<Look> LookOfFile(const std::string& path, Accept accept) {
    WorkingDocument file;
    const auto open = [&](Accept which) {
        return OpenWorking(base::DecodePath(path), false, file, nullptr, {}, which);
    };
    OpenResult result = open(Accept::OnlyWhole);  // which asks for no password
    // Only a damaged file gets a second try, and only if the caller accepts anything; other
    // results stand.
    if (result == OpenResult::Damaged && accept == Accept::Anything) result = open(accept);
    if (result != OpenResult::Opened) return {};
    const Look look = LookOf(file.document);
    CloseWorking(file);
    return look;
}

namespace {

// The pages that it is inserted as.
Look LookOfPicture(const std::string& path) {
    const std::string bytes = base::ReadWholeFile(path).value_or("");
    const tavro::Handle document = tavro::pdfNewPDF();
    tavro::pdfCreateNewPDF(document, nullptr);
    tavro::pdfAppendImagePages(document, bytes.data(), bytes.size());
    const Look look = LookOf(document);
    tavro::pdfDeleteDocument(document);
    return look;
}

std::optional<Look> LookByName(const std::string& name) {
    if (!base::FileExists(name)) return {};
    if (base::Extension(name) == ".png") return LookOfPicture(name);
    return base::Extension(name) == ".pdf" ? LookOfFile(name) : std::nullopt;
}

}  // namespace

Folder::Folder(std::string qpdf) : qpdf_(std::move(qpdf)) {
    for (const std::string& name : FilesInFolder()) {
        Follow(name);
        if (base::Extension(name) != ".pdf") continue;
        sources_[name] = base::ReadWholeFile(name).value_or("");
        // The worst complaint among the originals is the level that ExpectSound tolerates. If one
        // of them gives warnings (1), a saved file may give warnings too, but errors (2) are still
        // a fault.
        sourcesComplaints_ = std::max(sourcesComplaints_, Complaints(name));
    }
}

void Folder::Follow(const std::string& name) {
    // Replaces the whole record: older stamps are dropped and heardBefore is 0 again.
    files_[name] = {{base::StampOfFile(name)}, LookByName(name)};
}

std::vector<const Look*> Folder::Looks() const {
    std::vector<const Look*> looks;
    for (const auto& [name, file] : files_) {
        // The pointers lead into files_ and lastReplaced_, so they hold only until the next Follow
        // or Check.
        if (file.look) looks.push_back(&*file.look);
    }
    for (const Look& look : lastReplaced_) looks.push_back(&look);
    return looks;
}

int Folder::Complaints(const std::string& path, std::string* text) const {
    // An absolute path cannot be taken for an option, whatever the name of the file begins with.
    const base::ProgramResult result = base::RunProgram({qpdf_, {"--check", base::AbsolutePath(path)}});
    if (text) *text = result.errors;
    if (result.Succeeded() || result.errors.find("invalid password") != std::string::npos) return 0;
    return result.code == kQpdfWarnings ? 1 : 2;
}

void Folder::ExpectSound(const std::string& path) const {
    if (std::string text; Complaints(path, &text) > sourcesComplaints_) Fault("qpdf refuses " + path + ": " + text);
}

void Folder::CheckMayChange(const std::string& name, const File& before) const {
    const auto hasHeard = [this](const std::string& text, size_t since = 0) {
        return heard_.find(text, since) != std::string::npos;
    };
    const auto isNamed = [&](const std::string& file) {
        return named_.contains(file) || hasHeard("Insert into | " + InEntryField(file) + " |") ||
               hasHeard("Insert into | " + InEntryField(base::AbsolutePath(file)) + " |");
    };
    // "link" gives one file two names, so leave to change it under one of them has to count for
    // the other.
    const auto isIt = [&](const std::string& file) { return file == name || base::SamePath(file, name); };
    if (hasHeard("already exist") || hasHeard(" has been renamed to " + name + " since")) return;
    for (const std::string& each : AllNames()) {
        if (isIt(each) && isNamed(each)) return;
    }
    bool isShown = false;
    for (const auto& [path, stamp] : unsaved_) {
        if (!isIt(path) && path != base::AbsolutePath(name)) continue;
        // The tab has read a state that the file had just before the change, or had before it was
        // merely touched, so saving over it loses nothing that others wrote.
        if (std::ranges::count(before.stamps, stamp)) return;
        isShown = true;
    }
    if (!isShown) Fault(name + " has changed, and nobody asked for that");
    // Only what was said after the other program wrote counts. If heard_ had 120 bytes at that
    // time, the search starts at byte 120.
    if (!hasHeard("by another program", before.heardBefore)) {
        Fault("what another program has written into " + name + " was replaced without a question");
    }
}

// The names of all files, also of those that are gone.
std::vector<std::string> Folder::AllNames() const {
    std::vector<std::string> names = FilesInFolder();
    // A file that is on the disk and in files_ comes twice, which does no harm: the first visit
    // brings its stamp up to date and the second finds nothing new.
    for (const auto& [name, file] : files_) names.push_back(name);
    return names;
}

void Folder::Settle() {
    for (const std::string& name : AllNames()) {
        if (base::StampOfFile(name) == files_[name].Stamp()) continue;
        const File before = files_[name];
        // A file without an earlier stamp is new, and making one needs no leave.
        if (before.Stamp() != base::FileStamp()) CheckMayChange(name, before);
        Follow(name);
        if (base::Extension(name) != ".pdf" || !base::FileExists(name)) continue;
        ExpectSound(name);
        settled_.push_back({name, before.look, files_[name].look});
    }
}

void Folder::Check() {
    Settle();
    // Settle needed what was named, heard and unsaved during the step that ends here, so these are
    // cleared only now. settled_ may also hold changes that LetOthersWrite has settled meanwhile.
    written_ = std::exchange(settled_, {});
    lastReplaced_ = std::exchange(replaced_, {});
    named_.clear();
    heard_.clear();
    for (auto& [name, file] : files_) file.heardBefore = 0;
    unsaved_.clear();
    for (int32_t index = 0; index < TabCount(); ++index) {
        TabRecord& tab = TabAt(index);
        const bool isTyping = index == ActiveTab() && IsTyping();
        if (tab.dirty || isTyping || !IsFileUnchanged(tab.working)) {
            ExpectSaveOf(tab.working);
        }
    }
}

void Folder::LetOthersWrite(const std::string& deed) {
    Settle();
    std::istringstream words(deed);
    std::string verb, name, other;
    words >> verb >> std::quoted(name) >> std::quoted(other);
    const auto source = sources_.find(other);
    // An unknown B falls back to the first source by name, so the folder has to hold a PDF file at
    // the start.
    const std::string& bytes = source == sources_.end() ? sources_.begin()->second : source->second;
    if (verb == "replace") base::WriteFileSafely(name, bytes);
    if (verb == "overwrite") WriteInto(name, bytes);
    if (verb == "truncate") WriteInto(name, std::string_view(bytes).substr(0, bytes.size() / 2));
    std::error_code ignored;
    // create_symlink fails where a file exists, so the old one goes first.
    if (verb == "delete" || verb == "link") fs::remove(name, ignored);
    if (verb == "link") fs::create_symlink(other, name, ignored);
    if (verb == "touch") fs::last_write_time(name, fs::file_time_type::clock::now(), ignored);
    for (const std::string& each : AllNames()) {  // links have changed with their file
        const base::FileStamp now = base::StampOfFile(each);
        if (now == files_[each].Stamp()) continue;
        if (verb == "touch") {
            // Older stamps stay, so a tab that read the file before the touch may still save
            // without a question.
            files_[each].stamps.push_back(now);
        } else {
            if (files_[each].look) replaced_.push_back(*files_[each].look);
            Follow(each);
            // Set after Follow, which puts it back to 0.
            files_[each].heardBefore = heard_.size();
        }
    }
}

}  // namespace rireriredor::walk
