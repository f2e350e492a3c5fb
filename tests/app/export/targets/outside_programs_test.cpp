#include <atomic>
#include <map>

#include "app/export/targets/evernote.h"
#include "app/export/targets/onenote.h"
#include "app/export/targets/word_conversion.h"
#include "app/shell/settings/settings.h"
#include "platform/automation/automation.h"
#include "samples.h"
#include "stand_in_programs.h"

using namespace rireriredor;
using namespace rireriredor::exports;
using namespace automation;

namespace {

// Stands for every object of a program. It notes the calls, and does nothing else unless it has a script for one.
struct Scripted : IDispatch, std::enable_shared_from_this<Scripted> {
    HRESULT Invoke(Invocation& call) override {
        calls += base::EncodeUtf8(call.member) + "(";
        for (const Variant& argument : call.arguments) {
            if (const auto* answer = std::get_if<std::u16string*>(&argument)) **answer = u"from " + call.member;
            if (const auto* number = std::get_if<int32_t>(&argument)) calls += std::to_string(*number);
            if (const auto* flag = std::get_if<bool>(&argument)) calls += *flag ? 'T' : 'F';
        }
        calls += ") ";
        call.result = shared_from_this();
        return scripts.contains(call.member) ? scripts[call.member](call) : S_OK;
    }
    bool ShowsDialog() override { return showsDialog; }
    void Terminate() override {
        terminated = true;
        terminated.notify_all();
    }

    std::map<std::u16string, std::function<HRESULT(Invocation&)>> scripts;
    std::string calls;
    bool showsDialog = false;
    std::atomic<bool> terminated = false;
};

std::u16string FirstText(const Invocation& call) {
    return std::get<std::u16string>(call.arguments[0]);
}
HRESULT SaveSomething(Invocation& call) {
    return WriteBytesToFile(FirstText(call), "converted") ? S_OK : E_FAIL;
}
HRESULT Complain(Invocation& call) {
    call.description = u"it is locked";
    return DISP_E_EXCEPTION;
}

struct OutsidePrograms : WithFolder {
    OutsidePrograms() {
        for (const char16_t* name : {kWordClass, kOneNoteClass}) RegisterClass(name, [this] { return program; });
    }
    ~OutsidePrograms() override {
        for (const char16_t* name : {kWordClass, kOneNoteClass}) UnregisterClass(name);
    }

    std::shared_ptr<Scripted> program = std::make_shared<Scripted>();
    const std::u16string source = Write("a \"]]>\1& b\\.pdf", SamplePdf({{}, {}, {}})),
                         target = Write("old.docx", "precious");
    const OpenedPdf pdf{source};
};

}  // namespace

TEST_F(OutsidePrograms, WordIsDrivenInvisiblyAndAnOldOneSavesWithTheOldCall) {
    const std::u16string word = u"Software\\Microsoft\\Office\\16.0\\Word\\";
    for (const char16_t* records : {u"Resiliency\\DisabledFiles", u"Resiliency\\DocumentRecovery"}) {
        WriteRegistryString(HKEY_CURRENT_USER, word + records, u"1", u"thesis");
    }
    program->scripts = {{u"SaveAs2", [](Invocation&) { return DISP_E_UNKNOWNNAME; }}, {u"SaveAs", SaveSomething}};
    EXPECT_TRUE(ExportViaWord(source, target, true).ok);
    EXPECT_EQ(
        program->calls,
        "Visible(F) DisplayAlerts(0) AutomationSecurity(3) Documents() Open(FT) SaveAs2(0) SaveAs(0) Close(0) Quit() ");
    EXPECT_EQ(Read(target), "converted");
    EXPECT_EQ(ReadRegistryString(HKEY_CURRENT_USER, word + u"Resiliency\\DisabledFiles", u"1"), u"");
    EXPECT_EQ(ReadRegistryString(HKEY_CURRENT_USER, word + u"Resiliency\\DocumentRecovery", u"1"), u"thesis");
}

TEST_F(OutsidePrograms, AWordThatFailsIsQuitAndTheOldFileStays) {
    const struct {
        const char16_t* member;
        HRESULT (*script)(Invocation&);
        std::u16string error;
    } cases[] = {
        {u"SaveAs2", Complain, u"SaveAs2: it is locked"},
        {u"SaveAs2", [](Invocation&) { return S_OK; }, u"Word reported success but wrote no file at " + target},
        {u"Open", [](Invocation&) { return E_FAIL; }, u"Open failed: The call failed (HRESULT 0x80004005)"},
        {u"Open", [](Invocation& call) { return call.result = {}, S_OK; },
         u"Word did not return a document for " + source}};
    for (const auto& [member, script, error] : cases) {
        program = std::make_shared<Scripted>();
        program->scripts = {{member, script}};
        EXPECT_EQ(ExportViaWord(source, target, false).error, error);
        EXPECT_TRUE(program->calls.ends_with("Quit() ") && !Contains(program->calls, "SaveAs(")) << program->calls;
        EXPECT_EQ(Read(target), "precious");
    }
    RegisterClass(kWordClass, nullptr);
    EXPECT_EQ(ExportViaWord(source, target, false).error, u"LibreOffice Writer is not installed.");
}

TEST_F(OutsidePrograms, AWordThatAsksIsStoppedAndWhatItStillSavesIsDropped) {
    program->showsDialog = true;
    program->scripts = {{u"SaveAs2", [word = program.get()](Invocation& call) {
                             word->terminated.wait(false);
                             return SaveSomething(call);
                         }}};
    EXPECT_TRUE(ExportViaWord(source, target, false).error.ends_with(u"try the export again."));
    EXPECT_EQ(Read(target), "precious");
}

TEST_F(OutsidePrograms, LibreOfficeConvertsWithAProfileOfItsOwnWithinTheTimeLimit) {
    UnregisterClass(kWordClass);
    const StandInPrograms programs;
    programs.Add("soffice", "echo 'Warning: no Java' >&2; echo 'Error: source file could not be loaded' >&2");
    EXPECT_TRUE(
        ExportViaWord(source, target, false).error.ends_with(u"document.\nError: source file could not be loaded"));
    {
        programs.Add("soffice", "sleep 600");
        EXPECT_TRUE(ExportViaWord(source, target, false, [] { return false; }).cancelled);
        const ScopedVariable limit("TR_OFFICE_WORD_TIMEOUT_MS", "100ms");
        EXPECT_TRUE(
            ExportViaWord(source, target, false).error.starts_with(u"The word processor did not respond within 0 s"));
    }
    EXPECT_EQ(Read(target), "precious");

    programs.AddRecorder("soffice", "cp \"$8\" \"$7/document.$5\"");
    EXPECT_TRUE(ExportViaWord(source, target, true).ok);
    EXPECT_EQ(Read(target), Read(source));
    const std::string arguments = programs.Arguments("soffice").value();
    EXPECT_TRUE(arguments.starts_with("-env:UserInstallation=file:///"));
    EXPECT_TRUE(Contains(arguments, "\n--headless\n--infilter=writer_pdf_import\n--convert-to\ndoc\n--outdir\n"));
}

TEST_F(OutsidePrograms, OneNoteGetsANewPageInTheSchemaThatItKnows) {
    std::string page;
    program->scripts = {{u"UpdatePageContent", [&](Invocation& call) {
                             page = base::EncodeUtf8(FirstText(call));
                             return Contains(page, "/2010/onenote\"") ? S_OK : Complain(call);
                         }}};
    const ExportResult result = SendToOneNote(pdf.document, source, u"a]]>\1&b", {.oneNoteApplication = true});
    EXPECT_EQ(result.status, u"OneNote COM: new page in Unfiled Notes (3 page image(s) + the PDF attached)");
    EXPECT_EQ(program->calls,
              "GetSpecialLocation(1) OpenHierarchy(0) CreateNewPage(0) UpdatePageContent(2F) UpdatePageContent() "
              "NavigateTo(F) ");
    EXPECT_EQ(page.find("from CreateNewPage"), 105u);
    EXPECT_EQ(base::ParseXml(page).value().children.at(0).children.at(0).children.at(0).text, "a]]>&b");
    EXPECT_TRUE(Contains(page, R"(<one:Size width="612" height="792"/><one:Data>iVBORw0KGgo)"));
}

TEST_F(OutsidePrograms, AOneNoteThatFailsLeavesItToThePrinter) {
    program->scripts = {{u"OpenHierarchy", Complain}};
    EXPECT_EQ(SendToOneNote(pdf.document, source, u"a", {.oneNoteApplication = true}).error,
              u"OpenHierarchy: it is locked");
    EXPECT_EQ(SendToOneNote(pdf.document, source, u"a", {.oneNoteApplication = true, .oneNotePrinter = u"Gone"}).error,
              u"CreateDC for \"Gone\" failed: No such device");
    EXPECT_TRUE(SendToOneNote(pdf.document, source, u"a", {}).error.starts_with(u"OneNote is not installed"));
}

TEST_F(OutsidePrograms, EvernoteIsFoundAndGetsEveryNameAsOneArgument) {
    const StandInPrograms programs;
    const std::u16string key = u"SOFTWARE\\Evernote\\Evernote";
    programs.AddRecorder("ENScript.exe", "cp \"$3\" \"$HERE/note\"");
    EXPECT_EQ(FindEnScriptPath(), u"");
    for (const char* recorded : {"", "evernote.EXE", "ENScript.exe"}) {
        WriteRegistryString(HKEY_CURRENT_USER, key, u"InstallPath", base::DecodeUtf8(programs.Path(recorded)));
        EXPECT_EQ(FindEnScriptPath(), base::DecodeUtf8(programs.Path("ENScript.exe")));
    }
    const OfficeTargetAvailability targets = FindOfficeTargets();
    RegDeleteTreeW(HKEY_CURRENT_USER, key.c_str());

    EXPECT_TRUE(SendToEvernote(source, u"x\" /n y\\", {}, targets).ok);
    EXPECT_TRUE(
        programs.Arguments("ENScript.exe")->ends_with(".txt\n/i\nx' /n y\\\n/a\n" + base::EncodeUtf8(source) + "\n"));
    EXPECT_TRUE(base::ReadWholeFile(programs.Path("note"))->starts_with("Shared from TavroPDF Dezidu: "));
    programs.Add("ENScript.exe", "exit 2");
    EXPECT_EQ(SendToEvernote(source, u"x", {}, targets).error, u"ENScript createNote failed (exit code 2).");
}

TEST_F(OutsidePrograms, TheFakeModeWritesFilesAndCallsNobody) {
    const ScopedVariable fake("TR_OFFICE_FAKE", "1"), temporary("TMPDIR", Path(""));
    EXPECT_TRUE(ExportViaWord(source, target, true).ok);
    EXPECT_TRUE(Contains(ReadPackage(target).Part("word/document.xml"), "(Word 97-2003 format requested)"));
    EXPECT_TRUE(SendToOneNote(pdf.document, source, u"a", {}).status.starts_with(u"fake: page XML (2 page image(s)"));
    EXPECT_TRUE(base::ParseXml(Read(WidePath("rireriredor_office_fake/onenote_page.xml"))));
    EXPECT_TRUE(SendToEvernote(source, u"a", {}, FindOfficeTargets()).ok);
    EXPECT_TRUE(Read(WidePath("rireriredor_office_fake/evernote_cmd.txt"))
                    .starts_with("\"(fake) ENScript.exe\" createNote /s \""));
    EXPECT_EQ(program->calls, "");

    // A link that someone has put in the folder's place is not followed.
    const ScopedVariable cache("XDG_CACHE_HOME", Path(""));
    std::filesystem::remove_all(WidePath("rireriredor_office_fake"));
    std::filesystem::create_directory_symlink(Path(""), WidePath("rireriredor_office_fake"));
    EXPECT_EQ(GetOfficeFakeFolder(), WidePath("RirerIredor/rireriredor_office_fake/"));
}
