/*
 * Turns lines from a seeded random user or from a log into steps, has the running reader take them
 * and lets a watch look between them. Main first gives the process a home, an environment and a
 * current folder of its own, on which what follows relies, and then hands Walk::Next to the
 * player, which asks for steps until none come. Next has the last line judged before it takes
 * another, and prints just the lines that can be done. Remarks begin with "#", which LinesOf skips
 * when a log is replayed.
 */
#include "walk.h"
#include "app/shell/documents/tabs/working_document.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iostream>
#include <thread>
#include <utility>

#include "app/chrome/command_names.h"
#include "app/program/packages.h"
#include "app/shell/documents/tabs/newer_file.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/host.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/state.h"
#include "app/shell/window/main_window.h"
#include "platform/base/numbers.h"
#include "platform/base/process.h"
#include "platform/base/text.h"
#include "platform/ui/program.h"
#include "platform/ui/testing.h"
#include "random_user.h"
#include "scripts/driver/open_script.h"
#include "scripts/driver/steps.h"
#include "trouble.h"
#include "twin.h"
#include "watch.h"

namespace rireriredor::walk {
namespace {

namespace fs = std::filesystem;
namespace input = desktop::testing;
using driver::Step;

constexpr unsigned kSecondsForAStep = 240;  // then the alarm ends the process: the reader hangs
constexpr int kMostTries = 1000;
constexpr size_t kLongestRemark = 100;
// The dash in front can pass for an option and %41 for an escaped A. U+2028 separates lines
// without being a line feed, and U+202E turns the direction of what follows it.
constexpr const char* kOddName = "-%41, '&#;\u2028Saved.\u202Efdp.pdf";

// What another program has written is read when it has been left alone for a while, which is waited for here.
void LetNewerFileCome() {
    constexpr int kLooks = 3;
    // Kept between calls, so that one state of a file is waited for only once: the same document
    // with the same stamp returns at once, and a new stamp starts the wait again.
    static std::pair<uint64_t, base::FileStamp> last;
    const TabRecord& tab = App().document;
    if (!IsActiveFileNewer() || tab.dirty || CanUndo() || CanRedo() || IsTyping()) return;
    if (input::WaitingForUser().identity) return;
    const std::pair now(tab.working.serial, base::StampOfFile(tab.working.file.path));
    if (std::exchange(last, now) == now) return;
    for (int look = 0; look < kLooks; ++look) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1001));
        input::PassTicks(1001);
        TickByHand();
    }
    if (IsActiveFileNewer() && LookOfFile(tab.working.file.path, Accept::OnlyWhole))
        Fault("the tab does not show what its file is now");
}

// Has time pass for the program. With the real clock, a seed would take other steps on a slower machine.
void PassTime() {
    constexpr int kForAStep = 1000;
    input::PassTicks(kForAStep);
    FinishGliding();
    TickByHand();
    LetNewerFileCome();
}

// Takes lines, prints those that can be done and has the watch look between them.
class Walk {
  public:
    // qpdf_ is copied from judges before watch_ takes them over by a move. Members are made in the
    // order of their declaration, so qpdf_ has to stay above watch_.
    Walk(std::function<std::string()> nextLine, Judges judges, Twin& twin)
        : nextLine_(std::move(nextLine)), qpdf_(judges.qpdf), twin_(twin), watch_(std::move(judges)) {}

    // Gives the steps of one line, or none when the walk is over. Each call sets the alarm anew,
    // so its time covers the checks here and the steps until the next call.
    std::vector<Step> Next() {
        alarm(kSecondsForAStep);
        if (!IsWindow(App().window.main)) Fault("the program has ended");
        const bool isModal = input::WaitingForUser().identity;
        // A dialog stands in the middle of a step, so the tabs are judged only after it has
        // closed; until then its texts are noted.
        isModal ? TellWhatIsOpen() : watch_.BetweenSteps();
        if (!isModal && twin_.Exists()) {
            for (const Folder::Written& file : watch_.LastWritten()) ExpectNothingLeftOver(file.name, qpdf_);
        }
        // Forgotten once no dialog waits, as a later one may get the same address and would
        // otherwise count as told already.
        if (!isModal) open_ = nullptr;
        if (!isModal) twin_.LookAtWindow();
        // Lines that come to nothing now, such as "tab 2" while a dialog is open, are dropped
        // unprinted, so a log holds only lines that gave steps.
        for (int tries = 0; tries < kMostTries; ++tries) {
            const std::string line = nextLine_();
            if (line.empty()) return {};
            std::vector<Step> steps = StepsOf(line, isModal);
            if (steps.empty()) continue;
            std::cout << line << std::endl;
            twin_.Tell(line);
            watch_.Heed(line);
            // No time passes after a check, or the document may be read anew before the step that it looks at.
            if (line.starts_with("check")) return steps;
            steps.insert(steps.begin(), Step([this] { trouble_.Begin(); }));
            steps.emplace_back([this] {
                trouble_.End();
                PassTime();
            });
            return steps;
        }
        Fault("nothing can be done; on the screen: " + input::TextsOnScreen());
    }

  private:
    void TellWhatIsOpen() {
        const void* identity = input::WaitingForUser().identity;
        if (std::exchange(open_, identity) == identity) return;
        const std::string texts = input::TextsOnScreen();
        watch_.Hear(texts);
        twin_.Hear(texts);
        std::cout << "# " << texts.substr(0, kLongestRemark) << std::endl;
    }

    std::vector<Step> StepsOf(const std::string& line, bool isModal) {
        // A line without a blank is its own verb and its own rest: find gives npos, and npos + 1
        // is 0. From "open b.pdf" come "open" and "b.pdf".
        const std::string verb = line.substr(0, line.find(' ')), rest = line.substr(line.find(' ') + 1);
        if (verb == "others") return {[=, this] { watch_.LetOthersWrite(rest); }};
        if (verb == "disk") return {[=, this] { trouble_.SetDisk(rest); }};
        if (verb == "anew") return {[this] { twin_.OpenAnew(); }};
        if (verb == "meanwhile") return {[=, this] { trouble_.DoMeanwhile(rest); }};
        if (verb != "check" && verb != "open" && verb != "tab") {
            return driver::PlanStep(line, nullptr).deed.run ? std::vector<Step>{line} : std::vector<Step>();
        }
        if (isModal) return {};
        if (verb == "check") return watch_.Check(rest);
        if (verb == "open") return {[rest] { OpenDocument(base::DecodePath(rest)); }};
        // Lines count tabs from 1 and the program from 0: "tab 2" activates index 1.
        return {[rest] { ActivateTab(static_cast<int32_t>(base::ParseInteger(rest).value_or(0)) - 1); }};
    }

    const std::function<std::string()> nextLine_;
    const std::string qpdf_;
    Twin& twin_;
    Watch watch_;
    Trouble trouble_;
    const void* open_ = nullptr;
};

std::function<std::string()> LinesOf(const std::string& log) {
    // Shared, because std::function needs something that can be copied, and a stream cannot be.
    const auto file = std::make_shared<std::ifstream>(log);
    if (!*file) Fault(log + " cannot be read");
    return [file] {
        // A skipped line is cleared, so the end of the file leaves an empty line here, which Next
        // takes for the end of the walk.
        std::string line;
        while (std::getline(*file, line) && (line.empty() || line[0] == '#')) line.clear();
        return line;
    };
}

// Writes odd files, as they lie about on real disks. The names have no line feeds, since a walk prints them in its
// lines.
void WriteOddFiles(const fs::path& folder) {
    const std::string first = base::ReadWholeFile((folder / "a.pdf").string()).value_or("");
    base::WriteFileSafely(folder / kOddName, first);
    fs::create_symlink("loop.pdf", folder / "loop.pdf");
    fs::create_directory(folder / "locked");
    fs::permissions(folder / "locked", fs::perms::none);
}

// The reader gets a home of its own, in which programs that would open a window or change the desktop do nothing and
// all others are missing. It works on copies, in the current folder.
void MoveInto(const fs::path& home, const std::vector<std::string>& files) {
    for (const char* folder : {"bin", "files", "tmp"}) fs::create_directory(home / folder);
    for (const char* program : {"xdg-open", "xdg-email", "xdg-mime"}) {
        // FindProgram still searches the old PATH here, so this has to come before PATH is set
        // below. The program true does nothing and reports success.
        fs::create_symlink(base::FindProgram("true"), home / "bin" / program);
    }
    char name = 'a';
    for (const std::string& file : files) {
        const std::optional<std::string> bytes = base::ReadWholeFile(file);
        if (!bytes) Fault(file + " cannot be read");
        base::WriteFileSafely(home / "files" / (name++ + base::Extension(file)), *bytes);
    }
    WriteOddFiles(home / "files");
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"}) {
        setenv(variable, home.c_str(), 1);
    }
    setenv("PATH", (home / "bin").c_str(), 1);
    setenv("TMPDIR", (home / "tmp").c_str(), 1);
    setenv("CUPS_SERVER", "/nonexistent", 1);  // nothing may go to the machine's printers
    fs::current_path(home / "files");
}

// Writes a picture for the commands that ask for one.
void WritePicture() {
    WorkingDocument first;
    OpenWorking(u"a.pdf", false, first);
    tavro::RenderPageToImage(first.document, 1, u"picture.png", 0, 120, 90, 0, 0, 0, tavro::kImagePng);
    CloseWorking(first);
}

}  // namespace

int Main(int argc, char** argv) {
    const std::vector<std::string> words(argv + 1, argv + argc);
    const bool isSecond = words[0] == "--twin";  // see Twin
    const bool isFirst = words[0] == "--walk-twins" || words[0] == "--replay-twins";
    const bool replays = words[0].starts_with("--replay") || isSecond, isForPapers = words[0] == "--walk-papers";
    const size_t firstFile = replays ? 2 : 3;
    const auto number = [&](size_t index) { return base::ParseInteger(words[index]); };
    if (words.size() <= firstFile ||
        (!replays && ((words[0] != "--walk" && !isForPapers && !isFirst) || !number(1) || !number(2)))) {
        std::cerr
            << "usage: readertool --walk[-papers|-twins] SEED STEPS FILE.pdf ... | --replay[-twins] LOG FILE.pdf ...\n";
        return 1;
    }
    // Looked for before MoveInto, which leaves a PATH without them.
    const Judges judges{base::FindProgram("qpdf"), base::FindProgram("mutool")};
    if (judges.qpdf.empty() || judges.mutool.empty()) Fault("a walk needs qpdf and mutool");
    RandomUser user(static_cast<uint64_t>(number(1).value_or(0)), replays ? 0 : *number(2),
                    isForPapers ? RandomUser::Work::Papers
                    : isFirst   ? RandomUser::Work::Twins
                                : RandomUser::Work::Anything);
    const std::function<std::string()> nextLine =
        replays ? LinesOf(isSecond ? words[1] + "/log" : words[1]) : [&user] { return user.NextLine(); };
    const base::TemporaryFolder ownHome;
    // PATH is remembered because MoveInto replaces it. It is put back before End, as a second
    // reader has to find qpdf and mutool again.
    const std::string home = isSecond ? words[1] : ownHome.Path(), path = std::getenv("PATH");
    std::vector<std::string> files(words.begin() + static_cast<ptrdiff_t>(firstFile), words.end());
    // Made absolute while the old current folder still holds, as MoveInto changes it and the twin
    // gets the same paths.
    for (std::string& file : files) file = base::AbsolutePath(file);
    MoveInto(home, files);
    Twin twin(home, isSecond ? "second" : isFirst ? "first" : "");

    const desktop::Session session(argc, argv);
    const ApplicationState state;
    WritePicture();
    Walk walk(nextLine, judges, twin);
    InstallPackages();
    if (!OpenMainWindow()) Fault("the window cannot be made");
    driver::PlayOn([&walk] { return walk.Next(); }, {.onFailure = Fault});
    driver::CloseWithoutSaving();
    fs::permissions("locked", fs::perms::owner_all);  // so that it can go
    setenv("PATH", path.c_str(), 1);
    // Gives a command line as Main reads it above: "--twin" as words[0], the home as words[1] and
    // the files from words[2] on.
    files.insert(files.begin(), {argv[0], "--twin", home});
    twin.End(files);
    std::error_code ignored;
    // This home came as an argument and is not ownHome, so it is removed by hand.
    if (isSecond) fs::remove_all(home, ignored);
    return 0;
}

}  // namespace rireriredor::walk
