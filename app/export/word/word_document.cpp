/*
 * Turns a document into a Word package. Pages are read one by one into sheets with their pictures
 * as files; the writer takes them in order, stores the pictures under ids and keeps the sheets
 * until the last is there, since paragraphs and sections are arranged from all of them together.
 * Then the parts are written, the body last: styles, heads, feet, notes and comments first add to
 * the list of relationships that goes with the body. Pictures are known by their contents, heads
 * and feet by their XML, so what repeats is stored once. The package is committed at the end, and
 * a cancelled export returns before that.
 */
#include "app/export/word/word_document.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <unordered_map>
#include <utility>

#include "app/export/office/ordered_work.h"
#include "app/export/office/word_package.h"
#include "app/export/word/word_parts.h"
#include "app/export/word/word_text.h"
#include "engine/api/page_blocks.h"
#include "engine/api/pages.h"
#include "engine/api/words.h"
#include "platform/base/hash.h"
#include "platform/base/numbers.h"
#include "platform/base/package_parts.h"
#include "platform/base/xml.h"

namespace rireriredor::exports {
namespace {

using tavro::DocumentBlocks;
using tavro::DocumentSection;
using tavro::ParagraphBlock;

// Types are given without the beginning they share: AddPart puts "styles" behind kType and
// declares "wordprocessingml.styles".
constexpr char kFolder[] = "word/", kDocumentPart[] = "word/document.xml", kType[] = "wordprocessingml.";

// The files run parallel to the lists of the sheet: pictures and pictureGrounds to sheet.pictures,
// grounds to sheet.grounds. An empty string holds the place of a picture that has no file.
struct ReadPage {
    tavro::Sheet sheet;
    std::vector<std::string> pictures, pictureGrounds, grounds;  // files
};

constexpr double kDrawingDpi = 220, kPhotoDpi = 200;

// Uses nothing of the writer but the handle, so that the result for one page depends on no other
// page. Ids and the package come later, when Write takes the pages in order.
ReadPage ReadPageOf(tavro::Handle document, int32_t number) {
    ReadPage page;
    tavro::pdfReadSheet(document, number, &page.sheet);
    for (tavro::SheetPicture& picture : page.sheet.pictures) {
        const tavro::SheetPictureFormat format{picture.isPhoto ? kPhotoDpi : kDrawingDpi, picture.isPhoto};
        // Both entries are made before the formula is skipped. Otherwise the files behind it would
        // move up by one and belong to the wrong pictures.
        std::string &file = page.pictures.emplace_back(), &ground = page.pictureGrounds.emplace_back();
        if (picture.formula) continue;
        tavro::pdfWriteSheetPicture(document, page.sheet, picture.box, format, &file);
        // The hash is that of the finished file, so it must follow the writing. Pictures with
        // equal bytes get equal looks, which the sheet carries into the arrangement of the blocks.
        picture.look = base::HashOf(file);
        if (picture.hasTexts) tavro::pdfWriteSheetGround(document, page.sheet, {picture.box}, format, &ground);
    }
    for (const tavro::SheetGround& ground : page.sheet.grounds) {
        // Here too the entry comes first, and stays empty for a ground that is no picture.
        std::string& file = page.grounds.emplace_back();
        if (ground.IsPicture())
            tavro::pdfWriteSheetGround(document, page.sheet, ground, {kPhotoDpi, ground.isPage}, &file);
    }
    return page;
}

class WordDocumentWriter {
  public:
    WordDocumentWriter(tavro::Handle document, const std::u16string& path) : document_(document), package_(path) {}

    ExportResult Write(const PageProgress& goOn) {
        std::vector<tavro::Sheet> sheets;
        const int32_t count = tavro::pdfPageCount(document_);
        OrderedWork<ReadPage> pages(count, [this](int32_t number) { return ReadPageOf(document_, number); });
        for (int32_t number = 1; number <= count; ++number) {
            // Asked twice for a page: before it is taken, and by Take itself while the page is not
            // there yet. Without a callback the work goes on to the end.
            const auto goesOn = [&] { return !goOn || goOn(number, count); };
            // Nothing comes back both when the callback refuses at once and when Take gives up, so
            // one test below covers both.
            std::optional<ReadPage> page = goesOn() ? pages.Take(goesOn) : std::nullopt;
            if (!page) return {.cancelled = true};
            Note(page->sheet);
            // The key is the page and the place in sheet.pictures, the same pair by which
            // FindPicture looks when a block shows the picture. The words are copied here, before
            // the sheet is moved away.
            for (size_t i = 0; i < page->pictures.size(); ++i)
                pictures_[{number, static_cast<int32_t>(i)}] = {
                    AddPicture(page->pictures[i]), page->sheet.pictures[i].words, AddPicture(page->pictureGrounds[i])};
            // Grounds share the map with pictures; PictureOfGround turns their index into the
            // second half of the key.
            for (size_t i = 0; i < page->grounds.size(); ++i)
                pictures_[{number, PictureOfGround(static_cast<int32_t>(i))}] = {AddPicture(page->grounds[i]),
                                                                                 page->sheet.grounds[i].words};
            sheets.push_back(std::move(page->sheet));
            // After a failed write no more pages are read; Commit supplies the result that tells
            // of it.
            if (package_.Failed()) return package_.Commit(0);
        }
        std::vector<tavro::ContentTag> tags;
        tavro::pdfReadTags(document_, &tags);
        DocumentBlocks blocks = tavro::ArrangeSheets(std::move(sheets), tags);
        // Changes the blocks in place, so it has to come before any part is built from them.
        tavro::AdaptToWordProcessors(blocks);
        WriteParts(blocks);
        ExportResult result = package_.Commit(count);
        // Commit makes the result anew, so advice and flaw are added to it afterwards.
        result.advice = Advice(count);
        if (!blocks.flawedPages.empty())
            result.flaw = PagesNamed(blocks.flawedPages, count) + u" may lack words, or have some twice.";
        return result;
    }

  private:
    // Sorts a page into the lists for the advice; one page can be in several. A scan counts when
    // it has no words, a tangled page when it has some.
    void Note(const tavro::Sheet& sheet) {
        using Look = tavro::Sheet::Look;
        if (sheet.look == Look::Tangled && !sheet.words.empty()) tangled_.push_back(sheet.page);
        if (sheet.look == Look::Scan && sheet.words.empty()) scans_.push_back(sheet.page);
        if (tavro::LacksCharacters(sheet.glyphs, sheet.unreadable)) withLostLetters_.push_back(sheet.page);
    }

    std::u16string Advice(int32_t count) const {
        std::u16string text;
        // Puts a line break between two pieces of advice, but none before the first and none for
        // an empty one. That is why the lost letters below need no test of their own.
        const auto add = [&](const std::u16string& advice) {
            if (!text.empty() && !advice.empty()) text += u'\n';
            text += advice;
        };
        if (!scans_.empty()) add(AdviceForScans(scans_, count));
        if (!tangled_.empty()) {
            add(PagesNamed(tangled_, count) +
                (tangled_.size() == 1 ? u" keeps its look, as a picture with some of its text behind it."
                                      : u" keep their look, as pictures with some of their text behind them."));
        }
        add(AdviceForLostLetters(withLostLetters_, count));
        return text;
    }

    // Adds a picture, and returns its id. The same one is there once, on however many pages it is.
    std::string AddPicture(const std::string& file) {
        if (file.empty()) return {};
        // The id is still empty here and is filled in below when the contents are new. By then the
        // map counts the new entry, so the first picture becomes image1 with the id rIdImg1.
        const auto [place, isNew] = known_.try_emplace(base::HashText(file));
        if (isNew) {
            // A PNG file begins with the byte 89 and its name; whatever else comes is stored as
            // JPEG.
            const bool isPng = file.starts_with("\x89PNG");
            const std::string target = FillXml("media/image{0}.{1}", {std::ssize(known_), isPng ? "png" : "jpeg"});
            place->second = "rIdImg" + base::FormatInt(std::ssize(known_));
            package_.Add(kFolder + target, file);
            // Kept because heads and feet need the target again: each such part has relationships
            // of its own, and those of the body don't count there.
            targets_[place->second] = target;
            relationships_ +=
                base::RelationshipXml(place->second, kRelationshipsNamespace + std::string("/image"), target);
        }
        return place->second;
    }

    // A picture that was never stored gives an empty StoredPicture, not an error.
    StoredPicture FindPicture(const tavro::ShownPicture& picture) const {
        const auto place = pictures_.find({picture.page, picture.picture});
        return place == pictures_.end() ? StoredPicture() : place->second;
    }

    // The relation serves twice: as the end of the id and, without its number, as the type. For
    // "header2" the id is rIdheader2 and the type ends with "header".
    void AddPart(const std::string& name, const std::string& type, const std::string& relation,
                 const std::string& xml) {
        package_.DeclareType(kFolder + name, kType + type);
        package_.Add(kFolder + name, xml);
        relationships_ +=
            base::RelationshipXml("rId" + relation, kRelationshipsNamespace + ("/" + RelationType(relation)), name);
    }
    // Cuts the digits off the end, so "footer12" becomes "footer", while "styles" stays as it is.
    static std::string RelationType(std::string relation) {
        while (!relation.empty() && relation.back() >= '0' && relation.back() <= '9') relation.pop_back();
        return relation;
    }

    // Relationships of a part other than the body, in a file that is left out when there are none.
    // `others` are those that the text doesn't know of, such as the pictures of a head.
    void AddLinks(const std::string& name, const WordText& text, const std::string& others = {}) {
        const std::string links = others + text.links.Relationships();
        if (!links.empty()) package_.Add(base::RelationshipsPartOf(kFolder + name), base::RelationshipsXml(links));
    }

    void WriteParts(const DocumentBlocks& blocks) {
        AddPart("styles.xml", "styles", "styles", BuildStylesXml(blocks));
        AddPart("fontTable.xml", "fontTable", "fontTable", BuildFontTableXml(blocks));
        AddPart("settings.xml", "settings", "settings", BuildSettingsXml(blocks));
        AddPart("numbering.xml", "numbering", "numbering", BuildNumberingXml(blocks));
        if (!blocks.footnotes.empty()) WriteFootnotes(blocks);
        if (!blocks.comments.empty()) WriteComments(blocks);

        // One text serves all sections, so what it collects, such as links and shapes that still
        // wait for a paragraph, goes on from one section to the next.
        WordText text(blocks, drawings_, [this](const tavro::ShownPicture& picture) { return FindPicture(picture); });
        std::string body;
        for (size_t i = 0; i < blocks.sections.size(); ++i) {
            const bool isLast = i + 1 == blocks.sections.size();
            // Has effects beyond its result: it writes heads and feet as parts and remembers their
            // distances. So it must run once for each section, in their order.
            const std::string section = SectionXml(blocks, blocks.sections[i]);
            // The properties of a section go into its last paragraph, except for the last section,
            // whose properties stand by themselves at the end of the body. The room above the next
            // section becomes room below this one.
            AppendSection(body, text, blocks.sections[i], isLast ? "" : section,
                          isLast ? 0 : blocks.sections[i + 1].before);
            if (isLast) body += section;
        }
        package_.DeclareType(kDocumentPart, kType + std::string("document.main"));
        package_.AddRoot(kDocumentPart);
        // Comes after the loop, because heads and feet have added to relationships_ there, and the
        // sections have added their links to the text.
        package_.Add(base::RelationshipsPartOf(kDocumentPart),
                     base::RelationshipsXml(relationships_ + text.links.Relationships()));
        package_.Add(kDocumentPart,
                     PartXml("<w:document {0}><w:body>{1}</w:body></w:document>", {kWordNamespaces, body}));
    }

    // Short means fewer than 300 units of text over all pieces. Longer paragraphs aren't kept with
    // what follows, as they could pull much of a page along.
    static bool IsShort(const ParagraphBlock& paragraph) {
        constexpr size_t kLongest = 300;
        size_t length = 0;
        for (const tavro::BlockPiece& piece : paragraph.pieces) length += piece.text.size();
        return length < kLongest;
    }

    // A page may begin behind a heading. An outline of nothing but headings goes on from page to page.
    static bool IsAlone(const std::vector<tavro::DocumentBlock>& blocks, size_t heading) {
        constexpr size_t kMostHeadings = 8;  // that stay together
        const size_t next = heading + 1;
        // The last block has nothing to stay with; this also keeps blocks[next] below within the
        // list.
        if (next == blocks.size()) return false;
        const auto isHeading = [](const tavro::DocumentBlock& block) {
            const auto* text = std::get_if<ParagraphBlock>(&block);
            return text && text->kind == ParagraphBlock::Kind::Heading;
        };
        // Looks at no more than eight blocks behind this one. With eight headings in a row there,
        // the heading is let go; with seven and a paragraph, or with seven and the end, it is not.
        const std::span others = std::span(blocks).subspan(next, std::min(kMostHeadings, blocks.size() - next));
        return BaseOf(blocks[next]).startsPage ||
               (others.size() == kMostHeadings && std::ranges::all_of(others, isHeading));
    }

    // All but the last section end with a paragraph that has their properties.
    static void AppendSection(std::string& body, WordText& text, const DocumentSection& section, const std::string& end,
                              double after) {
        const std::vector<tavro::DocumentBlock>& blocks = section.blocks;
        // Tables that touch become one, and no section ends with one.
        bool isBehindTable = false, hasEnd = false;
        for (size_t i = 0; i < blocks.size(); ++i) {
            const bool isLast = i + 1 == blocks.size();
            const std::string own = isLast ? end : "";
            // A table has no room above it by itself.
            const auto* table = isLast ? nullptr : std::get_if<tavro::TableBlock>(&blocks[i + 1]);
            // Room between blocks is given as room below the upper one: the last block gets that
            // of the next section, and a block before a table gets the table's own.
            const double below = isLast ? after : table ? table->before : 0;
            const tavro::BlockBase& base = BaseOf(blocks[i]);
            if (base.place > 0) text.Mark(base.place);
            for (const int32_t comment : base.comments) text.Comment(comment);
            if (const auto* paragraph = std::get_if<ParagraphBlock>(&blocks[i])) {
                // Some programs leave out an empty paragraph that ends a section, and with it an empty page.
                hasEnd = isLast && !paragraph->pieces.empty();
                // An empty last paragraph leaves hasEnd false and gets neither the room nor the
                // properties. Both then go to the anchor behind the loop, so they are written
                // once.
                body += text.Paragraph(*paragraph, {.after = isLast && !hasEnd ? 0 : below,
                                                    .section = hasEnd ? own : "",
                                                    .isAlone = IsAlone(blocks, i),
                                                    .keepsNext = table && !table->startsPage && !paragraph->endsPage &&
                                                                 IsShort(*paragraph)});
                isBehindTable = false;
            } else if (const auto* picture = std::get_if<tavro::PictureBlock>(&blocks[i])) {
                // What is written below a picture stays with it.
                const auto* next = isLast ? nullptr : std::get_if<ParagraphBlock>(&blocks[i + 1]);
                // Holds for ordinary short text that follows at once. Where either side asks for a
                // break, staying together would contradict it.
                const bool keepsNext = next && next->kind == ParagraphBlock::Kind::Text && !next->startsPage &&
                                       !next->startsColumn && !picture->endsPage && IsShort(*next);
                const std::string xml =
                    text.Picture(*picture, {.after = below, .section = own, .keepsNext = keepsNext});
                body += xml;
                // A picture may yield no XML. Then a table before it still touches what comes
                // next, and the section still lacks its last paragraph.
                isBehindTable &= xml.empty();
                hasEnd = isLast && !xml.empty();
            } else {
                constexpr double kLeast = 2;  // points
                const auto& rows = std::get<tavro::TableBlock>(blocks[i]);
                const std::string breakBefore = WordText::BreakBefore(rows, rows.before);
                // For the first block of a section nothing above can carry the room, so from more
                // than 2 points on an anchor does. With a break before the table none is needed,
                // as BreakBefore was given the room.
                const bool isLowered = i == 0 && rows.before > kLeast && breakBefore.empty();
                // The anchor is a paragraph that parts two tables, lowers the first one, or takes
                // the shapes that still wait, which a table can't carry.
                if (isBehindTable || isLowered || text.HasHanging())
                    body += text.Anchor({.after = breakBefore.empty() ? rows.before : 0});
                body += breakBefore + text.Table(rows);
                isBehindTable = true;
            }
        }
        // Some programs leave out the end of columns behind a table, and begin a page there.
        if (isBehindTable && section.columns > 1 && !end.empty()) body += text.Anchor();
        // Closes what the blocks left open: a table at the end, shapes that wait, or properties
        // without a paragraph. In a section of columns that ends with a table, this is a second
        // anchor behind the one above, and the one with the properties.
        if (!hasEnd && (isBehindTable || !end.empty() || text.HasHanging()))
            body += text.Anchor({.after = after, .section = end});
    }

    // The mark that stands in front of a note. Some programs write one of its own by themselves, and then only signs
    // don't come twice.
    static std::string MarkOfNote(const std::u16string& mark) {
        // Without a mark of its own the note shows the number that Word counts.
        if (mark.empty()) return "<w:footnoteRef/>";
        std::string signs;
        for (const char16_t unit : mark) {
            std::string code = "0000";
            // Takes four bits at a time, the highest first: an asterisk, 0x002A, gives 0, 0, 2 and
            // A, thus "002A".
            for (size_t i = 0; i < code.size(); ++i) code[i] = "0123456789ABCDEF"[unit >> (12 - 4 * i) & 15];
            signs += FillXml(R"(<w:sym w:font="Times New Roman" w:char="{0}"/>)", {code});
        }
        return signs;
    }

    void WriteFootnotes(const DocumentBlocks& blocks) {
        // Pictures in notes are looked up in vain on purpose: the part gets no relationships for
        // them, so an id would lead nowhere.
        WordText text(blocks, drawings_, [](const tavro::ShownPicture&) { return StoredPicture(); });
        std::string notes =
            R"(<w:footnote w:type="separator" w:id="-1"><w:p><w:r><w:separator/></w:r></w:p></w:footnote>)"
            R"(<w:footnote w:type="continuationSeparator" w:id="0"><w:p><w:r><w:continuationSeparator/></w:r></w:p></w:footnote>)";
        for (size_t i = 0; i < blocks.footnotes.size(); ++i) {
            std::string note;
            for (const ParagraphBlock& paragraph : blocks.footnotes[i].text)
                note += text.Paragraph(paragraph, {.style = kNoteStyle});
            // Each footnote must have at least one paragraph, as the mark goes into the first.
            const std::vector<tavro::BlockPiece>& pieces = blocks.footnotes[i].text.front().pieces;
            // True when the text itself begins with a point, a bracket or a colon, as in "1) See":
            // the sign then follows the mark without a blank.
            const bool isPointed = !pieces.empty() && std::u16string_view(u".):").find(pieces[0].text[0]) != size_t(-1);
            // The mark goes right behind the properties of the first paragraph, which must
            // therefore be there; 8 is the length of the closing tag.
            note.insert(note.find("</w:pPr>") + 8,
                        FillXml(R"(<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr>{0}</w:r>{1})",
                                {MarkOfNote(blocks.footnotes[i].mark),
                                 isPointed ? "" : R"(<w:r><w:t xml:space="preserve"> </w:t></w:r>)"}));
            // The two separators hold the ids -1 and 0, so the notes count from 1.
            notes += FillXml(R"(<w:footnote w:id="{0}">{1}</w:footnote>)", {static_cast<int64_t>(i) + 1, note});
        }
        AddPart("footnotes.xml", "footnotes", "footnotes",
                PartXml("<w:footnotes {0}>{1}</w:footnotes>", {kWordNamespaces, notes}));
        AddLinks("footnotes.xml", text);
    }

    void WriteComments(const DocumentBlocks& blocks) {
        std::string comments;
        for (size_t i = 0; i < blocks.comments.size(); ++i) {
            const tavro::BlockComment& comment = blocks.comments[i];
            std::string text;
            // Each line becomes a paragraph. For "a\r\nb" the first round removes three units, the
            // letter and both signs of the break, and leaves "b"; a single sign counts as one
            // break. The minimum stops at the end of a last line that has no break.
            for (std::u16string_view rest = comment.text; !rest.empty();) {
                const std::u16string_view line = rest.substr(0, rest.find_first_of(u"\r\n"));
                text +=
                    FillXml(R"(<w:p><w:r><w:t xml:space="preserve">{0}</w:t></w:r></w:p>)", {base::XmlEscape(line)});
                rest.remove_prefix(
                    std::min(line.size() + (rest.substr(line.size()).starts_with(u"\r\n") ? 2 : 1), rest.size()));
            }
            // The id is the index in blocks.comments and begins at 0, unlike that of footnotes.
            comments += FillXml(R"(<w:comment w:id="{0}" w:author="{1}"{2}>{3}</w:comment>)",
                                {static_cast<int64_t>(i), base::XmlEscape(comment.author),
                                 comment.date.empty() ? "" : FillXml(R"( w:date="{0}")", {comment.date}), text});
        }
        AddPart("comments.xml", "comments", "comments",
                PartXml("<w:comments {0}>{1}</w:comments>", {kWordNamespaces, comments}));
    }

    // A head or a foot; what refers to it. Pictures hang on heads. An empty one keeps out those of the section before.
    std::string AddMargin(const DocumentBlocks& blocks, const tavro::RunningText& running, bool isHead,
                          const char* pages) {
        const std::vector<ParagraphBlock>& paragraphs = isHead ? running.head : running.foot;
        const bool hasPictures = isHead && !running.pictures.empty();
        const double room = isHead ? running.belowHead : running.belowFoot;
        // Nothing needs to be kept out as long as no head or foot has been written. Afterwards an
        // empty one is written too, or Word would repeat that of the section before.
        if (paragraphs.empty() && !hasPictures && margins_.empty() && room == 0) return {};
        std::string images;
        WordText text(blocks, drawings_, [&](const tavro::ShownPicture& picture) {
            StoredPicture stored = FindPicture(picture);
            for (const std::string& id : {stored.id, stored.ground}) {
                // Searched with its quotes, so that rIdImg1 isn't taken for present because of
                // rIdImg12. Picture and ground may also share one id, which must not come twice.
                if (!id.empty() && images.find('"' + id + '"') == std::string::npos)
                    images += base::RelationshipXml(id, kRelationshipsNamespace + std::string("/image"), targets_[id]);
            }
            return stored;
        });
        std::string xml;
        for (const tavro::PictureBlock& picture : running.pictures) {
            // Hung before any paragraph is written, so that the first one, or the anchor in its
            // place, can carry the pictures.
            if (hasPictures) text.HangOnPaper(picture);
        }
        // A part needs a paragraph even without text; this one also keeps the room.
        if (paragraphs.empty()) xml += text.Anchor({.after = room});
        const std::string kind = isHead ? "header" : "footer";
        for (const ParagraphBlock& paragraph : paragraphs)
            xml += text.Paragraph(paragraph, {.after = &paragraph == &paragraphs.back() ? room : 0,
                                              .style = isHead ? "Header" : "Footer"});
        xml = PartXml("<w:{0} {1}>{2}</w:{0}>", {isHead ? "hdr" : "ftr", kWordNamespaces, xml});
        // Chapters often have the same ones.
        const auto [known, isNew] =
            margins_.try_emplace(xml + text.links.Relationships(), kind + base::FormatInt(std::ssize(margins_) + 1));
        // Either a new id or that of an equal part. Heads and feet share one count, so the first
        // two may be header1 and footer2.
        const std::string& id = known->second;
        if (isNew) {
            AddPart(id + ".xml", kind, id, xml);
            AddLinks(id + ".xml", text, images);
        }
        return FillXml(R"(<w:{0}Reference w:type="{1}" r:id="rId{2}"/>)", {kind, pages, id});
    }

    std::string WriteMargins(const DocumentBlocks& blocks, const tavro::SectionHeads& heads) {
        const auto add = [&](const tavro::RunningText& running, const char* pages) {
            // A statement of its own fixes the order: both calls add to margins_, and the number
            // in an id depends on which comes first.
            const std::string head = AddMargin(blocks, running, true, pages);
            return head + AddMargin(blocks, running, false, pages);
        };
        std::string references = add(heads.usual, "default");
        // A reference for even pages goes with the setting for the whole document, one for the
        // first page with the titlePg of its section.
        if (blocks.areEvenOthers) references += add(heads.onEven, "even");
        if (heads.isFirstOther) references += add(heads.onFirst, "first");
        return references;
    }

    std::string SectionXml(const DocumentBlocks& blocks, const DocumentSection& section) {
        const std::string references = section.heads ? WriteMargins(blocks, *section.heads) : "";
        const auto paper = [](double length) { return Twips(std::clamp(length, kLeastPaper, kMostPaper)); };
        // Assigns both distances through references. A section without heads keeps the last ones,
        // just as Word lets it go on with the heads and feet before it.
        if (section.heads)
            std::tie(headTop_, footBottom_) = std::tie(section.heads->headTop, section.heads->footBottom);
        // The schema prescribes the order of the elements in w:sectPr, so those below can't change
        // places.
        std::string xml = "<w:sectPr>" + references;
        if (blocks.areNotesCountedByPage) xml += R"(<w:footnotePr><w:numRestart w:val="eachPage"/></w:footnotePr>)";
        // Without a type Word begins the section on a new page.
        if (!section.startsPage) xml += R"(<w:type w:val="continuous"/>)";
        xml += FillXml(R"(<w:pgSz w:w="{0}" w:h="{1}"{2}/>)",
                       {paper(section.width), paper(section.height),
                        section.width > section.height ? R"( w:orient="landscape")" : ""});
        // Start and end are right and left on the paper of a Hebrew page.
        const double left = section.isMirrored ? section.end : section.start,
                     right = section.isMirrored ? section.start : section.end;
        // Content may reach beyond the paper; such a margin becomes 0.
        const auto margin = [](double length) { return Twips(std::max(length, 0.0)); };
        xml += FillXml(
            R"(<w:pgMar w:top="{0}" w:right="{1}" w:bottom="{2}" w:left="{3}" w:header="{4}" w:footer="{5}" w:gutter="0"/>)",
            {margin(section.top), margin(right), margin(section.bottom), margin(left), margin(headTop_),
             margin(footBottom_)});
        if (blocks.lineNumberStep > 0) {
            xml += FillXml(R"(<w:lnNumType w:countBy="{0}" w:restart="{1}"/>)",
                           {blocks.lineNumberStep, blocks.areLinesCountedByPage ? "newPage" : "continuous"});
        }
        if (section.heads && section.heads->firstNumber)
            xml += FillXml(R"(<w:pgNumType w:start="{0}"/>)", {*section.heads->firstNumber});
        // Columns of different widths are listed one by one, and equal ones need just their number
        // and gap. A single column without widths needs nothing, as it is the default.
        if (!section.widths.empty()) {
            xml += FillXml(R"(<w:cols w:num="{0}" w:equalWidth="0">)", {section.columns});
            for (const double width : section.widths)
                xml += FillXml(R"(<w:col w:w="{0}" w:space="{1}"/>)", {Twips(width), Twips(section.gap)});
            xml += "</w:cols>";
        } else if (section.columns > 1) {
            xml += FillXml(R"(<w:cols w:num="{0}" w:space="{1}"/>)", {section.columns, Twips(section.gap)});
        }
        if (section.heads && section.heads->isFirstOther) xml += "<w:titlePg/>";
        // Right to left turns the order of the columns as well. A mirrored section whose columns
        // are turned already needs no mark, and one that is turned without being mirrored gets it.
        if (section.isMirrored != section.areColumnsTurned) xml += "<w:bidi/>";
        return xml + "</w:sectPr>";
    }

    const tavro::Handle document_;
    std::vector<int32_t> scans_, tangled_, withLostLetters_;  // pages
    // Handed to each WordText, for body, notes, heads and feet alike.
    int64_t drawings_ = 0;
    double headTop_ = 0, footBottom_ = 0;                   // of the last heads and feet, from the edges of the paper
    // The key is the whole XML with its links, the value the id, which is also the name of the
    // file without its ending.
    std::unordered_map<std::string, std::string> margins_;  // heads and feet, by what they say
    OfficePackage package_;
    // Those of the body; complete once all other parts have been added.
    std::string relationships_;
    std::unordered_map<std::string, std::string> targets_;           // of the ids of pictures
    std::unordered_map<std::string, std::string> known_;             // ids of pictures by their contents
    std::map<std::pair<int32_t, int32_t>, StoredPicture> pictures_;  // by page and place
};

}  // namespace

ExportResult WriteWordDocument(tavro::Handle document, const std::u16string& path, const PageProgress& goOn) {
    // Asked before the writer exists, so a refused document never gets as far as a package.
    if (auto refusal = RefuseEmptyDocument(document)) return *refusal;
    return WordDocumentWriter(document, path).Write(goOn);
}

}  // namespace rireriredor::exports
