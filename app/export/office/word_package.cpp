#include "app/export/office/word_package.h"

#include <algorithm>

#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

constexpr int32_t kPictureDpi = 150;
constexpr double kTwipsPerPoint = 20;

constexpr char kDocumentPart[] = "word/document.xml", kDocumentType[] = "wordprocessingml.document.main";
constexpr char kWordNamespace[] = "http://schemas.openxmlformats.org/wordprocessingml/2006/main";
constexpr char kPictureNamespace[] = "http://schemas.openxmlformats.org/drawingml/2006/picture";

constexpr char kPictureDocument[] =
    R"(<w:document xmlns:w="{0}" xmlns:r="{1}" )"
    R"(xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing" xmlns:a="{2}" xmlns:pic="{3}">)"
    R"(<w:body>{4}<w:sectPr><w:pgSz w:w="{5}" w:h="{6}"/><w:pgMar w:top="0" w:right="0" w:bottom="0" w:left="0" )"
    R"(w:header="0" w:footer="0" w:gutter="0"/></w:sectPr></w:body></w:document>)";

constexpr char kPictureRun[] =
    R"(<w:r>{4}<w:drawing><wp:inline distT="0" distB="0" distL="0" distR="0"><wp:extent cx="{1}" cy="{2}"/>)"
    R"(<wp:effectExtent l="0" t="0" r="0" b="0"/>{3}</wp:inline></w:drawing></w:r>)";

constexpr char kFloatingPictureRun[] =
    R"(<w:r><w:drawing><wp:anchor distT="0" distB="0" distL="114300" distR="114300" simplePos="0" relativeHeight="{0}" )"
    R"(behindDoc="{7}" locked="0" layoutInCell="1" allowOverlap="1"><wp:simplePos x="0" y="0"/>)"
    R"(<wp:positionH relativeFrom="{8}"><wp:posOffset>{4}</wp:posOffset></wp:positionH>)"
    R"(<wp:positionV relativeFrom="{9}"><wp:posOffset>{5}</wp:posOffset></wp:positionV><wp:extent cx="{1}" cy="{2}"/>)"
    R"(<wp:effectExtent l="0" t="0" r="0" b="0"/>{6}{3}</wp:anchor></w:drawing></w:r>)";

constexpr char kGraphic[] =
    R"(<wp:docPr id="{0}" name="Picture {0}" descr="{5}"/><wp:cNvGraphicFramePr>)"
    R"(<a:graphicFrameLocks noChangeAspect="1"/></wp:cNvGraphicFramePr><a:graphic><a:graphicData uri="{3}"><pic:pic>)"
    R"(<pic:nvPicPr><pic:cNvPr id="{0}" name="Picture {0}"/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill>)"
    R"(<a:blip r:embed="{4}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr><a:xfrm>)"
    R"(<a:off x="0" y="0"/><a:ext cx="{1}" cy="{2}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom>)"
    R"(</pic:spPr></pic:pic></a:graphicData></a:graphic>)";

constexpr char kTextDocument[] =
    R"(<w:document xmlns:w="{0}"><w:body>{1}<w:sectPr><w:pgSz w:w="12240" w:h="15840"/></w:sectPr></w:body></w:document>)";

PageSize WithinLargestPaper(PageSize size) {
    const double scale = std::min(1.0, kMostPaper / std::max(size.width, size.height));
    return {size.width * scale, size.height * scale};
}

// A picture as high as the paper would push its paragraph's line on to a page of its own.
int64_t Emu(double points) {
    return static_cast<int64_t>(points * kEmuPerPoint);
}

std::string GraphicXml(const WordPicture& picture) {
    return FillXml(kGraphic, {picture.number, Emu(picture.width), Emu(picture.height), kPictureNamespace,
                              picture.relationship, base::XmlEscape(picture.alternate)});
}

std::string PictureParagraph(int32_t page, PageSize size) {
    constexpr double kRoomForLine = 16, kLowPage = 40;
    const double scale = size.height > kLowPage ? (size.height - kRoomForLine) / size.height : 1;
    return R"(<w:p><w:pPr><w:spacing w:before="0" w:after="0"/></w:pPr>)" +
           PictureRun({page, FillXml("rIdImg{0}", {page}), scale * size.width, scale * size.height}) + "</w:p>";
}

int64_t PaperTwips(double points) {
    return static_cast<int64_t>(std::max(points, kLeastPaper) * kTwipsPerPoint);
}

}  // namespace

std::string PictureRun(const WordPicture& picture, double below) {
    const auto lower = static_cast<int64_t>(-2 * below);  // half points
    return FillXml(kPictureRun, {picture.number, Emu(picture.width), Emu(picture.height), GraphicXml(picture),
                                 lower == 0 ? "" : FillXml(R"(<w:rPr><w:position w:val="{0}"/></w:rPr>)", {lower})});
}

std::string FloatingPictureRun(const WordPicture& picture, double x, double y, bool isOnPaper) {
    return FillXml(kFloatingPictureRun,
                   {picture.number, Emu(picture.width), Emu(picture.height), GraphicXml(picture), Emu(x), Emu(y),
                    isOnPaper ? "<wp:wrapNone/>" : R"(<wp:wrapSquare wrapText="largest"/>)", isOnPaper ? 1 : 0,
                    isOnPaper ? "page" : "column", isOnPaper ? "page" : "paragraph"});
}

ExportResult WriteDocx(tavro::Handle document, const std::u16string& path, const PageProgress& goOn) {
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    OfficePackage package(path);
    std::vector<PackageRelationship> pictures;
    std::string body;
    PageSize paper;
    int32_t missing = 0;
    const bool isComplete = ForEachPage(document, {.dpi = kPictureDpi}, goOn, [&](const ExportedPage& page) {
        if (page.png.empty()) {
            ++missing;
            return true;
        }
        const PageSize size = WithinLargestPaper(page.size);
        if (pictures.empty()) paper = size;
        pictures.push_back(
            {"image", FillXml("media/image{0}.png", {page.number}), FillXml("rIdImg{0}", {page.number})});
        package.Add("word/" + pictures.back().target, page.png);
        body += PictureParagraph(page.number, size);
        return !package.Failed();
    });
    if (!isComplete) return {.cancelled = true};
    if (pictures.empty()) return Failure(u"No page could be rendered.");

    package.DeclareType(kDocumentPart, kDocumentType);
    package.AddRoot(kDocumentPart);
    package.AddRelationships(kDocumentPart, pictures);
    package.Add(kDocumentPart, PartXml(kPictureDocument,
                                       {kWordNamespace, kRelationshipsNamespace, kDrawingNamespace, kPictureNamespace,
                                        body, PaperTwips(paper.width), PaperTwips(paper.height)}));
    ExportResult result = package.Commit(static_cast<int32_t>(pictures.size()));
    result.missingPages = missing;
    return result;
}

ExportResult WriteTextDocx(const std::vector<std::u16string>& lines, const std::u16string& path) {
    std::string body;
    for (const std::u16string& line : lines) {
        body += FillXml(R"(<w:p><w:r><w:t xml:space="preserve">{0}</w:t></w:r></w:p>)", {base::XmlEscape(line)});
    }
    OfficePackage package(path);
    package.DeclareType(kDocumentPart, kDocumentType);
    package.AddRoot(kDocumentPart, false);
    package.Add(kDocumentPart, PartXml(kTextDocument, {kWordNamespace, body}));
    return package.Commit(0);
}

}  // namespace rireriredor::exports
