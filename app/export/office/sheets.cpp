/*
 * Writes a document as a workbook with a sheet for each page, either as an xlsx package or as one
 * XML file of the 2003 kind. Pages come through ForEachSheet, which holds those that share a table
 * until their columns and number codes are settled together. The writers then turn the rows into
 * sheet XML and note in Shortcomings what the sheets lack. Number formats gather in one
 * NumberFormats while the sheets are made, so the styles can be built only after the last sheet.
 */
#include "app/export/office/sheets.h"

#include <algorithm>

#include "app/export/office/left_texts.h"
#include "app/export/office/page_pictures.h"
#include "engine/api/pages.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

// Excel takes no more characters than this in a cell.
constexpr size_t kLongestCell = 32767;
constexpr int32_t kPictureDpi = 120;

constexpr char kWorkbookPart[] = "xl/workbook.xml", kStylesPart[] = "xl/styles.xml";

// Excel asks for one of each. The formats of numbers that files define themselves begin at 164.
constexpr int64_t kFirstOwnFormat = 164;
constexpr char kStyles[] =
    R"(<styleSheet xmlns="{0}"><numFmts count="{1}">{2}</numFmts><fonts count="1"><font><sz val="11"/>)"
    R"(<name val="Calibri"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill>)"
    R"(<patternFill patternType="gray125"/></fill></fills><borders count="1"><border/></borders><cellStyleXfs count="1">)"
    R"(<xf/></cellStyleXfs><cellXfs count="{3}"><xf xfId="0"/>{4}</cellXfs></styleSheet>)";

constexpr char kMirroredView[] = R"(<sheetViews><sheetView rightToLeft="1" workbookViewId="0"/></sheetViews>)";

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
    // Cut before escaping, so that the limit counts the text itself and doesn't split an entity.
    return base::XmlEscape(text.substr(0, kLongestCell));
}

// Gives each column the width of its longest text plus the padding. A text of 25 characters makes
// 27, one of 3 leaves the column at 10, one of 200 ends at 80. Without columns there is no element
// at all, as an empty one isn't valid.
std::string ColumnWidthsXml(const PageTextLayout& layout) {
    constexpr int64_t kPadding = 2, kNarrowest = 10, kWidest = 80;  // characters
    if (layout.columnCount < 1) return {};
    std::vector<int64_t> widths(static_cast<size_t>(layout.columnCount), kNarrowest);
    for (const PageTextRow& row : layout.rows) {
        for (const PageTextCell& cell : row.cells) {
            // A centred line by itself may reach over the next columns.
            const size_t blanks = row.cells.size() > 1 ? 0 : cell.text.find_first_not_of(u' ');
            // For a text of nothing but blanks the search gives npos, which the min turns into a
            // length of 0.
            const int64_t length = std::ssize(cell.text) - static_cast<int64_t>(std::min(blanks, cell.text.size()));
            // A cell's column must be below columnCount, or at() throws.
            int64_t& width = widths.at(static_cast<size_t>(cell.column));
            // The width so far is the lower bound, so a column only grows while the rows are read.
            width = std::clamp(length + kPadding, width, kWidest);
        }
    }
    std::string xml = "<cols>";
    int64_t number = 0;
    for (const int64_t width : widths) {
        xml += FillXml(R"(<col min="{0}" max="{0}" width="{1}" customWidth="1"/>)", {++number, width});
    }
    return xml + "</cols>";
}

// The text stands in the cell itself, so the package needs no part for shared strings. Leading
// blanks are kept by xml:space.
std::string TextCellXml(int32_t column, int64_t row, std::u16string_view text) {
    return FillXml(R"(<c r="{0}{1}" t="inlineStr"><is><t xml:space="preserve">{2}</t></is></c>)",
                   {ColumnLetters(column), row, CellText(text)});
}

// An empty row gives nothing. The rows after it keep their places, because each one carries its
// own number.
std::string RowXml(int64_t number, const PageTextRow& row, const NumberReader& numbers, NumberFormats& formats) {
    if (row.cells.empty()) return {};
    std::string xml = FillXml(R"(<row r="{0}">)", {number});
    for (const PageTextCell& cell : row.cells) {
        if (cell.text.empty()) continue;
        // Without a value the cell stays text. The index goes into the sheet now, and
        // BuildStylesXml lists the same formats later.
        if (const std::optional<CellNumber> value = numbers.Read(row, cell)) {
            xml += FillXml(R"(<c r="{0}{1}" s="{2}"><v>{3}</v></c>)",
                           {ColumnLetters(cell.column), number, formats.IndexOf(value->format), value->value});
        } else {
            xml += TextCellXml(cell.column, number, cell.text);
        }
    }
    return xml + "</row>";
}

// Formats are kept in UTF-8, while the escaping works on UTF-16.
std::string FormatXml(const std::string& format) {
    return base::XmlEscape(base::DecodeUtf8(format));
}

// Walks the formats in the order of All() and writes two lists in step: the codes with the ids
// 164, 165 and so on, and a cell format that refers to each.
std::string BuildStylesXml(const NumberFormats& formats) {
    std::string codes, styles;
    int64_t id = kFirstOwnFormat;
    for (const std::string& format : formats.All()) {
        codes += FillXml(R"(<numFmt numFmtId="{0}" formatCode="{1}"/>)", {id, FormatXml(format)});
        styles += FillXml(R"(<xf numFmtId="{0}" xfId="0" applyNumberFormat="1"/>)", {id++});
    }
    // The plain cell format in kStyles comes first and has index 0. With two own formats there are
    // thus 3 cell formats, and the own ones have the indexes 1 and 2.
    const int64_t count = std::ssize(formats.All());
    return PartXml(kStyles, {kSpreadsheetNamespace, count, codes, count + 1, styles});
}

// The page's picture at its own size, anchored in the first column of a row (from 0).
std::string BuildSheetDrawingXml(int64_t row, PageSize size) {
    // Anchors count rows from 0, the sheet counts them from 1. After 40 rows of text the note is
    // in row 41, and AddSheet passes 41, which means row 42, right below the note.
    return PartXml(kDrawing,
                   {kDrawingNamespace, kRelationshipsNamespace, row, static_cast<int64_t>(size.width * kEmuPerPoint),
                    static_cast<int64_t>(size.height * kEmuPerPoint)});
}

using SheetTaker = std::function<bool(const ExportedPage&, const NumberReader&)>;

// ForEachPage with the same columns on all pages on which a table goes on. They are held until it ends, or there are
// many.
bool ForEachSheet(tavro::Handle document, const PageRequest& request, const PageProgress& goOn,
                  const SheetTaker& take) {
    // Bounds how many pages, with their pictures, wait in memory at a time.
    constexpr size_t kMostHeld = 100;
    std::vector<ExportedPage> held;
    bool isStopped = false;
    // Outlives the readers, which get its address.
    const DocumentNumbers numbers(document);
    PageTextLayout before;  // of the last page that was handed over, while its table goes on
    // Settles the held pages and delivers them. If the table goes on from the page delivered last,
    // that page's layout joins in the sharing of columns. With nothing held it delivers nothing
    // and leaves `before` as it is.
    const auto handOver = [&] {
        std::vector<PageTextLayout*> texts;
        if (!before.rows.empty()) texts.push_back(&before);
        for (ExportedPage& page : held) texts.push_back(&page.text);
        tavro::ShareColumns(texts);
        // One reader for each held page, at the same index. They are made after the columns are
        // shared, and all of them must exist before their codes are.
        std::vector<NumberReader> readers;
        for (const ExportedPage& page : held) readers.emplace_back(page.text, &numbers);
        NumberReader::ShareCodes(readers);
        for (size_t i = 0; i < held.size() && !isStopped; ++i) isStopped = !take(held[i], readers[i]);
        // The layout may be moved out only now, when `take` has had the page.
        if (!held.empty()) before = std::move(held.back().text);
        held.clear();
    };
    const bool isComplete = ForEachPage(document, request, goOn, [&](ExportedPage& page) {
        // Refers into `held` or to `before`, both of which handOver changes, so it must be used
        // before that.
        const PageTextLayout& last = held.empty() ? before : held.back().text;
        const bool continues = HasTableOverBreak(last, page.text);
        // A page that doesn't continue the table ends the group and clears `before`, so that it
        // starts with columns of its own. A full group is delivered too but keeps `before`: the
        // 101st page of a table still shares columns with the 100th.
        if (!continues || held.size() >= kMostHeld) handOver();
        if (!continues) before = {};
        held.push_back(std::move(page));
        return !isStopped;
    });
    // The last group has no page after it to push it out. If `take` said stop, isStopped keeps
    // handOver from calling it again. After giving up, the held pages are dropped.
    if (isComplete) handOver();
    return isComplete;
}

// What the sheets don't hold of their pages.
struct Shortcomings {
    std::vector<int32_t> scans, withLostLetters;
    LeftTexts texts = {};
    bool hasText = false;

    // To be called once for each page, in order. A page with neither text nor graphics is taken as
    // blank and not as a scan.
    void Note(const ExportedPage& page, const NumberReader& numbers) {
        texts.AddPage(page.number, page.text, numbers);
        if (page.text.rows.empty() && page.facts.hasGraphics) scans.push_back(page.number);
        if (page.facts.lacksCharacters) withLostLetters.push_back(page.number);
        hasText |= !page.text.rows.empty();
    }
    std::u16string Advice(int32_t count) const {
        std::u16string all = scans.empty() ? u"" : AdviceForScans(scans, count);
        for (const std::u16string& advice : {AdviceForLostLetters(withLostLetters, count), texts.Advice()}) {
            // An empty piece brings no separator, so that no blank lines are left at the start or
            // the end.
            all += (all.empty() || advice.empty() ? u"" : u"\n\n") + advice;
        }
        return all;
    }
};

// Links the sheet to its drawing and the drawing to its image. Both are called rId1 in the XML, so
// each must be the first relationship of its part.
void AddSheet(OfficePackage& package, const std::string& sheet, const ExportedPage& page, const NumberReader& numbers,
              NumberFormats& formats) {
    package.Add(sheet, BuildXlsxWorksheetXml(page.text, numbers, !page.png.empty(), formats));
    package.DeclareType(sheet, "spreadsheetml.worksheet");
    // BuildXlsxWorksheetXml is told the same, so a sheet without a picture has neither the note
    // nor a reference to a drawing that isn't there.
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

std::string BuildXlsxWorksheetXml(const PageTextLayout& layout, const NumberReader& numbers, bool hasPicture,
                                  NumberFormats& formats) {
    std::string rows;
    int64_t number = 0;
    // Each row of the layout uses up a number, even if RowXml writes nothing for it.
    for (const PageTextRow& row : layout.rows) rows += RowXml(++number, row, numbers, formats);
    if (hasPicture) {
        rows += FillXml(R"(<row r="{0}">{1}</row>)",
                        {number + 1, TextCellXml(0, number + 1, u"▼ Page image below (charts / graphics)")});
    }
    // The schema fixes this order: views, columns, data, drawing.
    return PartXml(R"(<worksheet xmlns="{0}" xmlns:r="{1}">{2}{3}<sheetData>{4}</sheetData>{5}</worksheet>)",
                   {kSpreadsheetNamespace, kRelationshipsNamespace, layout.isMirrored ? kMirroredView : "",
                    ColumnWidthsXml(layout), std::move(rows), hasPicture ? R"(<drawing r:id="rId1"/>)" : ""});
}

std::string BuildXmlssWorksheetXml(const PageTextLayout& layout, const NumberReader& numbers,
                                   const std::u16string& sheetName, NumberFormats& formats) {
    std::string xml = FillXml(R"(<Worksheet ss:Name="{0}"{1}><Table>)",
                              {base::XmlEscape(sheetName), layout.isMirrored ? R"( ss:RightToLeft="1")" : ""});
    for (const PageTextRow& row : layout.rows) {
        // Rows carry no numbers here, so an empty one must be written to keep those below in
        // place.
        xml += "<Row>";
        // The column, from 0, in which a cell without an index would land. Cells in the columns 0,
        // 1 and 4 need an index only at the last, which gets 5.
        int32_t expected = 0;
        for (const PageTextCell& cell : row.cells) {
            const std::string index = cell.column == expected ? "" : FillXml(R"( ss:Index="{0}")", {cell.column + 1});
            if (const std::optional<CellNumber> number = numbers.Read(row, cell)) {
                // WriteXmlSpreadsheet2003 declares the styles later under the same names, n and
                // the format's index.
                xml += FillXml(R"(<Cell{0} ss:StyleID="n{1}"><Data ss:Type="Number">{2}</Data></Cell>)",
                               {index, formats.IndexOf(number->format), number->value});
            } else {
                xml += FillXml(
                    R"(<Cell{0}><Data ss:Type="String"{1}>{2}</Data></Cell>)",
                    {index, cell.text.starts_with(u' ') ? R"( xml:space="preserve")" : "", CellText(cell.text)});
            }
            expected = cell.column + 1;
        }
        xml += "</Row>";
    }
    return xml + "</Table></Worksheet>";
}

ExportResult WriteXlsx(tavro::Handle document, const std::u16string& path, const PageProgress& goOn) {
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    OfficePackage package(path);
    package.DeclareType(kWorkbookPart, "spreadsheetml.sheet.main");
    package.DeclareType(kStylesPart, "spreadsheetml.styles");
    std::string sheetList;
    Shortcomings pages;
    std::vector<PackageRelationship> parts;
    NumberFormats formats;
    const PageRequest request{.dpi = kPictureDpi, .withText = true, .onlyGraphics = true};
    const bool isComplete = ForEachSheet(document, request, goOn, [&](const auto& page, const auto& numbers) {
        pages.Note(page, numbers);
        // Page n must be the nth entry, because the sheet list refers to it as rId and the page
        // number. So no page may be left out, and the styles can join only after all sheets.
        parts.push_back({"worksheet", FillXml("worksheets/sheet{0}.xml", {page.number})});
        sheetList +=
            FillXml(R"(<sheet name="{0}" sheetId="{1}" r:id="rId{1}"/>)", {PageSheetName(page.number), page.number});
        AddSheet(package, "xl/" + parts.back().target, page, numbers, formats);
        // A failed package ends the loop but isn't a cancellation: ForEachSheet returns true, and
        // the result comes from Commit.
        return !package.Failed();
    });
    if (!isComplete) return {.cancelled = true};
    // Counted before the styles join the list, so that it is the number of sheets.
    const auto count = static_cast<int32_t>(parts.size());
    parts.push_back({"styles", "styles.xml"});
    package.AddRoot(kWorkbookPart);
    package.Add(kWorkbookPart, PartXml(R"(<workbook xmlns="{0}" xmlns:r="{1}"><sheets>{2}</sheets></workbook>)",
                                       {kSpreadsheetNamespace, kRelationshipsNamespace, sheetList}));
    package.Add(kStylesPart, BuildStylesXml(formats));
    package.AddRelationships(kWorkbookPart, parts);
    ExportResult result = package.Commit(count);
    result.advice = pages.Advice(count);
    return result;
}

ExportResult WriteXmlSpreadsheet2003(tavro::Handle document, const std::u16string& path, const PageProgress& goOn) {
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    // Styles stand before the sheets in the file but are known only after them, so the two are
    // gathered apart and joined at the end.
    std::string sheets, styles;
    Shortcomings pages;
    NumberFormats formats;
    const bool isComplete =
        ForEachSheet(document, {.withText = true}, goOn, [&](const auto& page, const auto& numbers) {
            pages.Note(page, numbers);
            sheets += BuildXmlssWorksheetXml(page.text, numbers, base::DecodeUtf8(PageSheetName(page.number)), formats);
            return true;
        });
    if (!isComplete) return {.cancelled = true};
    for (const std::string& format : formats.All()) {
        styles += FillXml(R"(<Style ss:ID="n{0}"><NumberFormat ss:Format="{1}"/></Style>)",
                          {formats.IndexOf(format), FormatXml(format)});
    }
    if (!styles.empty()) styles = "<Styles>" + styles + "</Styles>";
    ExportResult result{.pages = tavro::pdfPageCount(document)};
    result.advice = pages.Advice(result.pages);
    // This format gets no pictures here, so a document of scans would give nothing but empty
    // sheets. The advice then becomes the error and no file is written.
    if (!pages.hasText && !result.advice.empty()) return Failure(result.advice);
    result.ok = WriteBytesToFile(path, kXmlssHeader + styles + sheets + "</Workbook>", &result.error);
    return result;
}

}  // namespace rireriredor::exports
