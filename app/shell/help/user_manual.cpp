#include "app/shell/help/user_manual.h"

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <string_view>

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
#include "platform/base/text.h"

namespace rireriredor {
namespace {

using Style = ManualWriter::Style;
using base::DecodeUtf8;

constexpr char kFileName[] = "RirerIredor_Manual.pdf";
constexpr Style kBody, kMenuHeadingStyle{.size = 9, .indent = 30, .bold = true};
constexpr Style kMenuRow{.size = 9, .indent = 30, .colour = 0x303030};
constexpr Style kKey{.bold = true}, kExplanation{.colour = 0x606060};
constexpr double kBetweenParagraphs = 6, kBetweenGroups = 3, kKeyColumn = 110, kButtonColumn = 170;

struct TabIntroduction {
    std::string_view tab;
    const char16_t* text;
};
constexpr TabIntroduction kTabIntroductions[] = {
    {"Home",
     u"What one needs for reading. With the Hand, dragging moves the page and a click follows a link; with Select, "
     u"dragging selects text, which a right click copies or marks. Zooming and rotating here change only the view, "
     u"never the file."},
    {"Comment",
     u"Choose a tool, then click or drag on the page. A comment stays an object of its own: select it to move, resize "
     u"or restyle it, and press Delete to remove it. Every step can be undone until the document is saved, and other "
     u"PDF programs show the comments as you see them here."},
    {"View",
     u"Ways of looking at a document: how its pages are laid out, the panels beside them, aids for reading and "
     u"measuring. Nothing on this tab changes the file."},
    {"Form",
     u"Click a field to fill it in; Enter ends that, and Tab goes on to the next one. What you enter is saved with the "
     u"document, and can also be exported on its own or taken from a data file."},
    {"Protect",
     u"Passwords and digital signatures are applied when the document is saved. Sign last: saving other changes to a "
     u"signed document ends its signatures, and the reader warns you before it does. Further signatures and time "
     u"stamps leave them valid. A forgotten password cannot be recovered."},
    {"Share",
     u"Sends documents on. A message carries a file, so the reader offers to save your changes first; your mail "
     u"program then opens with the attachment, and nothing is sent until you send it."},
    {"Help", u"This manual, the command line, and making the reader your program for PDF files."},
    {"Edit",
     u"Changes the pages themselves, where comments only lie on top of them. To keep the original as well, use Save "
     u"As."},
};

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
    writer.Skip(-10);
    writer.WriteParagraph(u"User Manual", {.size = 16, .indent = 0, .colour = 0x606060});
    writer.Skip(10);
    WriteParagraphs(
        writer,
        {u"RirerIredor reads, comments on, fills in, signs and edits PDF documents. Open one with Ctrl+O or drop it on "
         u"the window; each document gets a tab, and opens next time where you left it.",
         u"The reader generates this manual from the tables that build its ribbon, so it lists what the running "
         u"program has. A button that is not available is drawn greyed in the reader and marked \"(not available)\" "
         u"here.",
         u"Contents: the File page, one section per ribbon tab (Home, Comment, View, Form, Protect, Share, Help, "
         u"Edit), the quick-access row, keyboard shortcuts, the command line, and preferences."},
        {.indent = 0});
}

void WriteFilePage(ManualWriter& writer) {
    writer.Heading(u"The File page");
    WriteParagraphs(
        writer,
        {u"File, at the left of the ribbon, holds what concerns the document as a whole: Open (Recent Documents and "
         u"Computer), Properties (Description, Security, Fonts, Advanced), Save, Save As, Print, Batch Print, Share "
         u"(Email), Revert, Close, Skins (light and dark mode and nine light colour themes) and Preferences.",
         u"Your changes stay in the reader until you save; closing a tab or the window asks about them. The new file "
         u"replaces the old one only when it is complete, so a save that fails leaves the file as it was and your "
         u"changes in the reader. After a save, the steps before it can no longer be undone. Revert discards the "
         u"changes and reads the file again.",
         u"Print prints what you see, unsaved changes included, on a printer or into a PDF file; pages are fitted to "
         u"the paper."});
}

void WriteMenu(ManualWriter& writer, std::string_view menu) {
    for (const RibbonMenuItem& item : RibbonMenuItems()) {
        if (item.menuId != menu || item.IsSeparator()) continue;
        const std::u16string label = DecodeUtf8(LabelOf(item));
        if (!item.command) {
            writer.WriteParagraph(label, kMenuHeadingStyle);
            continue;
        }
        const char16_t* tail = *item.subMenuId                       ? u"  >"
                               : features::FindCommand(item.command) ? u""
                                                                     : u"   (not available)";
        writer.WriteParagraph(u"> " + label + tail, kMenuRow);
    }
}

std::u16string ButtonLine(const RibbonButton& button) {
    std::string line = std::string("- ") + LabelOf(button);
    const CommandDef* command = CommandByNumber(button.command);
    const char* note = !command ? "" : *command->obstacle ? command->obstacle : command->shortcut;
    if (*note) line += std::string("  (") + note + ")";
    return DecodeUtf8(line);
}

void WriteTab(ManualWriter& writer, std::string_view tab) {
    writer.Heading(u"The " + DecodeUtf8(tab) + u" tab");
    const auto* introduction = std::ranges::find(kTabIntroductions, tab, &TabIntroduction::tab);
    if (introduction != std::end(kTabIntroductions)) WriteParagraphs(writer, {introduction->text});
    int32_t group = 0;
    for (const RibbonButton& button : RibbonButtons()) {
        if (button.tab != tab) continue;
        if (group && group != button.group) writer.Skip(kBetweenGroups);
        group = button.group;
        if (const char* explanation = ExplanationOf(button); *explanation) {
            writer.WriteEntry(ButtonLine(button), kBody, kButtonColumn, DecodeUtf8(explanation), kExplanation);
        } else {
            writer.WriteParagraph(ButtonLine(button), kBody);
        }
        if (*button.menuId) WriteMenu(writer, button.menuId);
    }
}

void WriteQuickAccess(ManualWriter& writer) {
    writer.Heading(u"The quick-access row");
    WriteParagraphs(
        writer, {u"The row in the title bar holds Open, Save, Print, Email Current Tab, Undo, Redo, the drop-down for "
                 u"mouse or touch mode, and the document drop-down, where you tick the items that the row is to show.",
                 u"Mouse mode is the default; Touch mode is remembered across sessions and enlarges hit targets."});
}

void WriteShortcuts(ManualWriter& writer) {
    writer.Heading(u"Keyboard shortcuts");
    for (const CommandDef& command : CommandTable()) {
        if (!*command.shortcut) continue;
        writer.WriteEntry(DecodeUtf8(command.shortcut), kKey, kKeyColumn, DecodeUtf8(command.label), kBody);
    }
    writer.Skip(kBetweenParagraphs);
    WriteParagraphs(
        writer,
        {u"Page Up and Page Down move by what is visible, Home and End to the first and the last page, the arrow keys "
         u"by a little; digits followed by Enter jump to a page. Ctrl with the wheel zooms, Shift with the wheel "
         u"scrolls sideways. F4 toggles the navigation panel and F11 full screen; Escape leaves full screen, stops a "
         u"search or cancels a drag. Ctrl+X and Ctrl+V cut and paste the annotation under the last click, and "
         u"Ctrl+Shift+Z redoes as Ctrl+Y does.",
         u"Ctrl+Tab shows the next document and Ctrl+Shift+Tab the one before. F10 goes into the ribbon, where the "
         u"arrow keys move and Enter presses; F6 goes round the document, the panel and the boxes for page, zoom and "
         u"search; Ctrl+M lists the buttons for which the window is too narrow."});
}

// The help text sets its two columns with blanks, which Helvetica would leave ragged.
void WriteCommandLine(ManualWriter& writer) {
    constexpr Style kLine{.size = 9.5};
    constexpr size_t kSecondColumn = 20;
    writer.Heading(u"Command line");
    const std::u16string text = CommandLineHelpText();
    for (size_t begin = 0, end = 0; begin < text.size(); begin = end + 1) {
        end = std::min(text.find(u'\n', begin), text.size());
        const std::u16string line = text.substr(begin, end - begin);
        if (line.empty()) {
            writer.Skip(4);
        } else if (line.starts_with(u' ') && line.size() > kSecondColumn) {
            writer.WriteEntry(line.substr(0, kSecondColumn), kLine, kKeyColumn, line.substr(kSecondColumn), kLine);
        } else {
            writer.WriteParagraph(line, kLine);
        }
    }
}

void WritePreferences(ManualWriter& writer) {
    writer.Heading(u"Preferences");
    WriteParagraphs(
        writer,
        {u"File > Preferences sets the default zoom and page layout, whether the last session's tabs are restored, the "
         u"author name for comments, the URL of the time-stamp authority, the OCR language, the lines that a turn of "
         u"the wheel scrolls (0 leaves that to the desktop), the page display units, and mouse or touch mode. They are "
         u"stored per user under ~/.config/RirerIredor.",
         u"Help > Set as Default registers the reader for the current user and, after you confirm, makes it "
         u"the program with which the desktop opens PDF files."});
}

bool WritePages(tavro::Handle document) {
    enum InfoKey : uint32_t { kAuthor = 0, kSubject = 4, kTitle = 5 };
    tavro::pdfSetDocInfo(document, kTitle, u"RirerIredor User Manual");
    tavro::pdfSetDocInfo(document, kAuthor, u"RirerIredor");
    tavro::pdfSetDocInfo(document, kSubject, u"The ribbon, the drop-downs, the shortcuts, the command line");
    ManualWriter writer(document);
    WriteTitle(writer);
    WriteFilePage(writer);
    for (const char* tab : RibbonTabs()) WriteTab(writer, tab);
    WriteQuickAccess(writer);
    WriteShortcuts(writer);
    WriteCommandLine(writer);
    WritePreferences(writer);
    return writer.Finish();
}

std::u16string ShippedManual() {
    std::string folder = base::Directory(base::ProgramPath());
    for (int level = 0; level < 4; ++level, folder += "/..") {
        const std::string path = folder + "/docs/" + kFileName;
        if (base::FileExists(path)) return AbsolutePath(DecodeUtf8(path));
    }
    return {};
}

}  // namespace

bool GenerateUserManual(const std::u16string& path, std::u16string* error) {
    const auto fail = [&](const std::u16string& text) {
        if (error) *error = text;
        return false;
    };
    const auto close = [](tavro::Handle handle) { tavro::pdfDeleteDocument(handle); };
    const std::unique_ptr<std::remove_pointer_t<tavro::Handle>, decltype(close)> document(tavro::pdfNewPDF());
    if (!document) return fail(u"pdfNewPDF failed");
    if (!tavro::pdfCreateNewPDF(document.get(), path.c_str())) return fail(u"cannot create " + path);
    if (!WritePages(document.get())) return fail(u"page write failed");
    return tavro::pdfCloseFile(document.get()) || fail(u"pdfCloseFile failed");
}

std::u16string ManualCachePath() {
    return DecodeUtf8(base::JoinPath(base::CacheFolder(), kFileName));
}

bool LocateUserManual(std::u16string* path, std::u16string* error) {
    std::u16string manual = ShippedManual();
    if (manual.empty()) {
        manual = ManualCachePath();
        const int64_t written = base::StampOfFile(base::EncodeUtf8(manual)).nanoseconds;
        const int64_t built = base::StampOfFile(base::ProgramPath()).nanoseconds;
        if ((!built || written < built) && !GenerateUserManual(manual, error)) return false;
    }
    if (path) *path = manual;
    return true;
}

}  // namespace rireriredor
