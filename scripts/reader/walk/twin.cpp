/*
 * Plays the same walk in two readers, one after the other, and compares them. The first writes
 * down the lines and what they came to, puts its files aside and starts the program again in its
 * own place. The second opens saved files anew where nothing would be lost by it, holds its own
 * texts against the recorded ones as it goes, and compares the files at the end. What one leaves
 * for the other lies in the home folder. Apart from that, a saved file can be searched for words
 * that its document no longer has.
 */
#include "twin.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <iostream>
#include <iterator>
#include <regex>
#include <set>
#include <sstream>

#include "app/chrome/commands.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/host.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "engine/api/signatures.h"
#include "folder.h"
#include "platform/base/numbers.h"
#include "platform/base/process.h"
#include "platform/base/text.h"
#include "watch.h"

namespace rireriredor::walk {
namespace {

namespace fs = std::filesystem;
using Words = std::set<std::string>;

// The walk's own words as they stand in streams and strings, also in UTF-16.
Words OwnWordsIn(const std::string& text) {
    static const std::regex plain(std::string(kOwnWord) + "([0-9]+)x"), wide("007700720065006[eE]((?:003[0-9])+)0078");
    Words words;
    for (std::sregex_iterator found(text.begin(), text.end(), plain), end; found != end; ++found)
        words.insert((*found)[1]);
    for (std::sregex_iterator found(text.begin(), text.end(), wide), end; found != end; ++found) {
        std::string number;
        const std::string digits = (*found)[1];
        // Each digit stands as four hex digits, the last of which is the digit itself: 00310032
        // gives 12, the same entry as in the plain form.
        for (size_t i = 3; i < digits.size(); i += 4) number += digits[i];
        words.insert(number);
    }
    return words;
}

// The password of a file, from the tabs, one of which has written it; "" for a file that is open to all.
std::string PasswordOf(const std::string& path) {
    for (int32_t tab = 0; tab < TabCount(); ++tab) {
        const std::string& password = TabAt(tab).working.file.password;
        if (!password.empty() && tavro::pdfVerifySignatures(base::DecodePath(path).c_str(), password.c_str()))
            return password;
    }
    return {};
}

// Lets qpdf write the bytes out uncompressed, so that the words can be found as text. By default
// it drops objects that nothing refers to; with isOnlyUsed false they are kept and searched as
// well.
Words WordsOf(const std::string& qpdf, const std::string& bytes, const std::string& password, bool isOnlyUsed) {
    const std::string part = "../revision.pdf";
    base::WriteFileSafely(part, bytes);
    std::vector<std::string> arguments = {
        "--password=" + password, "--qdf", "--object-streams=disable", "--no-warn", part, "-"};
    if (!isOnlyUsed) arguments.insert(arguments.begin(), "--preserve-unreferenced");
    return OwnWordsIn(base::RunProgram({qpdf, arguments}).output);
}

// Tells how far from the start of the file the signatures reach whose verdict is not Invalid. The
// second range ends at its offset plus its length: 0, 100, 300, 50 gives 350. The longest counts,
// and without any the result is 0.
size_t SignedLength(const std::string& path, const std::string& password) {
    int64_t length = 0;
    const auto signatures = tavro::pdfVerifySignatures(base::DecodePath(path).c_str(), password.c_str());
    if (!signatures) return 0;
    for (const tavro::SignatureCheckResult& signature : *signatures) {
        if (signature.hasValue && signature.verdict != tavro::Verdict::Invalid)
            length = std::max(length, signature.byteRange[2] + signature.byteRange[3]);
    }
    return static_cast<size_t>(length);
}

// What rightly differs. Two readers are not started in the same second, signature fields are named after the numbers of
// objects, and a PDF file that was written during the walk and attached has an ID and times of its own.
std::string EvenedOut(const std::string& text) {
    // Each match becomes one star whatever its length, so 9:05 and 14:30:10 come out equal, as do
    // 900 kB and 1.2 MB.
    static const std::regex times(
        "Signature[0-9]+|[0-9]{4}-[0-9]{2}-[0-9]{2}|[0-9]{2}\\.[0-9]{2}\\.[0-9]{4}|[0-9]{1,2}:[0-9]{2}(:[0-9]{2})?|"
        "[0-9.]+ [kKM]i?B|\\.pdf of [0-9]+ bytes, [0-9]+");
    return std::regex_replace(text, times, "*");
}

// A page that shows a time has another picture, too.
void EvenOut(Look& look, const Look& other) {
    const auto isOnlyLater = [](const std::string& a, const std::string& b) {
        return a != b && EvenedOut(a) == EvenedOut(b);
    };
    for (size_t page = 0; page < std::min(look.pages.size(), other.pages.size()); ++page) {
        Look::Page& now = look.pages[page];
        const Look::Page& before = other.pages[page];
        for (size_t fact = 0; fact < std::min(now.facts.size(), before.facts.size()); ++fact) {
            if (!isOnlyLater(now.facts[fact], before.facts[fact])) continue;
            now.facts[fact] = before.facts[fact];
            now.picture = before.picture;
        }
    }
}

// Sorted anew, since names of fields change with it.
void EvenOutValues(Look& look) {
    for (std::string& value : look.values) value = EvenedOut(value);
    std::ranges::sort(look.values);
}

// Puts the state of the signature fields into one text, with the verdict as a number, so that two
// files can be compared as plain strings. A file without such fields gives an empty text.
std::string SignaturesOf(const std::string& path) {
    const auto signatures = tavro::pdfVerifySignatures(base::DecodePath(path).c_str(), "");
    if (!signatures) return "cannot be read";
    std::string text;
    for (const tavro::SignatureCheckResult& signature : *signatures) {
        // What a broken one says it covers may lie within the file or beyond it.
        const bool isChanged = signature.verdict != tavro::Verdict::Invalid && signature.modifiedSince;
        text += base::EncodeUtf8(signature.fieldName) + (signature.hasValue ? " signed " : " empty ") +
                base::FormatInt(static_cast<int>(signature.verdict)) + (isChanged ? " changed; " : "; ");
    }
    return EvenedOut(text);
}

// Tools, panels and the way pages are shown.
std::string ChosenCommands() {
    std::string ids;
    for (const CommandDef& row : CommandTable()) {
        if (AppHost()->IsChecked(row.number)) ids += std::string(ids.empty() ? ", with " : " ") + row.id;
    }
    return ids;
}

// Holds the files of this reader against those the first one left. Names found on both sides are
// struck off the set, so what remains at the end was written by the first alone.
void CompareFiles(const fs::path& first) {
    Words names;
    for (const auto& entry : fs::directory_iterator(first)) {
        std::error_code isLoop;  // of links
        if (entry.is_regular_file(isLoop)) names.insert(entry.path().filename());
    }
    for (const std::string& name : FilesInFolder()) {
        if (!names.erase(name)) Fault("only the reader that opened its file anew has written " + name);
        if (base::Extension(name) != ".pdf") continue;
        const std::string other = first / name;
        std::optional<Look> goesOn = LookOfFile(other), anew = LookOfFile(name);
        if (goesOn.has_value() != anew.has_value()) Fault(name + " can be opened in one of two cases");
        if (goesOn) {
            EvenOut(*goesOn, *anew);
            EvenOutValues(*goesOn);
            EvenOutValues(*anew);
        }
        const std::string difference = goesOn ? Difference(*anew, *goesOn) : "";
        if (!difference.empty()) Fault(name + " is another one when its document goes on after a save: " + difference);
        if (SignaturesOf(name) != SignaturesOf(other))
            Fault(name + " is signed otherwise: " + SignaturesOf(name) + " and " + SignaturesOf(other));
    }
    if (!names.empty()) Fault("only the reader that went on has written " + *names.begin());
}

}  // namespace

// A save may append to a file, and then earlier revisions still lie in it, each up to its own
// %%EOF. So the file is cut after every such mark and each part is searched, unreferenced objects
// included, for words that the whole file no longer uses.
void ExpectNothingLeftOver(const std::string& path, const std::string& qpdf) {
    constexpr std::string_view kEnd = "%%EOF";
    const std::string bytes = base::ReadWholeFile(path).value_or("");
    if (base::Extension(path) != ".pdf" || bytes.empty()) return;
    const std::string password = PasswordOf(path);
    const size_t signedLength = SignedLength(path, password);
    Words known = WordsOf(qpdf, bytes, password, true);
    for (size_t at = 0; (at = bytes.find(kEnd, at)) != std::string::npos;) {
        at += kEnd.size();
        for (const std::string& word : WordsOf(qpdf, bytes.substr(0, at), password, false)) {
            // What a signature covers cannot be taken out without breaking it, so its words are
            // allowed, in later parts too. With 350 signed bytes, a part of 340 adds its words,
            // while one of 900 may only have words already known.
            if (at <= signedLength) known.insert(word);
            if (!known.contains(word))
                Fault(path + " still has " + kOwnWord + word + "x, which its document has no more");
        }
    }
}

Twin::Twin(std::string home, std::string which) : home_(std::move(home)), which_(std::move(which)) {
    if (which_ == "second") first_.open(home_ + "/first.texts");
}

void Twin::Tell(const std::string& line) {
    last_ = line;
    if (which_ == "first") std::ofstream(home_ + "/log", std::ios::app) << line << "\n";
}

// Each call writes one record in the first reader and reads one in the second. Both have to call
// it equally often and in the same order, or later records are held against the wrong ones.
void Twin::Hear(const std::string& texts) {
    std::string line = "\"" + last_ + "\" came to " + texts;
    // A line break within the text would split the record in two.
    std::ranges::replace(line, '\n', ' ');
    if (which_ == "first") std::ofstream(home_ + "/first.texts", std::ios::app) << line << "\n";
    if (which_ != "second") return;
    std::string other;
    // Once the records have run out, this stays empty and counts as a difference.
    std::getline(first_, other);
    if (EvenedOut(other) == EvenedOut(line)) return;
    Fault("in the reader that opens its files anew " + line + "\nand in the one that goes on " + other);
}

void Twin::LookAtWindow() {
    if (!Exists()) return;
    std::string state = "no document";
    if (HasDocument()) {
        const std::string name = fs::path(FileOf().path).filename();
        const std::vector<UndoEntry>& undo = App().document.undo;
        const RECT page = PageRectInClient(App().CurrentPage()).value_or(RECT());
        state = "tab " + base::FormatInt(ActiveTab() + 1) + " of " + base::FormatInt(TabCount()) + ", " + name +
                ", at " + base::FormatInt(App().document.scroll) + ", with " + base::FormatInt(page.left) +
                " left of " + base::FormatInt(DocumentArea().right) + ", page " + base::FormatInt(App().CurrentPage()) +
                " of " + base::FormatInt(PageCount()) + (IsDocumentDirty() ? ", changed" : "") +
                ", to undo: " + base::FormatInt(std::ssize(undo)) + " " +
                (undo.empty() ? "" : base::EncodeUtf8(undo.back().label)) +
                ", to redo: " + base::FormatInt(std::ssize(App().document.redo)) +
                (IsTyping() ? ", typing " + base::EncodeUtf8(TextInEditor()) : "") + ChosenCommands();
    }
    Hear(state);
}

// Loads the active document from its file again, so that what lived only in memory and never
// reached the file shows up as a difference from the reader that went on.
void Twin::OpenAnew() const {
    // A history, also of steps that were all taken back, would be gone in this reader alone.
    if (which_ != "second" || !HasDocument() || IsDocumentDirty() || IsTyping() || CanUndo() || CanRedo()) return;
    if (!TextInEditor().empty()) return;  // half a page number below the pages shows the real one again
    if (!ReopenActive(ActivePath(), FileOf().password, Accept::Unasked)) Fault("the saved file cannot be opened");
}

void Twin::End(const std::vector<std::string>& arguments) {
    if (which_ == "second") {
        return CompareFiles(home_ + "/first");
    }
    if (which_ != "first") return;
    // Has to come before the clearing below, which spares only the log and names that begin with
    // "first".
    fs::rename(home_ + "/files", home_ + "/first");
    // Gathered before anything is removed, as changing a folder while it is being listed leaves
    // open what the listing still gives.
    std::vector<fs::path> old;
    for (const auto& entry : fs::directory_iterator(home_)) {
        const std::string name = entry.path().filename();
        if (!name.starts_with("first") && name != "log") old.push_back(entry.path());
    }
    for (const fs::path& path : old) fs::remove_all(path);
    // Flushed here, since text still in the buffer would be lost when the program is replaced.
    std::cout << "# the twin" << std::endl;
    std::vector<char*> words;
    for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);
    // Replaces this process with a new run of the same program, so the next line is reached only
    // on failure. The arguments are passed as they are, and the first of them has to be the
    // program's name.
    execv("/proc/self/exe", words.data());
    Fault("the second reader cannot be started");
}

}  // namespace rireriredor::walk
