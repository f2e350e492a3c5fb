/*
 * Opens a new message in the user's mail program by running xdg-email. Attachments are first
 * gathered in a temporary folder, then the arguments are built and the program is started.
 * SendMailMapi waits briefly for an early failure; a run that goes on stays in `watched`, where
 * TakeLateFailure looks for a later one. That list has no lock, so both have to be called on one
 * thread. The folder goes with its object unless Keep was called.
 */
#include "platform/mail/mail.h"

#include <filesystem>
#include <list>

#include "platform/base/files.h"
#include "platform/base/handed_over_files.h"
#include "platform/base/numbers.h"
#include "platform/base/process.h"
#include "platform/base/text.h"

namespace mail {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr char kMailProgram[] = "xdg-email";
constexpr char16_t kNoMailProgram[] = u"No email program is set up on this computer.";
constexpr int kToolNotFound = 3;  // xdg-email's exit code when the desktop has no mail program
// With some mail programs xdg-email stays until their window is closed. How it ends after a while says nothing
// about the message.
constexpr auto kTimeToWait = 1500ms;
// A run that lasts longer is forgotten and counts as no failure.
constexpr auto kTimeToWatch = 30s;
constexpr int kMostOfOneName = 99;

// FreePath and RemoveOldAttachments have to use the same name, or old folders would never be
// found.
constexpr char kFolder[] = "mail";

bool Fail(std::u16string* error, std::u16string text) {
    if (error) *error = std::move(text);
    return false;
}

// A run of xdg-email that is left to itself with the object.
struct Launch {
    explicit Launch(const std::vector<std::string>& arguments)
        : process({.program = kMailProgram,
                   .arguments = arguments,
                   .timeLimit = std::chrono::years(1),
                   .captureOutput = false}) {}
    ~Launch() { process.Release(); }

    // Empty while it runs and when it has succeeded.
    std::u16string Failure() const {
        using End = base::ProgramResult::End;
        const base::ProgramResult& result = process.Result();
        if (result.end == End::Running || result.Succeeded()) return {};
        // A missing xdg-email and a desktop without a mail program give the user the same
        // sentence.
        if (result.end == End::NotStarted || result.code == kToolNotFound) return kNoMailProgram;
        return u"The email program could not be opened. Start it once by itself, and send this again.";
    }

    base::Process process;
    const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};

// In a list each Launch keeps its place while others come and go, so SendMailMapi can hold a
// reference to one.
std::list<Launch> watched;

// Mail programs are given all attachments as one text, which some divide at its commas.
std::string NameToAttach(std::string name) {
    // Each pass removes one comma, so the loop ends: "a, b,c.pdf" becomes "a b,c.pdf" and then "a
    // b c.pdf".
    for (size_t at; (at = name.find(',')) != name.npos;) {
        if (name.substr(at + 1, 1) == " ") {
            name.erase(at, 1);
        } else {
            name[at] = ' ';
        }
    }
    return name.empty() ? "document.pdf" : name;
}

}  // namespace

Attachments::~Attachments() {
    std::error_code ignored;
    if (!folder_.empty() && !kept_) fs::remove_all(folder_, ignored);
}

std::u16string Attachments::FreePath(const std::u16string& path) {
    // The folder is made when the first path is asked for, so an unused object leaves nothing on
    // the disk.
    if (folder_.empty()) {
        const uint64_t size = base::StampOfFile(base::EncodeUtf8(path)).size;
        std::string pattern = base::JoinPath(base::HandOverFolder(kFolder, size), "RirerIredorEmail_XXXXXX");
        // mkdtemp puts the real name in place of the X's and makes the folder for this user alone.
        // When it fails, folder_ stays empty and the next call tries again.
        if (!mkdtemp(pattern.data())) return {};
        folder_ = pattern;
    }
    const std::string name = NameToAttach(base::FileName(base::EncodeUtf8(path)));
    // Without a dot this is the end of the name, so "README" becomes "README (2)", and "a.tar.gz"
    // becomes "a.tar (2).gz".
    const size_t dot = std::min(name.rfind('.'), name.size());
    for (int n = 1; n <= kMostOfOneName; ++n) {
        const std::string number = n == 1 ? "" : " (" + base::FormatInt(n) + ")";
        const std::string candidate = base::JoinPath(folder_, name.substr(0, dot) + number + name.substr(dot));
        // Nothing is created here. Asking again before the file is written gives the same path.
        if (std::error_code ignored; !fs::exists(candidate, ignored)) return base::DecodeUtf8(candidate);
    }
    return {};
}

std::u16string Attachments::Take(const std::u16string& path) {
    const std::string source = base::EncodeUtf8(path);
    // A caller may have written the file into the folder itself; it needs no second copy.
    if (!folder_.empty() && base::Directory(source) == folder_) return path;
    const std::u16string copy = FreePath(path);
    std::error_code error;
    return !copy.empty() && fs::copy_file(source, base::EncodeUtf8(copy), error) ? copy : u"";
}

bool IsMapiAvailable() {
    // Finds the tool alone. Whether the desktop has a mail program shows when it runs.
    return !base::FindProgram(kMailProgram).empty();
}

bool SendMailMapi(const Message& message, std::u16string* error) {
    Attachments folder;
    return SendMailMapi(message, folder, error);
}

bool SendMailMapi(const Message& message, Attachments& folder, std::u16string* error) {
    if (message.files.empty()) return Fail(error, u"nothing to send");
    if (!IsMapiAvailable()) return Fail(error, kNoMailProgram);

    std::vector<std::string> arguments{"--utf8", "--subject", base::EncodeUtf8(message.subject)};
    // Leaves "--utf8" and drops the option together with its empty value.
    if (message.subject.empty()) arguments.resize(1);  // it refuses an empty value
    if (!message.body.empty()) arguments.insert(arguments.end(), {"--body", base::EncodeUtf8(message.body)});
    for (const std::u16string& file : message.files) {
        const std::u16string attachment = folder.Take(file);
        // Returns before Keep, so the copies made so far go with the folder's object.
        if (attachment.empty()) return Fail(error, u"The file could not be attached:\n" + file);
        arguments.insert(arguments.end(), {"--attach", base::EncodeUtf8(attachment)});
    }
    for (const std::u16string& recipient : message.recipients) {
        // An address may come from a document. As an option or a "mailto:" address it could attach any file.
        if (recipient.starts_with(u'-') || recipient.find_first_of(u":?") != std::u16string::npos) continue;
        if (!recipient.empty()) arguments.push_back(base::EncodeUtf8(recipient));
    }

    Launch& launch = watched.emplace_back(arguments);
    const bool hasEnded = launch.process.Wait(kTimeToWait);
    // Read before pop_back, which destroys the object that `launch` refers to. A run that has not
    // ended stays in the list and gives no failure yet.
    const std::u16string failure = launch.Failure();
    if (hasEnded) watched.pop_back();
    if (!failure.empty()) return Fail(error, failure);
    // The copies are kept even while the run goes on, because the mail program may still have to
    // read them.
    folder.Keep();
    return true;
}

std::u16string TakeLateFailure() {
    std::u16string failure;
    watched.remove_if([&](Launch& launch) {
        // Without a time, Wait is used to ask whether the run has ended. One that still runs is
        // removed after kTimeToWatch.
        if (!launch.process.Wait()) return std::chrono::steady_clock::now() - launch.start > kTimeToWatch;
        // When several have failed, the first sentence is given and the others are dropped. Ended
        // runs leave the list, so none is reported twice.
        if (failure.empty()) failure = launch.Failure();
        return true;
    });
    return failure;
}

void RemoveOldAttachments() {
    base::RemoveOldHandOvers(kFolder);
}

}  // namespace mail
