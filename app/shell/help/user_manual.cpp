/*
 * Writes the user manual as a PDF and finds the copy to open. LocateUserManual prefers a file from
 * a docs folder near the program; without one it takes the copy in the cache, which
 * GenerateUserManual writes anew when it is older than the program. WritePages leads one
 * ManualWriter through the sections, and as each appends where the one before stopped, the order
 * of calls is the order of the manual. Tabs, buttons, menus and shortcuts come from the program's
 * own tables, while the prose is fixed text here and has to be kept in step by hand.
 */
#include "app/shell/help/user_manual.h"

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <string_view>
#include <utility>

#include "app/chrome/commands.h"
#include "app/chrome/ribbon_tables.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/help/help.h"
#include "app/shell/help/manual_writer.h"
#include "app/shell/paths.h"
#include "engine/api/documents.h"
#include "engine/api/save.h"
#include "platform/base/desktop_entry.h"
#include "platform/base/files.h"
#include "platform/base/handed_over_files.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace {

using Style = ManualWriter::Style;
using base::DecodeUtf8;

// Shared by ShippedManual, which looks for it in docs folders, and ManualCachePath, so both copies
// carry the same name.
constexpr char kFileName[] = "RirerIredor_Manual.pdf";
// An empty Style is size 10 with indent 12. Menus are set at 9 and 18 points further in, so that
// they stand out below their button.
constexpr Style kBody, kMenuHeadingStyle{.size = 9, .indent = 30, .bold = true};
constexpr Style kMenuRow{.size = 9, .indent = 30, .colour = 0x303030};
constexpr Style kKey{.bold = true}, kExplanation{.colour = 0x606060};
// A column leaves 483 - 12 - its width for the text beside it: 361 points behind a shortcut, 301
// behind a button and 251 behind an errand. WriteEntry does not break the term, so a name wider
// than its column would run into the text.
constexpr double kBetweenParagraphs = 6, kBetweenGroups = 3, kKeyColumn = 110, kButtonColumn = 170, kErrandColumn = 220;

// A paragraph for the section of one tab. Several rows may name the same tab; WriteTab prints them
// in the order of the table.
struct TabParagraph {
    std::string_view tab;
    const char16_t* text;
};
// Only the order within one tab matters: WriteTab picks its rows by name, and the sections follow
// RibbonTabs. A tab name that RibbonTabs lacks drops its text without any message, and the names
// are compared with case, so a renamed tab has to be renamed here too.
constexpr TabParagraph kTabIntroductions[] = {
    {"Home",
     u"What one needs for reading. With the Hand, dragging moves the page and a click follows a link; with Select, "
     u"dragging selects text, which a right click copies or marks, and a click selects a picture of the page. A table "
     u"that is copied keeps its rows and columns in a spreadsheet. "
     u"Zooming and rotating here change only the view, never the file."},
    {"Home",
     u"Recognize Text lays invisible text over scanned pages, also those that lie askew or on their side, so that they "
     u"can be searched and copied. The picture of the page stays as it is. Where it was not sure of words it says on "
     u"which pages; check them, Edit Text can mend them. A page can be recognised again, as in another language: the "
     u"new text takes the place of the old one. Numbers that were unclear have \"?\" behind them, and a spreadsheet "
     u"does not add them up. Further languages are Debian's packages tesseract-ocr-deu and so on."},
    {"Home",
     u"To Office writes the document as it is shown. Excel gets a sheet for each page, with its texts and numbers in "
     u"rows and columns; a number is one that can be added up, and what could be read in two ways stays a text. "
     u"PowerPoint and XPS get a picture of each page."},
    {"Home",
     u"To Word makes a document to go on writing in: paragraphs, headings, lists, tables, footnotes, comments and "
     u"pictures in "
     u"the "
     u"order in which they are read. Running heads and the numbers of pages are there once, drawings are pictures. "
     u"Lines "
     u"break where Word wants, so a page may end elsewhere than in the PDF. Of scanned pages it makes pictures; "
     u"Recognize Text comes first there, and its text then comes behind each picture. A menu, a poster or a page "
     u"of slides keeps its look, and its texts can be changed where they stand. A text box with a frame is a remark on "
     u"the "
     u"page; one without is text of the page, and on white it takes the place of the words below it. "
     u"A font that this computer lacks becomes a common one that looks like it, and is as wide as on the page. "
     u"Only files of Word 97-2003 take another "
     u"program, LibreOffice Writer."},
    {"Comment",
     u"Choose a tool, then click or drag on the page. A polygon ends with a double click or Enter, and Undo takes back "
     u"its last corner. Typing ends with Ctrl+Enter or a click beside it; Esc gives up, and Redo brings back what was "
     u"typed. While a tool is chosen, a press draws. Highlight, Underline, Strikeout and Replace Text also take the "
     u"text "
     u"that is selected. Every step can be undone until the document is saved, and other PDF programs show the "
     u"comments "
     u"as you see them here."},
    {"Comment",
     u"A click selects a comment, whoever made it; Shift, or a drag with Select Annotation, takes several. Drag to "
     u"move them, drag a handle to resize or turn, press Delete to remove. A double click opens the pop-up of a "
     u"comment or the text of a text box. The panel at the right sets colours, lines and fonts, for what is selected "
     u"and for what comes next. Of a locked comment only the text can be changed, if that is not locked too. Of other "
     u"programs' comments, a picture that shows more than its settings say keeps its look. One that its file hides is "
     u"marked in the list of comments; when you have hidden none yourself, Show All shows it."},
    {"Comment",
     u"Comments travel as XFDF, with their replies, names and dates, and look in this reader as they did. When they "
     u"come back, those that the document already has come in once, and the newer version wins. What was deleted there "
     u"stays here, and is named. Attached files and sounds are not sent. Import also takes the values that such a file "
     u"has for a form; of an FDF file it takes only these."},
    {"View",
     u"Ways of looking at a document: how its pages are laid out, the panels beside them, aids for reading and "
     u"measuring. Nothing on this tab changes the file: a layer that is switched off here is not shown, printed or "
     u"exported, is off in what you extract, sign or mail, and is in the saved file as before. Whoever gets such a "
     u"file can switch the layer on again; a print into a PDF file leaves it out. Escape ends what covers the page or "
     u"moves it; a split ends when it is chosen again."},
    {"View",
     u"Attached files are opened as copies, unless they can run as programs. The document keeps its own: when you save "
     u"a copy, the reader asks where to."},
    {"Form",
     u"Click a field to fill it in; Enter ends that, Esc gives up, and Tab goes on to the next field. Space presses a "
     u"box, and the arrow keys choose within a group of buttons. What you enter is saved with the document, and can "
     u"also be exported on its own or taken from a data file. Two halves that two people have filled in come together "
     u"that way, and forms that were filled by several people can be gathered in a sheet. Postcodes keep their leading "
     u"zeros when you choose \"Text\" for their column as the spreadsheet opens it. Amounts have a decimal point in a "
     u"new sheet; where your spreadsheet expects a comma, choose English as the language there, or it takes them for "
     u"texts."},
    {"Form",
     u"A form's own calculations run as you type. Amounts are taken as people write them, 1.500,50 or 1,500.50; one "
     u"that cannot be read leaves the sum empty. What you type into a password field is neither saved nor exported. "
     u"Fill & Sign writes on forms that have no fields."},
    {"Protect",
     u"Passwords are applied when the document is saved. A forgotten password cannot be recovered. The reader shows "
     u"what a document's author allows and keeps that through every save, and it takes the permissions password to "
     u"change it. A password that you don't know stays as it is when you change the others."},
    {"Protect",
     u"After you have signed, others can fill in fields, comment and sign too, and your signature stays valid unless "
     u"it forbids that. Other changes end it, and the reader warns you before it saves them. To sign, you need a "
     u"digital ID: a PKCS#12 file, ending in .p12 or .pfx, and its password. Where a form has a field for your "
     u"signature, choose Place Signature and click it. A signer is trusted when the system or you trust who issued the "
     u"certificate."},
    {"Protect",
     u"\"Sign on Save\" signs with the next save, all the boxes that you have placed, such as those of a contract and "
     u"its annex. Until then a line below the pages says what waits, and \"Call Off...\" takes it back. Prints and "
     u"copies don't show a signature before it is made."},
    {"Protect",
     u"\"Valid\" says that what was signed is untouched, \"Modified since\" what came afterwards. The details name "
     u"that with its page, and quote the words that a later signature, field or comment covers: many a signature lies "
     u"over the line to sign on, but none should lie over a sum. Nothing is fetched to learn whether a certificate was "
     u"revoked, and time stamps are not verified."},
    {"Share",
     u"Sends documents on. A message carries a file, so the reader offers to save your changes first; your mail "
     u"program then opens with the attachment, and nothing is sent until you send it."},
    {"Help", u"This manual, the command line, and making the reader your program for PDF files."},
    {"Edit",
     u"Changes the pages themselves, where comments only lie on top of them. To keep the original as well, use Save "
     u"As."},
    {"Edit",
     u"Pictures can be inserted too, such as scans: each becomes a page of its size. Inserted pages bring their links, "
     u"comments and fields, with the files behind a paperclip on the page, but no bookmarks and none of the document's "
     u"other attached files; when a field's name is taken, all of them get \"Form2.\" in front. A signature "
     u"holds for its own file alone, so only its picture comes along. Pages for a file that is open in a tab go into "
     u"that tab, and are saved there. Nothing of a deleted page stays in the saved file, nor the bookmarks that led "
     u"there. Watermarks that were added here can be updated or removed, also in a saved file."},
    {"Edit",
     u"With Edit Text or Edit Object, click something on the page and drag it, move it with the arrow keys or delete "
     u"it; a double click changes a word, and Esc ends the mode. The rest of a line moves along, with its links and "
     u"marks, and may run out of its column: lines are not broken anew. Amounts below one another keep their right "
     u"ends. Letters that the text's font lacks are set in a similar one. A rectangle that is drawn over a text hides "
     u"it from the eye only, not from search or copying."},
};

// Puts the gap behind each paragraph, the last one included, so the next entry or heading starts a
// little lower.
void WriteParagraphs(ManualWriter& writer, std::initializer_list<const char16_t*> paragraphs,
                     const Style& style = kBody) {
    for (const char16_t* paragraph : paragraphs) {
        writer.WriteParagraph(paragraph, style);
        writer.Skip(kBetweenParagraphs);
    }
}

void WriteTitle(ManualWriter& writer) {
    writer.Skip(20);
    writer.WriteParagraph(u"RirerIredor", {.size = 26, .indent = 0, .bold = true});
    // A paragraph moves down by 1.45 times its size, 37.7 points at size 26. Taking 10 back sets
    // the subtitle closer: its baseline is at 56 + 20 + 37.7 - 10 = 103.7.
    writer.Skip(-10);
    writer.WriteParagraph(u"User Manual", {.size = 16, .indent = 0, .colour = 0x606060});
    writer.Skip(10);
    // The list of contents is typed in, so a section that is added or moved in WritePages has to
    // be changed here as well.
    WriteParagraphs(
        writer,
        {u"RirerIredor reads, comments on, fills in, signs and edits PDF documents. Open one with Ctrl+O or drop it on "
         u"the window; each document gets a tab, and opens next time where you left it.",
         u"This manual is made by the program that you run, so it lists just what that has. Behind a button's name "
         u"stands its shortcut, or what it needs; one that is \"not available\" stays grey.",
         u"Contents: what to do where, the File page, one section per ribbon tab (Home, Comment, View, Form, Protect, "
         u"Share, Help, "
         u"Edit), the quick-access row, keyboard shortcuts, the command line, and preferences."},
        {.indent = 0});
}

void WriteErrands(ManualWriter& writer) {
    // Tabs and buttons are named in plain text here, not looked up, so renaming one in the ribbon
    // tables leaves the old name in these rows.
    constexpr std::pair<const char16_t*, const char16_t*> kErrands[] = {
        {u"Review a paper and send the comments", u"Comment: Highlight, Note, Pencil; then Email in FDF"},
        {u"Fill in a form and sign it",
         u"Click its fields; Form: Fill & Sign to sign by hand, or Protect: Place Signature with a digital ID"},
        {u"Join files, remove pages, add a watermark", u"Edit: Insert, From File; Delete; Watermark"},
        {u"Correct a word on a page", u"Edit: Edit Text, then a double click on it"},
        {u"Measure on a plan", u"Comment: Measure"},
        {u"Set a password", u"Protect: Password Security, then save"},
        {u"Make a scan searchable and get its table", u"Home: Recognize Text; then To Office, To Excel"},
    };
    writer.Heading(u"What to do where");
    for (const auto& [errand, where] : kErrands) writer.WriteEntry(errand, kBody, kErrandColumn, where, kExplanation);
}

void WriteFilePage(ManualWriter& writer) {
    writer.Heading(u"The File page");
    // The limits in this text, such as 200 steps and 256 MB, are typed in and do not follow a
    // change of the program.
    WriteParagraphs(
        writer,
        {u"File, at the left of the ribbon, holds what concerns the document as a whole: Open (Recent Documents and "
         u"Computer), Properties (Description, Security, Fonts, Advanced), Save, Save As, Print, Batch Print, Share "
         u"(Email), Revert, Close, Skins (light and dark mode and ten colours, or one of your own) and Preferences.",
         u"Your changes stay in the reader until you save; closing a tab or the window asks about them. The new file "
         u"replaces the old one only when it is complete, so a save that fails leaves the file as it was and your "
         u"changes in the reader. After a save, the steps before it can no longer be undone. Until then the last 200 "
         u"can, or fewer where they have to keep more than 256 MB of the pages. Revert discards the "
         u"changes and reads the file again.",
         u"When another program has written the file meanwhile, the reader asks before it replaces that version; a tab "
         u"without changes shows it by itself.",
         u"A save writes the whole file anew; only to a signed one it adds, as long as the signatures allow what you "
         u"have changed. What a new file would make untrue is left out: usage rights, the mark of an archive format "
         u"such as PDF/A, and the XFA copy of a form that was filled in.",
         u"Print prints what you see, unsaved changes included, on a printer or into a PDF file. On paper, a page of "
         u"the sheet's own size keeps its size, others are fitted to the sheet, and wide ones are turned. In a file "
         u"all keep their size, unless you choose a paper under Properties, and their text."});
}

// Prints one drop-down in the order of the item table. An item that opens a sub-menu gets a mark,
// but the items of the sub-menu are not followed from here.
void WriteMenu(ManualWriter& writer, std::string_view menu) {
    for (const RibbonMenuItem& item : RibbonMenuItems()) {
        if (item.menuId != menu || item.IsSeparator()) continue;
        const std::u16string label = DecodeUtf8(LabelOf(item));
        // An item without a command is a title within the menu, so it gets no ">" and no note on
        // availability.
        if (!item.command) {
            writer.WriteParagraph(label, kMenuHeadingStyle);
            continue;
        }
        // The sub-menu is tested first, so an item that opens one is marked with ">" even where no
        // command is found for it. Of the others, those whose command FindCommand doesn't find get
        // the note.
        const char16_t* tail = *item.subMenuId                       ? u"  >"
                               : features::FindCommand(item.command) ? u""
                                                                     : u"   (not available)";
        writer.WriteParagraph(u"> " + label + tail, kMenuRow);
    }
}

std::u16string ButtonLine(const RibbonButton& button) {
    std::string line = std::string("- ") + LabelOf(button);
    const CommandDef* command = CommandByNumber(button.command);
    // What stands in the way goes before the shortcut: a command with both shows just the
    // obstacle. A button "Copy" with the shortcut Ctrl+C and no obstacle becomes "- Copy
    // (Ctrl+C)"; without a command or a note the brackets are left out.
    const char* note = !command ? "" : *command->obstacle ? command->obstacle : command->shortcut;
    if (*note) line += std::string("  (") + note + ")";
    return DecodeUtf8(line);
}

// Sets the heading, the introductions and then the tab's buttons in table order, each followed by
// its drop-down. A tab without an introduction still gets its buttons.
void WriteTab(ManualWriter& writer, std::string_view tab) {
    writer.Heading(u"The " + DecodeUtf8(tab) + u" tab");
    for (const TabParagraph& paragraph : kTabIntroductions) {
        if (paragraph.tab == tab) WriteParagraphs(writer, {paragraph.text});
    }
    // 0 stands for no button printed yet, so the first one gets no gap above it. Groups 1, 1, 2
    // give one gap, before the third button. As only neighbours are compared, the buttons of a
    // group have to stand together in the table.
    int32_t group = 0;
    for (const RibbonButton& button : RibbonButtons()) {
        if (button.tab != tab) continue;
        if (group && group != button.group) writer.Skip(kBetweenGroups);
        group = button.group;
        if (const char* explanation = ExplanationOf(button); *explanation) {
            writer.WriteEntry(ButtonLine(button), kBody, kButtonColumn, DecodeUtf8(explanation), kExplanation);
        } else {
            // Without an explanation the line has the whole width, not just the button column, and
            // may break.
            writer.WriteParagraph(ButtonLine(button), kBody);
        }
        if (*button.menuId) WriteMenu(writer, button.menuId);
    }
}

void WriteQuickAccess(ManualWriter& writer) {
    writer.Heading(u"The quick-access row");
    // The buttons of this row are named by hand; unlike for the tabs, nothing here is read from a
    // table.
    WriteParagraphs(
        writer, {u"The row in the title bar holds Open, Save, Print, Email Current Tab, Undo, Redo, a drop-down for "
                 u"mouse or touch mode, and one where you tick what the row is to show.",
                 u"Mouse mode is the default; Touch mode is remembered across sessions and enlarges hit targets."});
}

void WriteShortcuts(ManualWriter& writer) {
    writer.Heading(u"Keyboard shortcuts");
    for (const CommandDef& command : CommandTable()) {
        // Commands without a shortcut are left out. An obstacle isn't looked at here, so a command
        // that ButtonLine shows with its obstacle still has its shortcut in this list.
        if (!*command.shortcut) continue;
        writer.WriteEntry(DecodeUtf8(command.shortcut), kKey, kKeyColumn, DecodeUtf8(command.label), kBody);
    }
    // Entries leave no gap behind them, so it is added before the prose.
    writer.Skip(kBetweenParagraphs);
    WriteParagraphs(
        writer,
        {u"Page Up and Page Down move by what is visible, and by whole pages where these fit into the window; Home and "
         u"End lead to the beginning and the end of the document, or in Single Page to those of the page, and the "
         u"arrow keys move by a little; digits followed by Enter jump to a page. Ctrl with the wheel zooms, Shift with "
         u"the wheel scrolls sideways. F4 toggles the navigation "
         u"panel and F11 full screen; Escape leaves full screen, stops a search or cancels a drag. Ctrl+X and Ctrl+V "
         u"cut and paste the annotation under the last click, and Ctrl+Shift+Z redoes as Ctrl+Y does.",
         u"Ctrl+Tab shows the next document and Ctrl+Shift+Tab the one before. F10 goes into the ribbon, where the "
         u"arrow keys move and Enter presses; F6 goes round the document, the panel and the boxes for page, zoom and "
         u"search; Ctrl+M lists the buttons for which the window is too narrow."});
}

// The help text sets its two columns with blanks, which Helvetica would leave ragged.
void WriteCommandLine(ManualWriter& writer) {
    constexpr Style kLine{.size = 9.5};
    // Has to match the column at which the descriptions begin in CommandLineHelpText; with another
    // number, words would be cut in two.
    constexpr size_t kSecondColumn = 20;
    writer.Heading(u"Command line");
    const std::u16string text = CommandLineHelpText();
    for (size_t begin = 0, end = 0; begin < text.size(); begin = end + 1) {
        // The last line has no line feed: find gives npos there, and min turns it into the end of
        // the text.
        end = std::min(text.find(u'\n', begin), text.size());
        const std::u16string line = text.substr(begin, end - begin);
        if (line.empty()) {
            writer.Skip(4);
        } else if (line.starts_with(u' ') && line.size() > kSecondColumn) {
            // For the line of TR_DIAG=1 the term is that name with its blanks, and the text starts
            // at "Publish". In a continuation line the first 20 characters are blanks, so the term
            // prints nothing visible and the text lines up below the one before.
            writer.WriteEntry(line.substr(0, kSecondColumn), kLine, kKeyColumn, line.substr(kSecondColumn), kLine);
        } else {
            writer.WriteParagraph(line, kLine);
        }
    }
}

void WritePreferences(ManualWriter& writer) {
    writer.Heading(u"Preferences");
    // The folder ~/.config/RirerIredor is also named in CommandLineHelpText; both have to change
    // together.
    WriteParagraphs(
        writer,
        {u"File, Preferences has switches for how documents open and scroll. More Preferences there, or Ctrl+K, sets "
         u"the default zoom and layout, whether the last session's tabs come back, the author name for comments, the "
         u"time-stamp server, the language for Recognize Text, the lines that a turn of the wheel scrolls (0 leaves "
         u"that to the desktop), the units of lengths, and mouse or touch mode. All are kept for you alone, under "
         u"~/.config/RirerIredor.",
         u"Help, Set as Default registers the reader for the current user and, after you confirm, makes it "
         u"the program with which the desktop opens PDF files."});
}

bool WritePages(tavro::Handle document) {
    tavro::pdfSetDocInfo(document, tavro::kInfoTitle, u"RirerIredor User Manual");
    tavro::pdfSetDocInfo(document, tavro::kInfoAuthor, u"RirerIredor");
    tavro::pdfSetDocInfo(document, tavro::kInfoSubject, u"The ribbon, the drop-downs, the shortcuts, the command line");
    // The constructor already opens page 1, so the document has to be created before. From here on
    // only the writer may add pages, or its page numbers and bookmarks would be wrong.
    ManualWriter writer(document);
    WriteTitle(writer);
    WriteErrands(writer);
    WriteFilePage(writer);
    for (const char* tab : RibbonTabs()) WriteTab(writer, tab);
    WriteQuickAccess(writer);
    WriteShortcuts(writer);
    WriteCommandLine(writer);
    WritePreferences(writer);
    // Must come last, as it closes the page that is still open; false when a page could not be
    // added or closed.
    return writer.Finish();
}

std::u16string ShippedManual() {
    std::string folder = base::Directory(base::ProgramPath());
    // Looks in the program's own folder and three levels above it: for /a/b/c/d/prog these are
    // /a/b/c/d/docs, /a/b/c/docs, /a/b/docs and /a/docs. The nearest one wins, and an empty string
    // says that there is none.
    for (int level = 0; level < 4; ++level, folder += "/..") {
        const std::string path = folder + "/docs/" + kFileName;
        if (base::FileExists(path)) return AbsolutePath(DecodeUtf8(path));
    }
    return {};
}

}  // namespace

bool GenerateUserManual(const std::u16string& path, std::u16string* error) {
    // Returns false so that a failing step can set the message and leave in one statement. The
    // caller may pass null for `error`.
    const auto fail = [&](const std::u16string& text) {
        if (error) *error = text;
        return false;
    };
    const auto close = [](tavro::Handle handle) { tavro::pdfDeleteDocument(handle); };
    // Deletes the document on every way out, failures included. The deleter is a lambda without
    // captures, which C++20 can construct by itself, so the handle is the only argument.
    const std::unique_ptr<std::remove_pointer_t<tavro::Handle>, decltype(close)> document(tavro::pdfNewPDF());
    if (!document) return fail(u"pdfNewPDF failed");
    if (!tavro::pdfCreateNewPDF(document.get(), path.c_str())) return fail(u"cannot create " + path);
    if (!WritePages(document.get())) return fail(u"page write failed");
    // fail is reached only when closing failed; its false is then the result.
    return tavro::pdfCloseFile(document.get()) || fail(u"It could not be written to\n" + path);
}

std::u16string ManualCachePath() {
    return DecodeUtf8(base::JoinPath(base::CacheFolder(), kFileName));
}

// Both pointers may be null. On failure `path` is left as it was and the message is in `error`.
bool LocateUserManual(std::u16string* path, std::u16string* error) {
    std::u16string manual = ShippedManual();
    if (manual.empty()) {
        manual = ManualCachePath();
        // Tries "RirerIredor_Manual (2).pdf", then (3) and so on, until IsAsMade accepts one. The
        // name is built from ManualCachePath again each time, so the numbers do not pile up as in
        // "(2) (3)". A changed file is thereby left alone, not overwritten.
        for (int number = 2; !base::IsAsMade(base::EncodeUtf8(manual)); ++number)  // somebody has notes in it
            manual = WithoutPdfExtension(ManualCachePath()) + u" (" + base::IntToWide(number) + u").pdf";
        const int64_t written = base::StampOfFile(base::EncodeUtf8(manual)).nanoseconds;
        const int64_t built = base::StampOfFile(base::ProgramPath()).nanoseconds;
        // A manual stamped 100 is made anew for a program stamped 200, one stamped 300 is reused.
        // Where the program's stamp is 0 its age can't be told, and the manual is made each time.
        if (!built || written < built) {
            if (!GenerateUserManual(manual, error)) return false;
            // Comes after a successful write, so that the next call can take the file as it was
            // made and need not move on to the next number.
            base::RememberAsMade(base::EncodeUtf8(manual));
        }
    }
    if (path) *path = manual;
    return true;
}

}  // namespace rireriredor
