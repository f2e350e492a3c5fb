#pragma once

#include <map>
#include <string>
#include <vector>

#include "app/export/office/office_package.h"
#include "app/export/office/word_package.h"
#include "engine/api/page_blocks.h"

namespace rireriredor::exports {

inline constexpr char kWordNamespaces[] =
    R"(xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" )"
    R"(xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" )"
    R"(xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing" )"
    R"(xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" )"
    R"(xmlns:pic="http://schemas.openxmlformats.org/drawingml/2006/picture" )"
    R"(xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math" )"
    R"(xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office")";

int64_t Twips(double points);

// Grounds are counted like pictures, on the other side of 0.
constexpr int32_t PictureOfGround(int32_t ground) {
    return -1 - ground;
}

// The links of one part, by their addresses.
class WordLinks {
  public:
    std::string IdOf(const std::string& address);
    std::string Relationships() const;  // their elements

  private:
    std::map<std::string, std::string> ids_;
};

inline constexpr char kNoteStyle[] = "FootnoteText";
// A page that is a picture hangs on a line as high as itself. That height is of a style, "Page" and these twips: else
// the next paragraphs that somebody writes would have it, too.
int64_t LineOfPage(const tavro::PictureBlock& page);

struct ParagraphSurroundings {
    double after = 0;          // free room below it
    std::string section = {};  // the properties of one that ends with it
    std::string style = {};
    bool isAlone = false;    // a heading that may end its page
    bool keepsNext = false;  // on its page
};

// A picture of the package.
struct StoredPicture {
    std::string id = {};        // of its relationship; empty for none
    std::u16string words = {};  // that stand in it
    std::string ground = {};    // the id of the same without its texts, if it has any
};

// Writes blocks as the elements of a part. Lists are those of the numbering part, pictures those of the package.
class WordText {
  public:
    using FindPicture = std::function<StoredPicture(const tavro::ShownPicture&)>;
    // `drawings` counts those of all parts.
    WordText(const tavro::DocumentBlocks& document, int64_t& drawings, FindPicture findPicture)
        : document_(document), drawings_(drawings), findPicture_(std::move(findPicture)) {}

    std::string Paragraph(const tavro::ParagraphBlock& block, const ParagraphSurroundings& surroundings = {});
    std::string Table(const tavro::TableBlock& block);
    // The paragraph of a picture; nothing for one that hangs on the next paragraph.
    std::string Picture(const tavro::PictureBlock& block, const ParagraphSurroundings& surroundings = {});
    // The next paragraph gets a picture that stands on the paper itself.
    void HangOnPaper(const tavro::PictureBlock& block);
    // Links lead to what is written next.
    void Mark(int32_t place);
    void Comment(int32_t number);  // hangs on it
    // An empty one for the pictures that wait for the next paragraph, between two tables or at the end of a section.
    std::string Anchor(const ParagraphSurroundings& surroundings = {});
    bool HasHanging() const { return !hanging_.empty(); }
    // What makes a page or a column begin at a block, in a paragraph of its own before it with that room below it.
    static std::string BreakBefore(const tavro::BlockBase& block, double after);

    WordLinks links;

  private:
    tavro::BlockLook StyleOf(const tavro::ParagraphBlock& block, const ParagraphSurroundings& surroundings) const;
    // Counts the frame of the next paragraph, 0 for none. Returns how much of the room above that paragraph the lines
    // of both frames take, its own and that of the one before.
    double BeginFrame(int32_t frame);
    std::string PropertiesXml(const tavro::ParagraphBlock& block, const ParagraphSurroundings& surroundings,
                              bool startsPage, double before) const;
    // Of its paragraph, whose first line may be a high one.
    std::string Beginning(const tavro::BlockBase& block, const std::string& properties, bool isHigh = false);
    std::string Runs(const std::vector<tavro::BlockPiece>& pieces);
    std::string Run(const tavro::BlockPiece& piece);
    std::string LookXml(const tavro::BlockLook& look, bool readsLeft) const;
    std::string EmptyCell(double height) const;

    void HangBehind(const tavro::BlockGround& ground, double above);
    std::string WatermarkXml(const tavro::BlockGround& ground);
    std::string FrameXml(const tavro::BlockGround& ground);
    WordPicture Drawn(const tavro::ShownPicture& block, const StoredPicture& picture, bool isWholePage = false);
    void AddTexts(const tavro::ShownPicture& block, WordPicture& drawn);

    const tavro::DocumentBlocks& document_;
    tavro::BlockLook style_ = document_.body;  // that the paragraph has by itself
    int64_t& drawings_;
    const FindPicture findPicture_;
    int32_t frame_ = 0;        // of the last paragraph
    int32_t roomInFrame_ = 1;  // above and below its text: 1 and 2 points in turn, or neighbours would share a border
    std::string hanging_;      // pictures, on the next paragraph
    std::string marks_;        // bookmarks, for the next paragraph
    std::string comments_;     // on it
    bool startsPage_ = false;  // the next paragraph, as what hangs on it does
};

// What of a look differs from the one it is based on.
std::string LookXml(const tavro::BlockLook& look, const tavro::BlockLook& base, bool readsLeft = false);
tavro::BlockLook LookOfNotes(const tavro::DocumentBlocks& document);
std::string FontXml(const std::u16string& font);
std::string StretchXml(double stretch);
std::string ColorXml(int64_t color);  // "FF8000" for 0x0080FF, "auto" for none

}  // namespace rireriredor::exports
