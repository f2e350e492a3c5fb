/*
 * Writes a presentation in which each page is one picture on a slide, described by the beginning
 * of its text. WritePptx takes the size of all slides from the first page, then adds the slides in
 * order as ForEachPage delivers them. The presentation part, which lists the slides, and the
 * design with its one master, layout and theme follow when all slides are known. A cancellation or
 * a page without a picture ends the work before Commit.
 */
#include "app/export/office/slides.h"

#include <algorithm>
#include <cmath>

#include "app/export/office/page_pictures.h"
#include "platform/base/numbers.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

constexpr int32_t kLeastDpi = 36, kMostDpi = 300;
// From 1 to 56 inches.
constexpr double kLeastSlide = 72, kMostSlide = 4032;  // points a side (ST_SlideSizeCoordinate)
constexpr size_t kLongestDescription = 400;
// The schema allows no lower id for a slide.
constexpr int32_t kFirstSlideId = 256;

const std::string kPresentationPart = "presentation.xml", kMasterPart = "slideMasters/slideMaster1.xml",
                  kLayoutPart = "slideLayouts/slideLayout1.xml", kThemePart = "theme/theme1.xml";

// What a shape tree must begin with. It takes the id 1, so the picture on a slide has 2.
constexpr char kEmptyGroup[] =
    R"(<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm>)"
    R"(<a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>)";

// Masters and layouts draw their ids from one range that begins at 2147483648, so the layout in
// kMaster has the next one. The master is rId1 because WritePptx lists it before the slides.
constexpr char kPresentation[] =
    R"(<p:presentation {0}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>)"
    R"(<p:sldIdLst>{1}</p:sldIdLst><p:sldSz cx="{2}" cy="{3}"/><p:notesSz cx="6858000" cy="9144000"/></p:presentation>)";

// The picture is rId2, as AddSlide lists the layout first and the image second.
constexpr char kSlide[] =
    R"(<p:sld {0}><p:cSld><p:spTree>{1}<p:pic><p:nvPicPr><p:cNvPr id="2" name="Page {2}" descr="{3}"/><p:cNvPicPr>)"
    R"(<a:picLocks noChangeAspect="1"/></p:cNvPicPr><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed="rId2"/>)"
    R"(<a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr><a:xfrm><a:off x="{4}" y="{5}"/>)"
    R"(<a:ext cx="{6}" cy="{7}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr></p:pic></p:spTree>)"
    R"(</p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sld>)";

constexpr char kLayout[] =
    R"(<p:sldLayout {0} type="blank" preserve="1"><p:cSld name="Blank"><p:spTree>{1}</p:spTree></p:cSld>)"
    R"(<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sldLayout>)";

constexpr char kMaster[] =
    R"(<p:sldMaster {0}><p:cSld><p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef></p:bg><p:spTree>{1})"
    R"(</p:spTree></p:cSld><p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" )"
    R"(accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>)"
    R"(<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst></p:sldMaster>)";

// The schema wants at least three fills, lines, effects and background fills, hence the
// repetitions.
constexpr char kTheme[] =
    R"(<a:theme xmlns:a="{0}" name="RirerIredor Theme"><a:themeElements><a:clrScheme name="Office">)"
    R"(<a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1><a:lt1><a:sysClr val="window" lastClr="FFFFFF"/>)"
    R"(</a:lt1>{1}</a:clrScheme><a:fontScheme name="Office"><a:majorFont>{2}</a:majorFont><a:minorFont>{2})"
    R"(</a:minorFont></a:fontScheme><a:fmtScheme name="Office"><a:fillStyleLst>{3}{3}{3}</a:fillStyleLst><a:lnStyleLst>)"
    R"(<a:ln w="9525">{3}</a:ln><a:ln w="25400">{3}</a:ln><a:ln w="38100">{3}</a:ln></a:lnStyleLst><a:effectStyleLst>)"
    R"({4}{4}{4}</a:effectStyleLst><a:bgFillStyleLst>{3}{3}{3}</a:bgFillStyleLst></a:fmtScheme></a:themeElements>)"
    R"(<a:objectDefaults/><a:extraClrSchemeLst/></a:theme>)";

// In the order of the schema. The two colours that come before these, dk1 and lt1, are in kTheme
// as system colours.
constexpr std::pair<const char*, const char*> kThemeColours[] = {
    {"dk2", "1F497D"},     {"lt2", "EEECE1"},     {"accent1", "4F81BD"}, {"accent2", "C0504D"}, {"accent3", "9BBB59"},
    {"accent4", "8064A2"}, {"accent5", "4BACC6"}, {"accent6", "F79646"}, {"hlink", "0000FF"},   {"folHlink", "800080"}};

struct EmuSize {
    int64_t width, height;
};

EmuSize InEmu(double width, double height) {
    return {std::llround(width * kEmuPerPoint), std::llround(height * kEmuPerPoint)};
}

// A slide has the page's proportions, as far as the limits allow.
EmuSize SlideSizeFor(PageSize page) {
    const auto [shorter, longer] = std::minmax(page.width, page.height);
    // Small pages are enlarged until the shorter side reaches the least, but the limit for the
    // longer side goes first. A page of 36 by 144 points is doubled to 72 by 288; one of 8064 by
    // 4032 is halved.
    const double scale = std::min(std::max(1.0, kLeastSlide / shorter), kMostSlide / longer);
    // Only very long pages lose their proportions here: 10 by 5000 points is scaled by 0.806 to 8
    // by 4032, and then its width is raised to 72.
    return InEmu(std::max(page.width * scale, kLeastSlide), std::max(page.height * scale, kLeastSlide));
}

std::string PresentationNamespaces() {
    return FillXml(
        R"(xmlns:a="{0}" xmlns:r="{1}" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main")",
        {kDrawingNamespace, kRelationshipsNamespace});
}

// Puts a blank between the cells of a row and a line break after each row, and stops at the row
// that passes the limit. For a cell of nothing but blanks the min turns npos into the end of the
// text, since append throws beyond that.
std::u16string Description(const PageTextLayout& layout) {
    std::u16string text;
    for (const PageTextRow& row : layout.rows) {
        for (const PageTextCell& cell : row.cells) {
            if (!text.empty() && !text.ends_with(u'\n')) text += u' ';
            // Without the indents of outlines
            text.append(cell.text, std::min(cell.text.find_first_not_of(u' '), cell.text.size()));
        }
        text += u'\n';
        if (text.size() > kLongestDescription) return text.substr(0, kLongestDescription);
    }
    return text;
}

std::string BuildSlideXml(const ExportedPage& page, EmuSize slide) {
    // Neither side is 0, so the divisions below hold: GetDisplayPageSize gives at least 0.01
    // points, which are 127 EMU.
    const EmuSize own = InEmu(page.size.width, page.size.height);
    const auto real = [](int64_t length) { return static_cast<double>(length); };
    // The tighter side decides, and the rest is shared out evenly as margins. A page of 792 by 612
    // points on a slide of 612 by 792 is scaled by 0.773 to 612 by 473, with about 160 points
    // above and below.
    const double scale = std::min(real(slide.height) / real(own.height), real(slide.width) / real(own.width));
    const auto width = static_cast<int64_t>(real(own.width) * scale);
    const auto height = static_cast<int64_t>(real(own.height) * scale);
    return PartXml(kSlide, {PresentationNamespaces(), kEmptyGroup, page.number, base::XmlEscape(Description(page.text)),
                            (slide.width - width) / 2, (slide.height - height) / 2, width, height});
}

std::string BuildThemeXml() {
    std::string colours;
    for (const auto& [slot, colour] : kThemeColours) {
        colours += FillXml(R"(<a:{0}><a:srgbClr val="{1}"/></a:{0}>)", {slot, colour});
    }
    return PartXml(
        kTheme,
        {kDrawingNamespace, colours, R"(<a:latin typeface="Calibri"/><a:ea typeface=""/><a:cs typeface=""/>)",
         R"(<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>)", "<a:effectStyle><a:effectLst/></a:effectStyle>"});
}

void AddSlide(OfficePackage& package, const std::string& part, const ExportedPage& page, EmuSize slide) {
    const std::string image = FillXml("media/image{0}.png", {page.number});
    package.Add("ppt/" + image, page.png);
    package.Add(part, BuildSlideXml(page, slide));
    package.AddRelationships(part, {{"slideLayout", "../" + kLayoutPart}, {"image", "../" + image}});
    package.DeclareType(part, "presentationml.slide");
}

// Master and layout refer to each other. The layout must be listed first for the master, because
// kMaster calls it rId1.
void AddDesign(OfficePackage& package) {
    package.Add("ppt/" + kMasterPart, PartXml(kMaster, {PresentationNamespaces(), kEmptyGroup}));
    package.AddRelationships("ppt/" + kMasterPart,
                             {{"slideLayout", "../" + kLayoutPart}, {"theme", "../" + kThemePart}});
    package.Add("ppt/" + kLayoutPart, PartXml(kLayout, {PresentationNamespaces(), kEmptyGroup}));
    package.AddRelationships("ppt/" + kLayoutPart, {{"slideMaster", "../" + kMasterPart}});
    package.Add("ppt/" + kThemePart, BuildThemeXml());
}

}  // namespace

ExportResult WritePptx(tavro::Handle document, const std::u16string& path, int32_t dpi, const PageProgress& goOn) {
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    OfficePackage package(path);
    package.DeclareType("ppt/" + kPresentationPart, "presentationml.presentation.main");
    package.DeclareType("ppt/" + kMasterPart, "presentationml.slideMaster");
    package.DeclareType("ppt/" + kLayoutPart, "presentationml.slideLayout");
    package.DeclareType("ppt/" + kThemePart, "theme");

    // A presentation has one size for all slides; BuildSlideXml fits pages of other sizes into it.
    const EmuSize slide = SlideSizeFor(GetDisplayPageSize(document, 1));
    std::vector<PackageRelationship> parts{{"slideMaster", kMasterPart}};
    std::string slideList;
    int32_t failedPage = 0;
    const PageRequest request{.dpi = std::clamp(dpi, kLeastDpi, kMostDpi), .withText = true};
    const bool isComplete = ForEachPage(document, request, goOn, [&](const ExportedPage& page) {
        // Stopping this way isn't a cancellation, so ForEachPage returns true and failedPage alone
        // tells what happened. Pages count from 1, which leaves 0 for none.
        if (page.png.empty()) {
            failedPage = page.number;
            return false;
        }
        parts.push_back({"slide", FillXml("slides/slide{0}.xml", {page.number})});
        // The slide has already joined the parts after the master, so page 1 gets the id 256 and
        // rId2.
        slideList +=
            FillXml(R"(<p:sldId id="{0}" r:id="rId{1}"/>)", {kFirstSlideId + page.number - 1, std::ssize(parts)});
        AddSlide(package, "ppt/" + parts.back().target, page, slide);
        return !package.Failed();
    });
    if (!isComplete) return {.cancelled = true};
    if (failedPage) return Failure(u"Page " + base::IntToWide(failedPage) + u" could not be rendered.");

    package.AddRoot("ppt/" + kPresentationPart);
    package.Add("ppt/" + kPresentationPart,
                PartXml(kPresentation, {PresentationNamespaces(), slideList, slide.width, slide.height}));
    package.AddRelationships("ppt/" + kPresentationPart, parts);
    AddDesign(package);
    // The master is in the list too but isn't a slide.
    return package.Commit(static_cast<int32_t>(parts.size()) - 1);
}

}  // namespace rireriredor::exports
