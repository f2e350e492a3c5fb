/*
 * Turns the blocks of a document into the XML that Word reads as the body of its text. Paragraph,
 * Table and Picture each return finished XML, while HangBehind, HangOnPaper, Mark and Comment only
 * store theirs until a later paragraph carries it. The order of calls therefore decides where a
 * mark, a comment or a floating picture ends up. Looks are written as differences from the style
 * of the paragraph at hand, which Paragraph sets before anything else. Addresses of links are
 * gathered on the way, so their relationships are complete only after the text has been written.
 */
#include "app/export/word/word_text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <utility>

#include "app/export/office/word_package.h"
#include "app/export/word/word_formula.h"
#include "platform/base/numbers.h"
#include "platform/base/package_parts.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text.h"
#include "platform/base/text_direction.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

using tavro::BlockLook;
using tavro::BlockPiece;
using tavro::ParagraphBlock;
using Align = ParagraphBlock::Align;

// A whole run, since it is put straight into a paragraph. TextXml writes the same break without a
// run, because its result stands inside one.
constexpr char kColumnBreak[] = R"(<w:r><w:br w:type="column"/></w:r>)";

// Zero gives no attribute at all, so the value of the style or the numbering stays in force.
// PropertiesXml has to write a zero itself where that would be wrong.
std::string Attribute(const char* name, int64_t value) {
    return value == 0 ? "" : FillXml(R"( w:{0}="{1}")", {name, value});
}

// Alignment at the start gives a null pointer, and the callers then write no element for it. Test
// the result before it is used as text.
const char* AlignName(Align align) {
    switch (align) {
        case Align::End:
            return "right";
        case Align::Center:
            return "center";
        case Align::Justify:
            return "both";
        default:
            return nullptr;
    }
}

// Text, tabs and line ends as a run has them.
std::string TextXml(std::u16string_view text) {
    std::string xml;
    while (!text.empty()) {
        // Without a separator find_first_of gives npos, which becomes the length here, so the rest
        // of the text is taken in one go. For "a", a tab and "b" the loop writes a text, a tab and
        // a text.
        const size_t end = std::min(text.find_first_of(u"\t\n\v"), text.size());
        if (end > 0) xml += FillXml(R"(<w:t xml:space="preserve">{0}</w:t>)", {base::XmlEscape(text.substr(0, end))});
        if (end < text.size())
            xml += text[end] == u'\t' ? "<w:tab/>" : text[end] == u'\n' ? "<w:br/>" : R"(<w:br w:type="column"/>)";
        // Skips the separator as well. After the last stretch end + 1 would lie behind the text,
        // and remove_prefix must not be given more than there is.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return xml;
}

bool IsRightToLeft(char16_t unit) {
    const std::u16string_view text(&unit, 1);
    return base::MayRunRightToLeft(text) && base::RunsRightToLeft(text);
}

// Stretches of one direction: Word wants to be told.
std::vector<std::pair<std::u16string_view, bool>> PartsByDirection(std::u16string_view text) {
    // Most of the work is spared for a text that can't hold such letters: it comes back as one
    // part.
    if (!base::MayRunRightToLeft(text)) return {{text, false}};
    std::vector<std::pair<std::u16string_view, bool>> parts;
    size_t start = 0;
    bool readsLeft = false, isKnown = false;
    for (size_t i = 0; i < text.size(); ++i) {
        // Signs, spaces and the digits 0 to 9 don't decide a direction. They stay in the stretch
        // that is open, so in "abc 12 " with Hebrew after it the first part is "abc 12 " and the
        // cut falls before the first Hebrew letter.
        if (!base::IsLetterOrDigit(text[i]) || (text[i] >= u'0' && text[i] <= u'9')) continue;
        const bool own = IsRightToLeft(text[i]);
        // Before the first letter nothing is known, so what stands in front of it joins its
        // stretch and is not cut off.
        if (isKnown && own != readsLeft) {
            parts.emplace_back(text.substr(start, i - start), readsLeft);
            start = i;
        }
        readsLeft = own;
        isKnown = true;
    }
    parts.emplace_back(text.substr(start), readsLeft);
    return parts;
}

// People choose halves of a point, which pages hold but roughly.
double RoundRoom(double room) {
    constexpr double kRough = 0.15;
    // Room of 12.4 is 0.1 away from 12.5 and becomes that. 12.3 is 0.2 away, which is too far, and
    // stays 12.3 as a tenth of a point.
    const double half = std::round(room * 2) / 2;
    return std::abs(half - room) < kRough ? half : std::round(room * 10) / 10;
}

// Word writes an item's mark in the look of the paragraph's end.
BlockLook LookOfMark(const ParagraphBlock& item) {
    // Needs at least one piece. PropertiesXml asks for the look only after it has tested that.
    const BlockLook& first = item.pieces.front().look;
    // One bold word at the beginning must not make the mark bold: all the pieces have to be. Font,
    // size and color come from the first piece alone.
    const auto areAll = [&](bool BlockLook::*is) {
        return std::ranges::all_of(item.pieces, [&](const BlockPiece& piece) { return piece.look.*is; });
    };
    return {.font = first.font,
            .size = first.size,
            .spacing = first.spacing,
            .stretch = first.stretch,
            .color = first.color,
            .isBold = areAll(&BlockLook::isBold),
            .isItalic = areAll(&BlockLook::isItalic)};
}

// Whether Word counts an item, or its mark is text.
bool IsCounted(const ParagraphBlock& block) {
    // An item that is not counted gets its mark and a tab as text in Paragraph. The same test has
    // to decide in both places, or an item would have two marks or none.
    return block.kind == ParagraphBlock::Kind::Item && block.list > 0;
}

// Words may be wider in another font. Text doesn't run around notes: some programs hide what they leave no room.
std::string PlaceInMargin(const ParagraphBlock& block) {
    constexpr double kWider = 0.15, kEdge = 0.05;  // 0 would be no place
    const tavro::MarginPlace& place = *block.margin;
    const bool hasGround = place.isOnColor || block.color >= 0 || block.frame > 0;
    // A note with a ground or a frame keeps its width, as the wider area would be seen. Others get
    // 15 percent more: one that starts at 40 and is 100 wide reaches to 155, or begins at 25 and
    // ends at 140 if it is at the end.
    const double more = hasGround ? 0 : kWider * place.width;
    const double start = std::max(place.start - (place.isAtEnd ? more : 0), kEdge);
    const double end = place.start + place.width + (place.isAtEnd ? 0 : more);
    return FillXml(
        R"(<w:framePr w:w="{0}" w:wrap="through" w:vAnchor="{3}" w:hAnchor="page" w:x="{1}" w:y="{2}"/>)",
        {Twips(std::max(end - start, kEdge)), Twips(start), Twips(place.offset), place.isOnPaper ? "page" : "text"});
}

// A frame, or the lines above and below a text. `roomInFrame` is that above and below the text in it.
std::string BordersXml(const ParagraphBlock& block, int32_t roomInFrame) {
    std::string xml;
    if (block.frame > 0) {
        // Thickness is given in eighths of a point and follows the room inside, so frames with
        // different room also differ in their lines. Left and right keep a fixed distance of 4.
        for (const char* side : {"top", "left", "bottom", "right"})
            xml += FillXml(R"(<w:{0} w:val="single" w:sz="{2}" w:space="{1}" w:color="{3}"/>)",
                           {side, side[0] == 'l' || side[0] == 'r' ? 4 : roomInFrame, 3 + roomInFrame,
                            ColorXml(block.frameColor)});
    } else {
        // An absent line writes nothing. Thickness is turned into eighths of a point, so 0.5
        // becomes 4, and both values are brought into the range first.
        const auto addLine = [&](const char* side, const std::optional<tavro::DrawnLine>& drawn) {
            constexpr double kFarthest = 31, kThinnest = 0.25, kThickest = 12;  // that Word takes
            if (drawn)
                xml += FillXml(
                    R"(<w:{0} w:val="single" w:sz="{2}" w:space="{1}" w:color="{3}"/>)",
                    {side, std::llround(std::min(drawn->distance, kFarthest)),
                     std::llround(8 * std::clamp(drawn->thickness, kThinnest, kThickest)), ColorXml(drawn->color)});
        };
        addLine("top", block.lineAbove);
        addLine("bottom", block.lineBelow);
    }
    return xml.empty() ? xml : "<w:pBdr>" + xml + "</w:pBdr>";
}

std::string TabsXml(const std::vector<tavro::TabStop>& tabs) {
    std::string xml;
    for (const tavro::TabStop& tab : tabs) {
        // Dots win if a stop has both. The leader already begins with a space, so that an empty
        // one leaves no gap in the element.
        const char* const leader = tab.hasDots ? R"( w:leader="dot")" : tab.hasLine ? R"( w:leader="underscore")" : "";
        xml += FillXml(R"(<w:tab w:val="{0}"{1} w:pos="{2}"/>)",
                       {tab.isRight ? "right" : "left", leader, Twips(tab.position)});
    }
    return xml.empty() ? xml : "<w:tabs>" + xml + "</w:tabs>";
}

}  // namespace

// Twentieths of a point: 12.5 becomes 250. The limit is applied before rounding, so a huge value
// can't overflow the integer.
int64_t Twips(double points) {
    constexpr double kMost = 31680;  // what Word takes
    return std::llround(std::clamp(points * 20, -kMost, kMost));
}

// The height of a page's single line: the page without its edge above and below and without one
// more point, by which it would otherwise be too high. Picture puts the number into the name of
// the style for a whole page and writes no line height itself, so that style has to bring it.
int64_t LineOfPage(const tavro::PictureBlock& page) {
    constexpr double kHair = 1;
    return Twips(page.height - 2 * tavro::kEdgeOfPicturePage - kHair);
}

// The target of a relationship is a URI, and many links are none.
std::string UriOf(const std::string& address) {
    constexpr std::string_view kAllowed = "-._~:/?#[]@!$&'()*+,;=%";
    // Gives false behind the end of the address, so a percent sign among the last two characters
    // can be tested without reading too far.
    const auto isDigit = [&](size_t i) {
        return i < address.size() && std::string_view("0123456789abcdefABCDEF").find(address[i]) != std::string::npos;
    };
    std::string uri;
    for (size_t i = 0; i < address.size(); ++i) {
        const char c = address[i];
        const bool isPlain = (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
                             kAllowed.find(c) != std::string_view::npos;
        // A percent sign stays only in front of two hexadecimal digits, so an address that is
        // already encoded isn't encoded twice. "a%20b" stays as it is, while "50% off" becomes
        // "50%25%20off".
        if (isPlain && (c != '%' || (isDigit(i + 1) && isDigit(i + 2)))) {
            uri += c;
        } else {
            constexpr char kDigits[] = "0123456789ABCDEF";
            // Works on bytes, so a letter of two bytes in UTF-8 becomes two groups. The cast is
            // needed where char has a sign: the shift would give a negative index.
            uri += {'%', kDigits[static_cast<uint8_t>(c) >> 4], kDigits[c & 15]};
        }
    }
    return uri;
}

// An address that is known keeps its id, so many links to one page share a relationship. The
// number is counted before the entry is added: the first one is "rIdLink1". Entries must not be
// removed, or a number could come twice.
std::string WordLinks::IdOf(const std::string& address) {
    return ids_.try_emplace(address, "rIdLink" + base::FormatInt(std::ssize(ids_) + 1)).first->second;
}

std::string WordLinks::Relationships() const {
    std::string xml;
    for (const auto& [address, id] : ids_) {
        // UriOf leaves signs such as the ampersand alone, which are allowed in a URI but not in an
        // attribute, so escaping has to come after it.
        xml += FillXml(R"(<Relationship Id="{0}" Type="{1}/hyperlink" Target="{2}" TargetMode="External"/>)",
                       {id, kRelationshipsNamespace, base::XmlEscape(base::DecodeUtf8(UriOf(address)))});
    }
    return xml;
}

std::string ColorXml(int64_t color) {
    // Negative values stand for no color of its own, which Word writes as "auto".
    if (color < 0) return "auto";
    constexpr char kDigits[] = "0123456789ABCDEF";
    std::string text;
    // Red is in the lowest byte and is written first, each byte with its high digit ahead:
    // 0x332211 becomes "112233".
    for (const int shift : {4, 0, 12, 8, 20, 16}) text += kDigits[color >> shift & 15];
    return text;
}

// Desktops without an East Asian font set its digits and Latin letters in much wider ones, and numbers would break.
static std::u16string LatinFontFor(const std::u16string& font) {
    constexpr std::u16string_view kWithSerifs[] = {u"Mincho", u"MingLiU", u"SimSun", u"FangSong", u"KaiTi", u"Batang"};
    constexpr std::u16string_view kPlain[] = {u"MS Gothic", u"MS PGothic", u"Yu Gothic", u"Malgun Gothic",
                                              u"Meiryo",    u"SimHei",     u"YaHei",     u"JhengHei",
                                              u"Gulim",     u"Dotum",      u"DengXian"};
    // Looks for a part of the name, so variants such as "MS Mincho" and "MS PMincho" are both
    // found by one entry.
    const auto isIn = [&](std::u16string_view part) { return font.find(part) != font.npos; };
    const bool hasSerifs = std::ranges::any_of(kWithSerifs, isIn);
    if (!hasSerifs && !std::ranges::any_of(kPlain, isIn)) return font;
    // Read once and kept for as long as the program runs, so a font installed later is not
    // noticed. The search below needs the list in ascending order.
    static const std::vector<std::string> installed = base::ListTextFamilies();
    if (std::ranges::binary_search(installed, base::EncodeUtf8(font))) return font;
    return hasSerifs ? u"Times New Roman" : u"Calibri";
}

std::string FontXml(const std::u16string& font) {
    // The name for Latin letters may be replaced, while those for East Asian and complex scripts
    // keep the font of the document.
    const std::u16string latin = LatinFontFor(font);
    // Quotation marks and signs stay as wide as the ideographs beside them.
    const std::string hint = latin != font ? R"( w:hint="eastAsia")" : "";
    return FillXml(R"(<w:rFonts{2} w:ascii="{1}" w:hAnsi="{1}" w:eastAsia="{0}" w:cs="{0}"/>)",
                   {base::XmlEscape(font), base::XmlEscape(latin), hint});
}

std::string StretchXml(double stretch) {
    // Word takes whole percents from 1 to 600: a stretch of 0.95 becomes 95.
    return FillXml(R"(<w:w w:val="{0}"/>)", {std::clamp<int64_t>(std::llround(100 * stretch), 1, 600)});
}

// Writes only how a look differs from its base, and nothing at all if it doesn't. The elements
// stand in the order that the format's schema asks for, so a new one has to be put in its place
// and not at the end.
std::string LookXml(const BlockLook& look, const BlockLook& base, bool readsLeft) {
    std::string xml;
    const auto toggle = [&](bool BlockLook::*is, const char* name) {
        // Bold text in a bold style needs no element, but plain text there has to switch it off
        // with a 0.
        if (look.*is != base.*is) xml += FillXml(look.*is ? "<w:{0}/>" : R"(<w:{0} w:val="0"/>)", {name});
    };
    if (look.font != base.font && !look.font.empty()) xml += FontXml(look.font);
    toggle(&BlockLook::isBold, "b");
    // Word keeps a separate switch for complex scripts such as Arabic and Hebrew. Without it their
    // letters would not become bold.
    toggle(&BlockLook::isBold, "bCs");
    toggle(&BlockLook::isItalic, "i");
    toggle(&BlockLook::isItalic, "iCs");
    // Strokes, shadows, underlines, highlights and raised or lowered letters are not compared with
    // the base, so a style that had one couldn't be switched off here.
    if (look.isStruck) xml += "<w:strike/>";
    if (look.isShadowed) xml += "<w:shadow/>";
    if (look.color != base.color) xml += FillXml(R"(<w:color w:val="{0}"/>)", {ColorXml(look.color)});
    if (look.spacing != base.spacing) xml += FillXml(R"(<w:spacing w:val="{0}"/>)", {Twips(look.spacing)});
    if (look.stretch != base.stretch) xml += StretchXml(look.stretch);
    // Shifts and sizes are counted in halves of a point: letters of 10.5 are written as 21. A size
    // never falls below 2, which is one point.
    if (look.shift != base.shift) xml += FillXml(R"(<w:position w:val="{0}"/>)", {std::llround(2 * look.shift)});
    if (look.size != base.size)
        xml +=
            FillXml(R"(<w:sz w:val="{0}"/><w:szCs w:val="{0}"/>)", {std::max<int64_t>(std::llround(2 * look.size), 2)});
    if (look.isUnderlined) xml += R"(<w:u w:val="single"/>)";
    if (look.highlight >= 0)
        xml += FillXml(R"(<w:shd w:val="clear" w:color="auto" w:fill="{0}"/>)", {ColorXml(look.highlight)});
    if (look.isRaised) xml += R"(<w:vertAlign w:val="superscript"/>)";
    if (look.isLowered) xml += R"(<w:vertAlign w:val="subscript"/>)";
    if (readsLeft) xml += "<w:rtl/>";
    return xml.empty() ? xml : "<w:rPr>" + xml + "</w:rPr>";
}

// The look of the body, but in the size of the first note that has text. Without such a note it is
// the body's look unchanged. Each note must have at least one paragraph.
BlockLook LookOfNotes(const tavro::DocumentBlocks& document) {
    BlockLook look = document.body;
    for (const tavro::NoteBlock& note : document.footnotes) {
        if (note.text[0].pieces.empty()) continue;
        look.size = note.text[0].pieces[0].look.size;
        break;
    }
    return look;
}

std::string WordText::LookXml(const BlockLook& look, bool readsLeft) const {
    // Compares with the style of the paragraph being written, so it gives the right result only
    // after Paragraph has set style_.
    return exports::LookXml(look, style_, readsLeft);
}

std::string WordText::Run(const BlockPiece& piece) {
    // A piece is one thing only, and the first test that fits decides: note, formula, picture,
    // field, then text. Notes are counted from 1, with 0 for none, hence the index less one.
    if (piece.footnote > 0) {
        const std::u16string& mark = document_.footnotes[static_cast<size_t>(piece.footnote) - 1].mark;
        std::string signs;  // LibreOffice writes a text of several signs a second time
        for (const char16_t sign : mark) signs += TextXml({&sign, 1});
        return FillXml(
            R"(<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr><w:footnoteReference{1} w:id="{0}"/>{2}</w:r>)",
            {piece.footnote, mark.empty() ? "" : R"( w:customMarkFollows="1")", signs});
    }
    if (piece.picture.formula) return FormulaXml(*piece.picture.formula, piece.look.size, piece.look.highlight);
    if (piece.picture.page > 0) {
        // A picture that isn't found leaves no run behind, and the text around it goes on.
        const StoredPicture stored = findPicture_(piece.picture);
        return stored.id.empty() ? "" : PictureRun(Drawn(piece.picture, stored), piece.picture.below);
    }
    if (piece.field != BlockPiece::Field::None) {
        // Both lists are indexed by the values of their enumerations. A value added there needs
        // its entry here at the same place. Page numbers in small roman digits give the
        // instruction " PAGE \* roman ".
        constexpr const char* kFields[] = {"", "PAGE", "NUMPAGES", "SECTIONPAGES"};
        constexpr const char* kFormats[] = {"", "\\* roman ", "\\* ROMAN "};
        // The text of the piece goes in as the field's result, which is shown until a program
        // counts anew.
        return FillXml(R"(<w:fldSimple w:instr=" {0} {1}"><w:r>{2}{3}</w:r></w:fldSimple>)",
                       {kFields[static_cast<size_t>(piece.field)], kFormats[static_cast<size_t>(piece.format)],
                        LookXml(piece.look, false), TextXml(piece.text)});
    }
    std::string xml;
    // Each stretch of one direction becomes a run, as the direction is a property of runs. An
    // empty text gives none.
    for (const auto& [text, readsLeft] : PartsByDirection(piece.text)) {
        if (!text.empty()) xml += "<w:r>" + LookXml(piece.look, readsLeft) + TextXml(text) + "</w:r>";
    }
    return xml;
}

// Neighbors that lead to the same target go into one link, so that a link with a bold word in it
// isn't broken into three.
std::string WordText::Runs(const std::vector<BlockPiece>& pieces) {
    std::string xml;
    for (size_t i = 0; i < pieces.size();) {
        const std::string& link = pieces[i].look.link;
        const int32_t place = pieces[i].look.linkedPlace;
        std::string runs;
        const size_t first = i;
        // The first piece matches itself, so each round takes at least one and the outer loop
        // comes to its end. The target is held as a reference to the first piece, which stays
        // valid while i moves on.
        while (i < pieces.size() && pieces[i].look.link == link && pieces[i].look.linkedPlace == place)
            runs += Run(pieces[i++]);
        // A group that begins with a note is written without a link around it. Where a piece has
        // both an address and a place in the document, the address wins.
        if ((link.empty() && place == 0) || pieces[first].footnote) {
            xml += runs;
        } else if (link.empty()) {
            xml += FillXml(R"(<w:hyperlink w:anchor="_Place{0}">{1}</w:hyperlink>)", {place, runs});
        } else {
            xml += FillXml(R"(<w:hyperlink r:id="{0}">{1}</w:hyperlink>)", {links.IdOf(link), runs});
        }
    }
    return xml;
}

std::string WordText::Paragraph(const ParagraphBlock& block, const ParagraphSurroundings& surroundings) {
    // What has waited for this paragraph, and what it leaves to the next one. All that follows only writes.
    style_ = StyleOf(block, surroundings);
    // The stored break is taken on the left of the "or", so it is cleared even if the block has
    // one of its own. The other way round it would stay and give the next paragraph a break, too.
    const bool startsPage = std::exchange(startsPage_, false) || block.startsPage;
    // Also sets the room in the frame that PropertiesXml reads for the borders, so it must be
    // called before that and just once for each paragraph.
    const double before = block.before - BeginFrame(block.frame);
    // The line of its own frame takes some of the room above a text, too.
    const double above = block.frame > 0 ? block.before : std::max(before, 0.0);
    // Adds to what hangs already, and so has to be done before that is taken. In a margin note it
    // stays stored and goes to the next paragraph that can carry it.
    for (const tavro::BlockGround& ground : block.grounds) HangBehind(ground, above);
    // In the frame of a note what hangs there would be cut off.
    const std::string hanging = block.margin ? "" : std::exchange(hanging_, {});

    // Takes the stored marks and comments, too, which so stand in front of the text.
    std::string xml = Beginning(block, PropertiesXml(block, surroundings, startsPage, before));
    if (block.kind == ParagraphBlock::Kind::Item && !IsCounted(block) && !block.pieces.empty()) {
        // The mark copies the look of the first piece and may have a color of its own. Without
        // pieces there is no look to copy, and no mark is written.
        BlockLook look = block.pieces[0].look;
        if (block.markColor >= 0) look.color = static_cast<uint32_t>(block.markColor);
        xml += Run({block.mark + u"\t", look});
    }
    xml += hanging;
    // An equation that stands alone is written larger than one in a text.
    if (block.pieces.size() == 1 && block.pieces[0].picture.formula) {
        // Equations know no justified text, so that and the plain start both become "left".
        const char* const align = AlignName(block.align);
        return xml +
               FillXml(R"(<m:oMathPara><m:oMathParaPr><m:jc m:val="{0}"/></m:oMathParaPr>{1}</m:oMathPara></w:p>)",
                       {align && block.align != Align::Justify ? align : "left", Run(block.pieces[0])});
    }
    return xml + Runs(block.pieces) + "</w:p>";
}

BlockLook WordText::StyleOf(const ParagraphBlock& block, const ParagraphSurroundings& surroundings) const {
    // Levels count from 1. One for which the document has no look falls through to the look of the
    // body. The result has to be what the named style really says, as LookXml leaves out whatever
    // equals it.
    if (block.kind == ParagraphBlock::Kind::Heading && block.level <= std::ssize(document_.headings))
        return document_.headings[static_cast<size_t>(block.level) - 1];
    return surroundings.style == kNoteStyle ? LookOfNotes(document_) : document_.body;
}

double WordText::BeginFrame(int32_t frame) {
    const int32_t last = std::exchange(frame_, frame);
    // Paragraphs with the same number share one box, without lines between them.
    if (last == frame) return 0;
    // The room in the frame and the thickness of its line, which BordersXml writes as eighths of a
    // point. Room of 0 makes 0.375 points, room of 3 makes 3.75.
    const auto height = [&] { return static_cast<double>(roomInFrame_) + (3.0 + roomInFrame_) / 8; };
    double lines = last > 0 ? height() : 0;
    if (frame > 0) {
        // Swaps between two values that add up to 3. Word joins neighbors with equal borders into
        // one box, so two frames that touch have to differ. The height of the old frame was taken
        // above, before the change: going from room 0 to room 3 costs 4.125 points.
        roomInFrame_ = 3 - roomInFrame_;
        lines += height();
    }
    return lines;
}

// Word asks for these elements in this order.
std::string WordText::PropertiesXml(const ParagraphBlock& block, const ParagraphSurroundings& surroundings,
                                    bool startsPage, double before) const {
    const bool isHeading = block.kind == ParagraphBlock::Kind::Heading, isCounted = IsCounted(block);
    std::string xml;
    if (isHeading) {
        // Headings get the style of their level, and the style from the surroundings is not used
        // for them.
        xml += FillXml(R"(<w:pStyle w:val="Heading{0}"/>)", {block.level});
        // Headings stay with what follows, and would pull the lines of a title page after them. Those that have ended a
        // page may do so again.
        if (surroundings.isAlone || block.endsPage) xml += R"(<w:keepNext w:val="0"/>)";
    } else {
        if (!surroundings.style.empty()) xml += FillXml(R"(<w:pStyle w:val="{0}"/>)", {surroundings.style});
        if (surroundings.keepsNext || block.keepsNext) xml += "<w:keepNext/>";
    }
    if (startsPage) xml += "<w:pageBreakBefore/>";
    if (block.margin) xml += PlaceInMargin(block);
    // Word would otherwise move a line to keep it from standing alone on a page, and the pages
    // would break elsewhere than they did.
    if (block.hasLoneLine) xml += R"(<w:widowControl w:val="0"/>)";
    if (isCounted)
        xml += FillXml(R"(<w:numPr><w:ilvl w:val="{0}"/><w:numId w:val="{1}"/></w:numPr>)", {block.level, block.list});
    if (block.isNotCounted) xml += "<w:suppressLineNumbers/>";
    xml += BordersXml(block, roomInFrame_);
    if (block.color >= 0)
        xml += FillXml(R"(<w:shd w:val="clear" w:color="auto" w:fill="{0}"/>)", {ColorXml(block.color)});
    xml += TabsXml(block.tabs);
    if (block.readsLeft) xml += "<w:bidi/>";
    // A block without a pitch takes that of the body, so a line height is written in any case.
    const double pitch = block.pitch > 0 ? block.pitch : document_.bodyPitch;
    // The lines of a frame may need more than the room above, which makes it negative, and then it
    // counts as none. With "atLeast" a line still grows for something high in it, with "exact" it
    // doesn't.
    xml += FillXml(R"(<w:spacing w:before="{0}" w:after="{1}" w:line="{2}" w:lineRule="{3}"/>)",
                   {Twips(RoundRoom(std::max(before, 0.0))), Twips(RoundRoom(surroundings.after)), Twips(pitch),
                    block.isPitchExact ? "exact" : "atLeast"});
    // Word has no negative first line: an indent of -18 is written as hanging by 360.
    const std::string indent =
        Attribute("left", Twips(block.start)) + Attribute("right", Twips(block.end)) +
        (block.indent < 0 ? Attribute("hanging", Twips(-block.indent)) : Attribute("firstLine", Twips(block.indent)));
    // A list's level brings an indent of its own, which applies where the paragraph names none. A
    // counted item at 0 therefore has to say so, although Attribute leaves zeros out.
    if (!indent.empty() || isCounted)
        xml += std::string("<w:ind") + (isCounted && block.start == 0 ? " w:left=\"0\"" : "") + indent + "/>";
    if (const char* align = AlignName(block.align)) xml += FillXml(R"(<w:jc w:val="{0}"/>)", {align});
    // These are the properties of the paragraph's end, which have to follow the alignment and
    // precede the section.
    if (isCounted && !block.pieces.empty()) xml += LookXml(LookOfMark(block), false);
    return xml + surroundings.section;
}

std::string WordText::Anchor(const ParagraphSurroundings& surroundings) {
    // A paragraph one point high with letters of one point, so it takes hardly any room. It
    // carries a stored page break and whatever hangs, but leaves marks and comments to the next
    // real paragraph or picture.
    return FillXml(
        R"(<w:p><w:pPr>{4}{0}<w:suppressLineNumbers/><w:spacing w:before="0" w:after="{1}" w:line="20" w:lineRule="exact"/>)"
        R"(<w:rPr><w:sz w:val="2"/></w:rPr>{2}</w:pPr>{3}</w:p>)",
        {std::exchange(startsPage_, false) ? "<w:pageBreakBefore/>" : "", Twips(surroundings.after),
         surroundings.section, std::exchange(hanging_, {}), surroundings.keepsNext ? "<w:keepNext/>" : ""});
}

std::string WordText::BreakBefore(const tavro::BlockBase& block, double after) {
    // Blocks that break nothing get an empty string, so callers can add the result without a test.
    if (!block.startsPage && !block.startsColumn) return {};
    return FillXml(
        R"(<w:p><w:pPr>{0}<w:suppressLineNumbers/><w:spacing w:before="0" w:after="{1}" w:line="20" w:lineRule="exact"/>)"
        R"(<w:rPr><w:sz w:val="2"/></w:rPr></w:pPr>{2}</w:p>)",
        {block.startsPage ? "<w:pageBreakBefore/>" : "", Twips(after), block.startsColumn ? kColumnBreak : ""});
}

// Some programs forget the break of a column that a comment follows in its paragraph, and the look of a text whose
// break stands behind one. A break in a high line would need its room in the column before.
std::string WordText::Beginning(const tavro::BlockBase& block, const std::string& properties, bool isHigh) {
    // Only a column's break can move to a paragraph of its own. Otherwise it stands in front of
    // the marks and comments, which then lie in the new column. Both stores are emptied, so
    // nothing is written twice.
    const bool isBroken = block.startsColumn && (isHigh || !comments_.empty());
    return (isBroken ? BreakBefore(block, 0) : "") + "<w:p><w:pPr>" + properties + "</w:pPr>" +
           (block.startsColumn && !isBroken ? kColumnBreak : "") + std::exchange(marks_, {}) +
           std::exchange(comments_, {});
}

namespace {

// How far a paragraph keeps away from the side that it stands at, or from both.
double SideOf(const ParagraphBlock& paragraph) {
    // A centered text needs its two sides. Justified text counts like text at the start.
    return paragraph.align == Align::Center ? paragraph.start + paragraph.end
           : paragraph.align == Align::End  ? paragraph.end
                                            : paragraph.start;
}

// Words would be divided anywhere in a column that is narrower than they are, as with another font. It gets the room
// from the others.
std::vector<double> WidthsFor(const tavro::TableBlock& block) {
    const double sides = 2 * block.sidePadding;
    // No column may get narrower than its padding, even if all its cells are empty.
    std::vector<double> least(block.widths.size(), sides), widths = block.widths;
    for (const tavro::TableRowBlock& row : block.rows) {
        for (const tavro::TableCellBlock& cell : row.cells) {
            const auto first = static_cast<size_t>(cell.column), end = first + static_cast<size_t>(cell.columns);
            // Cells that reach beyond the grid or span nothing have no last column to measure, and
            // the indices below would leave the list.
            if (end > widths.size() || end == first) continue;
            // Of several columns the last one has to make room.
            const double others =
                std::accumulate(widths.begin() + cell.column, widths.begin() + cell.column + cell.columns - 1, 0.0);
            // What the widest word needs, less what the other columns of the cell already give.
            for (const ParagraphBlock& paragraph : cell.paragraphs)
                least[end - 1] = std::max(least[end - 1], SideOf(paragraph) + paragraph.widestWord + sides - others);
            // An inner table needs its indent, all its columns and the padding. The sum starts
            // with the padding for that.
            for (const tavro::InnerTable& inner : cell.tables) {
                const std::vector<double>& own = inner.block->widths;
                least[end - 1] = std::max(least[end - 1],
                                          inner.block->start + std::accumulate(own.begin(), own.end(), sides) - others);
            }
        }
    }
    double missing = 0, free = 0, all = 0;
    for (size_t i = 0; i < widths.size(); ++i) {
        missing += std::max(least[i] - widths[i], 0.0);
        free += std::max(widths[i] - least[i], 0.0);
        all += widths[i];
    }
    // The usual case. It also keeps the division by what is missing away from zero.
    if (missing == 0) return widths;
    // By so much the table may become wider: before lines of the others break elsewhere, and where these have no room
    // to give.
    constexpr double kLeastGrowth = 0.01, kMostGrowth = 0.05;
    // The first hundredth is won by growth, the rest is taken from the others as far as they can
    // give. Columns of 100 and 300 that need 120 and 200 lack 20: 16 are taken, and they become
    // 120 and 284.
    const double taken = std::clamp(missing - kLeastGrowth * all, 0.0, free);
    // If the others can't give enough, the table grows by 5 percent and each narrow column gets
    // the same share. Columns of 100 and 300 that need 150 and 290 lack 50: 10 taken and 20 of
    // growth cover 0.6 of it, which makes 130 and 290.
    const double share = std::min((taken + kMostGrowth * all) / missing, 1.0);
    for (size_t i = 0; i < widths.size(); ++i) {
        const double more = least[i] - widths[i];
        // Each gives in proportion to its free room, and not more than that in sum, so none falls
        // below what it needs.
        widths[i] += more > 0 ? share * more : free > 0 ? more * taken / free : 0;
    }
    return widths;
}

std::string LineXml(const char* side, bool isThere, int64_t color) {
    // "nil" says that there is no line.
    if (!isThere) return FillXml(R"(<w:{0} w:val="nil"/>)", {side});
    return FillXml(R"(<w:{0} w:val="single" w:sz="4" w:space="0" w:color="{1}"/>)", {side, ColorXml(color)});
}

// Has to follow LineXml, whose size of 4 is in eighths of a point.
constexpr double kCellLine = 0.5;  // how thick LineXml draws

// A line of text that fills its row makes that grow by the lines around it, and many rows their table by some rows.
ParagraphBlock FitInto(double room, const ParagraphBlock& paragraph) {
    constexpr double kLeast = 1;  // of the size of letters
    ParagraphBlock fit = paragraph;
    // Letters must be smaller than the room, and pictures or formulas rule the change out, as an
    // exact line would cut them off.
    const bool isText = std::ranges::all_of(
        fit.pieces, [&](const tavro::BlockPiece& piece) { return piece.IsText() && room > kLeast * piece.look.size; });
    // Only a line that is too high by at most one point is pressed into the room. With a pitch of
    // 12, room of 11.5 gives an exact line of 11.5, but room of 10.9 leaves it alone. Endless room
    // leaves all as it is, and so does a paragraph without pieces, for which the test above is
    // true.
    if (room > fit.pitch || fit.pitch - room > 2 * kCellLine || !isText || fit.pieces.empty()) return fit;
    fit.pitch = room;
    fit.isPitchExact = true;
    return fit;
}

// Lines that all cells of a table have: these are the table's, and rows that are added have them, too.
struct TableLines {
    tavro::TableCellBlock::Lines around;
    bool isLevel = false, isUpright = false;  // between the cells
};
std::optional<TableLines> CommonLinesOf(const tavro::TableBlock& block) {
    struct Common {
        bool isDrawn = false, isOpen = false;
        // Notes both answers apart, so IsOne can tell a mixture from lines that are all there or
        // all absent. A side that no cell has met counts as absent.
        void Add(bool isThere) { (isThere ? isDrawn : isOpen) = true; }
        bool IsOne() const { return !isDrawn || !isOpen; }
    } above, below, before, behind, level, upright;
    // Each line of a cell is the table's edge or lies between cells, and spans decide which: a
    // cell that starts in the second of three rows and takes two has its lower line at the table's
    // edge.
    for (size_t i = 0; i < block.rows.size(); ++i) {
        for (const tavro::TableCellBlock& cell : block.rows[i].cells) {
            (i == 0 ? above : level).Add(cell.lines.above);
            (i + static_cast<size_t>(cell.rows) >= block.rows.size() ? below : level).Add(cell.lines.below);
            (cell.column == 0 ? before : upright).Add(cell.lines.before);
            (cell.column + cell.columns >= std::ssize(block.widths) ? behind : upright).Add(cell.lines.behind);
        }
    }
    // One mixed side is enough to give up common lines. Table then writes them cell by cell.
    for (const Common* one : {&above, &below, &before, &behind, &level, &upright}) {
        if (!one->IsOne()) return {};
    }
    return TableLines{{above.isDrawn, below.isDrawn, before.isDrawn, behind.isDrawn}, level.isDrawn, upright.isDrawn};
}

bool IsDrawn(const tavro::TableBlock& block) {
    return std::ranges::any_of(block.rows, [](const tavro::TableRowBlock& row) {
        return std::ranges::any_of(row.cells, [](const tavro::TableCellBlock& cell) {
            // Takes the lines apart by position, so their order in the type matters here and in
            // CommonLinesOf.
            const auto& [above, below, before, behind] = cell.lines;
            return cell.color >= 0 || above || below || before || behind;
        });
    });
}

}  // namespace

// A cell without text. In a row that is lower than a line its letters are small, or it would grow.
std::string WordText::EmptyCell(double height) const {
    constexpr double kLine = 1.4, kSmallest = 1;  // of the size of letters, and points
    // Room of 7 points gives letters of 5, written as 10 halves. A height of 0 or less means that
    // nothing is known, and the letters keep their size.
    const double size = std::max(height / kLine, kSmallest);
    const bool isLow = height > 0 && size < document_.body.size;
    return FillXml(R"(<w:p><w:pPr><w:spacing w:before="0" w:after="0"/>{0}</w:pPr></w:p>)",
                   {isLow ? FillXml(R"(<w:rPr><w:sz w:val="{0}"/></w:rPr>)", {static_cast<int64_t>(2 * size)}) : ""});
}

std::string WordText::Table(const tavro::TableBlock& block) {
    // No cell holds what lies over several.
    for (const tavro::BlockGround& ground : block.grounds) HangBehind(ground, 0);
    // The grounds need a paragraph to hang on, and the table offers none outside its cells. It is
    // kept with the table, so that both stay on one page.
    std::string xml = block.grounds.empty() ? "" : Anchor({.keepsNext = true});
    const std::vector<double> widths = WidthsFor(block);
    int64_t width = 0;
    std::string grid;
    for (const double column : widths) {
        // Adds up the rounded widths instead of rounding the sum, so the table is exactly as wide
        // as its grid.
        width += Twips(column);
        grid += FillXml(R"(<w:gridCol w:w="{0}"/>)", {Twips(column)});
    }
    xml += "<w:tbl><w:tblPr>";
    if (block.readsLeft) xml += "<w:bidiVisual/>";
    xml += FillXml(R"(<w:tblW w:w="{0}" w:type="dxa"/><w:tblInd w:w="{1}" w:type="dxa"/><w:tblBorders>)",
                   {width, Twips(block.start)});
    const std::optional<TableLines> lines = CommonLinesOf(block);
    const auto line = [&](const char* side, bool isThere) { return LineXml(side, isThere, block.lineColor); };
    // Where the cells differ, each line here is "nil" and the cells bring their own.
    xml += line("top", lines && lines->around.above) + line("left", lines && lines->around.before) +
           line("bottom", lines && lines->around.below) + line("right", lines && lines->around.behind) +
           line("insideH", lines && lines->isLevel) + line("insideV", lines && lines->isUpright);
    xml +=
        FillXml(R"(</w:tblBorders><w:tblLayout w:type="fixed"/><w:tblCellMar><w:top w:w="{0}" w:type="dxa"/>)"
                R"(<w:left w:w="{2}" w:type="dxa"/><w:bottom w:w="{0}" w:type="dxa"/><w:right w:w="{2}" w:type="dxa"/>)"
                R"(</w:tblCellMar></w:tblPr><w:tblGrid>{1}</w:tblGrid>)",
                {Twips(std::min(block.padding, 30.0)), grid, Twips(block.sidePadding)});

    // Small tables stay whole if they have been. Without lines they are lines of a text, which the end of a page may
    // part: else half a page would stay empty.
    constexpr double kHighest = 250;
    double height = 0;
    // A row without a known height, or with a very low one, counts as a line of the body's text.
    for (const tavro::TableRowBlock& row : block.rows) height += std::max(row.height, document_.bodyPitch);
    // A drawn table of 12 rows of 20 points makes 240 and stays whole, one of 13 makes 260 and may
    // be parted.
    const bool staysWhole = height < kHighest && block.parts.size() < 2 && IsDrawn(block);

    struct Span {
        int32_t rows = 0;  // that a cell above still takes
        const tavro::TableCellBlock* cell = nullptr;
    };
    // Indexed by the first column of the cell that reaches down. It outlives the rows, as each has
    // to write a cell for what the one above still covers.
    std::vector<Span> spans(widths.size());
    for (size_t i = 0; i < block.rows.size(); ++i) {
        const tavro::TableRowBlock& row = block.rows[i];
        // A high one that had no room by a hair would leave half a page empty.
        constexpr double kHighRow = 100;
        // Other rows may not be split, so they move to the next page as a whole.
        const bool mayBeParted = row.isOverPages || row.height > kHighRow;
        xml += mayBeParted ? "<w:tr><w:trPr>" : "<w:tr><w:trPr><w:cantSplit/>";
        // That of one over two pages was cut off by the end of the first.
        if (row.height > 0 && !row.isOverPages)
            xml += FillXml(R"(<w:trHeight w:val="{0}" w:hRule="atLeast"/>)", {Twips(row.height)});
        if (i < static_cast<size_t>(block.headingRows)) xml += "<w:tblHeader/>";
        xml += "</w:trPr>";
        const std::vector<tavro::TableCellBlock>& cells = block.rows[i].cells;
        // Walks beside the columns and never goes back, so the cells of a row have to be in the
        // order of their columns.
        auto next = cells.begin();
        for (size_t column = 0; column < widths.size();) {
            // A cell counts as due even if its column has been passed, so it is written at the
            // next one and isn't lost.
            const bool isOwn = next != cells.end() && static_cast<size_t>(next->column) <= column;
            const bool goesOn = !isOwn && spans[column].rows > 0;
            // Where neither a cell of the row nor one from above covers a column, there is no cell
            // at all, and an empty one fills the gap.
            const tavro::TableCellBlock* cell = isOwn ? &*next : goesOn ? spans[column].cell : nullptr;
            // At least one, or the loop would not get on, and not beyond the grid.
            const size_t count =
                std::min<size_t>(widths.size() - column, static_cast<size_t>(cell ? std::max(cell->columns, 1) : 1));
            int64_t cellWidth = 0;
            // The same rounded widths as in the grid, for the same reason.
            for (size_t k = column; k < column + count; ++k) cellWidth += Twips(widths[k]);
            xml += FillXml(R"(<w:tc><w:tcPr><w:tcW w:w="{0}" w:type="dxa"/>)", {cellWidth});
            if (count > 1) xml += FillXml(R"(<w:gridSpan w:val="{0}"/>)", {static_cast<int64_t>(count)});
            // The upper cell starts the merge, and those below carry the bare element. Each row
            // has to write its part, or the following cells would move to the side.
            if (isOwn && next->rows > 1) xml += R"(<w:vMerge w:val="restart"/>)";
            if (goesOn) xml += "<w:vMerge/>";
            if (cell && !lines) {
                // The lower line belongs to the last row of a merged cell. With three rows the
                // first leaves 2, the second finds 2 and leaves 1, and the third finds 1, so this
                // has to be read before it is counted down.
                const bool isLast = isOwn ? cell->rows == 1 : spans[column].rows == 1;
                const std::string own = (isOwn && cell->lines.above ? line("top", true) : "") +
                                        (cell->lines.before ? line("left", true) : "") +
                                        (isLast && cell->lines.below ? line("bottom", true) : "") +
                                        (cell->lines.behind ? line("right", true) : "");
                if (!own.empty()) xml += "<w:tcBorders>" + own + "</w:tcBorders>";
            }
            if (cell && cell->color >= 0)
                xml += FillXml(R"(<w:shd w:val="clear" w:color="auto" w:fill="{0}"/>)", {ColorXml(cell->color)});
            // A line that runs up would be cut off by the padding beside it.
            if (cell && cell->turn != tavro::TextTurn::None)
                xml += FillXml(R"(<w:tcMar><w:left w:w="0" w:type="dxa"/><w:right w:w="0" w:type="dxa"/></w:tcMar>)"
                               R"(<w:textDirection w:val="{0}"/>)",
                               {cell->turn == tavro::TextTurn::Up ? "btLr" : "tbRl"});
            if (cell && cell->place != tavro::TableCellBlock::Place::Top)
                xml += FillXml(R"(<w:vAlign w:val="{0}"/>)",
                               {cell->place == tavro::TableCellBlock::Place::Middle ? "center" : "bottom"});
            xml += "</w:tcPr>";
            const size_t before = xml.size();
            if (isOwn) {
                // The last row isn't kept with the next paragraph, or the table would pull what
                // follows after it.
                const bool keepsNext = staysWhole && i + 1 < block.rows.size();
                constexpr size_t kMany = 10;
                const bool isTight = block.rows.size() >= kMany && (next->lines.above || next->lines.below);
                // A row of 14 points with a padding of 1 leaves 11.5 for the text. In small
                // tables, or without lines above and below, the room is endless and FitInto
                // changes nothing.
                const double room = isTight ? row.height - 2 * block.padding - kCellLine : HUGE_VAL;
                // Tables that touch become one, and no cell ends with one.
                bool isBehindTable = false;
                const auto addText = [&](const ParagraphBlock& paragraph) {
                    xml += Paragraph(FitInto(room, paragraph), {.keepsNext = keepsNext});
                    isBehindTable = false;
                };
                const auto addTable = [&](const tavro::TableBlock& inner) {
                    // A short paragraph parts two tables in a row and also holds the room above
                    // one. Other text in between makes it needless.
                    if (isBehindTable || inner.before > 0) xml += Anchor({.after = inner.before});
                    // Calls itself for the inner table, which has its own widths, lines and spans.
                    xml += Table(inner);
                    isBehindTable = true;
                };
                ForEachInCell(*next, addText, addTable);
                if (isBehindTable) xml += Anchor();
                // The pointer leads into the block, which doesn't change meanwhile. A cell of one
                // row leaves 0 and so ends whatever reached down here before.
                spans[column] = {next->rows - 1, cell};
                ++next;
            } else if (goesOn) {
                --spans[column].rows;
            }
            // Word takes no cell without a paragraph. This catches gaps, merged parts and cells
            // that had nothing to write.
            if (xml.size() == before) xml += EmptyCell(row.height - 2 * block.padding);
            xml += "</w:tc>";
            column += count;
        }
        xml += "</w:tr>";
    }
    return xml + "</w:tbl>";
}

// Cuts a description that is too long: who hears a map described wants an end.
static std::u16string ShortDescription(const std::u16string& words) {
    constexpr size_t kLongest = 8000;
    // Cuts at the last space within the limit, so no word is divided.
    return words.size() > kLongest ? words.substr(0, words.rfind(u' ', kLongest)) : words;
}

// A picture as it is written. Where nobody has said what it shows, its words do, and can be found.
WordPicture WordText::Drawn(const tavro::ShownPicture& block, const StoredPicture& picture, bool isWholePage) {
    // Numbers of drawings must differ within a document, so each drawing takes a new one. A
    // picture with texts takes a second for the group around them.
    WordPicture drawn{++drawings_, picture.id, block.width, block.height,
                      block.alternate.empty() ? ShortDescription(picture.words) : block.alternate};
    if (!picture.ground.empty()) {
        // The picture's ground stands for it here and the texts are laid over that. The box begins
        // as the picture itself and AddTexts may widen it.
        drawn.texts = {.number = ++drawings_,
                       .ground = picture.ground,
                       .box = {0, 0, block.width, block.height},
                       .areOnPaper = isWholePage};
        AddTexts(block, drawn);
    }
    return drawn;
}

void WordText::AddTexts(const tavro::ShownPicture& block, WordPicture& drawn) {
    // A binary search: the texts have to be sorted by page and then by picture.
    const auto texts = std::ranges::equal_range(document_.drawnTexts, std::pair(block.page, block.picture), {},
                                                [](const auto& text) { return std::pair(text.page, text.picture); });
    for (const tavro::DrawnText& text : texts) {
        // A writer of its own, as the paragraphs inside would otherwise take the style, breaks,
        // marks and hanging pictures that belong to the one around.
        WordText inside(document_, drawings_, findPicture_);  // the picture may stand in a paragraph
        // The links are lent and taken back below, so that ids go on counting and a known address
        // keeps its own.
        inside.links = std::move(links);
        std::string xml;
        for (const ParagraphBlock& paragraph : text.paragraphs) xml += inside.Paragraph(paragraph);
        links = std::move(inside.links);
        drawn.texts.shapes += (drawn.texts.areOnPaper ? TextOnPaper : TextShape)(++drawings_, text.box, xml);
        // A text may reach beyond the picture, and the group has to hold it. On paper each text is
        // placed by itself.
        if (!drawn.texts.areOnPaper) drawn.texts.box = drawn.texts.box.United(text.box);
    }
}

std::string WordText::Picture(const tavro::PictureBlock& block, const ParagraphSurroundings& surroundings) {
    const StoredPicture stored = findPicture_(block);
    if (!stored.id.empty() && block.isBeside) {
        // Returns no paragraph: the picture and its break wait for the next one, so something has
        // to be written after it.
        startsPage_ |= block.startsPage;
        const Floating how = block.isAcross    ? Floating::AcrossPaper
                             : block.isOnPaper ? Floating::OnPaper
                                               : Floating::BesideText;
        hanging_ += FloatingPictureRun(Drawn(block, stored), block.start, block.offset, how);
        return {};
    }
    if (stored.id.empty()) return {};
    // Must come before the paragraph is put together, which takes all that hangs.
    for (const tavro::BlockGround& ground : block.grounds) HangBehind(ground, block.before);
    const WordPicture drawn = Drawn(block, stored, block.isWholePage);
    const char* const align = AlignName(block.align);
    // Some programs end over texts on a picture that stands in a line. It hangs on an empty one that is as high as both
    // the picture and the room above it, which is left out where a page begins.
    const bool isWhole = block.isWholePage, hangs = isWhole || !drawn.texts.shapes.empty();
    const bool beginsPage = isWhole || (block.columnStart && !block.startsColumn);
    // A picture of 200 points with 10 above it gets a line of 210 and an offset of 10, and no room
    // before the paragraph. At the beginning of a page the 10 stay room before it, which Word can
    // drop.
    const double above = hangs && !beginsPage ? block.before : 0;
    std::string xml = isWhole ? FillXml(R"(<w:pStyle w:val="Page{0}"/>)", {LineOfPage(block)}) : "";
    if (surroundings.keepsNext) xml += "<w:keepNext/>";
    // As in Paragraph, the stored break is taken first so that it is cleared in either case.
    if (std::exchange(startsPage_, false) || block.startsPage) xml += "<w:pageBreakBefore/>";
    xml += FillXml(
        R"(<w:spacing w:before="{0}" w:after="{1}"{2}/>)",
        {Twips(block.before - above), Twips(surroundings.after),
         hangs && !isWhole ? FillXml(R"( w:line="{0}" w:lineRule="exact")", {Twips(above + block.height)}) : ""});
    // For a picture in a line the paragraph decides where it stands. One that hangs is given its
    // start and alignment itself.
    if (!hangs && (block.start != 0 || block.end != 0))
        xml += FillXml(R"(<w:ind w:left="{0}" w:right="{1}"/>)", {Twips(block.start), Twips(block.end)});
    if (!hangs && align) xml += FillXml(R"(<w:jc w:val="{0}"/>)", {align});
    // In a line it stands as low as letters reach, or that would be higher than it is.
    return Beginning(block, xml + surroundings.section, hangs) + std::exchange(hanging_, {}) +
           (hangs ? FloatingPictureRun(drawn, block.start, above, isWhole ? Floating::OnPaper : Floating::BehindText,
                                       Layer{drawn.number, true}, align)
                  : PictureRun(drawn, std::ceil(2 * document_.bodyBelow) / 2)) +
           "</w:p>";
}

void WordText::Mark(int32_t place) {
    // Beginning and end stand together, as a place is a point and not a stretch. Runs links to the
    // same name, so both have to be changed together.
    marks_ += FillXml(R"(<w:bookmarkStart w:id="{0}" w:name="_Place{0}"/><w:bookmarkEnd w:id="{0}"/>)", {place});
}

void WordText::Comment(int32_t number) {
    // Waits for the next paragraph, where it also moves a column's break into a paragraph of its
    // own.
    comments_ += FillXml(R"(<w:r><w:commentReference w:id="{0}"/></w:r>)", {number});
}

// A watermark as word processors make one: words that are stretched to fill a shape.
std::string WordText::WatermarkXml(const tavro::BlockGround& ground) {
    constexpr char kShape[] =
        R"(<w:r><w:pict><v:shapetype id="_x0000_t136" coordsize="21600,21600" o:spt="136" )"
        R"(path="m0,0l21600,0m0,21600l21600,21600e"><v:path textpathok="t"/><v:textpath on="t" fitshape="t"/></v:shapetype>)"
        R"(<v:shape id="WaterMark{0}" type="#_x0000_t136" style="position:absolute;margin-left:{1}pt;margin-top:{2}pt;)"
        R"(width:{3}pt;height:{4}pt;rotation:{5};z-index:-{0};mso-position-horizontal-relative:page;)"
        R"(mso-position-vertical-relative:page" fillcolor="#{6}" stroked="f"><v:fill opacity="{7}"/>)"
        R"(<v:textpath style="font-family:&quot;{8};font-size:1pt" string="{9}"/></v:shape></w:pict></w:r>)";
    // Lengths, angles and opacity are written with two decimals.
    const auto number = [](double value) { return base::FormatFixed(value, 2); };
    const tavro::Watermark& mark = ground.watermark;
    // The number makes the id unique, and with a minus it is the depth, which puts the shape
    // behind the text. The argument for the font closes the quotation mark that the pattern opens,
    // because a bold weight has to follow behind it.
    return FillXml(kShape, {++drawings_, number(ground.start), number(ground.offset), number(ground.width),
                            number(ground.height), number(mark.angle), ColorXml(mark.look.color), number(mark.opacity),
                            base::XmlEscape(mark.look.font) + (mark.look.isBold ? "&quot;;font-weight:bold" : "&quot;"),
                            base::XmlEscape(mark.text)});
}

std::string WordText::FrameXml(const tavro::BlockGround& ground) {
    // Placed from the corner of the page like a watermark, and not filled, so what lies under it
    // still shows.
    constexpr char kShape[] =
        R"(<w:r><w:pict><v:rect id="Frame{0}" style="position:absolute;margin-left:{1}pt;margin-top:{2}pt;)"
        R"(width:{3}pt;height:{4}pt;z-index:-{0};mso-position-horizontal-relative:page;)"
        R"(mso-position-vertical-relative:page" filled="f" strokecolor="#{5}" strokeweight="{6}pt"/></w:pict></w:r>)";
    const auto number = [](double value) { return base::FormatFixed(value, 2); };
    return FillXml(kShape, {++drawings_, number(ground.start), number(ground.offset), number(ground.width),
                            number(ground.height), ColorXml(ground.frame.color), number(ground.frame.thickness)});
}

void WordText::HangBehind(const tavro::BlockGround& ground, double above) {
    // A ground is a watermark, a frame or a picture, tested in that order. All three are only
    // added to what hangs, and the first two ignore the room above.
    if (!ground.watermark.text.empty()) {
        hanging_ += WatermarkXml(ground);
        return;
    }
    if (ground.frame.thickness > 0) {
        hanging_ += FrameXml(ground);
        return;
    }
    const tavro::ShownPicture picture{
        .page = ground.page, .picture = PictureOfGround(ground.ground), .width = ground.width, .height = ground.height};
    const StoredPicture stored = findPicture_(picture);
    if (stored.id.empty()) return;
    // One that starts at the corner of the paper or beyond gets layer 0, and the others are
    // numbered from one higher.
    const bool isPage = ground.isOnPaper && ground.start <= 0 && ground.offset <= 0;  // such as a scan
    const Layer layer{isPage ? 0 : 1 + ground.ground, ground.isInFront};
    // A paragraph begins with the room above it.
    const double offset = ground.offset + (ground.isOnPaper ? 0 : above);
    hanging_ += FloatingPictureRun(Drawn(picture, stored), ground.start, offset,
                                   ground.isOnPaper ? Floating::OnPaper : Floating::BehindText, layer);
}

void WordText::HangOnPaper(const tavro::PictureBlock& block) {
    const StoredPicture stored = findPicture_(block);
    // The next paragraph, anchor or picture in the text takes it along. One that isn't found is
    // passed over.
    if (!stored.id.empty())
        hanging_ += FloatingPictureRun(Drawn(block, stored), block.start, block.offset, Floating::OnPaper);
}

}  // namespace rireriredor::exports
