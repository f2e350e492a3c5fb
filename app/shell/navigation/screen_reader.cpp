/*
 * Gives screen readers the text of the page in view, driven by repeated calls of
 * TellScreenReadersOfPage. Each call compares the current page with what App().spoken says was
 * told last; if they differ, Read hands a job to ParkReader, whose result comes back through
 * RunLater and is used only if it still fits. After a rest on one page, the pages after it are
 * appended to the same text. A selection or a find match is told as a marked place in that text.
 * Whatever changes, Tell passes the whole state on anew.
 */
#include "app/shell/navigation/screen_reader.h"

#include <algorithm>
#include <utility>

#include "app/rendering/spoken_text.h"
#include "app/shell/documents/tabs/active.h"
#include "app/shell/documents/tabs/parked_stores.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/shown_names.h"
#include "app/shell/state.h"
#include "app/shell/window/notices.h"
#include "app/shell/window/timers.h"
#include "platform/base/numbers.h"
#include "platform/base/system.h"
#include "platform/base/text.h"
#include "platform/ui/controls.h"

namespace rireriredor {
namespace {

// Page 0 stands for no document, so a default value is what PageNow gives when nothing is open.
struct ShownPage {
    uint64_t document = 0;
    int32_t page = 0;
    friend bool operator==(const ShownPage&, const ShownPage&) = default;
};

ShownPage PageNow() {
    return App().hasDocument ? ShownPage{DocumentSerial(), App().CurrentPage()} : ShownPage();
}

// Once told.page is set to 0, a real page counts as unknown again and is told afresh.
bool IsKnown(const ShownPage& now) {
    return now == ShownPage{App().spoken.document, App().spoken.page};
}

// What a page is called, with the document's name where that is news.
std::u16string NameOf(const ShownPage& now) {
    // The first letter is left off because its case depends on what precedes it: "Page 3 of 10"
    // alone, but "page 3 of 10" after the document's name.
    const std::string place =
        "age " + base::FormatInt(now.page) + " of " + base::FormatInt(App().document.working.pageCount);
    return now.document == App().spoken.document ? base::DecodeUtf8("P" + place)
                                                 : ShownName(App().document.path) + base::DecodeUtf8(", p" + place);
}

RECT BoxInWindow(const SpokenText::Line& line) {
    const std::optional<PageMapping> mapping = ClientMapping(line.page);
    return mapping ? mapping->ToView(line.box) : RECT();
}

void Tell();

// Who has a page read aloud to its end hears the next one, and the view turns the pages along.
void FollowReading(size_t place) {
    SpokenState& told = App().spoken;
    const std::vector<SpokenText::Line>& lines = told.text.lines;
    // The first line that begins after the place; the one before it holds the place. With lines
    // beginning at 0, 20 and 45, place 30 finds 45 and so means the line at 20. This needs the
    // lines sorted by begin, which AddPage keeps up.
    const auto next = std::ranges::upper_bound(lines, place, {}, &SpokenText::Line::begin);
    // Nothing is followed when no line begins at or before the place, when the user has gone to
    // another page meanwhile, or during an edit.
    if (next == lines.begin() || !IsKnown(PageNow()) || App().openEditScopes) return;
    const int32_t page = std::prev(next)->page;
    if (page == told.page) return;
    GoToPage(page);
    // Updating the page here keeps IsKnown true, so the next call does not start the text over in
    // the middle of the reading. The fields first, next and id stay, so a page being read ahead
    // still fits.
    told.page = App().CurrentPage();
    told.name = NameOf(PageNow());
    Tell();
}

void Tell() {
    const SpokenState& told = App().spoken;
    // An empty text is called "no text" only once the page has been read, not while its text is
    // still awaited. FollowReading goes through RunLater because it calls Tell itself and should
    // not do so from within the callback.
    PAINTEDPAGE page{.id = told.id,
                     .name = told.name + (told.text.text.empty() && !told.isTextMissing ? u", no text" : u""),
                     .text = told.text.text,
                     .lines = {},
                     .lineAt = {},
                     .onRead = [](size_t place) { RunLater([place] { FollowReading(place); }); },
                     .selected = told.marked};
    for (const SpokenText::Line& line : told.text.lines) page.lines.push_back(line.begin);
    // The lines are copied, so an index stays valid for this painted page even if told.text
    // changes. The box is worked out when asked for and so follows scrolling and zoom.
    page.lineAt = [lines = told.text.lines](size_t line) { return BoxInWindow(lines[line]); };
    SetPaintedPage(MainWindow(), &page);
}

// Starts the text over with a single page. With isTextMissing only the name is told, and the flag
// makes TellScreenReadersOfPage ask for the text again.
void TellPage(const ShownPage& now, SpokenText text, bool isTextMissing) {
    SpokenState& told = App().spoken;
    // The same page read again keeps its name and id. NameOf has to run before told.document
    // changes, since it compares with the old document.
    if (!IsKnown(now)) {
        told.name = NameOf(now);
        ++told.id;
    }
    told.document = now.document;
    told.page = told.first = now.page;
    told.next = now.page + 1;
    told.text = std::move(text);
    told.isTextMissing = isTextMissing;
    // The old marks were places in the old text. Emptying them lets TellMarks find the selection
    // again in the new one.
    told.marks = {};
    told.marked = {};
    Tell();
}

void AddPage(SpokenText more) {
    SpokenState& told = App().spoken;
    // Counted even for a page without text, or ReadAhead would ask for that page again and again.
    ++told.next;
    if (more.text.empty()) return;
    SpokenText& all = told.text;
    if (!all.text.empty()) all.text += u'\n';
    for (SpokenText::Line& line : more.lines) {
        // Makes the line's place count from the start of the whole text. After 100 letters and the
        // line break, a line that begins at 12 begins at 113. The new text may therefore be
        // appended only after this loop.
        line.begin += all.text.size();
        all.lines.push_back(line);
    }
    all.text += more.text;
    Tell();
}

// A readingSince other than 0 means that a reading is under way, and no other is started until the
// result arrives and resets it.
void Read(int32_t page, std::function<void(SpokenText)> use) {
    App().spoken.readingSince = base::MonotonicMilliseconds();
    const tavro::Handle document = App().document.working.document;
    // The text is extracted while the job itself runs, in the capture of the inner lambda; only
    // the use of it, which touches App(), is left to RunLater.
    const auto read = [document, page, use = std::move(use)] {
        RunLater([use, text = SpokenTextOf(PageText(document, page), page)] {
            App().spoken.readingSince = 0;
            use(text);
        });
    };
    ParkReader(document, read, MainWindow());
}

void ReadCurrentPage(const ShownPage& wanted) {
    // Cleared before the reading, so that an edit during it sets the flag again and brings another
    // reading.
    App().spoken.isOutOfDate = false;
    Read(wanted.page, [wanted](SpokenText text) {
        if (PageNow() == wanted) TellPage(wanted, std::move(text), false);
    });
}

// Reads the next pages ahead, only for who stays there.
void ReadAhead() {
    constexpr size_t kEnough = 40'000;  // letters, which are read aloud in some forty minutes
    const SpokenState& told = App().spoken;
    // The length is checked before a page is added, so the last one may go beyond the limit.
    if (told.next > App().document.working.pageCount || told.text.text.size() > kEnough) return;
    Read(told.next, [first = ShownPage{told.document, told.first}, next = told.next](SpokenText text) {
        const SpokenState& now = App().spoken;
        // The result is dropped if the text was started over from another page or this page is no
        // longer the next one.
        if (first == ShownPage{now.document, now.first} && next == now.next) AddPage(std::move(text));
    });
}

// Tells what is selected on the page, or else found there.
void TellMarks() {
    SpokenState& told = App().spoken;
    const SelectionState& selection = App().selection;
    const FindState& find = App().find;
    // told.marks stays as it was, so the marks are compared again once the drag is over or the
    // text is there.
    if (selection.selecting || told.isTextMissing) return;
    const bool isFound = selection.lines.empty() && find.page == told.page && !find.matches.empty();
    // A cheap summary of what is marked, so that the text of a selection is extracted only when
    // something changed. A selection goes before a find match, and match is -1 when no match is
    // told.
    const SpokenState::Marks now{selection.lines.size(), selection.start, selection.end, isFound ? find.current : -1,
                                 isFound ? find.lastText : u""};
    const SpokenState::Marks before = std::exchange(told.marks, now);
    if (before == now) return;
    const TextPiece piece = isFound                   ? find.matches[static_cast<size_t>(find.current)]
                            : selection.lines.empty() ? TextPiece()
                                                      : SelectionOnPage(told.page);
    told.marked = PlaceIn(told.text, piece);
    Tell();
    // The keyboard is in the box that was asked.
    if (!isFound && before.match >= 0) TellNotice({});
    if (isFound) TellNotice(u"Page " + base::IntToWide(told.page) + u": " + LinesAt(told.text, told.marked));
}

}  // namespace

void TellScreenReadersOfPage() {
    constexpr uint64_t kPatience = 1000, kRest = 700;
    if (!IsScreenReaderOn() || App().openEditScopes) return;
    SpokenState& told = App().spoken;
    const ShownPage now = PageNow();
    const uint64_t time = base::MonotonicMilliseconds();
    if (!now.page) {
        // The exchange makes this happen once, not at each call without a document.
        if (std::exchange(told.page, 0)) SetPaintedPage(MainWindow(), nullptr);
        return;
    }
    // Restarts while the page is still untold, so the rest before reading ahead counts from about
    // when it was told.
    if (!IsKnown(now)) told.stayingSince = time;
    if (!told.readingSince) {
        if (!IsKnown(now) || told.isOutOfDate || told.isTextMissing) {
            ReadCurrentPage(now);
        } else if (time - told.stayingSince > kRest) {
            ReadAhead();
        }
    } else if (!IsKnown(now) && time - told.readingSince > kPatience) {
        TellPage(now, {}, true);  // its text comes later
    }
    // Asked again because TellPage may just have made the page known.
    if (IsKnown(now)) TellMarks();
}

// Only sets a flag, so many edits in a row cost one reading at the next call of
// TellScreenReadersOfPage.
void ReadPageToThemAnew() {
    App().spoken.isOutOfDate = true;
}

}  // namespace rireriredor
