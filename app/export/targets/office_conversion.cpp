#include "app/export/targets/office_conversion.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <filesystem>
#include <memory>

#include "app/export/office/word_package.h"
#include "app/export/targets/word_pages.h"
#include "app/shell/paths.h"
#include "engine/api/documents.h"
#include "engine/api/imports.h"
#include "engine/api/pages.h"
#include "engine/api/render.h"
#include "engine/api/words.h"
#include "platform/base/numbers.h"
#include "platform/base/process.h"
#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

namespace fs = std::filesystem;
using std::chrono::milliseconds;

constexpr char kProgram[] = "soffice";

milliseconds TimeLimit() {
    int32_t given = 0;
    if (const char* text = std::getenv("TR_OFFICE_WORD_TIMEOUT_MS")) {
        std::from_chars(text, text + std::strlen(text), given);
    }
    return given > 0 ? milliseconds(given) : std::chrono::minutes(10);
}

std::string FileUrl(const std::string& path) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    std::string url = "file://";
    for (const char c : path) {
        const auto byte = static_cast<uint8_t>(c);
        if (c == '/' || (byte < 0x80 && base::IsLetterOrDigit(byte))) {
            url += c;
        } else {
            url += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
        }
    }
    return url;
}

std::vector<SourceWord> WordsOf(tavro::Handle document, int32_t page, const tavro::Matrix& toSheet) {
    struct Found {
        const tavro::Matrix& toSheet;
        std::vector<SourceWord> words = {};
    } found{toSheet};
    const auto add = [](void* data, const tavro::TShownWord* word) {
        auto& [matrix, words] = *static_cast<Found*>(data);
        words.push_back({{word->text, static_cast<size_t>(word->length)},
                         matrix.Apply(tavro::Point{word->startX, word->startY}),
                         matrix.Apply(tavro::Point{word->endX, word->endY}),
                         word->followsBlank != 0,
                         word->isInvisible != 0,
                         word->size});
    };
    tavro::pdfReadShownPage(document, page, nullptr, add, &found);
    return std::move(found.words);
}

// The pages as LibreOffice places them: on the whole sheet, where the reader shows the crop box.
std::vector<SourcePage> PagesOf(const std::u16string& path) {
    const std::unique_ptr<void, decltype(&tavro::pdfDeleteDocument)> owner(tavro::pdfNewPDF(),
                                                                           tavro::pdfDeleteDocument);
    const tavro::Handle document = owner.get();
    std::vector<SourcePage> pages;
    if (!tavro::pdfCreateNewPDF(document, nullptr) || tavro::OpenImportFile(document, path.c_str(), 0, nullptr) != 0)
        return pages;
    tavro::pdfSetImportFlags(document, tavro::kImportAsPages);
    tavro::pdfSetDocFlags(document, static_cast<uint32_t>(tavro::pdfGetDocFlags(document)) | tavro::kDocumentOnDemand);
    for (int32_t page = 1; page <= tavro::pdfImportPageCount(document); ++page) {
        tavro::pdfImportPage(document, page);
        SourcePage& source = pages.emplace_back();
        source.size = GetDisplayPageSize(document, page);
        tavro::PageGeometry shown;
        tavro::TPageBox sheet{};
        if (!tavro::GetPageGeometry(document, page, &shown) ||
            !tavro::GetPageBox(tavro::GetPageHandle(document, page), tavro::kMediaBox, &sheet))
            continue;
        const tavro::PageGeometry whole({sheet.x1, sheet.y1, sheet.x2, sheet.y2}, {}, shown.Rotate());
        const tavro::Point corner = whole.UserToShown().Apply(shown.ShownToUser().Apply(tavro::Point{0, 0}));
        source.left = corner.x;
        source.top = corner.y;
        source.words = WordsOf(document, page, whole.UserToShown());
        for (const PageTextRow& row : CollectPageTextItems(document, page).rows) {
            for (const PageTextCell& cell : row.cells) source.lines.push_back(cell.words);
        }
    }
    return pages;
}

// With a profile of its own the program neither hands the work to a copy that the user has running, nor touches that
// copy's settings and recovery data. It works on copies of the files, beside which it leaves locks.
class Conversion {
  public:
    explicit Conversion(const KeepWaiting& keepWaiting) : keepWaiting_(keepWaiting) {}

    std::string PathOf(const std::string& name) const { return base::JoinPath(folder_.Path(), name); }

    // Makes "document.EXTENSION" of another file in the folder. False when there is an Outcome to tell instead.
    bool Run(const std::string& name, const std::string& extension, std::vector<std::string> options = {}) {
        if (folder_.Path().empty()) return Fail(u"There is no temporary folder.");
        base::ProgramCall call{.program = kProgram,
                               .arguments = {"-env:UserInstallation=" + FileUrl(PathOf("profile")), "--headless"},
                               .environment = {"TMPDIR=" + folder_.Path()},
                               .timeLimit = std::chrono::duration_cast<milliseconds>(end_ - Clock::now())};
        call.arguments.insert(call.arguments.end(), options.begin(), options.end());
        const std::string rest[] = {"--convert-to", extension, "--outdir", folder_.Path(), PathOf(name)};
        call.arguments.insert(call.arguments.end(), std::begin(rest), std::end(rest));
        const base::ProgramResult result = base::RunProgram(call, keepWaiting_);
        if (result.end == base::ProgramResult::End::Cancelled) {
            outcome_ = {.cancelled = true};
            return false;
        }
        if (result.end == base::ProgramResult::End::TimedOut) {
            return Fail(u"The word processor did not respond within " +
                        base::IntToWide(limit_ / std::chrono::seconds(1)) +
                        u" seconds and was stopped.\nThe document is probably too long or too dense for it.");
        }
        std::error_code error;
        return (result.Succeeded() && fs::file_size(PathOf("document." + extension), error) > 0 && !error) ||
               Fail(Complaint(result));
    }

    const ExportResult& Outcome() const { return outcome_; }

  private:
    using Clock = std::chrono::steady_clock;

    bool Fail(std::u16string error) {
        outcome_ = Failure(std::move(error));
        return false;
    }

    // The program exits with 0 also when it could not read the file; the reason stands among warnings that mean
    // nothing.
    static std::u16string Complaint(const base::ProgramResult& result) {
        const size_t start = result.errors.rfind("Error: ");
        const std::string line = start == std::string::npos
                                     ? ""
                                     : "\n" + result.errors.substr(start, result.errors.find('\n', start) - start);
        return base::DecodeUtf8("LibreOffice Writer could not convert the document." + line);
    }

    const KeepWaiting& keepWaiting_;
    const milliseconds limit_ = TimeLimit();
    const Clock::time_point end_ = Clock::now() + limit_;
    const base::TemporaryFolder folder_;
    ExportResult outcome_;
};

}  // namespace

bool IsOfficeInstalled() {
    std::error_code error;
    const fs::path folder = fs::canonical(base::FindProgram(kProgram), error).parent_path();
    if (error) return false;
    // Distributions split the suite into packages: Writer, and Draw for reading PDF. A starter that lies elsewhere is
    // taken at its word.
    const auto has = [&](const char* name) { return base::FileExists(folder / name); };
    return !has("sofficerc") || (has("libswlo.so") && has("libsdlo.so"));
}

ExportResult ConvertWithOffice(const std::u16string& source, const std::u16string& target, WordFormat format,
                               const KeepWaiting& keepWaiting) {
    const bool isOld = format == WordFormat::Doc;
    if (!base::FileExists(base::EncodeUtf8(source))) return Failure(u"The PDF must be a file on disk: " + source);
    if (IsOfficeFakeMode()) {
        return WriteTextDocx({u"RirerIredor -- TR_OFFICE_FAKE placeholder for " + FileNameOfPath(source),
                              isOld ? u"(Word 97-2003 format requested)" : u"(Word document format requested)"},
                             target);
    }
    if (!IsOfficeInstalled()) return Failure(u"LibreOffice Writer is not installed.");

    Conversion conversion(keepWaiting);
    std::error_code error;
    fs::copy_file(base::EncodeUtf8(source), conversion.PathOf("document.pdf"), error);
    if (error) return Failure(source + u": " + base::DecodeUtf8(error.message()));
    if (!conversion.Run("document.pdf", "fodt", {"--infilter=writer_pdf_import"})) return conversion.Outcome();

    const std::string document = conversion.PathOf("document.fodt");
    const std::vector<SourcePage> pages = PagesOf(base::DecodeUtf8(conversion.PathOf("document.pdf")));
    std::vector<int32_t> pagesOutOfOrder;
    const std::string text =
        HangShapesOnTheirPages(base::ReadWholeFile(document).value_or(""), pages, format, &pagesOutOfOrder);
    if (text.empty()) return Failure(u"LibreOffice Writer could not convert the document.");
    ExportResult result{.pages = static_cast<int32_t>(pages.size())};
    for (const int32_t page : pagesOutOfOrder) {
        result.flaw += (result.flaw.empty() ? u"Words are out of order on page " : u", ") + base::IntToWide(page);
    }
    if (!WriteBytesToFile(base::DecodeUtf8(document), text, &result.error)) return result;
    const std::string extension = isOld ? "doc" : "docx";
    if (!conversion.Run("document.fodt", extension)) return conversion.Outcome();
    const std::optional<std::string> converted = base::ReadWholeFile(conversion.PathOf("document." + extension));
    if (!converted) return Failure(u"The converted document could not be read.");
    result.ok = WriteBytesToFile(target, *converted, &result.error);
    return result;
}

}  // namespace rireriredor::exports
