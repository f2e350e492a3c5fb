/*
 * Brings a document into OneNote by printing it to OneNote's printer, or in fake mode writes the
 * XML of a page to a file instead. That XML holds the title, a reference to the PDF and pictures
 * of at most two pages, which RenderPageImages makes and BuildOneNotePageXml puts in place. The
 * printing path uses neither the XML nor the path of the PDF.
 */
#include "app/export/targets/onenote.h"

#include <cmath>

#include "app/export/office/page_pictures.h"
#include "app/export/targets/printer_export.h"
#include "app/shell/paths.h"
#include "platform/base/base64.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

constexpr int32_t kPictureDpi = 96, kMostPictures = 2;

constexpr char kPage[] =
    "<?xml version=\"1.0\"?>\n"
    R"(<one:Page xmlns:one="http://schemas.microsoft.com/office/onenote/2013/onenote" ID="{0}"><one:Title><one:OE>)"
    R"(<one:T><![CDATA[{1}]]></one:T></one:OE></one:Title><one:Outline><one:Position x="36" y="86"/>)"
    R"(<one:Size width="540" height="40"/><one:OEChildren><one:OE><one:InsertedFile pathSource="{2}" )"
    R"(preferredName="{3}"/></one:OE>{4}</one:OEChildren></one:Outline></one:Page>)";
constexpr char kImage[] =
    R"(<one:OE><one:Image format="png"><one:Size width="{0}" height="{1}"/><one:Data>{2}</one:Data></one:Image></one:OE>)";

// A text for the inside of a CDATA section: without what XML forbids, and with "]]>" divided over two sections.
std::string CharacterData(const std::u16string& text) {
    constexpr std::string_view kEnd = "]]>", kDividedEnd = "]]]]><![CDATA[>";
    // Escaping is there to drop forbidden characters. Its entities must then be decoded again,
    // because nothing inside CDATA is read as an entity and an ampersand would show up as "&amp;".
    std::string data = base::XmlDecodeEntities(base::XmlEscape(text));
    // The new text contains the searched characters itself, so the search has to go on behind it;
    // otherwise the loop would never end.
    for (size_t at = 0; (at = data.find(kEnd, at)) != std::string::npos; at += kDividedEnd.size()) {
        data.replace(at, kEnd.size(), kDividedEnd);
    }
    return data;
}

struct PageImages {
    std::vector<PageImage> images;
    int32_t missing = 0;
};

// The sizes are those of the page in points, rounded to whole numbers, and not the pixels of the
// picture: a width of 595.3 gives 595. A page without a picture is only counted, and the next one
// still gets its turn.
PageImages RenderPageImages(tavro::Handle document, int32_t mostPages) {
    PageImages result;
    ForEachPage(document, {.dpi = kPictureDpi, .mostPages = mostPages}, {}, [&](ExportedPage& page) {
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
    const auto [images, missing] = RenderPageImages(document, kMostPictures);
    const std::u16string path = GetOfficeFakeFolder() + u"onenote_page.xml";
    // Missing pages are reported but are no failure here; ok depends on the writing alone.
    ExportResult result{.missingPages = missing,
                        .status = u"fake: page XML (" + base::IntToWide(std::ssize(images)) +
                                  u" page image(s) + the PDF as InsertedFile) written to " + path};
    result.ok = WriteBytesToFile(path, BuildOneNotePageXml(u"{fake-page-id}", title, pdfPath, images), &result.error);
    return result;
}

}  // namespace

std::string BuildOneNotePageXml(const std::u16string& pageId, const std::u16string& title,
                                const std::u16string& pdfPath, const std::vector<PageImage>& images) {
    std::string pictures;
    for (const PageImage& image : images) {
        pictures += FillXml(kImage, {image.width, image.height, base::EncodeBase64(image.png)});
    }
    // Each value is prepared for its place: the title for CDATA, the id and the paths for
    // attributes. The pictures are finished XML and must not be escaped again. Without images the
    // page holds just the title and the PDF.
    return FillXml(kPage, {base::XmlEscape(pageId), CharacterData(title), base::XmlEscape(pdfPath),
                           base::XmlEscape(FileNameOfPath(pdfPath)), std::move(pictures)});
}

ExportResult SendToOneNote(tavro::Handle document, const std::u16string& pdfPath, const std::u16string& title,
                           const PageProgress& goOn, const OfficeTargetAvailability& targets) {
    if (!document) return Failure(u"No document.");
    // Comes before the look at the printer, so that fake mode works where OneNote is not
    // installed.
    if (IsOfficeFakeMode()) return WriteFakePage(document, pdfPath, title);
    if (targets.oneNotePrinter.empty()) return Failure(u"OneNote is not installed: there is no OneNote printer.");
    ExportResult result = PrintToOneNote(document, targets.oneNotePrinter, title, goOn);
    // The status is set whether or not printing succeeded; ok and the error stay as PrintToOneNote
    // gave them.
    result.status = u"printed " + base::IntToWide(result.pages) + u" page(s) to \"" + targets.oneNotePrinter + u"\"";
    return result;
}

}  // namespace rireriredor::exports
