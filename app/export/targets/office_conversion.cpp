/*
 * Has LibreOffice turn a .docx file into an old Word file. ConvertToOldWord copies the input into
 * a temporary folder under a fixed name and a Conversion runs the program on it there. The result
 * is read back whole before the target is written, so a failed conversion leaves the target
 * untouched. The time limit counts from the making of the Conversion, not from the start of the
 * program. When Run returns false, the reason stands in Outcome.
 */
#include "app/export/targets/office_conversion.h"

#include <charconv>
#include <cstring>
#include <filesystem>

#include "platform/base/numbers.h"
#include "platform/base/process.h"
#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

namespace fs = std::filesystem;
using std::chrono::milliseconds;

constexpr char kProgram[] = "soffice";
constexpr char16_t kMissing[] =
    u"Files of Word 97-2003 are written by LibreOffice Writer, which is not installed.\n\n\"To Word\" needs no other "
    u"program.";

// Text that is no number, a number too large for 32 bits, zero and negative values all lead to ten
// minutes: from_chars leaves its result alone when it fails.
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

// With a profile of its own the program neither hands the work to a copy that the user has running, nor touches that
// copy's settings and recovery data. It works on copies of the files, beside which it leaves locks.
class Conversion {
  public:
    explicit Conversion(const KeepWaiting& keepWaiting) : keepWaiting_(keepWaiting) {}

    std::string PathOf(const std::string& name) const { return base::JoinPath(folder_.Path(), name); }

    // Makes "document.EXTENSION" of another file in the folder. False when there is an Outcome to tell instead.
    bool Run(const std::string& name, const std::string& extension) {
        if (folder_.Path().empty()) return Fail(u"There is no temporary folder.");
        base::ProgramCall call{.program = kProgram,
                               .arguments = {"-env:UserInstallation=" + FileUrl(PathOf("profile")), "--headless"},
                               .environment = {"TMPDIR=" + folder_.Path()},
                               .timeLimit = std::chrono::duration_cast<milliseconds>(end_ - Clock::now())};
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
        // Success needs an output file with something in it, not just a good exit code. On an
        // error file_size returns its largest value, which passes the test for more than 0, so the
        // error has to be looked at after it. Fail returns false, and with it the whole
        // expression.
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
        // The last such line is taken, up to its line break or the end of the text. Without one
        // the general sentence stands alone.
        const size_t start = result.errors.rfind("Error: ");
        const std::string line = start == std::string::npos
                                     ? ""
                                     : "\n" + result.errors.substr(start, result.errors.find('\n', start) - start);
        return base::DecodeUtf8("LibreOffice Writer could not convert the document." + line);
    }

    // Only a reference, so the callback must outlive this object.
    const KeepWaiting& keepWaiting_;
    // Members are initialised in the order of their declaration: limit_ must stay above end_,
    // which adds it to the present time.
    const milliseconds limit_ = TimeLimit();
    const Clock::time_point end_ = Clock::now() + limit_;
    const base::TemporaryFolder folder_;
    ExportResult outcome_;
};

}  // namespace

bool IsOfficeInstalled() {
    std::error_code error;
    // Follows symbolic links to the folder of the real program, since the files asked for below
    // lie beside that and not beside a link. A path that does not exist sets the error.
    const fs::path folder = fs::canonical(base::FindProgram(kProgram), error).parent_path();
    if (error) return false;
    // Distributions split the suite into packages. A starter that lies elsewhere is taken at its word.
    const auto has = [&](const char* name) { return base::FileExists(folder / name); };
    // sofficerc marks the suite's own folder, and there Writer's library must be present too.
    // Without sofficerc the library is not asked for.
    return !has("sofficerc") || has("libswlo.so");
}

ExportResult ConvertToOldWord(const std::string& document, const std::u16string& target,
                              const KeepWaiting& keepWaiting) {
    if (!IsOfficeInstalled()) return Failure(kMissing);
    Conversion conversion(keepWaiting);
    std::error_code error;
    // The fixed name matters: the program keeps it and changes only the extension, and Run looks
    // for "document." with the new one.
    fs::copy_file(document, conversion.PathOf("document.docx"), error);
    if (error) return Failure(base::DecodeUtf8(error.message()));
    if (!conversion.Run("document.docx", "doc")) return conversion.Outcome();
    const std::optional<std::string> converted = base::ReadWholeFile(conversion.PathOf("document.doc"));
    if (!converted) return Failure(u"The converted document could not be read.");
    ExportResult result;
    result.ok = WriteBytesToFile(target, *converted, &result.error);
    return result;
}

}  // namespace rireriredor::exports
