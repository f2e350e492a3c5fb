#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/content/editing/display_list.h"
#include "engine/content/editing/line_shift.h"
#include "engine/content/editing/object_finder.h"
#include "engine/content/editing/shown_texts.h"
#include "engine/content/editing/text_copies.h"
#include "engine/content/editing/text_replacement.h"
#include "engine/content/editing/visible_content.h"
#include "engine/content/finding/dragged_text.h"
#include "engine/content/finding/text_search.h"
#include "engine/content/finding/text_selection.h"
#include "engine/content/reading/text_interpreter.h"
#include "engine/document/document.h"

namespace tavro {

// One page of a document, opened for finding, measuring and changing what stands on it. "PSR" in a name says that it
// belongs to such a page: the flat API's functions begin with pdfPSR, its records with Psr. One thread at a time uses a
// context; it holds all that it needs, so that finding and measuring need no lock of the document.
class PSRContext : public LObject {
  public:
    PSRContext();
    ~PSRContext() override;

    // Pages count from 1. Annotations and other forms above the page are found but not changed.
    bool LoadPage(const TTavroPdfDoc& doc, int32_t page, TextOptions options, uint32_t displayFlags);
    int32_t PageNumber() const { return pageNumber_; }  // 0: none
    const PageText& Text() const { return *text_; }
    const DisplayList& Objects() const { return objects_; }

    // The first match that begins at `from` or behind it, or the last one that ends at `before` or earlier; empty when
    // there is none.
    TextStretch Find(const SearchPattern& pattern, size_t from);
    TextStretch FindBackward(const SearchPattern& pattern, size_t before);

    const TextFlow& Flow();
    const std::vector<TextCell>& Cells();
    std::u16string TextOf(TextStretch stretch);
    struct CopiedLine {
        Rect box;
        bool goesOn;  // on the baseline of the one before
    };
    std::u16string CopyOf(TextStretch stretch, std::vector<CopiedLine>& lines);  // with tabs between columns of a table
    std::vector<RunPart> RunPartsOf(TextStretch stretch);
    const std::vector<TextQuad>& LinesOf(TextStretch stretch);  // holds until the next call
    // The text that an entry of Objects() is a part of; null for other objects and text that cannot be read.
    const ShownText* TextOfObject(int32_t object);

    // The place in it that is nearest to a point of the page.
    size_t PlaceInText(const ShownText& text, Point point) {
        return TextBodies(*text_, Flow(), &text.stretch).PositionAt(point) - text.stretch.start;
    }
    // Selects what a pointer takes on its way between two points; null is the beginning and the end of the running
    // text. What stands among it and isn't meant has no part in the stretch that this gives.
    TextStretch SelectBetween(const Point* from, const Point* to);
    TextStretch SelectAll();
    std::u16string TextUnder(std::span<const Point> corners);  // see TextBodies::Under; joined by blanks

    // The entry that a click takes: see ObjectFinder. It and the next three need kPsrLoadMeasureText.
    int32_t ObjectAt(Point point, double reach, PsrObjectKind kind);
    bool IsShading(int32_t object) const;  // or a path that is filled with one
    // The part of the page where clips let an entry be seen; nothing when its layer or its opacity hides it.
    std::optional<Rect> SeenAreaOf(int32_t object) const;
    // Whether an entry's text is only there to be found, as over or below the picture of a scan.
    bool IsTextUnseen(int32_t object);
    // The page was edited since another context has loaded it: what was one text there stays one text, whatever it
    // touches by now.
    void Follow(PSRContext& before);
    int32_t FollowedObject(int32_t object) const;  // an entry of that context; -1 when it is gone

    TextStretch selection;
    std::deque<std::u16string> matchTexts;  // of matches; they stay until the context goes
    std::u16string selectedText;            // until the next selection
    std::vector<CopiedLine> selectedLines;  // of that text
    std::u16string rectText;
    std::vector<std::string> fontNames;  // families for letters that a replaced text's font lacks

    // Edits wait until they are written back, also while other pages are loaded; after that the page has to be loaded
    // again. Each gives false when it can't be done, and changes nothing then. An object is an entry of Objects(), or
    // an operation by an index behind the last entry. One that shows text goes with all of that text.
    bool Replace(TextStretch stretch, std::u16string_view newText, const TextEncoder& encode,
                 const OtherFontEncoder& encodeInOther);
    // What is painted in the shape of several texts stays in the others, unless `withOtherLetters` takes these as well.
    bool DeleteObject(int32_t object, bool withOtherLetters = false);
    bool TransformObject(int32_t object, const Matrix& matrix);
    // Transforms an object in the page's user space, without the rest of a text object, and with what shapes the object
    // there, such as a clip or a pattern. `carry` makes of content that shows it by itself what can stand in the page.
    using ContentCarrier = std::function<std::optional<std::string>(const std::string& alone)>;
    bool MoveObject(int32_t object, const Matrix& way, const ContentCarrier& carry);
    // Content that shows an object by itself; see ObjectAlone.
    std::optional<std::string> ContentOf(int32_t object);
    void DropEdits() { edit_ = {}; }
    // How something that lies over the line moves on the page with the last text that was replaced; nothing when it
    // stays. Of the page as it was loaded.
    std::optional<LineShift::Way> ShiftOf(const Rect& box) const { return LineShift(*text_, moved_).OfPageBox(box); }
    // Writes the edits into the page. False without edits, and when the page no longer has the content that was loaded.
    bool WriteBack(TTavroPdfDoc& doc);

  private:
    std::optional<DisplayList::OpRange> RangeOf(int32_t object) const;
    const PsrOp& OpAt(int32_t op) const { return content_->ops[static_cast<size_t>(op)]; }
    Rect BoxOfObject(const DisplayList::OpRange& range) const;  // on the page, clips aside
    std::vector<int32_t> PaintingIn(const DisplayList::OpRange& range) const;
    std::vector<int32_t> LettersWith(int32_t string) const;  // the strings of its text object that clip what follows
    // What is painted in the shape of a text's letters.
    std::vector<DisplayList::OpRange> ShapedBy(const DisplayList::OpRange& text) const;
    std::vector<DisplayList::OpRange> PaintedBy(int32_t object);  // with what it shapes
    const ShownTexts& Texts();
    // With a word goes what crosses it out.
    void RemoveCrossings(std::vector<StringEdit>& edits);
    std::vector<TextStretch> PiecesOf(TextStretch stretch);
    // The strings of a text, with all that shows it over again; empty for other objects.
    CopyingStrings StringsOfText(int32_t object);
    bool AddEdit(const std::vector<ContentChange>& changes, const std::vector<StringEdit>& strings);

    int32_t pageNumber_ = 0;
    Rect shown_;  // of the page
    std::shared_ptr<const PsrContent> content_;
    std::shared_ptr<const PageText> text_;
    DisplayList objects_;
    VisibleContent visible_;
    MovedLine moved_;

    std::vector<int32_t> followed_;    // entries, by those of the context before
    std::vector<int32_t> knownTexts_;  // by operation

    // All of it is said of the content as it was loaded.
    struct Edit {
        int32_t rebuiltPage = 0;  // 0: none
        std::shared_ptr<const PsrContent> content;
        std::vector<ContentChange> changes;
        std::vector<StringEdit> strings;
        std::string rebuiltText;
    };
    Edit edit_;

    // Made when they are first asked for
    bool hasFlow_ = false, isPrepared_ = false;
    TextFlow flow_;
    std::optional<std::vector<TextCell>> cells_;
    std::optional<ShownTexts> texts_;
    std::optional<ObjectFinder> finder_;
    std::u16string prepared_;  // for searches
    std::vector<uint32_t> origins_;
    std::optional<TextBodies> bodies_;
    struct {
        TextStretch all;
        std::vector<TextStretch> pieces;
    } dragged_;
    TextStretch measured_;
    std::vector<TextQuad> lines_;
};

}  // namespace tavro
