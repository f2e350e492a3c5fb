#include <algorithm>
#include <cerrno>
#include <cmath>
#include <optional>

#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/package_parts.h"
#include "platform/base/png.h"
#include "platform/base/text.h"
#include "platform/base/zip.h"
#include "platform/ui/drawing/drawing_objects.h"
#include "platform/ui/printing.h"

using namespace desktop;

namespace {

constexpr double kTenthsPerInch = 254, kUnitsPerInch = 96;
constexpr double kResolution = 150;
constexpr double kMostPixels = 32e6, kLongestSide = 30000;  // larger paper gets fewer dots

const std::string kNamespace = "http://schemas.microsoft.com/xps/2005/06";
const std::string kSequencePart = "FixedDocumentSequence.fdseq", kDocumentPart = "Documents/1/FixedDocument.fdoc";

std::string Size(double width, double height) {
    return "Width=\"" + base::FormatFixed(width, 2) + "\" Height=\"" + base::FormatFixed(height, 2) + "\"";
}

// Packs a picture of each page into an XPS file. A step that fails leaves its reason in errno.
class XpsJob final : public DeviceContext::Printer {
  public:
    XpsJob() { SetPaper({}); }

    QPainter* Painter() override { return painter_.isActive() ? &painter_ : nullptr; }

    int Caps(int index) const override {
        switch (index) {
            case LOGPIXELSX:
            case LOGPIXELSY:
                return std::max(1, qRound(dpi_));
            case HORZRES:
            case PHYSICALWIDTH:
                return Dots(inches_.width());
            case VERTRES:
            case PHYSICALHEIGHT:
                return Dots(inches_.height());
            case HORZSIZE:
                return qRound(inches_.width() * kTenthsPerInch / 10);
            case VERTSIZE:
                return qRound(inches_.height() * kTenthsPerInch / 10);
            case BITSPIXEL:
                return 24;
        }
        return 0;
    }

    void SetPaper(const DEVMODEW& settings) {
        constexpr int kLeastTenths = 3;  // XPS has no page of less than one unit
        inches_ =
            QSizeF(std::max(settings.dmPaperWidth, kLeastTenths), std::max(settings.dmPaperLength, kLeastTenths)) /
            kTenthsPerInch;
        if (settings.dmOrientation == DMORIENT_LANDSCAPE) inches_.transpose();
        dpi_ = std::min({kResolution, std::sqrt(kMostPixels / (inches_.width() * inches_.height())),
                         kLongestSide / std::max(inches_.width(), inches_.height())});
    }

    bool Start(const DOCINFOW& info) {
        if (file_ || !info.lpszOutput) return Fail(EINVAL);
        file_.emplace(base::EncodeUtf8(info.lpszOutput));
        if (Write({})) return true;
        const int error = errno;
        Abort();
        return Fail(error);
    }

    bool BeginPage() {
        if (!file_ || painter_.isActive()) return Fail(EINVAL);
        if (!Write({})) return false;
        page_ = QImage(Caps(HORZRES), Caps(VERTRES), QImage::Format_RGB32);
        page_.fill(Qt::white);
        return painter_.begin(&page_) || Fail(ENOMEM);
    }

    bool FinishPage() {
        if (!painter_.isActive()) return Fail(EINVAL);
        painter_.end();
        const std::string png = EncodePage();
        if (png.empty()) return Fail(ENOMEM);
        const std::string number = base::FormatInt(++pages_);
        const std::string picture = "Resources/Images/" + number + ".png";
        const std::string part = "Documents/1/Pages/" + number + ".fpage";
        zip_.AddEntry(picture, png);
        zip_.AddEntry(part, PageXml("/" + picture));
        zip_.AddEntry(base::RelationshipsPartOf(part), base::RelationshipsXml(base::RelationshipXml(
                                                           "R1", kNamespace + "/required-resource", "/" + picture)));
        pageList_ += "<PageContent Source=\"/" + part + "\" " + Size(Units().width(), Units().height()) + "/>";
        return Write(zip_.TakeOutput());
    }

    bool Finish() {
        if (!file_ || pages_ == 0) return Fail(EINVAL);
        AddDocumentParts();
        const std::string rest = zip_.Finish();
        const bool written = rest.empty() ? Fail(EFBIG) : Write(rest) && (file_->Commit() || Write({}));
        const int error = errno;
        Abort();
        return written || Fail(error);
    }

    void Abort() {
        if (painter_.isActive()) painter_.end();
        file_.reset();
        zip_ = {};
        pageList_.clear();
        pages_ = 0;
    }

  private:
    static bool Fail(int error) {
        errno = error;
        return false;
    }
    bool Write(const std::string& bytes) {
        return file_->Write(bytes.data(), bytes.size()) || Fail(file_->ErrorNumber());
    }

    // Rounded down: a page that is made for this paper at this resolution then needs no stretching.
    int Dots(double inches) const { return std::max(1, static_cast<int>(inches * dpi_ + 0.01)); }
    QSizeF Units() const { return inches_ * kUnitsPerInch; }

    std::string EncodePage() {
        const QImage rgb = std::exchange(page_, {}).convertToFormat(QImage::Format_RGB888);
        std::string png;
        const bool complete = base::EncodePng(
            {rgb.width(), rgb.height(), kUnitsPerInch, kUnitsPerInch}, [&](int32_t y) { return rgb.constScanLine(y); },
            [&](const void* data, size_t size) { return png.append(static_cast<const char*>(data), size), true; });
        return complete ? png : std::string();
    }

    // The picture says that it has 96 pixels an inch, so the view box counts pixels.
    std::string PageXml(const std::string& picture) const {
        const std::string width = base::FormatFixed(Units().width(), 2),
                          height = base::FormatFixed(Units().height(), 2);
        return base::kXmlDeclaration + ("<FixedPage xmlns=\"" + kNamespace + "\" xml:lang=\"und\" ") +
               Size(Units().width(), Units().height()) + "><Path Data=\"M 0,0 L " + width + ",0 " + width + "," +
               height + " 0," + height + " Z\"><Path.Fill><ImageBrush ImageSource=\"" + picture + "\" Viewbox=\"0,0," +
               base::FormatInt(Caps(HORZRES)) + "," + base::FormatInt(Caps(VERTRES)) +
               "\" ViewboxUnits=\"Absolute\" Viewport=\"0,0," + width + "," + height +
               "\" ViewportUnits=\"Absolute\" TileMode=\"None\"/></Path.Fill></Path></FixedPage>";
    }

    void AddDocumentParts() {
        const std::string type = "application/vnd.ms-package.xps-", space = " xmlns=\"" + kNamespace + "\">";
        zip_.AddEntry(kDocumentPart,
                      base::kXmlDeclaration + ("<FixedDocument" + space) + pageList_ + "</FixedDocument>");
        zip_.AddEntry(kSequencePart, base::kXmlDeclaration + ("<FixedDocumentSequence" + space) +
                                         "<DocumentReference Source=\"/" + kDocumentPart +
                                         "\"/></FixedDocumentSequence>");
        zip_.AddEntry(base::RelationshipsPartOf(""),
                      base::RelationshipsXml(
                          base::RelationshipXml("R1", kNamespace + "/fixedrepresentation", "/" + kSequencePart)));
        zip_.AddEntry(base::kContentTypesPart,
                      base::ContentTypesXml(base::DefaultTypeXml("png", "image/png") +
                                            base::DefaultTypeXml("fdseq", type + "fixeddocumentsequence+xml") +
                                            base::DefaultTypeXml("fdoc", type + "fixeddocument+xml") +
                                            base::DefaultTypeXml("fpage", type + "fixedpage+xml")));
    }

    QSizeF inches_;
    double dpi_ = kResolution;
    std::optional<base::SafeFileWriter> file_;
    base::ZipWriter zip_;
    std::string pageList_;
    int pages_ = 0;
    QImage page_;
    QPainter painter_;
};

XpsJob* JobOf(HDC dc) {
    return dc ? static_cast<XpsJob*>(dc->printer.get()) : nullptr;
}

}  // namespace

HDC CreateDCW(LPCWSTR, LPCWSTR printer, LPCWSTR, const DEVMODEW* settings) {
    if (std::u16string_view(printer) != kXpsPrinter) {
        errno = ENODEV;
        return nullptr;
    }
    auto dc = std::make_unique<DeviceContext>();
    dc->printer = std::make_unique<XpsJob>();
    return ResetDCW(dc.release(), settings);
}

HDC ResetDCW(HDC dc, const DEVMODEW* settings) {
    XpsJob* job = JobOf(dc);
    if (!job) return nullptr;
    if (settings) job->SetPaper(*settings);
    dc->dpi = job->Caps(LOGPIXELSX);
    dc->ClipChanged();
    return dc;
}

int StartDocW(HDC dc, const DOCINFOW* info) {
    XpsJob* job = JobOf(dc);
    return job && job->Start(*info);
}

int StartPage(HDC dc) {
    XpsJob* job = JobOf(dc);
    return job && job->BeginPage();
}

int EndPage(HDC dc) {
    XpsJob* job = JobOf(dc);
    return job && job->FinishPage();
}

int EndDoc(HDC dc) {
    XpsJob* job = JobOf(dc);
    return job && job->Finish();
}

int AbortDoc(HDC dc) {
    XpsJob* job = JobOf(dc);
    if (job) job->Abort();
    return job != nullptr;
}
