#include "app/export/targets/evernote.h"
#include "app/export/targets/office_conversion.h"
#include "app/export/targets/onenote.h"
#include "app/shell/settings/settings.h"
#include "platform/ui/settings.h"
#include "samples.h"

using namespace rireriredor;
using namespace rireriredor::exports;

namespace {

// The name of the source holds a quotation mark, "]]>", a control character, an ampersand and a
// backslash, which command lines and XML treat specially. It is declared before pdf, which is
// opened from it.
struct OutsidePrograms : WithFolder {
    const std::u16string source = Write("a \"]]>\1& b\\.pdf", SamplePdf({{}, {}, {}})),
                         target = Write("old.docx", "precious");
    const OpenedPdf pdf{source};
};

}  // namespace

TEST_F(OutsidePrograms, LibreOfficeConvertsWithAProfileOfItsOwnWithinTheTimeLimit) {
    const StandInPrograms programs;
    const std::string document = Path("document.docx");
    base::WriteFileSafely(document, "text");
    // Both lines go to the error stream, but the message must end with the error right behind its
    // own first line, without the warning.
    programs.Add("soffice", "echo 'Warning: no Java' >&2; echo 'Error: source file could not be loaded' >&2");
    EXPECT_TRUE(
        ConvertToOldWord(document, target).error.ends_with(u"document.\nError: source file could not be loaded"));
    {
        programs.Add("soffice", "sleep 600");
        EXPECT_TRUE(ConvertToOldWord(document, target, [] { return false; }).cancelled);
        // The message counts whole seconds, so 100 ms reads as 0 s. The block ends the limit
        // before the conversion that has to succeed.
        const ScopedVariable limit("TR_OFFICE_WORD_TIMEOUT_MS", "100ms");
        EXPECT_TRUE(
            ConvertToOldWord(document, target).error.starts_with(u"The word processor did not respond within 0 s"));
    }
    // A failure, a cancelled run and a timeout have all gone before, and the old target must have
    // survived them.
    EXPECT_EQ(Read(target), "precious");

    AddOffice(programs);
    EXPECT_TRUE(ConvertToOldWord(document, target).ok);
    EXPECT_EQ(Read(target), "text");
    const std::string arguments = programs.Arguments("soffice").value();
    EXPECT_TRUE(arguments.starts_with("-env:UserInstallation=file:///"));
    EXPECT_TRUE(Contains(arguments, "\n--headless\n--convert-to\ndoc\n--outdir\n"));
}

TEST_F(OutsidePrograms, OneNoteIsAPrinter) {
    EXPECT_EQ(SendToOneNote(pdf.document, source, u"a", {}, {.oneNotePrinter = u"Gone"}).error,
              u"The printer \"Gone\" is not installed.");
    EXPECT_TRUE(SendToOneNote(pdf.document, source, u"a", {}, {}).error.starts_with(u"OneNote is not installed"));
}

TEST_F(OutsidePrograms, EvernoteIsFoundAndGetsEveryNameAsOneArgument) {
    const StandInPrograms programs;
    const std::u16string key = u"SOFTWARE\\Evernote\\Evernote";
    // The third argument is the text file of the note. The copy keeps its words for the check
    // after the call.
    programs.AddRecorder("ENScript.exe", "cp \"$3\" \"$HERE/note\"");
    EXPECT_EQ(FindEnScriptPath(), u"");
    // The recorded path may be the folder, the main program or the script program itself; each
    // leads to ENScript.exe in that folder.
    for (const char* recorded : {"", "evernote.EXE", "ENScript.exe"}) {
        desktop::WriteSetting(key, u"InstallPath", base::DecodeUtf8(programs.Path(recorded)));
        EXPECT_EQ(FindEnScriptPath(), base::DecodeUtf8(programs.Path("ENScript.exe")));
    }
    const OfficeTargetAvailability targets = FindOfficeTargets();
    desktop::RemoveSettings(key);

    EXPECT_TRUE(SendToEvernote(source, u"x\" /n y\\", {}, targets).ok);
    // The quotation mark in the title becomes an apostrophe, so the title cannot end its argument
    // and " /n" stays part of it.
    EXPECT_TRUE(
        programs.Arguments("ENScript.exe")->ends_with(".txt\n/i\nx' /n y\\\n/a\n" + base::EncodeUtf8(source) + "\n"));
    EXPECT_TRUE(base::ReadWholeFile(programs.Path("note"))->starts_with("Shared from RirerIredor: "));
    programs.Add("ENScript.exe", "exit 2");
    EXPECT_EQ(SendToEvernote(source, u"x", {}, targets).error, u"ENScript createNote failed (exit code 2).");
}

TEST_F(OutsidePrograms, TheFakeModeWritesFilesAndCallsNobody) {
    const ScopedVariable fake("TR_OFFICE_FAKE", "1"), temporary("TMPDIR", Path(""));
    EXPECT_TRUE(
        SendToOneNote(pdf.document, source, u"a]]>\1&b").status.starts_with(u"fake: page XML (2 page image(s)"));
    const std::string page = Read(WidePath("rireriredor_office_fake/onenote_page.xml"));
    // Read back through a parser, the title has lost the control character, which XML 1.0 cannot
    // hold, and kept "]]>" and "&".
    EXPECT_EQ(base::ParseXml(page).value().children.at(0).children.at(0).children.at(0).text, "a]]>&b");
    EXPECT_TRUE(Contains(page, R"(<one:Size width="612" height="792"/><one:Data>iVBORw0KGgo)"));
    EXPECT_TRUE(SendToEvernote(source, u"a", {}, FindOfficeTargets()).ok);
    EXPECT_TRUE(Read(WidePath("rireriredor_office_fake/evernote_cmd.txt"))
                    .starts_with("\"(fake) ENScript.exe\" createNote /s \""));

    // A link that someone has put in the folder's place is not followed.
    const ScopedVariable cache("XDG_CACHE_HOME", Path(""));
    // The link can be made only once the real folder is gone; the folder for the files then moves
    // under XDG_CACHE_HOME.
    std::filesystem::remove_all(WidePath("rireriredor_office_fake"));
    std::filesystem::create_directory_symlink(Path(""), WidePath("rireriredor_office_fake"));
    EXPECT_EQ(GetOfficeFakeFolder(), WidePath("RirerIredor/rireriredor_office_fake/"));
}
