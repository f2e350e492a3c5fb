/*
 * Builds four parts of a Word package as XML from the blocks of a document: styles, font table,
 * numbering and settings. The Build functions share no state and can be called in any order; each
 * collects what it needs from the document, fills a template and passes it to PartXml. The style
 * ids and list numbers written here are the names by which paragraphs refer to them, so a change
 * to one has to be made on both sides.
 */
#include "app/export/word/word_parts.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "app/export/office/office_package.h"
#include "app/export/word/word_text.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

using tavro::ParagraphBlock;

// WordprocessingML has list levels 0 to 8; the heading styles are Heading1 to Heading6.
constexpr int32_t kLevels = 9, kHeadingLevels = 6;

// The places are not numbered in the order in which they stand. {6} holds spacing, stretch and
// kerning and has to come between colour and size, as the schema orders the run properties; {4}
// takes the styles of headings and pages, {5} the look of notes.
constexpr char kStyles[] =
    R"(<w:styles {0}><w:docDefaults><w:rPrDefault><w:rPr>{1}<w:color w:val="{2}"/>{6}<w:sz w:val="{3}"/>)"
    R"(<w:szCs w:val="{3}"/></w:rPr></w:rPrDefault><w:pPrDefault/></w:docDefaults>)"
    R"(<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:qFormat/></w:style>)"
    R"(<w:style w:type="character" w:default="1" w:styleId="DefaultParagraphFont">)"
    R"(<w:name w:val="Default Paragraph Font"/><w:uiPriority w:val="1"/><w:semiHidden/></w:style>)"
    R"(<w:style w:type="table" w:default="1" w:styleId="TableNormal"><w:name w:val="Normal Table"/>)"
    R"(<w:uiPriority w:val="99"/><w:semiHidden/></w:style>{4})"
    R"(<w:style w:type="paragraph" w:styleId="Header"><w:name w:val="header"/><w:basedOn w:val="Normal"/></w:style>)"
    R"(<w:style w:type="paragraph" w:styleId="Footer"><w:name w:val="footer"/><w:basedOn w:val="Normal"/></w:style>)"
    R"(<w:style w:type="paragraph" w:styleId="FootnoteText"><w:name w:val="footnote text"/>)"
    R"(<w:basedOn w:val="Normal"/>{5}</w:style><w:style w:type="character" w:styleId="FootnoteReference">)"
    R"(<w:name w:val="footnote reference"/><w:rPr><w:vertAlign w:val="superscript"/></w:rPr></w:style></w:styles>)";

// The outline level counts from 0, so it is one less than the number in the style's name. keepNext
// holds a heading on the page of the paragraph after it.
constexpr char kHeadingStyle[] =
    R"(<w:style w:type="paragraph" w:styleId="Heading{0}"><w:name w:val="heading {0}"/><w:basedOn w:val="Normal"/>)"
    R"(<w:next w:val="Normal"/><w:qFormat/><w:pPr><w:keepNext/><w:spacing w:before="240" w:after="60"/>)"
    R"(<w:outlineLvl w:val="{1}"/></w:pPr>{2}</w:style>)";

// With the rule "exact", w:line is a height in twentieths of a point. The same number is part of
// the style's id, so one style serves the pages that share a height.
constexpr char kStyleOfPage[] =
    R"(<w:style w:type="paragraph" w:customStyle="1" w:styleId="Page{0}"><w:name w:val="Page {0}"/>)"
    R"(<w:basedOn w:val="Normal"/><w:next w:val="Normal"/><w:semiHidden/><w:pPr>)"
    R"(<w:spacing w:line="{0}" w:lineRule="exact"/></w:pPr></w:style>)";

std::string StylesOfPages(const tavro::DocumentBlocks& document) {
    // A set, since two pictures with the same line would otherwise define the same styleId twice.
    std::set<int64_t> lines;
    for (const tavro::DocumentSection& section : document.sections) {
        for (const tavro::DocumentBlock& block : section.blocks) {
            const auto* picture = std::get_if<tavro::PictureBlock>(&block);
            if (picture && picture->isWholePage) lines.insert(LineOfPage(*picture));
        }
    }
    std::string styles;
    for (const int64_t line : lines) styles += FillXml(kStyleOfPage, {line});
    return styles;
}

// What the list is that an item begins: "(a)" is a letter between brackets.
std::string LevelXml(int32_t level, const ParagraphBlock* item) {
    // These values hold for a level without an item: a bullet, set in by 360 twips more for each
    // level, so 360 at level 0 and 1080 at level 2.
    std::string format = "bullet", text = "\u2022", font;
    int64_t start = 1, left = 360 * (level + 1), hanging = 360;
    if (item) {
        const tavro::WrittenListMark mark = tavro::ReadListMark(item->mark);
        format = mark.format;
        // The list starts at the value of its first mark, so one that begins in the middle of a
        // count goes on from there.
        start = mark.value;
        left = Twips(item->start);
        // A first line that starts left of the others has a negative indent, which becomes a
        // positive hanging. One that is set in would give a negative number, and gets 0.
        hanging = std::max<int64_t>(Twips(-item->indent), 0);
        // "%" and a number stand for the counter of that level, counted from 1: at level 1, a mark
        // with "(" before and ")" behind gives "(%2)".
        text = format == "bullet"
                   ? base::XmlEscape(item->mark)
                   : base::XmlEscape(mark.before) + "%" + std::to_string(level + 1) + base::XmlEscape(mark.behind);
    }
    return FillXml(R"(<w:lvl w:ilvl="{0}"><w:start w:val="{1}"/><w:numFmt w:val="{2}"/><w:lvlText w:val="{3}"/>)"
                   R"(<w:lvlJc w:val="left"/><w:pPr><w:ind w:left="{4}" w:hanging="{5}"/></w:pPr></w:lvl>)",
                   {level, start, format, text, left, hanging});
}

// Two fonts each whose letters are as wide, and what they look like
constexpr struct {
    const char *font, *other, *panose;
} kAlikes[] = {{"Arial", "Liberation Sans", "020B0604020202020204"},
               {"Arial Narrow", "Liberation Sans Narrow", "020B0606020202030204"},
               {"Bookman Old Style", "URW Bookman", "02050604050505020204"},
               {"Calibri", "Carlito", "020F0502020204030204"},
               {"Cambria", "Caladea", "02040503050406030204"},
               {"Century Gothic", "ITC Avant Garde Gothic", "020B0502020202020204"},
               {"Century Schoolbook", "C059", "02040604050505020304"},
               {"Courier New", "Liberation Mono", "02070309020205020404"},
               {"Monotype Corsiva", "ITC Zapf Chancery", "03010101010201010101"},
               {"Palatino Linotype", "P052", "02040502050505030304"},
               {"Times New Roman", "Liberation Serif", "02020603050405020304"},
               {"Verdana", "DejaVu Sans", "020B0604030504040204"}};

// Empty for a font of which nothing is known, or that has no letters.
std::string FontDescriptionXml(const std::u16string& name) {
    const std::string font = base::EncodeUtf8(name);
    std::string alike, panose;
    for (const auto& row : kAlikes) {
        // The pairs work both ways: Arial names Liberation Sans as its substitute, and Liberation
        // Sans names Arial.
        if (font != row.font && font != row.other) continue;
        alike = font == row.font ? row.other : row.font;
        panose = row.panose;
    }
    // Fonts outside the table are looked up on the system. If there is no file, or it cannot be
    // opened, panose stays empty and the test below returns an empty string.
    if (panose.empty()) {
        const std::optional<base::FontFile> file = base::FindSystemFont(font, false, false, true);
        const std::shared_ptr<base::FontFace> face = file ? base::FontFace::Open(*file) : nullptr;
        if (face) panose = face->Panose();
    }
    // The kind of font, its serifs and its pitch stand at their places.
    const bool isByHand = panose.starts_with("03"), isFixed = panose.substr(0, 8).ends_with("09");
    if (!isByHand && !panose.starts_with("02")) return "";
    // This has to follow the return above, which ensures the two digits that substr(2, 2) skips.
    // The pairs are compared as text, which needs capital hexadecimal digits.
    const bool hasSerifs = panose.substr(2, 2) < "0B";
    // The pitch is asked before the serifs, here and for the family, so a fixed font with serifs
    // becomes Courier New and "modern", not Times New Roman and "roman".
    if (alike.empty()) alike = isFixed ? "Courier New" : hasSerifs ? "Times New Roman" : "Arial";
    return FillXml(R"(<w:font w:name="{0}"><w:altName w:val="{1}"/><w:panose1 w:val="{2}"/><w:family w:val="{3}"/>)"
                   R"(<w:pitch w:val="{4}"/></w:font>)",
                   {base::XmlEscape(name), alike, panose,
                    isByHand    ? "script"
                    : isFixed   ? "modern"
                    : hasSerifs ? "roman"
                                : "swiss",
                    isFixed ? "fixed" : "variable"});
}

}  // namespace

std::string BuildStylesXml(const tavro::DocumentBlocks& document) {
    std::string headings;
    // The six styles are written even if the document has fewer headings; those beyond its list
    // get no look of their own. Level 1 is entry 0 of the list.
    for (int32_t level = 1; level <= kHeadingLevels; ++level) {
        const bool isThere = level <= std::ssize(document.headings);
        headings += FillXml(kHeadingStyle,
                            {level, level - 1,
                             isThere ? LookXml(document.headings[static_cast<size_t>(level) - 1], document.body) : ""});
    }
    // Spacing of 0 and stretch of 1 are the defaults and are left out. w:kern gives the smallest
    // size to be kerned, in half points; as the body size is at least 2 as well, the body is
    // covered.
    return PartXml(
        kStyles,
        {kWordNamespaces, FontXml(document.body.font), ColorXml(document.body.color),
         std::max<int64_t>(std::llround(2 * document.body.size), 2), headings + StylesOfPages(document),
         LookXml(LookOfNotes(document), document.body),
         (document.body.spacing == 0 ? "" : FillXml(R"(<w:spacing w:val="{0}"/>)", {Twips(document.body.spacing)})) +
             (document.body.stretch == 1 ? "" : StretchXml(document.body.stretch)) +
             (document.areLettersKerned ? R"(<w:kern w:val="2"/>)" : "")});
}

std::string BuildFontTableXml(const tavro::DocumentBlocks& document) {
    std::string fonts;
    // A font without a description adds nothing, so w:fonts may end up empty.
    for (const std::u16string& font : document.fonts) fonts += FontDescriptionXml(font);
    return PartXml("<w:fonts {0}>{1}</w:fonts>", {kWordNamespaces, fonts});
}

std::string BuildNumberingXml(const tavro::DocumentBlocks& document) {
    // The pointers lead into the blocks of `document`, which stays unchanged while they are in
    // use.
    std::map<int32_t, const ParagraphBlock*> lists;  // by their first items
    for (const tavro::DocumentSection& section : document.sections) {
        for (const tavro::DocumentBlock& block : section.blocks) {
            const auto* item = std::get_if<ParagraphBlock>(&block);
            // try_emplace keeps the first item of a list and ignores later ones. Paragraphs whose
            // list is 0 or less belong to none.
            if (item && item->list > 0) lists.try_emplace(item->list, item);
        }
    }
    std::string formats, numbers;
    for (const auto& [number, item] : lists) {
        formats +=
            FillXml(R"(<w:abstractNum w:abstractNumId="{0}"><w:multiLevelType w:val="hybridMultilevel"/>)", {number});
        // Only the level of the first item takes its mark. If list 3 begins at level 1, that level
        // follows the item and the other eight are default bullets.
        for (int32_t level = 0; level < kLevels; ++level)
            formats += LevelXml(level, level == item->level ? item : nullptr);
        formats += "</w:abstractNum>";
        // A list has its own abstractNum under the same number, so lists do not share a count.
        numbers += FillXml(R"(<w:num w:numId="{0}"><w:abstractNumId w:val="{0}"/></w:num>)", {number});
    }
    // The schema wants all w:abstractNum before the first w:num, hence two strings filled in one
    // loop.
    return PartXml("<w:numbering {0}>{1}{2}</w:numbering>", {kWordNamespaces, formats, numbers});
}

std::string BuildSettingsXml(const tavro::DocumentBlocks& document) {
    // The order of the settings is that of the schema. Without compatibilityMode Word would open
    // the document in compatibility mode, and without evenAndOddHeaders it would ignore headers
    // and footers meant for even pages.
    return PartXml(
        R"(<w:settings {0}>{1}<w:defaultTabStop w:val="720"/>{2}{3}<w:compat><w:compatSetting )"
        R"(w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/>)"
        R"(</w:compat></w:settings>)",
        {kWordNamespaces, document.areMarginsFacing ? "<w:mirrorMargins/>" : "",
         document.areEvenOthers ? "<w:evenAndOddHeaders/>" : "",
         document.areNotesCountedByPage ? R"(<w:footnotePr><w:numRestart w:val="eachPage"/></w:footnotePr>)" : ""});
}

}  // namespace rireriredor::exports
