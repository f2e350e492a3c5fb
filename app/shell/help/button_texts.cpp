/*
 * Looks up a short explanation for a ribbon button in a fixed table. ButtonExplanation picks one
 * id from the button, the command's or else the drop-down's, and searches the rows for it from the
 * top. Nothing is allocated or changed: the texts are string literals, so the pointer that comes
 * back stays valid for the whole run and must not be freed. A button without a row is a normal
 * case and gives an empty text, so leaving a row out does no harm to the lookup.
 */
#include "app/shell/help/button_texts.h"

#include <algorithm>
#include <string_view>

namespace rireriredor {
namespace {

// One row of the table. Both members point at string literals, which is what lets the table be
// constexpr and lets ButtonExplanation hand out `text` as it is.
struct Explanation {
    // Compared whole and with case, so it has to be spelled exactly as the button spells it,
    // prefix included: "edit-cut" would not find "f-edit-cut".
    std::string_view id;  // of the button's command; of its drop-down when it has none
    // Ends with a zero and is not null in any row, so a caller can test its first character to see
    // whether there is a text.
    const char* text;
};

// The order of the rows has no meaning for the lookup, but if an id stood here twice, only the
// upper row would be used. Some texts lean on a neighbour's: "The same, closed." for
// f-tool-polygon makes sense after the text of f-tool-poly-line, and "The same with every open
// document." after that of email-current-tab. Whoever rewords or removes one of those has to look
// at the other. An id that no button carries does nothing, and the compiler does not report it.
constexpr Explanation kExplanations[] = {
    {"hand", "Drag to move the page; click a link to follow it."},
    {"select-text-and-image", "Drag over text to select it, or click a picture."},
    {"f-home-snapshot", "Copies a dragged area of the page as a picture."},
    {"f-edit-cut", "Takes a comment off the page, to be pasted elsewhere."},
    {"copy", "Copies what is selected."},
    {"f-edit-paste", "Puts the comment that was cut on a page."},
    {"zoom-to", "Makes the pages larger or smaller on the screen."},
    {"actual-size", "Shows the pages at 100 %."},
    {"fit-width", "Makes the page as wide as the window."},
    {"fit-page", "Shows the whole page."},
    {"rotate-view-left", "Turns the view; Rotate on the Edit tab turns pages for good."},
    {"f-view-read-mode", "Leaves only the pages and a small bar on the screen."},
    {"f-edit-text", "Click text of the page itself to change its words."},
    {"f-edit-object", "Selects and moves the page's own text, pictures and shapes."},
    {"f-tool-add-text", "Click and type; the text lies on the page as a comment."},
    {"f-tool-typewriter", "Click and type anywhere on the page."},
    {"f-tool-highlight", "Drag over text to mark it in colour."},
    {"f-tool-note", "Click to leave a note behind a small icon."},
    {"f-tool-fill-sign", "Text, ticks and your signature, for forms without fields."},
    {"f-ocr-recognize", "Makes scanned pages searchable; needs tesseract."},
    {"f-export-office", "Converts the document for an office program."},
    {"f-reading-bookmark", "Marks the page for you, without changing the file."},
    {"f-tool-select-annot", "Click a comment to move, resize or restyle it."},
    {"f-tool-underline", "Drag over text to draw a line below it."},
    {"f-tool-strikeout", "Drag over text to draw a line through it."},
    {"f-tool-squiggly", "Drag over text to draw a wavy line below it."},
    {"f-tool-replace-text", "Strikes text out and proposes another."},
    {"f-tool-insert-text", "Marks a place where text should be added."},
    {"f-tool-area-highlight", "Marks a rectangle in colour, also where there is no text."},
    {"f-tool-file-attach", "Puts a file into the document, behind an icon."},
    {"f-tool-textbox", "Text in a frame."},
    {"f-tool-callout", "Text in a frame, with an arrow to what it is about."},
    {"f-tool-rectangle", "Drag from one corner to the other; an oval likewise."},
    {"f-tool-cloud", "A scalloped outline, as round a change in a drawing."},
    {"f-tool-arrow", "Drag from the beginning to the end; a line likewise."},
    {"f-tool-poly-line", "Click each corner and double-click the last."},
    {"f-tool-polygon", "The same, closed."},
    {"f-tool-pencil", "Draws freehand."},
    {"f-tool-eraser", "Removes pencil strokes."},
    {"measure", "Leaves a length or an area on the page as a comment."},
    {"f-tool-stamp-gallery", "Choose a stamp, then click to place it."},
    {"custom-stamp", "Stamps of your own, which are kept for all documents."},
    {"f-comments-panel", "Lists the document's comments beside the pages."},
    {"mc.popups", "Opens or closes the notes of the comments."},
    {"mc.comments", "Hiding comments does not remove them."},
    {"f-tool-keep-selected", "The tool stays chosen after each comment."},
    {"f-comments-summarize", "Writes a list of all comments into a new file."},
    {"f-comments-import", "Adds comments from an XFDF or FDF file."},
    {"f-comments-export", "Writes the comments into a file without the pages."},
    {"f-comments-fdf-email", "Sends the comments without the document."},
    {"f-search-highlight", "Highlights every place where a text occurs."},
    {"full-screen", "Esc brings the window back."},
    {"f-view-reflow", "Wraps the text to the width of the window."},
    {"f-view-text-viewer", "Shows the plain text, to be read or copied."},
    {"f-view-auto-scroll", "Scrolls by itself; Up and Down set the speed, Esc stops."},
    {"single-page", "One page at a time."},
    {"continuous", "Pages one below the other."},
    {"f-view-facing", "Two pages side by side, a pair at a time."},
    {"f-view-continuous-facing", "Pairs of pages one below the other."},
    {"f-view-separate-cover", "The first page stands alone, as in a book."},
    {"split", "Several places of one document at once."},
    {"f-view-prev-view", "Back to where you were, as after following a link."},
    {"f-view-fit-visible", "Zooms to the page's content, without its margins."},
    {"f-view-marquee", "Drag a rectangle to zoom to it."},
    {"f-view-loupe", "Enlarges a part of the page in a small window."},
    {"f-view-word-count", "Counts words and characters."},
    {"f-view-rulers", "In the units that Preferences names."},
    {"f-view-guides", "Lines to align by; they are not printed or saved."},
    {"f-view-line-weights", "Switched off, all lines of a drawing are shown thin."},
    {"f-view-cursor-coord", "Shows where on the page the pointer is."},
    {"show-hide-navigation-panels", "What stands at the left of the pages."},
    {"day", "The light window."},
    {"night-mode", "The dark window."},
    {"f-view-eye-comfort", "Tints the pages on the screen; Sepia likewise."},
    {"f-view-start-page", "Lists the recent files while no document is open."},
    {"f-read-activate", "Speaks the text; needs speech-dispatcher."},
    {"f-form-highlight-fields", "Tints the fields so that none is overlooked."},
    {"f-form-reset", "Gives every field its first value back."},
    {"f-form-import", "Fills the fields from a data file."},
    {"export-form", "Writes the values of the fields without the pages."},
    {"form-to-sheet", "Collects filled forms as rows of a CSV file."},
    {"f-protect-password", "Sets passwords for opening and for changing the file."},
    {"f-sign-place", "Drag the place where a signature is to be seen."},
    {"f-sign-document", "Signs with one of your digital IDs."},
    {"f-sign-time-stamp", "Has a server attest that the file existed at this time."},
    {"f-sign-validate", "Checks who signed, and whether the file changed since."},
    {"f-sign-digital-ids", "The certificates that you sign with."},
    {"f-sign-trusted-certs", "The certificates whose signatures you trust."},
    {"watermark", "A mark across the pages, such as \"Draft\"."},
    {"email-current-tab", "Opens a new message with this document attached."},
    {"f-email-all-tabs", "The same with every open document."},
    {"f-help-set-default", "Has the desktop open PDF files with this reader."},
    {"insert-pages", "Adds pages to the document."},
    {"f-pages-delete", "Removes a range of pages."},
    {"f-pages-extract", "Writes a range of pages into a new file."},
    {"f-pages-rotate", "Turns pages in the file."},
    {"f-pages-move", "Gives a page another place."},
};

}  // namespace

// Reads the first character of commandId and builds a string_view from whichever id it takes, so
// commandId must not be null, nor menuId when commandId is empty. The result is never null.
const char* ButtonExplanation(const RibbonButton& button) {
    // The command wins when there are both ids, and the drop-down's row is then not tried even if
    // the command has none. A button with an empty commandId and the menuId "measure" gets the
    // text about leaving a length or an area on the page.
    const std::string_view id = *button.commandId ? button.commandId : button.menuId;
    // The projection compares `id` with the id of a row, so no temporary Explanation is needed.
    // The search is linear, and costs the most for a button without a row.
    const Explanation* row = std::ranges::find(kExplanations, id, &Explanation::id);
    // The end pointer means that no row matched and must not be dereferenced. An empty literal
    // takes its place, which also covers a button with both ids empty, as no row has an empty id.
    return row == std::end(kExplanations) ? "" : row->text;
}

}  // namespace rireriredor
