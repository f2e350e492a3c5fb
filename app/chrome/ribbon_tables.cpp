/*
 * Holds what the ribbon offers as constant tables: the tabs, their buttons in groups, the rows of
 * the menus and the items of the quick row in the caption. The tables refer to each other by text:
 * a button names its tab and, if it has one, its menu, and the rows of that menu carry the same
 * id. Labels are looked up from the command that a row names, and the tables add text where there
 * is no command or another wording is wanted. Callers read through the spans and text functions at
 * the end, and nothing changes at run time.
 */
#include "app/chrome/ribbon_tables.h"

#include <algorithm>
#include <string_view>

#include "app/chrome/commands.h"

namespace rireriredor {
namespace {

// Values for the isSmall column of kButtons, so that a row reads as a size and not as a bare true
// or false.
constexpr bool kLarge = false, kSmall = true;
// Short names for the kind column. A Menu or Split row also has to give a menu id, since that is
// what finds its rows in kMenuItems. kCommand is written out just where a row must reach its last
// column: "bookmark-page" passes it and an empty menu id to set the label "Bookmark Page".
constexpr RibbonButtonKind kCommand = RibbonButtonKind::Command, kMenu = RibbonButtonKind::Menu,
                           kSplit = RibbonButtonKind::Split;

// Marks a button that does nothing but open a menu. Its texts cannot come from a command, so its
// menu id needs an entry in kMenuTexts; without one the explanation is empty, and so is the label
// unless the row sets its own.
constexpr int32_t kNoCommand = 0;

// The position of a name is the tab's index: 0 is Home and 7, the last, is Edit. The name is both
// what the tab shows and the key in the first column of kButtons, so a renamed tab needs the same
// change in each of its rows. Those rows keep the groups of a tab together in rising order,
// starting again at 1 for the next tab.
constexpr const char* kTabs[] = {"Home", "Comment", "View", "Form", "Protect", "Share", "Help", "Edit"};

// clang-format off
constexpr RibbonButton kButtons[] = {
    {"Home", 1, "hand", cmd::kHand, kLarge},
    {"Home", 1, "select-text", cmd::kSelectText, kLarge},
    {"Home", 1, "snapshot", cmd::kSnapshot, kLarge},
    {"Home", 2, "cut", cmd::kCut, kSmall},
    {"Home", 2, "copy", cmd::kCopy, kSmall},
    {"Home", 2, "paste", cmd::kPaste, kSmall},
    {"Home", 3, "zoom-to", cmd::kZoomTo, kLarge, kMenu, "zoom"},
    {"Home", 3, "actual-size", cmd::kActualSize, kSmall},
    {"Home", 3, "fit-width", cmd::kFitWidth, kSmall},
    {"Home", 3, "fit-page", cmd::kFitPage, kSmall},
    {"Home", 3, "rotate-left", cmd::kRotateViewLeft, kSmall},
    {"Home", 3, "rotate-right", cmd::kRotateViewRight, kSmall},
    {"Home", 3, "read-mode", cmd::kViewReadMode, kSmall},
    {"Home", 4, "edit-text", cmd::kEditText, kLarge},
    {"Home", 4, "edit-object", cmd::kEditObject, kLarge, kSplit, "edit-object"},
    {"Home", 4, "typewriter", cmd::kToolTypewriter, kLarge},
    {"Home", 5, "highlight", cmd::kToolHighlight, kLarge},
    {"Home", 5, "note", cmd::kToolNote, kLarge},
    {"Home", 5, "fill-sign", cmd::kToolFillSign, kLarge},
    {"Home", 6, "ocr", cmd::kOcrRecognize, kLarge},
    {"Home", 6, "export-office", cmd::kExportOffice, kLarge, kMenu, "office"},
    {"Home", 7, "bookmark-page", cmd::kReadingBookmark, kSmall, kCommand, "", "Bookmark Page"},
    {"Home", 7, "first-page", cmd::kFirstPage, kSmall},
    {"Home", 7, "last-page", cmd::kLastPage, kSmall},
    {"Comment", 1, "select-annotation", cmd::kToolSelectAnnot, kLarge},
    {"Comment", 2, "highlight", cmd::kToolHighlight, kLarge},
    {"Comment", 2, "underline", cmd::kToolUnderline, kSmall},
    {"Comment", 2, "strikeout", cmd::kToolStrikeout, kSmall},
    {"Comment", 2, "squiggly-underline", cmd::kToolSquiggly, kSmall},
    {"Comment", 2, "replace-text", cmd::kToolReplaceText, kSmall},
    {"Comment", 2, "insert-text", cmd::kToolInsertText, kSmall},
    {"Comment", 2, "area-highlight", cmd::kToolAreaHighlight, kSmall},
    {"Comment", 3, "note", cmd::kToolNote, kLarge},
    {"Comment", 3, "file-attachment-annotation", cmd::kToolFileAttach, kLarge},
    {"Comment", 4, "typewriter-text", cmd::kToolTypewriter, kSmall},
    {"Comment", 4, "textbox", cmd::kToolTextbox, kSmall},
    {"Comment", 4, "callout", cmd::kToolCallout, kSmall},
    {"Comment", 5, "rectangle", cmd::kToolRectangle, kSmall},
    {"Comment", 5, "oval", cmd::kToolOval, kSmall},
    {"Comment", 5, "cloud", cmd::kToolCloud, kSmall},
    {"Comment", 5, "arrow", cmd::kToolArrow, kSmall},
    {"Comment", 5, "line-annotation", cmd::kToolLine, kSmall},
    {"Comment", 5, "polyline", cmd::kToolPolyLine, kSmall},
    {"Comment", 5, "polygon", cmd::kToolPolygon, kSmall},
    {"Comment", 5, "arc", cmd::kToolArc, kSmall},
    {"Comment", 5, "pencil", cmd::kToolPencil, kSmall},
    {"Comment", 5, "eraser", cmd::kToolEraser, kSmall},
    {"Comment", 6, "measure", kNoCommand, kLarge, kMenu, "measure"},
    {"Comment", 7, "stamp", cmd::kToolStampGallery, kLarge, kSplit, "stamp"},
    {"Comment", 7, "custom-stamp", kNoCommand, kLarge, kMenu, "custom-stamp"},
    {"Comment", 8, "comments-panel", cmd::kCommentsPanel, kLarge},
    {"Comment", 8, "popups", kNoCommand, kSmall, kMenu, "mc.popups"},
    {"Comment", 8, "show-comments", kNoCommand, kSmall, kMenu, "mc.comments"},
    {"Comment", 8, "keep-selected", cmd::kToolKeepSelected, kSmall},
    {"Comment", 8, "summarize-comments", cmd::kCommentsSummarize, kSmall},
    {"Comment", 8, "import-comments", cmd::kCommentsImport, kSmall},
    {"Comment", 8, "export-comments", cmd::kCommentsExport, kSmall, kMenu, "exportcomments"},
    {"Comment", 8, "email-comments", cmd::kCommentsFdfEmail, kSmall},
    {"Comment", 8, "search-highlight", cmd::kSearchHighlight, kSmall},
    {"View", 1, "read-mode", cmd::kViewReadMode, kLarge},
    {"View", 1, "full-screen", cmd::kFullScreen, kLarge},
    {"View", 1, "reflow", cmd::kViewReflow, kSmall},
    {"View", 1, "text-viewer", cmd::kViewTextViewer, kSmall},
    {"View", 1, "auto-scroll", cmd::kViewAutoScroll, kSmall},
    {"View", 2, "single-page", cmd::kSinglePage, kLarge},
    {"View", 2, "continuous", cmd::kContinuous, kLarge},
    {"View", 2, "facing", cmd::kViewFacing, kSmall},
    {"View", 2, "continuous-facing", cmd::kViewContinuousFacing, kSmall},
    {"View", 2, "separate-cover", cmd::kViewSeparateCover, kSmall},
    {"View", 2, "split", kNoCommand, kLarge, kMenu, "split"},
    {"View", 2, "previous-view", cmd::kViewPrevView, kSmall},
    {"View", 2, "next-view", cmd::kViewNextView, kSmall},
    {"View", 2, "fit-visible", cmd::kViewFitVisible, kSmall},
    {"View", 3, "marquee-zoom", cmd::kViewMarquee, kLarge},
    {"View", 3, "loupe", cmd::kViewLoupe, kSmall},
    {"View", 3, "magnifier", cmd::kViewMagnifier, kSmall},
    {"View", 3, "word-count", cmd::kViewWordCount, kSmall},
    {"View", 4, "rulers", cmd::kViewRulers, kSmall},
    {"View", 4, "guides", cmd::kViewGuides, kSmall},
    {"View", 4, "line-weights", cmd::kViewLineWeights, kSmall},
    {"View", 4, "cursor-coordinate", cmd::kViewCursorCoord, kSmall},
    {"View", 4, "navigation-panels", cmd::kNavigationPanels, kSmall, kSplit, "panels", "Navigation Panels"},
    {"View", 4, "status-bar", kNoCommand, kSmall, kMenu, "status-bar"},
    {"View", 5, "day", cmd::kDayMode, kSmall},
    {"View", 5, "night", cmd::kNightMode, kSmall},
    {"View", 5, "eye-comfort", cmd::kViewEyeComfort, kSmall},
    {"View", 5, "sepia", cmd::kViewSepia, kSmall},
    {"View", 6, "start-page", cmd::kViewStartPage, kSmall},
    {"View", 7, "read-aloud", cmd::kReadActivate, kLarge, kSplit, "read-aloud"},
    {"Form", 1, "highlight-fields", cmd::kFormHighlightFields, kLarge},
    {"Form", 1, "reset-form", cmd::kFormReset, kLarge},
    {"Form", 2, "fill-sign", cmd::kToolFillSign, kLarge},
    {"Form", 3, "import-form", cmd::kFormImport, kLarge},
    {"Form", 3, "export-form", kNoCommand, kLarge, kMenu, "export-form"},
    {"Form", 3, "form-to-sheet", kNoCommand, kLarge, kMenu, "form-to-sheet"},
    {"Protect", 1, "password-security", cmd::kProtectPassword, kLarge},
    {"Protect", 2, "place-signature", cmd::kSignPlace, kLarge},
    {"Protect", 2, "sign-document", cmd::kSignDocument, kLarge},
    {"Protect", 2, "time-stamp", cmd::kSignTimeStamp, kLarge},
    {"Protect", 2, "validate-signatures", cmd::kSignValidate, kLarge},
    {"Protect", 3, "digital-ids", cmd::kSignDigitalIds, kLarge},
    {"Protect", 3, "trusted-certificates", cmd::kSignTrustedCerts, kLarge},
    {"Protect", 4, "watermark", kNoCommand, kLarge, kMenu, "watermark"},
    {"Share", 1, "email-tab", cmd::kEmailCurrentTab, kLarge},
    {"Share", 1, "email-all-tabs", cmd::kEmailAllTabs, kLarge},
    {"Share", 2, "evernote", cmd::kShareEvernote, kLarge},
    {"Share", 2, "one-note", cmd::kShareOneNote, kLarge},
    {"Share", 3, "shared-files", cmd::kShareFiles, kLarge},
    {"Share", 3, "manage-shared-review", cmd::kShareManageShared, kSmall},
    {"Share", 3, "manage-email-review", cmd::kShareManageEmail, kSmall},
    {"Share", 3, "tracker", cmd::kShareTracker, kSmall},
    {"Help", 1, "user-manual", cmd::kHelpUserManual, kLarge},
    {"Help", 1, "help-center", cmd::kHelpCenter, kLarge},
    {"Help", 1, "command-line-help", cmd::kHelpCommandLine, kLarge},
    {"Help", 2, "set-default", cmd::kHelpSetDefault, kLarge},
    {"Help", 2, "plugins", cmd::kHelpPlugins, kLarge},
    {"Help", 2, "touch-mode", kNoCommand, kLarge, kMenu, "mouse-mode"},
    {"Help", 2, "about", cmd::kAbout, kLarge},
    {"Edit", 1, "edit-text", cmd::kEditText, kLarge},
    {"Edit", 1, "edit-object", cmd::kEditObject, kLarge, kSplit, "edit-object"},
    {"Edit", 1, "add-text", cmd::kToolAddText, kLarge},
    {"Edit", 2, "insert-pages", kNoCommand, kLarge, kMenu, "insert-pages"},
    {"Edit", 2, "delete-pages", cmd::kPagesDelete, kLarge},
    {"Edit", 2, "extract-pages", cmd::kPagesExtract, kLarge},
    {"Edit", 2, "rotate-pages", cmd::kPagesRotate, kLarge, kCommand, "", "Rotate"},
    {"Edit", 2, "move-page", cmd::kPagesMove, kLarge, kCommand, "", "Move"},
    {"Edit", 3, "watermark", kNoCommand, kLarge, kMenu, "watermark"},
    {"Edit", 4, "ocr", cmd::kOcrRecognize, kLarge},
};

// Texts of the buttons that have no command.
struct MenuText {
    // A view and not a plain pointer, so that == compares the characters; equal ids in different
    // tables need not share an address.
    std::string_view menuId;
    const char* label;
    // May be left out, as for "status-bar" and "mouse-mode", and is then empty but not null.
    const char* explanation = "";
};
// Keyed by menu id and not by button, so one entry serves all buttons that open the same menu:
// "watermark" gives its texts to a button on Protect and to another on Edit. Each menu id that
// stands beside kNoCommand in kButtons has an entry. "zoom" has none, although "zoom-to" opens it,
// because that button takes its texts from kZoomTo.
constexpr MenuText kMenuTexts[] = {
    {"measure", "Measure", "Leaves a length or an area on the page as a comment."},
    {"custom-stamp", "Custom Stamp", "Puts a text or a picture of your own on a page, and keeps it for all documents."},
    {"mc.popups", "Popups", "Opens or closes the notes of the comments."},
    {"mc.comments", "Show / Hide", "Hiding comments does not remove them."},
    {"split", "Split", "Several places of one document at once."},
    {"status-bar", "Status Bar"},
    {"export-form", "Export", "Writes the values of the fields without the pages."},
    {"form-to-sheet", "Form to Sheet", "Collects filled forms as rows of a CSV file."},
    {"watermark", "Watermark", "A mark across the pages, such as \"Draft\"."},
    {"mouse-mode", "Touch Mode"},
    {"insert-pages", "Insert", "Adds pages to the document."},
};

// A row with nothing but a menu id, the other fields keeping their defaults, divides that menu at
// this place. The function has to be constexpr because kMenuItems, itself constexpr, calls it in
// its initialiser.
constexpr RibbonMenuItem Separator(const char* menuId) {
    return {menuId};
}

// The columns after the menu id are the icon, the command, a number that goes with the command,
// and a label of the row's own. The number lets one command serve several rows: kZoomTo appears
// with 50 to 800 for the zoom steps. In "quick-access" it is a position in kQatItems, 0 for "open"
// up to 8 for "document-properties", so the two tables have to change together. A subMenuId names
// a further menu in this same list, such as "read-speed" under "read-aloud".
constexpr RibbonMenuItem kMenuItems[] = {
    {"zoom", "magnifying-glass-plus", cmd::kZoomIn},
    {"zoom", "magnifying-glass-minus", cmd::kZoomOut},
    Separator("zoom"),
    {"zoom", "", cmd::kZoomTo, 50, "50 %"},
    {"zoom", "", cmd::kZoomTo, 75, "75 %"},
    {"zoom", "", cmd::kZoomTo, 100, "100 %"},
    {"zoom", "", cmd::kZoomTo, 125, "125 %"},
    {"zoom", "", cmd::kZoomTo, 150, "150 %"},
    {"zoom", "", cmd::kZoomTo, 200, "200 %"},
    {"zoom", "", cmd::kZoomTo, 400, "400 %"},
    {"zoom", "", cmd::kZoomTo, 800, "800 %"},
    {"edit-object", "selection-all", cmd::kEditObject, 0, "All"},
    {"edit-object", "text-t", cmd::kEditObject, 1, "Text"},
    {"edit-object", "image", cmd::kEditObject, 2, "Image"},
    {"edit-object", "shapes", cmd::kEditObject, 3, "Shape"},
    {"edit-object", "gradient", cmd::kEditObject, 4, "Shading"},
    {"office", "file-doc", cmd::kExportWord},
    {"office", "file-doc", cmd::kExportWord, 1, "To Word 97-2003"},
    {"office", "file-xls", cmd::kExportExcel, 2},
    {"office", "file-xls", cmd::kExportExcel, 3, "To XML Spreadsheet 2003"},
    {"office", "file-ppt", cmd::kExportPowerpoint, 4},
    {"office", "file", cmd::kExportXps, 5},
    {"measure", "ruler", cmd::kToolDistance},
    {"measure", "path", cmd::kToolPerimeter},
    {"measure", "polygon", cmd::kToolAreaPolygon},
    {"measure", "circle", cmd::kToolAreaCircle},
    {"stamp", "", cmd::kToolStamp, 5, "Approved"},
    {"stamp", "", cmd::kToolStamp, 9, "Reviewed"},
    {"stamp", "", cmd::kToolStamp, 10, "Received"},
    {"stamp", "", cmd::kToolStamp, 14, "Draft"},
    {"stamp", "", cmd::kToolStamp, 11, "Final"},
    {"stamp", "", cmd::kToolStamp, 15, "Confidential"},
    {"stamp", "", cmd::kToolStamp, 6, "Void"},
    {"stamp", "", cmd::kToolStamp, 19, "Sign Here"},
    Separator("stamp"),
    {"stamp", "stamp", cmd::kToolStampGallery, 0, "All Stamps"},
    {"custom-stamp", "plus-circle", cmd::kToolCustomStampCreate},
    {"custom-stamp", "clock", cmd::kToolCustomStampDynamic},
    {"custom-stamp", "clipboard", cmd::kToolStampClipboard},
    Separator("custom-stamp"),
    {"custom-stamp", "list-bullets", cmd::kToolCustomStampManage},
    {"custom-stamp", "palette", cmd::kToolCustomStampPalette},
    {"custom-stamp", "star", cmd::kToolCustomStampFavorites},
    {"mc.popups", "", cmd::kCommentsOpenAllPopups},
    {"mc.popups", "", cmd::kCommentsCloseAllPopups},
    {"mc.comments", "", cmd::kCommentsShowAll},
    {"mc.comments", "", cmd::kCommentsHideAll},
    {"exportcomments", "", cmd::kCommentsExport, 0, "All Comments"},
    {"exportcomments", "", cmd::kCommentsExport, 1, "Selected Comments"},
    {"exportcomments", "", cmd::kCommentsExport, 2, "Highlighted Text"},
    {"split", "split-horizontal", cmd::kViewSplitV},
    {"split", "split-vertical", cmd::kViewSplitH},
    {"split", "squares-four", cmd::kViewSplitSpreadsheet},
    Separator("split"),
    {"split", "sort-descending", cmd::kViewReverse},
    {"panels", "bookmarks", cmd::kBookmarksPanel},
    {"panels", "files", cmd::kPagesPanel},
    {"panels", "chats", cmd::kCommentsPanel},
    {"panels", "paperclip", cmd::kPanelAttachments},
    {"panels", "stack", cmd::kPanelLayers},
    {"panels", "lock-key", cmd::kPanelSecurity},
    {"panels", "seal-check", cmd::kPanelSignatures},
    {"panels", "article", cmd::kPanelArticles},
    {"status-bar", "", cmd::kStatusBarShow},
    {"status-bar", "", cmd::kStatusBarHide},
    {"status-bar", "", cmd::kViewStatusBarAutoHide},
    {"read-aloud", "file", cmd::kReadCurrentPage},
    {"read-aloud", "files", cmd::kReadFromCurrent},
    {"read-aloud", "pause", cmd::kReadPause},
    {"read-aloud", "stop", cmd::kReadStop},
    Separator("read-aloud"),
    {.menuId = "read-aloud", .command = cmd::kReadSpeed, .subMenuId = "read-speed"},
    {.menuId = "read-aloud", .command = cmd::kReadVolume, .subMenuId = "read-volume"},
    {"read-speed", "", cmd::kReadSpeed, -4, "Slow"},
    {"read-speed", "", cmd::kReadSpeed, 0, "Normal"},
    {"read-speed", "", cmd::kReadSpeed, 4, "Fast"},
    {"read-speed", "", cmd::kReadSpeed, 8, "Very Fast"},
    {"read-volume", "", cmd::kReadVolume, 25, "25 %"},
    {"read-volume", "", cmd::kReadVolume, 50, "50 %"},
    {"read-volume", "", cmd::kReadVolume, 75, "75 %"},
    {"read-volume", "", cmd::kReadVolume, 100, "100 %"},
    {"export-form", "file", cmd::kFormExportFile},
    {"export-form", "envelope-simple", cmd::kFormExportEmail},
    {"form-to-sheet", "rows-plus-bottom", cmd::kFormToSheetAppend},
    {"form-to-sheet", "table", cmd::kFormToSheetCombine},
    {"watermark", "plus-circle", cmd::kWatermarkAdd},
    {"watermark", "pencil-simple", cmd::kWatermarkUpdate},
    {"watermark", "trash", cmd::kWatermarkRemoveAll},
    {"mouse-mode", "mouse", cmd::kMouseMode},
    {"mouse-mode", "hand-tap", cmd::kTouchMode},
    {"insert-pages", "file-pdf", cmd::kPagesInsertFile},
    {"insert-pages", "folder-open", cmd::kPagesInsertFolder},
    {"insert-pages", "tabs", cmd::kPagesInsertOpen},
    {"insert-pages", "clipboard", cmd::kPagesInsertClipboard},
    {"insert-pages", "file", cmd::kPagesInsertBlank},
    {"insert-pages", "file-arrow-down", cmd::kPagesInsertIntoFile},
    Separator("insert-pages"),
    {"insert-pages", "globe", cmd::kPagesInsertWeb},
    {"insert-pages", "scan", cmd::kPagesInsertScanner},
    {.menuId = "quick-access", .ownLabel = "Show in This Row"},
    {"quick-access", "", cmd::kQatCustomize, 0, "Open"},
    {"quick-access", "", cmd::kQatCustomize, 1, "Save"},
    {"quick-access", "", cmd::kQatCustomize, 2, "Print"},
    {"quick-access", "", cmd::kQatCustomize, 3, "Email Current Tab"},
    {"quick-access", "", cmd::kQatCustomize, 4, "Undo"},
    {"quick-access", "", cmd::kQatCustomize, 5, "Redo"},
    {"quick-access", "", cmd::kQatCustomize, 6, "Save As"},
    {"quick-access", "", cmd::kQatCustomize, 7, "Close"},
    {"quick-access", "", cmd::kQatCustomize, 8, "Properties"},
};
// clang-format on

constexpr QatItem kQatItems[kQatItemCount] = {
    {"open", cmd::kOpen, "open-file"},
    {"save-as-pdf-print", cmd::kSave, "save"},
    {"print", cmd::kPrint, "print"},
    {"email-current-tab", cmd::kEmailCurrentTab, "email-tab"},
    {"undo", cmd::kUndo, "undo"},
    {"redo", cmd::kRedo, "redo"},
    {"save-as", cmd::kSaveAs, "save-as"},
    {"close", cmd::kClose, "close"},
    {"document-properties", cmd::kProperties, "document-properties"},
};

// Shared by LabelOf and ExplanationOf, which differ just in the field they want. That field is
// passed as a pointer to member, once for CommandDef and once for MenuText, since the text may
// come from either. The command goes first, and the menu id is looked up if CommandByNumber finds
// none: "cut" is answered by kCut, "measure" by the entry with that menu id.
const char* TextOf(const RibbonButton& button, const char* CommandDef::*ofCommand, const char* MenuText::*ofMenu) {
    if (const CommandDef* command = CommandByNumber(button.command)) return command->*ofCommand;
    // The projection makes find compare the menuId field alone. Building the view needs a
    // button.menuId that is not null, which PaintButton relies on as well when it reads the first
    // character.
    const auto* menu = std::ranges::find(kMenuTexts, std::string_view(button.menuId), &MenuText::menuId);
    // A miss gives an empty text and not null, so callers can decode the result without a test.
    return menu == std::end(kMenuTexts) ? "" : menu->*ofMenu;
}

}  // namespace

// Gives the rows of all tabs in sequence; picking out one tab is left to the caller. The table
// lives as long as the program, so a pointer to a row, such as PlacedButton holds, stays valid
// when the layout is made again.
std::span<const RibbonButton> RibbonButtons() {
    return kButtons;
}

// The button's own label goes before the command's: "rotate-pages" shows "Rotate" whatever label
// kPagesRotate has. The test reads the first character, so ownLabel may be empty but not null.
const char* LabelOf(const RibbonButton& button) {
    return *button.ownLabel ? button.ownLabel : TextOf(button, &CommandDef::label, &MenuText::label);
}

// There is no counterpart to ownLabel here: a button with its own label, such as "Move", is still
// explained by the text of its command.
const char* ExplanationOf(const RibbonButton& button) {
    return TextOf(button, &CommandDef::explanation, &MenuText::explanation);
}

std::span<const RibbonMenuItem> RibbonMenuItems() {
    return kMenuItems;
}

// Unlike a button, a menu row has no second table to fall back on. Without a known command it
// gives its own label as it stands, as for "Show in This Row".
const char* LabelOf(const RibbonMenuItem& item) {
    const CommandDef* command = CommandByNumber(item.command);
    // The || binds tighter than the ?:, so either condition chooses ownLabel. The row with "50 %"
    // shows that and not the label of kZoomTo, while the row for kZoomIn has no label of its own
    // and shows the command's. Testing command here also keeps command->label from being read
    // through null.
    return *item.ownLabel || !command ? item.ownLabel : command->label;
}

// The order matters to callers: PaintTab uses the index of a tab's spot directly as a position in
// this span.
std::span<const char* const> RibbonTabs() {
    return kTabs;
}

// The extent is part of the type, so a caller knows the number of items at compile time. The index
// of a Qat spot and the numbers in the "quick-access" rows are positions in this table, and a new
// item in the middle would shift them.
std::span<const QatItem, kQatItemCount> QatItems() {
    return kQatItems;
}

// Turns a position into the item's text id: 0 gives "open", 8 gives "document-properties". A
// negative number, or one from kQatItemCount on, gives an empty text instead of reading outside
// the table.
const char* QatItemId(int32_t item) {
    return item >= 0 && item < kQatItemCount ? kQatItems[item].id : "";
}

}  // namespace rireriredor
