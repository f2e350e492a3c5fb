/*
 * Makes an Evernote note out of a PDF by running the client's command-line tool once.
 * SendToEvernote checks its input, writes a short text file for the note's body and builds one
 * argument list. That list goes either to the real program, whose end ResultOf turns into an
 * ExportResult, or in fake mode to WriteFakeCommand, which writes it down as text and starts
 * nothing.
 */
#include "app/export/targets/evernote.h"

#include <algorithm>

#include "app/shell/paths.h"
#include "platform/base/numbers.h"
#include "platform/base/process.h"
#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

constexpr std::chrono::seconds kTimeLimit(120);

// A backslash goes before quotes and backslashes inside, so that the closing quote stays
// recognisable: C:\a.pdf is written as "C:\\a.pdf".
std::string Quoted(const std::string& argument) {
    std::string quoted = "\"";
    for (const char c : argument) {
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c;
    }
    return quoted + '"';
}

// The command line as text, only for reading: the real program gets a list. After the verb, options and values
// alternate.
ExportResult WriteFakeCommand(const base::ProgramCall& call) {
    // The verb stands unquoted. From index 1 the loop takes two arguments at a time, so the list
    // must have an odd length, or the last step reads past its end.
    std::string line = Quoted(call.program) + ' ' + call.arguments[0];
    for (size_t i = 1; i < call.arguments.size(); i += 2)
        line += ' ' + call.arguments[i] + ' ' + Quoted(call.arguments[i + 1]);
    WriteBytesToFile(GetOfficeFakeFolder() + u"evernote_cmd.txt", line + "\r\n");
    return {.ok = true, .status = u"fake: would run " + base::DecodeUtf8(line)};
}

// The meaning of run.code depends on how the run ended: a system error, a signal or an exit code.
// A cancelled run sets its own flag and carries no error text.
ExportResult ResultOf(const base::ProgramResult& run) {
    using End = base::ProgramResult::End;
    if (run.Succeeded()) return {.ok = true, .status = u"ENScript createNote (the PDF attached)"};
    switch (run.end) {
        case End::NotStarted:
            return Failure(u"Could not start ENScript.exe: " + base::DecodeUtf8(base::SystemErrorText(run.code)));
        case End::TimedOut:
            return Failure(u"ENScript createNote did not respond within " + base::IntToWide(kTimeLimit.count()) +
                           u" seconds and was stopped.");
        case End::Cancelled:
            return {.cancelled = true};
        case End::Crashed:
            return Failure(u"ENScript createNote failed (signal " + base::IntToWide(run.code) + u").");
        default:
            return Failure(u"ENScript createNote failed (exit code " + base::IntToWide(run.code) + u").");
    }
}

}  // namespace

ExportResult SendToEvernote(const std::u16string& pdfPath, const std::u16string& title, const KeepWaiting& keepWaiting,
                            const OfficeTargetAvailability& targets) {
    if (!base::FileExists(base::EncodeUtf8(pdfPath))) return Failure(u"The PDF must be a file on disk: " + pdfPath);
    if (targets.enScriptPath.empty()) return Failure(u"Evernote is not installed (no ENScript.exe).");

    // Must live until the program has ended, because the note's text lies in it. The run in the
    // return statement is over before this object is destroyed.
    const base::TemporaryFolder folder;
    if (folder.Path().empty()) return Failure(u"Cannot create a temporary folder.");
    const std::string note = base::JoinPath(folder.Path(), "RirerIredor-note.txt");
    const std::string text = "Shared from RirerIredor: " + base::EncodeUtf8(FileNameOfPath(pdfPath)) + "\r\n";
    if (std::u16string error; !WriteBytesToFile(base::DecodeUtf8(note), text, &error)) return Failure(error);

    std::string noteTitle = base::EncodeUtf8(title);
    std::ranges::replace(noteTitle, '"', '\'');
    const base::ProgramCall call{
        .program = base::EncodeUtf8(targets.enScriptPath),
        .arguments = {"createNote", "/s", note, "/i", noteTitle, "/a", base::EncodeUtf8(AbsolutePath(pdfPath))},
        .timeLimit = kTimeLimit};
    return IsOfficeFakeMode() ? WriteFakeCommand(call) : ResultOf(base::RunProgram(call, keepWaiting));
}

}  // namespace rireriredor::exports
