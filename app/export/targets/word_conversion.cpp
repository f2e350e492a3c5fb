/*
 * Converts a PDF file by driving Word through automation on a thread of its own, while the
 * caller's thread waits. Both threads share a WordJob, whose Run makes Word save into a temporary
 * folder. Meanwhile WaitFor polls for the end, the caller's wish to go on, the time limit and
 * dialogs of Word. When the job ends without an error, Deliver copies the result to the target;
 * when it is given up, Abandon terminates Word and the detached thread finishes by itself.
 */
#include "app/export/targets/word_conversion.h"

#include <charconv>
#include <cstring>
#include <future>
#include <mutex>
#include <thread>

#include "app/export/office/word_package.h"
#include "app/shell/paths.h"
#include "app/shell/settings/settings.h"
#include "platform/automation/automation.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

using namespace std::chrono_literals;
using automation::AutomationCall;
using automation::InvokeKind;
using automation::Object;
using automation::Variant;
using Clock = std::chrono::steady_clock;

// Automation passes bare numbers, so these have to match the enumerations of Word's object model.
constexpr int32_t kFormatWord = 12, kFormatWord97 = 0, kNoAlerts = 0, kNoMacros = 3, kDiscardChanges = 0;
constexpr auto kPromptInterval = 3s;
constexpr auto kTimeToStop = 2s;  // after which a conversion that was given up is left to its thread

// Shared by the thread that converts and the one that waits; whichever is the last removes the folder.
class WordJob {
  public:
    WordJob(std::u16string input, std::u16string target, bool word97)
        : input_(std::move(input)), target_(std::move(target)), word97_(word97) {}

    // Without a temporary folder there is nowhere to save, so this is asked before the thread
    // starts.
    bool IsReady() const { return !folder_.Path().empty(); }
    std::string Output() const { return base::JoinPath(folder_.Path(), word97_ ? "document.doc" : "document.docx"); }

    // Returns the error; empty when the converted document is at Output.
    std::u16string Run() {
        std::u16string error;
        const Object word = automation::CreateAutomationObject(kWordClass, &error);
        if (!word) return error;
        // Adopt comes before any work, so that the waiting thread can reach Word from then on. If
        // the job was abandoned while Word was starting, the conversion is skipped and Word is
        // only told to quit.
        const bool saved = Adopt(word) && Convert(word, error);
        // Sent after a failure too; otherwise an invisible Word would keep running.
        AutomationCall(word, u"Quit", InvokeKind::Method);
        // From here on ShowsDialog and Abandon no longer touch the Word that was told to quit.
        Adopt(nullptr);
        if (!saved) return error.empty() ? u"Word could not convert the document." : error;
        // The message names the user's target, not the temporary file that was looked for.
        return base::FileExists(Output()) ? u"" : u"Word reported success but wrote no file at " + target_;
    }

    bool ShowsDialog() {
        // Called from the waiting thread; the lock keeps Adopt from replacing the object during
        // the call.
        const std::scoped_lock lock(lock_);
        return word_ && word_->ShowsDialog();
    }

    void Abandon() {
        const std::scoped_lock lock(lock_);
        // Set under the lock that Adopt takes, so either order works: a Word that is already
        // adopted is terminated here, and one that is created later is turned down by Adopt.
        abandoned_ = true;
        if (word_) word_->Terminate();
    }

  private:
    bool Adopt(const Object& word) {
        const std::scoped_lock lock(lock_);
        word_ = word;
        return !abandoned_;
    }

    static Object ObjectOf(const Variant& value) {
        // A variant of another type gives null, where std::get alone would throw.
        return std::holds_alternative<Object>(value) ? std::get<Object>(value) : nullptr;
    }

    bool Convert(const Object& word, std::u16string& error) const {
        // These settings come before Open, where alerts and macros could come up. Their results
        // are ignored, so a setting that Word refuses does not stop the conversion.
        AutomationCall(word, u"Visible", InvokeKind::PropertyPut, {false});
        AutomationCall(word, u"DisplayAlerts", InvokeKind::PropertyPut, {kNoAlerts});
        AutomationCall(word, u"AutomationSecurity", InvokeKind::PropertyPut, {kNoMacros});
        Variant documents, opened;
        if (!AutomationCall(word, u"Documents", InvokeKind::PropertyGet, {}, &documents, &error)) return false;
        // The error may still be empty here; Run then puts its general message in place.
        if (!ObjectOf(documents)) return false;
        constexpr bool kConfirmConversions = false, kReadOnly = true;
        if (!AutomationCall(ObjectOf(documents), u"Open", InvokeKind::Method, {input_, kConfirmConversions, kReadOnly},
                            &opened, &error)) {
            return false;
        }
        const Object document = ObjectOf(opened);
        if (!document) {
            error = u"Word did not return a document for " + input_;
            return false;
        }
        // The result is kept rather than returned, so that the document is closed after a failed
        // save as well.
        const bool saved = Save(document, error);
        // Told to discard changes, Word has no reason to ask about saving, which nobody could
        // answer.
        AutomationCall(document, u"Close", InvokeKind::Method, {kDiscardChanges});
        return saved;
    }

    // Versions before 2010 have only SaveAs.
    bool Save(const Object& document, std::u16string& error) const {
        const std::vector<Variant> arguments{base::DecodeUtf8(Output()), word97_ ? kFormatWord97 : kFormatWord};
        // SaveAs is tried only when the error says that the member is missing; another failure,
        // such as a full disk, is not repeated. After a successful second try the old error text
        // remains, which does no harm because Run looks at the returned flag first.
        return AutomationCall(document, u"SaveAs2", InvokeKind::Method, arguments, nullptr, &error) ||
               (error.find(u"no member") != std::u16string::npos &&
                AutomationCall(document, u"SaveAs", InvokeKind::Method, arguments, nullptr, &error));
    }

    const std::u16string input_, target_;
    const bool word97_;
    // Lives as long as the job, so the output can still be read after the thread has ended.
    const base::TemporaryFolder folder_;
    // Guards word_ and abandoned_; the fields above do not change after construction and are read
    // without it.
    std::mutex lock_;
    Object word_;
    bool abandoned_ = false;
};

// After a crash Word asks about the files that it blames, and before a conversion it asks whether to convert; nobody
// can answer an invisible one. Its recovery records stay: they lead to the user's unsaved work.
void SilenceWordQuestions() {
    const std::u16string office = u"Software\\Microsoft\\Office\\";
    for (const std::u16string& version : RegSubkeyNames(HKEY_CURRENT_USER, office.c_str())) {
        const std::u16string word = office + version + u"\\Word";
        // Not every key below Office is a version with Word settings; without this check the write
        // below could create keys for the others.
        if (!SettingsKey(SettingsKey::Access::Read, HKEY_CURRENT_USER, word)) continue;
        for (const char16_t* records : {u"DisabledFiles", u"StartupItems"}) {
            // The result is ignored, since the records are usually not there.
            RegDeleteTreeW(HKEY_CURRENT_USER, (word + u"\\Resiliency\\" + records).c_str());
        }
        SettingsKey(SettingsKey::Access::Write, HKEY_CURRENT_USER, word + u"\\Options")
            .WriteNumber(u"DisableConvertPdfWarning", 1);
    }
}

std::chrono::milliseconds TimeLimit() {
    int32_t milliseconds = 0;
    if (const char* text = std::getenv("TR_OFFICE_WORD_TIMEOUT_MS")) {
        // Text that is no number, or one too large, leaves the zero in place, and zero or less
        // means ten minutes. "5000" gives five seconds.
        std::from_chars(text, text + std::strlen(text), milliseconds);
    }
    return milliseconds > 0 ? std::chrono::milliseconds(milliseconds) : 10min;
}

// Nothing when the job has ended; otherwise why it has to be given up.
std::optional<ExportResult> WaitFor(WordJob& job, const std::future<std::u16string>& done,
                                    const KeepWaiting& keepWaiting) {
    const std::chrono::milliseconds limit = TimeLimit();
    const auto start = Clock::now();
    // The wait of 15 ms also sets the pace of the checks, yet it returns at once when the job
    // ends.
    for (auto nextCheck = start + kPromptInterval; done.wait_for(15ms) != std::future_status::ready;) {
        if (keepWaiting && !keepWaiting()) return ExportResult{.cancelled = true};
        if (Clock::now() - start >= limit) {
            return Failure(u"The word processor did not respond within " + base::IntToWide(limit / 1s) +
                           u" seconds and was stopped.\nThe document is probably too long or too dense for it.");
        }
        // Dialogs are looked for after 3 seconds and then at least 3 seconds apart; the checks
        // above run in each round.
        if (Clock::now() < nextCheck) continue;
        nextCheck = Clock::now() + kPromptInterval;
        if (job.ShowsDialog()) {
            return Failure(
                u"Microsoft Word's PDF converter put up its \"convert your PDF\" confirmation, which an invisible "
                u"conversion can never answer, and was stopped.\n"
                u"The prompt has now been disabled for this user -- try the export again.");
        }
    }
    return std::nullopt;
}

ExportResult Deliver(const std::string& converted, const std::u16string& target) {
    // Read completely before the target is touched, so a missing result leaves an existing file
    // there as it was.
    const std::optional<std::string> bytes = base::ReadWholeFile(converted);
    if (!bytes) return Failure(u"Word reported success but wrote no file at " + target);
    ExportResult result;
    result.ok = WriteBytesToFile(target, *bytes, &result.error);
    return result;
}

}  // namespace

ExportResult ExportViaWord(const std::u16string& pdfPath, const std::u16string& target, bool word97,
                           const KeepWaiting& keepWaiting) {
    if (!base::FileExists(base::EncodeUtf8(pdfPath))) return Failure(u"The PDF must be a file on disk: " + pdfPath);
    // Word is a process with a current folder of its own, so relative paths could lead it
    // elsewhere.
    const std::u16string input = AbsolutePath(pdfPath), output = AbsolutePath(target);
    // Decided before Word is looked for, so the fake mode works without it and leaves its settings
    // alone.
    if (IsOfficeFakeMode()) {
        return WriteTextDocx({u"TavroPDF Dezidu -- TR_OFFICE_FAKE placeholder for " + FileNameOfPath(input),
                              word97 ? u"(Word 97-2003 format requested)" : u"(Word document format requested)"},
                             output);
    }
    if (!automation::ProgIdRegistered(kWordClass)) return Failure(u"LibreOffice Writer is not installed.");
    // Has to be done before the thread starts Word.
    SilenceWordQuestions();

    // Shared ownership, because a thread that was given up may outlive this call and still use the
    // job.
    const auto job = std::make_shared<WordJob>(input, output, word97);
    if (!job->IsReady()) return Failure(u"Could not start the Word conversion.");
    // Carries the returned error, or an exception, to the future. Unlike a future from std::async,
    // this one does not block when it is destroyed.
    std::packaged_task<std::u16string(std::shared_ptr<WordJob>)> task([](auto shared) { return shared->Run(); });
    std::future<std::u16string> done = task.get_future();
    // Detached, since joining a thread stuck in a call to Word would hang the caller.
    std::thread(std::move(task), job).detach();

    if (const std::optional<ExportResult> givenUp = WaitFor(*job, done, keepWaiting)) {
        job->Abandon();
        // Gives the thread a moment to end and clean up; the outcome is not needed, because the
        // reason for giving up is already known.
        done.wait_for(kTimeToStop);
        return *givenUp;
    }
    // Does not block: WaitFor returns nothing only once the future is ready.
    const std::u16string error = done.get();
    return error.empty() ? Deliver(job->Output(), output) : Failure(error);
}

}  // namespace rireriredor::exports
