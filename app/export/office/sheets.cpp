#include "app/export/office/sheets.h"

#include <algorithm>

#include "app/export/office/page_pictures.h"
#include "engine/tavro.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

constexpr size_t kLongestCell = 32767;
constexpr int32_t kPictureDpi = 120;

constexpr char kWorkbookPart[] = "xl/workbook.xml";

constexpr char kDrawing[] =
    R"(<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" xmlns:a="{0}" )"
    R"(xmlns:r="{1}"><xdr:oneCellAnchor><xdr:from><xdr:col>0</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>{2}</xdr:row>)"
    R"(<xdr:rowOff>0</xdr:rowOff></xdr:from><xdr:ext cx="{3}" cy="{4}"/><xdr:pic><xdr:nvPicPr>)"
    R"(<xdr:cNvPr id="2" name="Page"/><xdr:cNvPicPr><a:picLocks noChangeAspect="1"/></xdr:cNvPicPr></xdr:nvPicPr>)"
    R"(<xdr:blipFill><a:blip r:embed="rId1"/><a:stretch><a:fillRect/></a:stretch></xdr:blipFill><xdr:spPr><a:xfrm>)"
    R"(<a:off x="0" y="0"/><a:ext cx="{3}" cy="{4}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom>)"
    R"(</xdr:spPr></xdr:pic><xdr:clientData/></xdr:oneCellAnchor></xdr:wsDr>)";

constexpr char kXmlssHeader[] =
    "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<?mso-application progid=\"Excel.Sheet\"?>\n"
    R"(<Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet" xmlns:o="urn:schemas-microsoft-com:office:office" )"
    R"(xmlns:x="urn:schemas-microsoft-com:office:excel" xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet" )"
    R"(xmlns:html="http://www.w3.org/TR/REC-html40">)";

std::string CellText(std::u16string_view text) {
    return base::XmlEscape(text.substr(0, kLongestCell));
}

// A, B ... Z, AA, AB; from 0.
std::string ColumnLetters(int32_t column) {
    std::string letters;
    for (int32_t rest = column + 1; rest > 0; rest = (rest - 1) / 26) {
        letters.insert(0, 1, static_cast<char>('A' + (rest - 1) % 26));
    }
    return letters;
}

std::string ColumnWidthsXml(const PageTextLayout& layout) {
    constexpr int64_t kPadding = 2, kNarrowest = 10, kWidest = 80;  // characters
    if (layout.columnCount < 1) return {};
    std::vector<int64_t> widths(static_cast<size_t>(layout.columnCount), kNarrowest);
    for (const PageTextRow& row : layout.rows) {
        for (const PageTextCell& cell : row.cells) {
            int64_t& width = widths.at(static_cast<size_t>(cell.column));
            width = std::clamp(std::ssize(cell.text) + kPadding, width, kWidest);
        }
    }
    std::string xml = "<cols>";
    int64_t number = 0;
    for (const int64_t width : widths) {
        xml += FillXml(R"(<col min="{0}" max="{0}" width="{1}" customWidth="1"/>)", {++number, width});
    }
    return xml + "</cols>";
}

std::string RowXml(int64_t number, const std::vector<PageTextCell>& cells) {
    if (cells.empty()) return {};
    std::string xml = FillXml(R"(<row r="{0}">)", {number});
    for (const PageTextCell& cell : cells) {
        if (cell.text.empty()) continue;
        xml += FillXml(R"(<c r="{0}{1}" t="inlineStr"><is><t xml:space="preserve">{2}</t></is></c>)",
                       {ColumnLetters(cell.column), number, CellText(cell.text)});
    }
    return xml + "</row>";
}

// The page's picture at its own size, anchored in the first column of a row (from 0).
std::string BuildSheetDrawingXml(int64_t row, PageSize size) {
    return PartXml(kDrawing,
                   {kDrawingNamespace, kRelationshipsNamespace, row, static_cast<int64_t>(size.width * kEmuPerPoint),
                    static_cast<int64_t>(size.height * kEmuPerPoint)});
}

void AddSheet(OfficePackage& package, const std::string& sheet, const ExportedPage& page) {
    package.Add(sheet, BuildXlsxWorksheetXml(page.text, !page.png.empty()));
    package.DeclareType(sheet, "spreadsheetml.worksheet");
    if (page.png.empty()) return;
    const std::string image = FillXml("media/image{0}.png", {page.number});
    const std::string drawing = FillXml("drawings/drawing{0}.xml", {page.number});
    package.Add("xl/" + image, page.png);
    package.Add("xl/" + drawing, BuildSheetDrawingXml(std::ssize(page.text.rows) + 1, page.size));
    package.DeclareType("xl/" + drawing, "drawing");
    package.AddRelationships("xl/" + drawing, {{"image", "../" + image}});
    package.AddRelationships(sheet, {{"drawing", "../" + drawing}});
}

}  // namespace

std::string PageSheetName(int32_t page) {
    return FillXml("Page {0}", {page});
}

std::string BuildXlsxWorksheetXml(const PageTextLayout& layout, bool hasPicture) {
    std::string rows;
    int64_t number = 0;
    for (const PageTextRow& row : layout.rows) rows += RowXml(++number, row.cells);
    if (hasPicture) rows += RowXml(++number, {{u"▼ Page image below (charts / graphics)"}});
    return PartXml(R"(<worksheet xmlns="{0}" xmlns:r="{1}">{2}<sheetData>{3}</sheetData>{4}</worksheet>)",
                   {kSpreadsheetNamespace, kRelationshipsNamespace, ColumnWidthsXml(layout), std::move(rows),
                    hasPicture ? R"(<drawing r:id="rId1"/>)" : ""});
}

std::string BuildXmlssWorksheetXml(const PageTextLayout& layout, const std::u16string& sheetName) {
    std::string xml = FillXml(R"(<Worksheet ss:Name="{0}"><Table>)", {base::XmlEscape(sheetName)});
    for (const PageTextRow& row : layout.rows) {
        xml += "<Row>";
        int32_t expected = 0;
        for (const PageTextCell& cell : row.cells) {
            xml += FillXml(R"(<Cell{0}><Data ss:Type="String"{1}>{2}</Data></Cell>)",
                           {cell.column == expected ? "" : FillXml(R"( ss:Index="{0}")", {cell.column + 1}),
                            cell.text.starts_with(u' ') ? R"( xml:space="preserve")" : "", CellText(cell.text)});
            expected = cell.column + 1;
        }
        xml += "</Row>";
    }
    return xml + "</Table></Worksheet>";
}

ExportResult WriteXlsx(tavro::Handle document, const std::u16string& path) {
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    OfficePackage package(path);
    package.DeclareType(kWorkbookPart, "spreadsheetml.sheet.main");
    std::string sheetList;
    std::vector<PackageRelationship> sheets;
    ForEachPage(document, {.dpi = kPictureDpi, .withText = true}, [&](const ExportedPage& page) {
        sheets.push_back({"worksheet", FillXml("worksheets/sheet{0}.xml", {page.number})});
        sheetList +=
            FillXml(R"(<sheet name="{0}" sheetId="{1}" r:id="rId{1}"/>)", {PageSheetName(page.number), page.number});
        AddSheet(package, "xl/" + sheets.back().target, page);
        return !package.Failed();
    });
    package.AddRoot(kWorkbookPart);
    package.Add(kWorkbookPart, PartXml(R"(<workbook xmlns="{0}" xmlns:r="{1}"><sheets>{2}</sheets></workbook>)",
                                       {kSpreadsheetNamespace, kRelationshipsNamespace, sheetList}));
    package.AddRelationships(kWorkbookPart, sheets);
    return package.Commit(static_cast<int32_t>(sheets.size()));
}

ExportResult WriteXmlSpreadsheet2003(tavro::Handle document, const std::u16string& path) {
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    ExportResult result{.pages = tavro::pdfPageCount(document)};
    std::string xml = kXmlssHeader;
    for (int32_t page = 1; page <= result.pages; ++page) {
        xml += BuildXmlssWorksheetXml(CollectPageTextItems(document, page), base::DecodeUtf8(PageSheetName(page)));
    }
    result.ok = WriteBytesToFile(path, xml.append("</Workbook>"), &result.error);
    return result;
}

}  // namespace rireriredor::exports
