#include "app/export/targets/word_pages.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>

#include "app/export/office/office_package.h"
#include "app/export/office/word_package.h"
#include "app/export/targets/flat_shapes.h"
#include "app/export/targets/word_lines.h"
#include "platform/base/numbers.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

// ---- Shapes

// The box is as wide as its line of text: in another font that runs wider, the last words would go below and vanish.
constexpr double kRoomForFonts = 1.5;

void Widen(std::string& tag) {
    const std::string_view value = AttributeOf(tag, "svg:width");
    double width = 0;
    std::from_chars(value.data(), value.data() + value.size(), width);
    const size_t unit = value.find_first_not_of("0123456789.");
    if (unit == kNowhere) return;
    tag.replace(static_cast<size_t>(value.data() - tag.data()), unit, base::FormatFixed(width * kRoomForFonts, 4));
}

// In Word files of LibreOffice, polygons lie above all text, the shades of tables included. Drawn as shapes of their
// own they keep their level.
std::string WithoutPolygon(std::string_view shape) {
    const std::string_view tag = shape.substr(0, shape.find('>'));
    std::string points(AttributeOf(tag, "draw:points"));
    std::ranges::replace(points, ',', ' ');
    const size_t second = points.find(' ', points.find(' ') + 1);
    if (!tag.starts_with("<draw:polygon ") || second == kNowhere) return std::string(shape);
    std::string element = "<draw:custom-shape";
    for (const char* name : {"text:anchor-type", "text:anchor-page-number", "draw:z-index", "draw:name",
                             "draw:style-name", "svg:width", "svg:height", "svg:x", "svg:y", "draw:transform"}) {
        const std::string value(AttributeOf(tag, name));
        if (!value.empty()) element += FillXml(R"( {0}="{1}")", {name, value});
    }
    return element +
           FillXml(R"(><draw:enhanced-geometry svg:viewBox="{0}" draw:enhanced-path="M {1} L{2} Z N"/>)"
                   "</draw:custom-shape>",
                   {std::string(AttributeOf(tag, "svg:viewBox")), points.substr(0, second), points.substr(second)});
}

// ---- Invisible text

// LibreOffice shows text of 0% that it reads in a Word file.
constexpr char kInvisibleStyle[] =
    R"(<style:style style:name="PdfInvisible" style:family="text"><style:text-properties loext:opacity="1%"/></style:style>)";
constexpr char kInvisibleLine[] =
    R"(><draw:text-box><text:p><text:span text:style-name="{0}"><text:span text:style-name="PdfInvisible">{1}</text:span>)"
    R"(</text:span></text:p></draw:text-box></draw:frame>)";

// The shape of an invisible word: that of the first on its line gets the whole line, the others go.
std::string JoinInvisible(std::string shape, const std::vector<SourceWord>& words, WordFormat format) {
    const size_t end = shape.find('>'), text = shape.find("<text:span");
    if (words.empty() || text == kNowhere || !shape.starts_with("<draw:frame")) return shape;
    const ShapePlace place = PlaceOf(std::string_view(shape).substr(0, end));
    auto first = words.end();
    for (auto word = words.begin(); word != words.end(); ++word) {
        if (!place.Has(word->Middle())) continue;
        if (!word->isInvisible) return shape;
        first = std::min(first, word);
    }
    if (first == words.end()) return shape;
    const auto goesOn = [](const SourceWord& word) { return word.isInvisible && word.followsBlank; };
    if (format == WordFormat::Doc || (goesOn(*first) && first != words.begin() && (first - 1)->isInvisible)) return {};
    std::u16string line = first->text;
    auto last = first;
    for (; last + 1 != words.end() && goesOn(*(last + 1)); ++last) line += u' ' + (last + 1)->text;
    std::string tag = shape.substr(0, end);
    MoveAttribute(tag, "svg:width",
                  std::hypot(last->end.x - first->start.x, last->end.y - first->start.y) - place.width);
    const std::string style(AttributeOf(std::string_view(shape).substr(text), "text:style-name"));
    return tag + FillXml(kInvisibleLine, {style, base::XmlEscape(line)});
}

// ---- Places

// LibreOffice turns a picture around its lower corner, but says where the upper one was: a scan that was turned would
// lie beside its page.
void PlaceTurnedPicture(std::string& tag) {
    const ShapePlace place = PlaceOf(tag);
    MoveTranslation(tag, -place.height * std::sin(place.angle), place.height * (1 - std::cos(place.angle)));
}

// LibreOffice fills the wide gaps of a justified line with up to three blanks each: nobody would find "for a year" in
// it. Figures keep theirs, which may be the columns of a table.
void NarrowBlanks(std::string& content) {
    constexpr std::string_view kBlanks = "<text:s";
    constexpr size_t kLeastGaps = 5;
    std::vector<std::pair<size_t, size_t>> further;  // blanks behind the first of a gap
    std::string text;
    const size_t start = content.find("<text:p"), last = content.find("</text:p>");
    for (size_t at = std::min(start, last), end = 0; at < std::min(last, content.size()); at = end) {
        end = std::min(content.find(content[at] == '<' ? '>' : '<', at), content.size());
        if (content[at] != '<') {
            text += content.substr(at, end - at);
            continue;
        }
        end = std::min(end + 1, content.size());
        const std::string_view tag = std::string_view(content).substr(at, end - at);
        if (!tag.starts_with(kBlanks) || tag.starts_with("<text:span")) continue;
        const std::string_view count = AttributeOf(tag, "text:c");
        if (!count.empty() && count != "2") return;
        further.emplace_back(at, end - at);
    }
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    const auto gaps = static_cast<size_t>(std::ranges::count(text, ' '));
    if (gaps < kLeastGaps || static_cast<size_t>(std::ranges::count_if(text, isDigit)) > gaps) return;
    for (auto blanks = further.rbegin(); blanks != further.rend(); ++blanks) {
        content.erase(blanks->first, blanks->second);
    }
}

// Writer frames, as opposed to shapes with text, can be written upwards and downwards.
constexpr char kSidewaysStyle[] =
    R"(<style:style style:name="{0}" style:family="graphic" style:parent-style-name="Frame"><style:graphic-properties )"
    R"({1}:writing-mode="{2}" fo:border="none" fo:padding="0in" style:background-transparency="100%" )"
    R"(style:wrap="run-through" style:run-through="background" style:vertical-pos="from-top" style:vertical-rel="page" )"
    R"(style:horizontal-pos="from-left" style:horizontal-rel="page" loext:allow-overlap="true" )"
    R"(style:flow-with-text="false"/></style:style>)";
constexpr char kUpwards[] = "PdfUpwards", kDownwards[] = "PdfDownwards";

// LibreOffice shows turned text in a Word file upright. Text that is written up or down the page stays so.
void TurnText(std::string& tag) {
    constexpr double kQuarter = 1.5707963, kAlmost = 0.05;
    const ShapePlace place = PlaceOf(tag);
    if (std::abs(std::abs(place.angle) - kQuarter) > kAlmost) return;
    const bool goesUp = place.angle > 0;
    const double length = place.width * kRoomForFonts;
    const auto points = [](double value) { return base::FormatFixed(value, 2) + "pt"; };
    SetAttribute(tag, "svg:x", points(goesUp ? place.corner.x : place.corner.x - place.height));
    SetAttribute(tag, "svg:y", points(goesUp ? place.corner.y - length : place.corner.y));
    SetAttribute(tag, "svg:width", points(place.height));
    SetAttribute(tag, "svg:height", points(length));
    SetAttribute(tag, "draw:style-name", goesUp ? kUpwards : kDownwards);
    RemoveAttribute(tag, "draw:transform");
}

bool IsSideways(std::string_view shape) {
    const std::string_view style = AttributeOf(shape.substr(0, shape.find('>')), "draw:style-name");
    return style == kUpwards || style == kDownwards;
}

// The same shape, at its place on the page that is shown, hanging on a character.
std::string Hung(const std::string& shape, const SourcePage& page, WordFormat format) {
    const size_t end = shape.find('>');
    std::string tag = shape.substr(0, end);
    const bool isTurned = !AttributeOf(tag, "draw:transform").empty();
    if (!isTurned && shape.find("<draw:text-box") != kNowhere) {
        const double width = LengthOf(AttributeOf(tag, "svg:width")).Points();
        Widen(tag);
        if (ReadsLeft(shape)) MoveAttribute(tag, "svg:x", width - LengthOf(AttributeOf(tag, "svg:width")).Points());
    }
    if (isTurned && shape.find("<draw:image") != kNowhere) PlaceTurnedPicture(tag);
    if (isTurned && shape.find("<draw:text-box") != kNowhere && format == WordFormat::Docx) TurnText(tag);
    for (const std::string_view old : {"text:anchor-type", "text:anchor-page-number"}) RemoveAttribute(tag, old);
    if (page.left != 0 || page.top != 0) {
        for (const char* name : {"svg:x", "svg:x1", "svg:x2"}) MoveAttribute(tag, name, -page.left);
        for (const char* name : {"svg:y", "svg:y1", "svg:y2"}) MoveAttribute(tag, name, -page.top);
        MoveTranslation(tag, -page.left, -page.top);
    }
    tag.insert(std::min(tag.find(' '), tag.size()), R"( text:anchor-type="char")");
    std::string content = shape.substr(end);
    ReplaceAll(content, "<text:tab/>", " ");  // a page has no tabs; some producers call their blanks so
    NarrowBlanks(content);
    return tag + content;
}

// ---- Pages

constexpr char kParagraphStyle[] =
    R"(<style:style style:name="{0}" style:family="paragraph"{1}><style:paragraph-properties fo:margin-top="0pt" )"
    R"(fo:margin-bottom="0pt"{2}/><style:text-properties fo:font-size="2pt"/></style:style>)";
constexpr char kPageLayout[] =
    R"(<style:page-layout style:name="PdfSheet{0}"><style:page-layout-properties fo:page-width="{1}pt" )"
    R"(fo:page-height="{2}pt" style:print-orientation="{3}" fo:margin-top="0pt" fo:margin-bottom="0pt" )"
    R"(fo:margin-left="0pt" fo:margin-right="0pt"/></style:page-layout>)";

// Pages of one size after each other share a sheet; each change of size begins a section.
class PageStyles {
  public:
    explicit PageStyles(WordFormat format)
        : automatic(FillXml(kParagraphStyle, {"PdfNext", "", R"( fo:break-before="page")"}) +
                    FillXml(kParagraphStyle, {"PdfSame", "", ""}) + kInvisibleStyle + kLineStyles +
                    FillXml(kSidewaysStyle, {kUpwards, "loext", "bt-lr"}) +
                    FillXml(kSidewaysStyle, {kDownwards, "style", "tb-rl"})),
          format_(format) {}

    // The style of the paragraph that begins a page.
    std::string StyleOf(const PageSize& size) {
        const std::pair key{PaperLength(size.width), PaperLength(size.height)};
        // LibreOffice leaves out the page break before the last page of a section when it writes the old format.
        if (key == last_ && format_ == WordFormat::Docx) return "PdfNext";
        last_ = key;
        const auto [place, isNew] = sheets_.try_emplace(key, std::ssize(sheets_) + 1);
        const int64_t sheet = place->second;
        if (isNew) {
            automatic += FillXml(kPageLayout,
                                 {sheet, key.first, key.second, size.width > size.height ? "landscape" : "portrait"});
            automatic += FillXml(kParagraphStyle, {FillXml("PdfFirst{0}", {sheet}),
                                                   FillXml(R"( style:master-page-name="PdfPage{0}")", {sheet}), ""});
            masters += FillXml(R"(<style:master-page style:name="PdfPage{0}" style:page-layout-name="PdfSheet{0}"/>)",
                               {sheet});
        }
        return FillXml("PdfFirst{0}", {sheet});
    }

    std::string automatic, masters;

  private:
    static std::string PaperLength(double points) {
        return base::FormatFixed(std::clamp(points, kLeastPaper, kMostPaper), 2);
    }

    const WordFormat format_;
    std::map<std::pair<std::string, std::string>, int64_t> sheets_;
    std::pair<std::string, std::string> last_;
};

// PDF files name fonts without blanks, and under such a name only LibreOffice finds them.
std::string_view FamilyOf(std::string_view name) {
    constexpr std::string_view kFamilies[] = {
        "Times New Roman", "Courier New",        "Arial Narrow",     "Arial Black",    "Arial Unicode MS",
        "Comic Sans MS",   "Trebuchet MS",       "Century Gothic",   "Segoe UI",       "Century Schoolbook",
        "Book Antiqua",    "Bookman Old Style",  "Gill Sans MT",     "Lucida Console", "Palatino Linotype",
        "Lucida Sans",     "Franklin Gothic",    "Liberation Sans",  "DejaVu Sans",    "Liberation Serif",
        "DejaVu Serif",    "Liberation Mono",    "DejaVu Sans Mono", "Noto Sans",      "Noto Serif",
        "Open Sans",       "Lucida Sans Unicode"};
    // The fonts of TeX, which few have but TeX.
    if (name == "&apos;Computer Modern&apos;" || name == "LaTeX") return kFamilies[0];
    for (const std::string_view family : kFamilies) {
        std::string joined(family);
        std::erase(joined, ' ');
        if (joined == name) return family;
    }
    return name;
}

void NameFontFamilies(std::string& text) {
    constexpr std::string_view kAttribute = "svg:font-family=\"";
    for (size_t at = 0; (at = text.find(kAttribute, at)) != kNowhere;) {
        at += kAttribute.size();
        const std::string name = text.substr(at, text.find('"', at) - at);
        text.replace(at, name.size(), FamilyOf(name));
    }
}

// Else shapes push aside the paragraph on which they hang, and each other.
void LetShapesOverlap(std::string& text) {
    constexpr std::string_view kProperties = "<style:graphic-properties";
    for (size_t at = 0; (at = text.find(kProperties, at)) != kNowhere;) {
        at += kProperties.size();
        const std::string_view tag = std::string_view(text).substr(at, text.find('>', at) - at);
        if (AttributeOf(tag, "style:wrap").empty()) text.insert(at, R"( style:wrap="run-through")");
    }
}

bool InsertBefore(std::string& text, std::string_view place, const std::string& more) {
    const size_t at = text.find(place);
    if (at != kNowhere) text.insert(at, more);
    return at != kNowhere;
}

}  // namespace

std::string HangShapesOnTheirPages(std::string_view document, const std::vector<SourcePage>& pages, WordFormat format,
                                   std::vector<int32_t>* pagesOutOfOrder) {
    const size_t body = document.find('>', document.find("<office:text")) + 1, end = document.rfind("</office:text>");
    if (body == 0 || end == kNowhere || end < body) return {};
    std::vector<std::vector<std::string_view>> elements(pages.size());
    std::vector<std::string> shapes(pages.size()), frames(pages.size());
    for (const std::string_view element : ElementsOf(document.substr(body, end - body))) {
        const std::string_view number = AttributeOf(element.substr(0, element.find('>')), "text:anchor-page-number");
        size_t page = 0;
        std::from_chars(number.data(), number.data() + number.size(), page);
        if (page < 1 || page > pages.size()) continue;
        elements[page - 1].push_back(element);
    }
    for (size_t i = 0; i < pages.size(); ++i) {
        bool isOutOfOrder = false;
        const std::vector<std::string> lines = JoinLines(elements[i], pages[i], isOutOfOrder);
        if (isOutOfOrder && pagesOutOfOrder) pagesOutOfOrder->push_back(static_cast<int32_t>(i) + 1);
        for (const std::string& element : lines) {
            const std::string shape = JoinInvisible(WithoutPolygon(element), pages[i].words, format);
            if (shape.empty()) continue;
            const std::string hung = Hung(shape, pages[i], format);
            (IsSideways(hung) ? frames : shapes)[i] += hung;
        }
    }

    PageStyles styles(format);
    std::string text;
    for (size_t i = 0; i < pages.size(); ++i) {
        text += FillXml(R"(<text:p text:style-name="{0}">)", {styles.StyleOf(pages[i].size)});
        // LibreOffice writes the page's end between the shapes and the frames of its last paragraph.
        if (!frames[i].empty()) text += frames[i] + R"(</text:p><text:p text:style-name="PdfSame">)";
        text += shapes[i] + "</text:p>";
    }
    std::string result(document.substr(0, body));
    ReplaceAll(result, R"(style:horizontal-rel="paragraph")", R"(style:horizontal-rel="page")");
    LetShapesOverlap(result);
    NameFontFamilies(result);
    if (!InsertBefore(result, "</office:automatic-styles>", styles.automatic) ||
        !InsertBefore(result, "</office:master-styles>", styles.masters)) {
        return {};
    }
    return result.append(text).append(document.substr(end));
}

}  // namespace rireriredor::exports
