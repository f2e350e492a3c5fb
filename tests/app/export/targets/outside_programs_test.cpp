#include "app/export/targets/evernote.h"
#include "app/export/targets/office_conversion.h"
#include "app/export/targets/onenote.h"
#include "app/shell/settings/settings.h"
#include "platform/ui/settings.h"
#include "samples.h"

using namespace rireriredor;
using namespace rireriredor::exports;

namespace {

struct OutsidePrograms : WithFolder {
    const std::u16string source = Write("a \"]]>\1& b\\.pdf", SamplePdf({{}, {}, {}})),
                         target = Write("old.docx", "precious");
    const OpenedPdf pdf{source};
};

// The words of a paragraph, from the text boxes that hang on it. Each box is written twice, for old readers too.
std::string WordsOf(const base::XmlElement& element) {
    if (element.name == "Fallback") return {};
    std::string words = element.name == "t" ? element.text + ' ' : "";
    for (const base::XmlElement& child : element.children) words += WordsOf(child);
    return words;
}

const base::XmlElement* Find(const base::XmlElement& element, std::string_view name) {
    if (element.name == name) return &element;
    for (const base::XmlElement& child : element.children) {
        if (const base::XmlElement* found = Find(child, name)) return found;
    }
    return nullptr;
}

}  // namespace

TEST_F(OutsidePrograms, LibreOfficeConvertsWithAProfileOfItsOwnWithinTheTimeLimit) {
    const StandInPrograms programs;
    programs.Add("soffice", "echo 'Warning: no Java' >&2; echo 'Error: source file could not be loaded' >&2");
    EXPECT_TRUE(ConvertWithOffice(source, target, WordFormat::Docx)
                    .error.ends_with(u"document.\nError: source file could not be loaded"));
    {
        programs.Add("soffice", "sleep 600");
        EXPECT_TRUE(ConvertWithOffice(source, target, WordFormat::Docx, [] { return false; }).cancelled);
        const ScopedVariable limit("TR_OFFICE_WORD_TIMEOUT_MS", "100ms");
        EXPECT_TRUE(ConvertWithOffice(source, target, WordFormat::Docx)
                        .error.starts_with(u"The word processor did not respond within 0 s"));
    }
    EXPECT_EQ(Read(target), "precious");

    AddOffice(programs);
    EXPECT_EQ(ConvertWithOffice(source, target, WordFormat::Doc).pages, 3);
    EXPECT_EQ(base::ReadWholeFile(programs.Path("read.pdf")), Read(source));
    const std::string arguments = programs.Arguments("soffice").value();
    EXPECT_TRUE(arguments.starts_with("-env:UserInstallation=file:///"));
    EXPECT_TRUE(Contains(arguments, "\n--headless\n--convert-to\ndoc\n--outdir\n"));
}

TEST_F(OutsidePrograms, ShapesHangOnTheParagraphOfTheirPage) {
    const StandInPrograms programs;
    AddOffice(programs);
    const std::string small = "/MediaBox[0 0 300 200]";
    const std::u16string pages = Write(
        "pages.pdf", SamplePdf({{}, {"", small}, {"", "/MediaBox[0 -20 300 200]/CropBox[36 0 300 182]/Rotate 180"}}));
    ASSERT_TRUE(ConvertWithOffice(pages, target, WordFormat::Docx).ok);
    const std::string text = Read(target);
    const auto shape = [](const char* place, const char* page) {
        return "<draw:frame text:anchor-type=\"char\" " + std::string(place) + ">" + page + "</draw:frame></text:p>";
    };
    for (const std::string& piece :
         {"<text:p text:style-name=\"PdfFirst1\">" + shape(R"(svg:x="1in" svg:y="2in")", "1"),
          "<text:p text:style-name=\"PdfFirst2\">" + shape(R"(svg:x="1in" svg:y="2in")", "2"),
          // The sheet begins further to the left and above.
          "<text:p text:style-name=\"PdfFirst3\">" + shape(R"(svg:x="1.0000in" svg:y="1.7222in")", "3"),
          std::string(R"(fo:page-width="300.00pt" fo:page-height="200.00pt" style:print-orientation="landscape")")}) {
        EXPECT_TRUE(Contains(text, piece)) << piece << '\n' << text;
    }
}

// What the stand-in cannot show: that the real program makes pages of it.
TEST_F(OutsidePrograms, AWordDocumentHasThePagesOfTheFile) {
    if (!IsOfficeInstalled()) GTEST_SKIP() << "LibreOffice Writer is not installed";
    const auto line = [](const std::string& text) { return TextAt(72, 100, text) + TextAt(72, 50, "End of " + text); };
    const std::string letter = "/MediaBox[0 0 612 792]";
    const std::u16string pages = Write(
        "pages.pdf",
        SamplePdf({{line("first"), letter}, {line("second"), letter}, {line("third"), "/MediaBox[0 0 500 300]"}}));
    const ExportResult result = ConvertWithOffice(pages, target, WordFormat::Docx);
    ASSERT_TRUE(result.ok) << base::EncodeUtf8(result.error);
    std::string document;
    for (const UnpackedEntry& entry : ReadZip(Read(target))) {
        if (entry.name == "word/document.xml") document = entry.data;
    }
    const base::XmlElement body = base::ParseXml(document).value().children.at(0);
    std::string seen;
    for (const base::XmlElement& element : body.children) {
        const std::string words = WordsOf(element);
        if (!words.empty()) seen += words + "| ";
        if (Find(element, "br")) seen += "(break) ";
        const base::XmlElement* size = Find(element, "pgSz");
        if (size) seen += *base::FindXmlAttribute(*size, "w") + "x" + *base::FindXmlAttribute(*size, "h") + " ";
    }
    EXPECT_EQ(seen, "first End of first | (break) second End of second | 12240x15840 third End of third | 10000x6000 ");
}

TEST_F(OutsidePrograms, OneNoteIsAPrinter) {
    EXPECT_EQ(SendToOneNote(pdf.document, source, u"a", {}, {.oneNotePrinter = u"Gone"}).error,
              u"The printer \"Gone\" is not available: No such device");
    EXPECT_TRUE(SendToOneNote(pdf.document, source, u"a", {}, {}).error.starts_with(u"OneNote is not installed"));
}

TEST_F(OutsidePrograms, EvernoteIsFoundAndGetsEveryNameAsOneArgument) {
    const StandInPrograms programs;
    const std::u16string key = u"SOFTWARE\\Evernote\\Evernote";
    programs.AddRecorder("ENScript.exe", "cp \"$3\" \"$HERE/note\"");
    EXPECT_EQ(FindEnScriptPath(), u"");
    for (const char* recorded : {"", "evernote.EXE", "ENScript.exe"}) {
        desktop::WriteSetting(key, u"InstallPath", base::DecodeUtf8(programs.Path(recorded)));
        EXPECT_EQ(FindEnScriptPath(), base::DecodeUtf8(programs.Path("ENScript.exe")));
    }
    const OfficeTargetAvailability targets = FindOfficeTargets();
    desktop::RemoveSettings(key);

    EXPECT_TRUE(SendToEvernote(source, u"x\" /n y\\", {}, targets).ok);
    EXPECT_TRUE(
        programs.Arguments("ENScript.exe")->ends_with(".txt\n/i\nx' /n y\\\n/a\n" + base::EncodeUtf8(source) + "\n"));
    EXPECT_TRUE(base::ReadWholeFile(programs.Path("note"))->starts_with("Shared from RirerIredor: "));
    programs.Add("ENScript.exe", "exit 2");
    EXPECT_EQ(SendToEvernote(source, u"x", {}, targets).error, u"ENScript createNote failed (exit code 2).");
}

TEST_F(OutsidePrograms, TheFakeModeWritesFilesAndCallsNobody) {
    const ScopedVariable fake("TR_OFFICE_FAKE", "1"), temporary("TMPDIR", Path(""));
    EXPECT_TRUE(ConvertWithOffice(source, target, WordFormat::Doc).ok);
    EXPECT_TRUE(Contains(ReadPackage(target).Part("word/document.xml"), "(Word 97-2003 format requested)"));
    EXPECT_TRUE(
        SendToOneNote(pdf.document, source, u"a]]>\1&b").status.starts_with(u"fake: page XML (2 page image(s)"));
    const std::string page = Read(WidePath("rireriredor_office_fake/onenote_page.xml"));
    EXPECT_EQ(base::ParseXml(page).value().children.at(0).children.at(0).children.at(0).text, "a]]>&b");
    EXPECT_TRUE(Contains(page, R"(<one:Size width="612" height="792"/><one:Data>iVBORw0KGgo)"));
    EXPECT_TRUE(SendToEvernote(source, u"a", {}, FindOfficeTargets()).ok);
    EXPECT_TRUE(Read(WidePath("rireriredor_office_fake/evernote_cmd.txt"))
                    .starts_with("\"(fake) ENScript.exe\" createNote /s \""));

    // A link that someone has put in the folder's place is not followed.
    const ScopedVariable cache("XDG_CACHE_HOME", Path(""));
    std::filesystem::remove_all(WidePath("rireriredor_office_fake"));
    std::filesystem::create_directory_symlink(Path(""), WidePath("rireriredor_office_fake"));
    EXPECT_EQ(GetOfficeFakeFolder(), WidePath("RirerIredor/rireriredor_office_fake/"));
}
