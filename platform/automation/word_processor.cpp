#include "platform/automation/word_processor.h"

#include <atomic>
#include <filesystem>

#include "platform/base/files.h"
#include "platform/base/process.h"
#include "platform/base/text.h"

namespace automation {
namespace {

namespace fs = std::filesystem;
using StopFlag = std::shared_ptr<std::atomic<bool>>;

constexpr char kProgram[] = "soffice";
constexpr int32_t kFormatWord97 = 0;

template <class T>
const T* Argument(const Invocation& call, size_t index) {
    return index < call.arguments.size() ? std::get_if<T>(&call.arguments[index]) : nullptr;
}

HRESULT Raise(Invocation& call, const std::string& description) {
    call.description = base::DecodeUtf8(description);
    return DISP_E_EXCEPTION;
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

// The program exits with 0 also when it could not read the file; the reason stands among warnings that mean nothing.
std::string Complaint(const base::ProgramResult& result) {
    const size_t start = result.errors.rfind("Error: ");
    const std::string line =
        start == std::string::npos ? "" : "\n" + result.errors.substr(start, result.errors.find('\n', start) - start);
    return "LibreOffice Writer could not convert the document." + line;
}

// The PDF file is not read before the document is saved: one run of the program does both.
class Document final : public IDispatch {
  public:
    Document(std::string path, StopFlag stop) : path_(std::move(path)), stop_(std::move(stop)) {}

    HRESULT Invoke(Invocation& call) override {
        if (call.member == u"Close") return S_OK;
        if (call.member != u"SaveAs2") return DISP_E_UNKNOWNNAME;
        const auto* target = Argument<std::u16string>(call, 0);
        const auto* format = Argument<int32_t>(call, 1);
        if (!target || !format) return DISP_E_TYPEMISMATCH;
        const std::string error = Convert(base::EncodeUtf8(*target), *format == kFormatWord97 ? "doc" : "docx");
        return error.empty() ? S_OK : Raise(call, error);
    }

  private:
    // With a profile of its own the program neither hands the work to a copy that the user has running, nor touches
    // that copy's settings and recovery data. It works on a copy of the file, beside which it leaves a lock.
    std::string Convert(const std::string& target, const std::string& extension) const {
        const base::TemporaryFolder folder;
        if (folder.Path().empty()) return "There is no temporary folder.";
        const std::string source = base::JoinPath(folder.Path(), "document.pdf");
        if (std::error_code error; !fs::copy_file(path_, source, error)) return path_ + ": " + error.message();

        const base::ProgramResult result = base::RunProgram(
            {.program = kProgram,
             .arguments = {"-env:UserInstallation=" + FileUrl(base::JoinPath(folder.Path(), "profile")), "--headless",
                           "--infilter=writer_pdf_import", "--convert-to", extension, "--outdir", folder.Path(),
                           source},
             .environment = {"TMPDIR=" + folder.Path()},
             .timeLimit = std::chrono::days(30)},  // the caller has its own
            [&] { return !*stop_; });
        const auto converted = base::ReadWholeFile(base::JoinPath(folder.Path(), "document." + extension));
        if (!result.Succeeded() || !converted || converted->empty()) return Complaint(result);
        std::string error;
        base::WriteFileSafely(target, *converted, &error);
        return error;
    }

    std::string path_;
    StopFlag stop_;
};

class Documents final : public IDispatch {
  public:
    explicit Documents(StopFlag stop) : stop_(std::move(stop)) {}

    HRESULT Invoke(Invocation& call) override {
        if (call.member != u"Open") return DISP_E_UNKNOWNNAME;
        const auto* name = Argument<std::u16string>(call, 0);
        if (!name) return DISP_E_TYPEMISMATCH;
        const std::string path = base::EncodeUtf8(*name);
        if (!base::FileExists(path)) return Raise(call, "There is no file " + path);
        call.result = std::make_shared<Document>(path, stop_);
        return S_OK;
    }

  private:
    StopFlag stop_;
};

class Application final : public IDispatch {
  public:
    HRESULT Invoke(Invocation& call) override {
        if (call.member == u"Documents") call.result = std::make_shared<Documents>(stop_);
        // Without a window it is never visible and asks nothing, and a converted PDF file has no macros.
        for (const char16_t* name : {u"Documents", u"Visible", u"DisplayAlerts", u"AutomationSecurity", u"Quit"}) {
            if (call.member == name) return S_OK;
        }
        return DISP_E_UNKNOWNNAME;
    }
    void Terminate() override { *stop_ = true; }

  private:
    StopFlag stop_ = std::make_shared<std::atomic<bool>>(false);
};

}  // namespace

bool IsWordProcessorInstalled() {
    std::error_code error;
    const fs::path folder = fs::canonical(base::FindProgram(kProgram), error).parent_path();
    if (error) return false;
    // Distributions split the suite into packages: Writer, and Draw for reading PDF. A starter that lies elsewhere is
    // taken at its word.
    const auto has = [&](const char* name) { return base::FileExists(folder / name); };
    return !has("sofficerc") || (has("libswlo.so") && has("libsdlo.so"));
}

Object MakeWordProcessor() {
    return std::make_shared<Application>();
}

}  // namespace automation
