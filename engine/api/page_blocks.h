#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "engine/api/formula.h"
#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// What a document consists of, for whoever lays it out anew: paragraphs, tables and pictures in the order in which they
// are read. Each page is read into a sheet; then ArrangeSheets looks at all of them, because only that tells running
// heads, headings and what goes on over a page's end.
//
// Lengths are in points. Positions on a sheet count from its top corner where lines begin, y down: a page of Hebrew or
// Arabic is mirrored, and one that is written sideways is turned. So everything below speaks of start and end.
namespace tavro {

struct BlockLook {
    std::u16string font = {};    // its family, as word processors name it
    std::string standsFor = {};  // another one, until ArrangeSheets has found how wide its letters are
    double size = 0;             // of the letters
    double spacing = 0;          // between them, more than the font has: ArrangeSheets finds it
    double stretch = 1;          // how wide they are against those of the font
    double shift = 0;            // by which they stand above their line
    uint32_t color = 0;          // 0x00BBGGRR
    int64_t highlight = -1;      // the colour behind it
    bool isBold = false, isItalic = false, isUnderlined = false, isStruck = false, isShadowed = false;
    bool isRaised = false, isLowered = false;
    std::string link = {};    // an address
    int32_t linkedPage = 0;   // or a page of the document
    Point linkedPoint = {};   // from that page's top left corner as it is shown
    int32_t linkedPlace = 0;  // or the block that has this place: ArrangeSheets finds it
    friend bool operator==(const BlockLook&, const BlockLook&) = default;
};

// ---- What the tags of a document say

struct TaggedCell {
    int32_t table = 0;       // from 1; 0 outside of tables
    int32_t allColumns = 0;  // that the table has
    int32_t row = 0, column = 0, rows = 0, columns = 0;
    bool isHeading = false;
};
// About marked content of a page.
struct ContentTag {
    int32_t page = 0, mark = 0;  // its MCID
    int32_t order = 0;           // in which the document is read
    int32_t block = 0;           // from 1: what has the same one is one paragraph
    int32_t heading = 0;         // its level, or 0 for other text
    int32_t item = 0;            // from 1: that of a list
    int32_t listLevel = 0;       // from 1
    bool isLabel = false;        // it is the mark of that item
    TaggedCell cell = {};
    // Says what a picture shows: one text for all marks of it. Null for none.
    std::shared_ptr<const std::u16string> alternate = {};
};
// The tags of a document, in the order of pages and marks; none for one without tags.
int32_t pdfReadTags(Handle document, std::vector<ContentTag>* tags);

// ---- Sheets

// Stands for a picture in a text.
constexpr char16_t kPictureSign = 0xFFFC;

// Text that runs along the side of its cell.
enum class TextTurn : uint8_t { None, Up, Down };

struct SheetWord {
    float left = 0, right = 0, y = 0, size = 0;  // y of the baseline
    uint32_t start = 0, end = 0;                 // in the sheet's text
    float blankWidth = 0;                        // of the blanks that are drawn in front of it
    int32_t blanks = 0;                          // how many those are
    float letterSpacing = 0;                     // between its letters, where it is spaced out
    bool followsBlank = false;                   // on its line
    bool endsWithBlank = false;                  // that is drawn, also where its line ends
    bool isInvisible = false;                    // only there to be found, as over the picture of a scan
    bool isPaintedOver = false;                  // on a page that is laid: nobody sees it
    bool isInitial = false;                      // it begins with a large letter that reaches into the lines below
    TextTurn turn = TextTurn::None;              // then its place is that in the cell when both are turned back
    int32_t cell = 0;                            // see PageTextItem
    int32_t mark = -1;                           // the marked content that it is in: see ContentTag
    int32_t picture = -1;                        // of the sheet's, when it is one: its text is kPictureSign
    int32_t drawnText = 0;                       // of those in pictures: which of them are read together
};
struct SheetLook {
    uint32_t start;  // in the sheet's text; up to the next one
    uint32_t look;   // in its looks
};
struct SheetArea {
    Rect box;
    uint32_t color = 0;
    bool isSheer = false;  // one sees little of it
};
struct SheetCells {
    std::vector<double> xs, ys;  // their edges
};
struct SheetPicture {
    Rect box;
    bool isPhoto = false;       // nothing but images: small without sharp edges
    int32_t mark = -1;          // as those of words
    bool isBox = false;         // an empty one, in which something is to be written
    bool isWord = false;        // it stands in the text like one of its words
    uint64_t look = 0;          // those that have the same look alike, if whoever asks has set it
    std::u16string words = {};  // that stand in it
    // These words stay text: they are among the sheet's `drawnWords`. They stand on the picture, or once more below it.
    bool hasTexts = false, hasTextsBelow = false;
    // The formula that stands there in place of a picture, as a word of the text.
    std::shared_ptr<const FormulaRow> formula = {};
};
// Words that are written large across a page.
struct Watermark {
    std::u16string text = {};  // empty for none
    BlockLook look = {};
    double opacity = 1, angle = 0;  // in degrees clockwise
};
// A line around all that stands on a page, as certificates and menus have it.
struct PageFrame {
    double thickness = 0;  // 0 for none
    uint32_t color = 0;
};
// A picture behind words or over them, which stay text; or a watermark, or a frame.
struct SheetGround {
    Rect box;             // of a watermark as it is before it is turned around its middle
    bool isPage = false;  // it fills the page, as letterheads and scans do: the images of the page, without lines
    Watermark watermark = {};
    bool isDrawnMark = false;  // a watermark whose letters are shapes
    bool isComment = false;    // nothing of the page itself
    bool hasStrokes = false;   // several comments, one for each stroke of handwriting: all ink in its box
    bool isInFront = false;    // of the words, as colours are there that would hide it
    bool isOpaque = false;     // a remark on a ground of its own, over words: it hides them, or it couldn't be read
    bool isArea = false;       // coloured areas without words
    PageFrame frame = {};
    std::u16string words = {};  // that stand in it, and are no text

    bool IsPicture() const { return watermark.text.empty() && frame.thickness == 0; }
    // Whether it lies on the page by itself, and hangs on the words there.
    bool IsLaid() const { return isComment || isArea; }
};
// What somebody has written beside a page.
struct BlockComment {
    std::u16string author = {}, text = {};
    std::string date = {};  // "2026-03-12T09:30:00", or empty
};
struct SheetComment {
    BlockComment comment;
    Point place;  // from the top left corner of the page as it is shown
};
struct Sheet {
    int32_t page = 0;
    double width = 0, height = 0;
    bool isMirrored = false;
    int32_t quarterTurn = 0;  // by which the page was turned to the right for reading

    std::u16string text = {};
    std::vector<BlockLook> looks = {};
    std::vector<SheetLook> lookStarts = {};
    std::vector<SheetWord> words = {};         // in the order of reading
    std::vector<SheetWord> drawnWords = {};    // likewise, of the texts in pictures: `picture` tells which one's
    std::vector<Rect> rules = {};              // level and upright lines; they are as wide as they are drawn
    std::vector<SheetArea> coloredRules = {};  // those of them that aren't black
    std::vector<SheetArea> areas = {};         // backgrounds
    std::vector<SheetPicture> pictures = {};   // photos and drawings, with all that stands in them
    std::vector<SheetCells> pictureRows = {};  // tables that pictures tell, and lines to write on
    std::vector<SheetGround> grounds = {};
    std::vector<SheetComment> comments = {};
    // A page that isn't Text is a picture as a whole, and what words there are come behind it. The texts of one that is
    // Tangled stand on it, but for those that can't.
    enum class Look : uint8_t { Text, Scan, Tangled } look = Look::Text;
    int32_t glyphs = 0, unreadable = 0;  // as TShownPage has them
    uint64_t lostLetters = 0;            // that were read on the page and are nowhere here: see SumOfLetters
};

// A page as it is shown, comments and fields included. Any number of threads may ask at once. With `isTextAlone` it has
// no pictures, and all words: those of drawings and formulas too, and what is written sideways below the rest.
int32_t pdfReadSheet(Handle document, int32_t page, Sheet* sheet, bool isTextAlone = false);

// A part of the page as a picture file, PNG or JPEG, the way up in which the sheet has it.
struct SheetPictureFormat {
    double dpi = 200;
    bool isJpeg = false;
};
int32_t pdfWriteSheetPicture(Handle document, const Sheet& sheet, const Rect& box, const SheetPictureFormat& format,
                             std::string* file);
// Writes a ground of the sheet, without the words that stand on it. It may be that of a picture with texts.
int32_t pdfWriteSheetGround(Handle document, const Sheet& sheet, const SheetGround& ground,
                            const SheetPictureFormat& format, std::string* file);

// ---- Blocks

// What of a block stands in one column of a page.
struct BlockPart {
    size_t page = 0;     // of DocumentBlocks::pages, from 0
    Rect box = {};       // as wide as the column
    size_t lines = 0;    // of a text
    size_t letters = 0;  // and digits of it that stand before this part
    double above = 0;    // where the column before ended, if that is on the same page
};
// How a block has come to the top of a column.
struct ColumnStart {
    bool isOnSamePage = false;  // as the column before
    double room = 0;            // that was left there, if it was on another one
    double needed = 0;          // by this block and what has to stay with it
    double empty = 0;           // lines above it at the top of its page
};
struct BlockGround {
    int32_t page = 0, ground = 0;  // of that sheet's grounds, from 0
    Watermark watermark = {};      // or this
    PageFrame frame = {};          // or this
    double width = 0, height = 0;
    // From where the block's column and its letters begin, or from the paper's corner
    double start = 0, offset = 0;
    bool isOnPaper = false, isInFront = false;
};
// What blocks of all kinds have.
struct BlockBase {
    double start = 0, before = 0;  // from the column's side, and the free room above
    bool startsPage = false;       // whatever room is left on the one before
    std::vector<BlockPart> parts = {};
    std::optional<ColumnStart> columnStart = {};  // of one that hasn't begun a page
    int32_t place = 0;                            // from 1, when links lead to it
    std::vector<int32_t> comments = {};           // that hang on it: of DocumentBlocks::comments
    std::vector<BlockGround> grounds = {};        // likewise, behind it or over it and what follows

    // For AdaptToWordProcessors
    bool startsColumn = false;  // whatever room is left in the one before
    bool endsPage = false;      // what follows has begun the next one, or another column
};
// One of a sheet's pictures, as large as it is in the text.
struct ShownPicture {
    int32_t page = 0, picture = 0;  // of that sheet's pictures, from 0
    double width = 0, height = 0;
    int32_t mark = -1;              // as those of the sheet's
    std::u16string alternate = {};  // says what it shows
};

enum class NumberFormat : uint8_t { Digits, SmallRoman, LargeRoman };
struct BlockPiece {
    // '\t' for the next tab stop, '\n' for the end of a line within the paragraph. AdaptToWordProcessors has '\v' where
    // the text goes on in the next column.
    std::u16string text;
    BlockLook look;
    int32_t footnote = 0;  // from 1: this piece is its mark
    // What word processors count there: the page, or how many the document or its section has.
    enum class Field : uint8_t { None, PageNumber, PageCount, SectionPageCount } field = Field::None;
    NumberFormat format = NumberFormat::Digits;
    // A picture in place of text, if its `page` isn't 0.
    struct Picture : ShownPicture {
        double below = 0;                                // its lower side, from the line
        std::shared_ptr<const FormulaRow> formula = {};  // in its place
    } picture = {};

    bool IsText() const { return footnote == 0 && picture.page == 0; }
};
struct TabStop {
    double position;                                         // from where the paragraph's column begins
    bool isRight = false, hasDots = false, hasLine = false;  // that lead to it
};
struct MarginPlace {
    double start, width;     // from the edge of the paper
    double offset;           // below where the text above ends
    bool isAtEnd = false;    // its lines end at one place: wider letters need room before them
    bool isOnPaper = false;  // then that is from the paper's upper edge, on the page of that paragraph
    bool isOnColor = false;  // between the sides of that: no letter needs more room
};
// A line from one side of a paragraph to the other.
struct DrawnLine {
    double distance = 0, thickness = 0.5;  // from its letters
    int64_t color = -1;                    // if it isn't black
};
struct ParagraphBlock : BlockBase {
    enum class Kind : uint8_t { Text, Heading, Item } kind = Kind::Text;
    int32_t level = 0;         // of a heading from 1, of an item from 0
    std::u16string mark = {};  // of an item: "•", "3.", "b)"
    int64_t markColor = -1;    // of one on a picture; else it has that of its text
    int32_t list = 0;          // items that count on have the same, from 1
    enum class Align : uint8_t { Start, End, Center, Justify } align = Align::Start;
    bool readsLeft = false;
    double pitch = 0;            // from one baseline to the next
    bool isPitchExact = false;   // lines stand closer than their letters ask for
    double end = 0, indent = 0;  // of its lines from the column's other side, and of the first one from `start`
    std::vector<TabStop> tabs = {};
    std::vector<BlockPiece> pieces = {};
    bool isNotCounted = false;               // where lines have numbers
    bool keepsNext = false;                  // it stays on the page of what follows: for AdaptToWordProcessors
    bool hasLoneLine = false;                // at the end or the top of a page: likewise
    std::optional<MarginPlace> margin = {};  // for one that stands beside the text
    int64_t color = -1;                      // of the area that it stands on, from one of its sides to the other
    int32_t frame = 0;                       // around it, from 1; what follows it may stand in the same one
    int64_t frameColor = -1;                 // if that isn't black
    std::optional<DrawnLine> lineAbove = {}, lineBelow = {};
    double widestWord = 0;    // of one in a cell: how much room that needs, or it would be divided
    int32_t tagHeading = -1;  // the level of the heading that its tags say it is, 0 for other text; -1 without tags
    int32_t tagLevel = 0;     // how deep they say an item stands, from 1; 0 without tags
};
// How an item's mark counts, in the words of word processors.
struct WrittenListMark {
    std::string format = "bullet";  // decimal, lowerLetter, upperLetter, lowerRoman, upperRoman
    int32_t value = 1;
    std::u16string before = {}, behind = {};
};
WrittenListMark ReadListMark(const std::u16string& mark);

struct TableBlock;
// A table that stands in a cell of another one.
struct InnerTable {
    size_t next = 0;  // the paragraph of that cell in front of which it stands
    std::shared_ptr<TableBlock> block = {};
};
struct TableCellBlock {
    int32_t column = 0, columns = 1, rows = 1;  // how many it spans
    std::vector<ParagraphBlock> paragraphs = {};
    std::vector<InnerTable> tables = {};
    int64_t color = -1;  // of its background
    struct Lines {
        bool above = false, below = false, before = false, behind = false;
    } lines = {};                                                           // around it
    enum class Place : uint8_t { Top, Middle, Bottom } place = Place::Top;  // of its text
    TextTurn turn = TextTurn::None;                                         // of its text
};
struct TableRowBlock {
    std::vector<TableCellBlock> cells = {};
    double height = 0;         // at least
    bool isOverPages = false;  // it began on one and ended on the next
};
struct TableBlock : BlockBase {
    std::vector<double> widths = {};  // of its columns
    std::vector<TableRowBlock> rows = {};
    bool readsLeft = false;
    int32_t headingRows = 0;  // that come again on each page
    int64_t lineColor = -1;   // of most lines around its cells, if they aren't black
    double padding = 0;       // above and below the text of a cell
    double sidePadding = 4;   // before and behind it
};
// What stands in a cell, in the order in which it is read.
template <class Cell, class VisitParagraph, class VisitTable>
void ForEachInCell(Cell& cell, const VisitParagraph& visitParagraph, const VisitTable& visitTable) {
    auto inner = cell.tables.begin();
    for (size_t i = 0; i <= cell.paragraphs.size(); ++i) {
        for (; inner != cell.tables.end() && inner->next == i; ++inner) visitTable(*inner->block);
        if (i < cell.paragraphs.size()) visitParagraph(cell.paragraphs[i]);
    }
}
// Visits the paragraphs of all cells of a table, and of the tables in these.
template <class Table, class Visit>
void ForEachParagraphOf(Table& table, const Visit& visit) {
    for (auto& row : table.rows) {
        for (auto& cell : row.cells) ForEachInCell(cell, visit, [&](auto& inner) { ForEachParagraphOf(inner, visit); });
    }
}
constexpr double kEdgeOfPicturePage = 24;  // the margins of a page that is a picture as a whole
struct PictureBlock : BlockBase, ShownPicture {
    ParagraphBlock::Align align = ParagraphBlock::Align::Start;
    // Text runs beside it: it hangs on the next paragraph, `start` from the column's side and `offset` below what
    // stands above that one.
    bool isBeside = false;
    bool isOnPaper = false;  // then both are from the corner of the paper
    bool isAcross = false;   // there, over several columns, whose texts end above it or begin below
    double offset = 0;
    double end = 0;            // below 0 where it reaches over the other side of the text
    bool isWholePage = false;  // then it lies on all of the paper, and nothing else has room between the margins
};
using DocumentBlock = std::variant<ParagraphBlock, TableBlock, PictureBlock>;
template <class Block>
auto& BaseOf(Block& block) {
    using Base = std::conditional_t<std::is_const_v<Block>, const BlockBase, BlockBase>;
    return std::visit([](Base& one) -> Base& { return one; }, block);
}

// What stands in the margins of pages.
struct RunningText {
    std::vector<ParagraphBlock> head = {}, foot = {};
    std::vector<PictureBlock> pictures = {};  // `start` and `offset` are from the corner of the paper
    double headTop = 0, footBottom = 0;       // from the edges of the paper
    double textTop = 0, textBottom = 0;       // likewise: between which its pages have their text
    double belowHead = 0, belowFoot = 0;      // free room below their last lines, for AdaptToWordProcessors
};
struct SectionHeads {
    RunningText usual = {}, onEven = {}, onFirst = {};  // even: of the pages' numbers
    bool isFirstOther = false;
    double headTop = 0, footBottom = 0;       // of the outermost, for AdaptToWordProcessors
    std::optional<int32_t> firstNumber = {};  // of the pages; they count on without it
};
struct DocumentSection {
    double width = 0, height = 0;                    // of the paper
    double start = 0, end = 0, top = 0, bottom = 0;  // margins
    int32_t columns = 1;
    double gap = 0;                   // between columns
    std::vector<double> widths = {};  // of columns that aren't equally wide
    bool areColumnsTurned = false;    // the first one stands at the end
    bool areColumnsApart = false;     // no text goes on from one to the next, as on a menu
    bool startsPage = true;
    double before = 0;  // free room above it on its page
    bool isMirrored = false;
    std::optional<SectionHeads> heads = {};  // without, the pages go on with those of the section before
    std::vector<DocumentBlock> blocks = {};
};
struct NoteBlock {
    std::vector<ParagraphBlock> text = {};
    std::u16string mark = {};  // empty where word processors count to it: AdaptToWordProcessors finds that
    int32_t page = 0;
};
// A text that stands in a picture, such as one in a box of a diagram.
struct DrawnText {
    int32_t page = 0, picture = 0;  // of that sheet's pictures, from 0
    Rect box = {};                  // from the picture's corner
    std::vector<ParagraphBlock> paragraphs = {};
};
// Why a page begins with something new. One that goes on is there because the page before was full: only there do texts
// and tables run on.
enum class PageStart : uint8_t {
    GoesOn,
    Heading,  // with one that may have come to the top of a page by chance
    Other,    // the first page, one on other paper or behind an empty one, a picture as a whole, and each of slides
    Title,    // of a chapter: no other line is as large, and pages begin with such
    Lowered,  // far below where the others do
    Room,     // what it begins with had room on the page before
};
// A page, and the room that it has for text.
struct PageRoom {
    int32_t number = 0;
    bool isTurned = false;       // for reading
    double top = 0, bottom = 0;  // between its head and its foot
    PageStart start = PageStart::GoesOn;
    bool beginsWithHeading = false;  // also where that has come there by chance: no text goes on from the page before
};
struct DocumentBlocks {
    std::vector<DocumentSection> sections = {};
    std::vector<PageRoom> pages = {};
    bool arePagesWhole = false;              // each begins with something new, as slides do
    std::vector<DrawnText> drawnTexts = {};  // in the order of pages and pictures
    std::vector<NoteBlock> footnotes = {};
    bool areNotesCountedByPage = false;  // and not through the document
    std::vector<BlockComment> comments = {};
    bool areEvenOthers = false;             // pages with even numbers have heads of their own
    bool areMarginsFacing = false;          // `start` and `end` of sections change places on those
    int32_t lineNumberStep = 0;             // every so many lines have a number in the margin
    bool areLinesCountedByPage = false;     // and not through the document
    bool areLettersKerned = false;          // "To" is narrower than its letters
    bool areLettersSpaced = false;          // beyond what their font has: another one may need more room
    std::set<std::u16string> fonts = {};    // of all texts
    BlockLook body = {};                    // of most of the text
    double bodyPitch = 0, bodyBelow = 0;    // of its lines: the distance, and what they have below their baselines
    std::vector<BlockLook> headings = {};   // how most headings of each level look
    std::vector<int32_t> flawedPages = {};  // which lack words or have some twice, however plain they are
};
// Tags that don't fit the text are left aside.
DocumentBlocks ArrangeSheets(std::vector<Sheet> sheets, const std::vector<ContentTag>& tags = {});
// Sets a document for word processors. For To Word alone, which sets the text anew: what word processors do by
// themselves is left to them, and what they do otherwise is prevented.
void AdaptToWordProcessors(DocumentBlocks& document);

}  // namespace tavro
