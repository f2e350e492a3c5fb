/*
 * Writes Word packages and builds the runs that show pictures in them. WriteDocx puts each page
 * into a paragraph as one picture, while WriteTextDocx makes a paragraph of each line of text.
 * PictureRun places a picture in the line and FloatingPictureRun anchors it; both go through
 * RunOf, which adds the texts that lie over the picture and keeps the plain picture for programs
 * without shapes. Lengths come in as points, and Emu and PaperTwips turn them into the units of
 * the file.
 */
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

// The holes 1 to 3 mean the same as in kFloatingPictureRun: width, height and graphic.
constexpr char kPictureRun[] =
    R"(<w:drawing><wp:inline distT="0" distB="0" distL="0" distR="0"><wp:extent cx="{1}" cy="{2}"/>)"
    R"(<wp:effectExtent l="0" t="0" r="0" b="0"/>{3}</wp:inline></w:drawing>)";

// {0} is the height in the stack, {1} and {2} the size, {3} the graphic, {4} the place across and
// {5} the offset down. {6} is the way text wraps, {7} is 1 behind the text, and {8} and {9} say
// what the two places are measured from. The schema fixes the order of the elements.
constexpr char kFloatingPictureRun[] =
    R"(<w:drawing><wp:anchor distT="0" distB="0" distL="114300" distR="114300" simplePos="0" relativeHeight="{0}" )"
    R"(behindDoc="{7}" locked="0" layoutInCell="1" allowOverlap="1"><wp:simplePos x="0" y="0"/>)"
    R"(<wp:positionH relativeFrom="{8}">{4}</wp:positionH>)"
    R"(<wp:positionV relativeFrom="{9}"><wp:posOffset>{5}</wp:posOffset></wp:positionV><wp:extent cx="{1}" cy="{2}"/>)"
    R"(<wp:effectExtent l="0" t="0" r="0" b="0"/>{6}{3}</wp:anchor></w:drawing>)";

constexpr char kGraphic[] =
    R"(<wp:docPr id="{0}" name="Picture {0}" descr="{1}"/><wp:cNvGraphicFramePr>)"
    R"(<a:graphicFrameLocks noChangeAspect="1"/></wp:cNvGraphicFramePr><a:graphic><a:graphicData uri="{2}">{3})"
    R"(</a:graphicData></a:graphic>)";

constexpr char kPicture[] =
    R"(<pic:pic><pic:nvPicPr><pic:cNvPr id="{0}" name="Picture {0}"/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill>)"
    R"(<a:blip r:embed="{3}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr><a:xfrm>)"
    R"(<a:off x="0" y="0"/><a:ext cx="{1}" cy="{2}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom>)"
    R"(</pic:spPr></pic:pic>)";

constexpr char kGroupNamespace[] = "http://schemas.microsoft.com/office/word/2010/wordprocessingGroup";
constexpr char kShapeNamespace[] = "http://schemas.microsoft.com/office/word/2010/wordprocessingShape";
// The children's extent equals the group's own, so they aren't scaled. Their offset is the corner
// of the box, so picture and shapes keep the coordinates of the picture, whose corner is at 0, 0.
constexpr char kGroup[] =
    R"(<wpg:wgp xmlns:wpg="{0}" xmlns:wps="{1}"><wpg:cNvGrpSpPr/><wpg:grpSpPr><a:xfrm><a:off x="0" y="0"/>)"
    R"(<a:ext cx="{2}" cy="{3}"/><a:chOff x="{4}" y="{5}"/><a:chExt cx="{2}" cy="{3}"/></a:xfrm></wpg:grpSpPr>{6}</wpg:wgp>)";

// The first lets a shape grow with its text, the second keeps its size whatever the text needs.
constexpr char kGrows[] = "spAutoFit", kStays[] = "noAutofit";
constexpr char kTextShape[] =
    R"(<wps:wsp><wps:cNvPr id="{0}" name="Text {0}"/><wps:cNvSpPr txBox="1"/><wps:spPr><a:xfrm><a:off x="{1}" y="{2}"/>)"
    R"(<a:ext cx="{3}" cy="{4}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/><a:ln><a:noFill/>)"
    R"(</a:ln></wps:spPr><wps:txbx><w:txbxContent>{5}</w:txbxContent></wps:txbx><wps:bodyPr wrap="square" lIns="0" )"
    R"(tIns="0" rIns="0" bIns="0" anchor="t"><a:{6}/></wps:bodyPr></wps:wsp>)";
constexpr char kGraphicOfText[] =
    R"(<wp:docPr id="{0}" name="Text {0}"/><wp:cNvGraphicFramePr/><a:graphic><a:graphicData uri="{1}">{2})"
    R"(</a:graphicData></a:graphic>)";

// Shapes, and the picture that programs show that don't know such: those of the namespace {0}, whose prefix is {1}.
constexpr char kAlternatives[] =
    R"(<mc:AlternateContent xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006">)"
    R"(<mc:Choice xmlns:{1}="{0}" Requires="{1}">{2}</mc:Choice><mc:Fallback>{3}</mc:Fallback></mc:AlternateContent>)";

constexpr char kTextDocument[] =
    R"(<w:document xmlns:w="{0}"><w:body>{1}<w:sectPr><w:pgSz w:w="12240" w:h="15840"/></w:sectPr></w:body></w:document>)";

// Only ever shrinks, and both sides alike: a page twice as long as the limit is halved.
PageSize WithinLargestPaper(PageSize size) {
    const double scale = std::min(1.0, kMostPaper / std::max(size.width, size.height));
    return {size.width * scale, size.height * scale};
}

// A picture as high as the paper would push its paragraph's line on to a page of its own.
int64_t Emu(double points) {
    return static_cast<int64_t>(points * kEmuPerPoint);
}

// With texts, the picture is their `ground` under their own number, in place of `relationship`.
// Texts that aren't on paper are grouped with it; for those on paper this gives the ground alone,
// and RunOf adds them.
std::string GraphicXml(const WordPicture& picture, bool withTexts) {
    const bool isGroup = withTexts && !picture.texts.areOnPaper;
    const int64_t number = withTexts ? picture.texts.number : picture.number;
    const int64_t width = Emu(picture.width), height = Emu(picture.height);
    std::string graphic =
        FillXml(kPicture, {number, width, height, withTexts ? picture.texts.ground : picture.relationship});
    if (isGroup) {
        const tavro::Rect& box = picture.texts.box;
        // The picture goes before the shapes, because later members of a group lie on top.
        graphic = FillXml(kGroup, {kGroupNamespace, kShapeNamespace, Emu(box.Width()), Emu(box.Height()), Emu(box.x0),
                                   Emu(box.y0), graphic + picture.texts.shapes});
    }
    return FillXml(
        kGraphic, {number, base::XmlEscape(picture.alternate), isGroup ? kGroupNamespace : kPictureNamespace, graphic});
}

// `drawing` makes it of the graphic and its box.
template <class Drawing>
std::string RunOf(const WordPicture& picture, const std::string& look, const Drawing& drawing) {
    const WordPicture::Texts& texts = picture.texts;
    // The plain picture in its own box. It is the whole drawing if there are no texts; otherwise
    // it becomes the fallback, and `drawing` is called again with the box of the texts.
    std::string xml = drawing(GraphicXml(picture, false), tavro::Rect{0, 0, picture.width, picture.height});
    if (!texts.shapes.empty())
        xml = FillXml(kAlternatives, {kGroupNamespace, "wpg", drawing(GraphicXml(picture, true), texts.box), xml});
    // Texts on paper follow the closed run, as they have to be runs themselves, such as
    // TextOnPaper makes.
    return "<w:r>" + look + xml + "</w:r>" + (texts.areOnPaper ? texts.shapes : "");
}

std::string PictureParagraph(int32_t page, PageSize size) {
    constexpr double kRoomForLine = 16, kLowPage = 40;
    // Leaves 16 points of the height to the line and narrows the width in proportion: Letter
    // becomes about 600 by 776 points. A page of 40 points or less keeps its size, since little or
    // nothing would remain of it.
    const double scale = size.height > kLowPage ? (size.height - kRoomForLine) / size.height : 1;
    // The name of the relationship must be the one under which WriteDocx lists the image.
    return R"(<w:p><w:pPr><w:spacing w:before="0" w:after="0"/></w:pPr>)" +
           PictureRun({page, FillXml("rIdImg{0}", {page}), scale * size.width, scale * size.height}) + "</w:p>";
}

// Raises a side that is too short for paper; WithinLargestPaper has seen to the other limit. 612
// points come to 12240 twips.
int64_t PaperTwips(double points) {
    return static_cast<int64_t>(std::max(points, kLeastPaper) * kTwipsPerPoint);
}

}  // namespace

// A bare shape for the inside of a group, without a drawing or a run around it. Its box is in the
// coordinates of the picture.
std::string TextShape(int64_t number, const tavro::Rect& box, const std::string& paragraphs) {
    return FillXml(kTextShape,
                   {number, Emu(box.x0), Emu(box.y0), Emu(box.Width()), Emu(box.Height()), paragraphs, kStays});
}

std::string TextOnPaper(int64_t number, const tavro::Rect& box, const std::string& paragraphs) {
    const int64_t width = Emu(box.Width()), height = Emu(box.Height());
    // The anchor below holds the place on the page, so the shape itself begins at 0, 0 of its
    // drawing.
    const std::string shape = FillXml(kTextShape, {number, "0", "0", width, height, paragraphs, kGrows});
    // The number also serves as the height in the stack, so a text with a higher number lies over
    // one with a lower.
    const std::string drawing =
        FillXml(kFloatingPictureRun, {number, width, height, FillXml(kGraphicOfText, {number, kShapeNamespace, shape}),
                                      FillXml("<wp:posOffset>{0}</wp:posOffset>", {Emu(box.x0)}), Emu(box.y0),
                                      "<wp:wrapNone/>", "0", "page", "page"});
    // The fallback is empty: programs that don't know shapes show nothing here.
    return "<w:r>" + FillXml(kAlternatives, {kShapeNamespace, "wps", drawing, ""}) + "</w:r>";
}

std::string PictureRun(const WordPicture& picture, double below) {
    // A positive `below` lowers the picture: 3 points give -6. Less than half a point is cut to 0
    // and needs no property.
    const auto lower = static_cast<int64_t>(-2 * below);  // half points
    const std::string look = lower == 0 ? "" : FillXml(R"(<w:rPr><w:position w:val="{0}"/></w:rPr>)", {lower});
    return RunOf(picture, look, [&](const std::string& graphic, const tavro::Rect& box) {
        return FillXml(kPictureRun, {picture.number, Emu(box.Width()), Emu(box.Height()), graphic});
    });
}

std::string FloatingPictureRun(const WordPicture& picture, double x, double y, Floating how,
                               const std::optional<Layer>& layer, const char* align) {
    // On or across the paper, places are measured from the page, otherwise from the column and the
    // paragraph. Text runs over a picture that is OnPaper or BehindText, stays above and below one
    // that is AcrossPaper, and flows around the others on the side with more room.
    const bool isAcross = how == Floating::AcrossPaper, isOnPaper = how == Floating::OnPaper || isAcross;
    const bool isOverText = how == Floating::OnPaper || how == Floating::BehindText;
    // A layer in front wins even over BehindText.
    const bool isBehind = isOverText && !(layer && layer->isInFront);
    // Without a layer, pictures with higher numbers lie on top.
    const int64_t height = layer ? layer->height : picture.number;
    return RunOf(picture, "", [&](const std::string& graphic, const tavro::Rect& box) {
        // An alignment replaces only the place across; y counts in both cases. The corner of the
        // box is added because texts may reach beyond the picture: with x = 100 and a box from -5,
        // the group begins at 95 and its picture still at 100.
        const std::string place = align ? FillXml("<wp:align>{0}</wp:align>", {align})
                                        : FillXml("<wp:posOffset>{0}</wp:posOffset>", {Emu(x + box.x0)});
        return FillXml(kFloatingPictureRun,
                       {height, Emu(box.Width()), Emu(box.Height()), graphic, place, Emu(y + box.y0),
                        isAcross     ? "<wp:wrapTopAndBottom/>"
                        : isOverText ? "<wp:wrapNone/>"
                                     : R"(<wp:wrapSquare wrapText="largest"/>)",
                        isBehind ? 1 : 0, isOnPaper ? "page" : "column", isOnPaper ? "page" : "paragraph"});
    });
}

ExportResult WriteDocx(tavro::Handle document, const std::u16string& path, const PageProgress& goOn) {
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    OfficePackage package(path);
    std::vector<PackageRelationship> pictures;
    std::string body;
    PageSize paper;
    int32_t missing = 0;
    const bool isComplete = ForEachPage(document, {.dpi = kPictureDpi}, goOn, [&](const ExportedPage& page) {
        // A page that cannot be drawn is counted and passed over; the export goes on without it.
        if (page.png.empty()) {
            ++missing;
            return true;
        }
        const PageSize size = WithinLargestPaper(page.size);
        // There is one section and so one paper, that of the first page that could be drawn.
        if (pictures.empty()) paper = size;
        // Named by the page and not by the place in the list, so that pages passed over don't
        // shift the names that PictureParagraph uses.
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
    // Counts the pages that are in the file; the others are reported as missing.
    ExportResult result = package.Commit(static_cast<int32_t>(pictures.size()));
    result.missingPages = missing;
    return result;
}

ExportResult WriteTextDocx(const std::vector<std::u16string>& lines, const std::u16string& path) {
    std::string body;
    for (const std::u16string& line : lines) {
        // An empty line still makes a paragraph, so the lines keep their distances. Blanks at the
        // ends are kept by xml:space.
        body += FillXml(R"(<w:p><w:r><w:t xml:space="preserve">{0}</w:t></w:r></w:p>)", {base::XmlEscape(line)});
    }
    OfficePackage package(path);
    package.DeclareType(kDocumentPart, kDocumentType);
    package.AddRoot(kDocumentPart, false);
    package.Add(kDocumentPart, PartXml(kTextDocument, {kWordNamespace, body}));
    return package.Commit(0);
}

}  // namespace rireriredor::exports
