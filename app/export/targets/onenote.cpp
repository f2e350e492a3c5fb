#include "app/export/targets/onenote.h"

#include <cmath>

#include "app/export/office/page_pictures.h"
#include "app/export/targets/printer_export.h"
#include "app/shell/paths.h"
#include "platform/automation/automation.h"
#include "platform/base/base64.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

using automation::Variant;

constexpr int32_t kPictureDpi = 96, kMostPictures = 50, kMostFakePictures = 2;
constexpr int32_t kUnfiledNotes = 1, kCreateNothing = 0, kDefaultStyle = 0, kSchema2013 = 2;

constexpr char kPage[] =
    "<?xml version=\"1.0\"?>\n"
    R"(<one:Page xmlns:one="http://schemas.microsoft.com/office/onenote/2013/onenote" ID="{0}"><one:Title><one:OE>)"
    R"(<one:T><![CDATA[{1}]]></one:T></one:OE></one:Title><one:Outline><one:Position x="36" y="86"/>)"
    R"(<one:Size width="540" height="40"/><one:OEChildren><one:OE><one:InsertedFile pathSource="{2}" )"
    R"(preferredName="{3}"/></one:OE>{4}</one:OEChildren></one:Outline></one:Page>)";
constexpr char kImage[] =
    R"(<one:OE><one:Image format="png"><one:Size width="{0}" height="{1}"/><one:Data>{2}</one:Data></one:Image></one:OE>)";

// For the inside of a CDATA section: without what XML forbids, and with "]]>" divided over two sections.
std::string CharacterData(const std::u16string& text) {
    constexpr std::string_view kEnd = "]]>", kDividedEnd = "]]]]><![CDATA[>";
    std::string data = base::XmlDecodeEntities(base::XmlEscape(text));
    for (size_t at = 0; (at = data.find(kEnd, at)) != std::string::npos; at += kDividedEnd.size()) {
        data.replace(at, kEnd.size(), kDividedEnd);
    }
    return data;
}

struct PageImages {
    std::vector<PageImage> images;
    int32_t missing = 0;
};

PageImages RenderPageImages(tavro::Handle document, int32_t mostPages) {
    PageImages result;
    ForEachPage(document, {.dpi = kPictureDpi, .mostPages = mostPages}, [&](ExportedPage& page) {
        const auto whole = [](double points) { return static_cast<int32_t>(std::lround(points)); };
        if (page.png.empty()) {
            ++result.missing;
        } else {
            result.images.push_back({std::move(page.png), whole(page.size.width), whole(page.size.height)});
        }
        return true;
    });
    return result;
}

ExportResult WriteFakePage(tavro::Handle document, const std::u16string& pdfPath, const std::u16string& title) {
    const auto [images, missing] = RenderPageImages(document, kMostFakePictures);
    const std::u16string path = GetOfficeFakeFolder() + u"onenote_page.xml";
    ExportResult result{.missingPages = missing,
                        .status = u"fake: page XML (" + base::IntToWide(std::ssize(images)) +
                                  u" page image(s) + the PDF as InsertedFile) written to " + path};
    result.ok = WriteBytesToFile(path, BuildOneNotePageXml(u"{fake-page-id}", title, pdfPath, images), &result.error);
    return result;
}

class OneNote {
  public:
    OneNote() { object_ = automation::CreateAutomationObject(kOneNoteClass, &error_); }

    const std::u16string& Error() const { return error_; }

    // Returns the new page's id; empty after a failure.
    std::u16string CreateUnfiledPage() {
        std::u16string path, section, page;
        const auto answered = [&](const std::u16string& answer, const char16_t* what) {
            if (answer.empty()) error_ = u"OneNote returned no " + std::u16string(what);
            return !answer.empty();
        };
        const bool created = object_ && Call(u"GetSpecialLocation", {kUnfiledNotes, &path}) &&
                             answered(path, u"Unfiled Notes section") &&
                             Call(u"OpenHierarchy", {path, std::u16string(), &section, kCreateNothing}) &&
                             answered(section, u"section id") &&
                             Call(u"CreateNewPage", {section, &page, kDefaultStyle}) && answered(page, u"page id");
        return created ? page : u"";
    }

    // OneNote 2010 has a namespace of its own, and takes the page as its only argument.
    bool Fill(std::u16string xml) {
        constexpr bool kForce = false;
        if (Call(u"UpdatePageContent", {xml, automation::Date{}, kSchema2013, kForce})) return true;
        xml.replace(xml.find(u"2013/onenote"), 4, u"2010");
        return automation::AutomationCall(object_, u"UpdatePageContent", automation::InvokeKind::Method, {xml});
    }

    void Show(const std::u16string& page) {
        constexpr bool kNewWindow = false;
        Call(u"NavigateTo", {page, std::u16string(), kNewWindow});
    }

  private:
    bool Call(const char16_t* member, const std::vector<Variant>& arguments) {
        return automation::AutomationCall(object_, member, automation::InvokeKind::Method, arguments, nullptr, &error_);
    }

    std::u16string error_;
    automation::Object object_;
};

ExportResult SendByAutomation(tavro::Handle document, const std::u16string& pdfPath, const std::u16string& title) {
    OneNote oneNote;
    const std::u16string page = oneNote.CreateUnfiledPage();
    if (page.empty()) return Failure(oneNote.Error());
    const auto [images, missing] = RenderPageImages(document, kMostPictures);
    if (!oneNote.Fill(base::DecodeUtf8(BuildOneNotePageXml(page, title, pdfPath, images))))
        return Failure(oneNote.Error());
    oneNote.Show(page);
    return {.ok = true,
            .missingPages = missing,
            .status = u"OneNote COM: new page in Unfiled Notes (" + base::IntToWide(std::ssize(images)) +
                      u" page image(s) + the PDF attached)"};
}

}  // namespace

std::string BuildOneNotePageXml(const std::u16string& pageId, const std::u16string& title,
                                const std::u16string& pdfPath, const std::vector<PageImage>& images) {
    std::string pictures;
    for (const PageImage& image : images) {
        pictures += FillXml(kImage, {image.width, image.height, base::EncodeBase64(image.png)});
    }
    return FillXml(kPage, {base::XmlEscape(pageId), CharacterData(title), base::XmlEscape(pdfPath),
                           base::XmlEscape(FileNameOfPath(pdfPath)), std::move(pictures)});
}

ExportResult SendToOneNote(tavro::Handle document, const std::u16string& pdfPath, const std::u16string& title,
                           const OfficeTargetAvailability& targets) {
    if (!document) return Failure(u"No document.");
    if (IsOfficeFakeMode()) return WriteFakePage(document, pdfPath, title);
    ExportResult result =
        Failure(u"OneNote is not installed (no OneNote.Application COM server and no OneNote printer).");
    if (targets.oneNoteApplication) result = SendByAutomation(document, pdfPath, title);
    if (result.ok || targets.oneNotePrinter.empty()) return result;
    result = PrintToOneNote(document, targets.oneNotePrinter, title);
    result.status = u"printed " + base::IntToWide(result.pages) + u" page(s) to \"" + targets.oneNotePrinter + u"\"";
    return result;
}

}  // namespace rireriredor::exports
