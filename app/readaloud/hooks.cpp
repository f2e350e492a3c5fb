/*
 * Joins the player, the voice and the bar to the document window. Commands and the bar's buttons
 * call the same functions here, which drive the player. The player reports back through its
 * callbacks, and those turn the page, mark the sentence and scroll to it. The window's timer polls
 * the player and notices a lost voice. All state lives in `reading`, from Init until onDestroy,
 * and the callbacks reach it there without capturing it.
 */
#include "app/readaloud/hooks.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <utility>

#include "app/chrome/command_names.h"
#include "app/chrome/painter.h"
#include "app/readaloud/bar.h"
#include "app/readaloud/player.h"
#include "app/readaloud/sentences.h"
#include "app/rendering/divided_words.h"
#include "app/rendering/document_view.h"
#include "platform/base/text.h"

namespace rireriredor::readaloud {
namespace {

constexpr COLORREF kHighlight = RGB(232, 98, 12);
constexpr double kHighlightOpacity = 0.22;

// The player holds a reference to the voice, so the voice is declared first and destroyed last,
// and a Reading has to stay where it was built. barShown is what the user asked for; the bar
// itself may still be hidden for want of room.
struct Reading {
    DocumentWatch document;
    SpeechVoice voice;
    ReadAloudPlayer player{voice};
    bool barShown = false;
    std::optional<ReadAloudBar> bar;  // made when it is first shown
    int32_t pageInBar = 0;
    bool voiceWasLost = false;
    std::vector<SelectionRect> highlight;
};

std::optional<Reading> reading;

// Commands can change the speed or the volume before the bar was ever made.
void UpdateBar() {
    if (reading->bar) reading->bar->Update();
}

// In view coordinates, and empty when the page has no mapping at the moment.
RECT BoxOf(const SelectionRect& line) {
    const std::optional<PageMapping> mapping = ClientMapping(line.page);
    return mapping ? mapping->ToView(line.Box()) : RECT();
}

// Scrolls to the sentence that is read when it stands beyond the edges or behind the bar.
void FollowSentence() {
    if (reading->highlight.empty()) return;
    const SelectionRect& first = reading->highlight.front();
    // The page is turned before the boxes are measured, since they depend on the scroll position
    // and on the page having a mapping.
    if (!std::ranges::count(VisiblePages(), first.page)) GoToPage(first.page);
    const RECT area = DocumentArea(), start = BoxOf(first), end = BoxOf(reading->highlight.back());
    const int height = area.bottom - area.top,
              lowest = reading->bar && reading->bar->IsShown() ? reading->bar->Frame().top : area.bottom;
    if (start.top < area.top || end.bottom > lowest) {
        // Brings the first line to a fifth of the height below the top. In an area from 100 to
        // 900, a line at 950 asks for 690 more, which puts it at 260.
        ScrollToY(View().ScrollInRowOf(first.page, ScrollY() + start.top - area.top - height / 5));
    }
    const int width = area.right - area.left;
    if (start.left < area.left || start.right > area.right) {
        ScrollToX(View().ScrollX() + start.left - area.left - width / 5);
    }
}

// Must run after each change of sentence, page or activity, since nothing else refreshes
// `highlight`. It stays empty when reading is over and while the player still looks for a page
// with text.
void UpdateHighlight() {
    const ReadAloudPlayer& player = reading->player;
    reading->highlight.clear();
    if (player.IsActive() && !player.Sentences().empty()) {
        reading->highlight =
            LocateSentence(PageText(ActiveDocument(), player.Page()), player.Sentences(), player.CurrentSentence());
    }
    InvalidateDocumentArea();
    UpdateBar();
}

void PaintHighlight(const Painter& painter) {
    for (const SelectionRect& line : reading->highlight) {
        RECT box = BoxOf(line);
        // Tested before the box grows: an empty one would otherwise become a patch of 6 by 4
        // pixels at 96 dpi.
        if (IsRectEmpty(&box)) continue;
        InflateRect(&box, Scaled(3), Scaled(2));
        painter.WithOpacity(box, kHighlightOpacity, [&](const Painter& faint) { faint.Fill(box, kHighlight); });
        painter.Frame(box, Scaled(2), kHighlight);
    }
}

bool IsReading() {
    return reading->player.IsActive();
}

std::u16string StatusLine() {
    const ReadAloudPlayer& player = reading->player;
    char line[200];
    // The lost voice comes first, because its message has to replace the idle line once reading
    // was stopped for it.
    if (reading->voice.IsLost()) {
        std::snprintf(line, sizeof line, "Read aloud: speech-dispatcher is missing or does not answer");
    } else if (IsReading()) {
        std::snprintf(line, sizeof line, "%s page %d  \u00B7  sentence %zu/%zu  \u00B7  speed %+d  \u00B7  vol %d",
                      player.IsPaused() ? "Paused" : "Reading", player.Page(), player.CurrentSentence() + 1,
                      player.Sentences().size(), SpeechVoice::Rate(), SpeechVoice::Volume());
    } else {
        std::snprintf(line, sizeof line, "Read aloud: page %d of %d  \u00B7  speed %+d  \u00B7  vol %d", CurrentPage(),
                      PageCount(), SpeechVoice::Rate(), SpeechVoice::Volume());
    }
    return base::DecodeUtf8(line);
}

void ShowBar(bool shown);

// Also restarts a reading that is under way or paused. The provider keeps the document that was
// active at the start, and pages are fetched only as the player comes to them.
void StartReading(int32_t firstPage, int32_t lastPage) {
    // Makes the voice, which the player needs before it starts.
    ShowBar(true);
    const auto text = [document = ActiveDocument()](int32_t page) {
        return JoinDividedWords(PageText(document, page).Blocks());
    };
    reading->player.Start(text, firstPage, lastPage);
}

void ReadFromCurrentPage() {
    StartReading(CurrentPage(), PageCount());
}

void StopReading() {
    if (!IsReading()) return;
    reading->player.Stop();
    // The player's Stop calls none of its callbacks, so the mark and the bar are brought up to
    // date here.
    UpdateHighlight();
}

void TogglePause() {
    reading->player.TogglePause();
    UpdateBar();
}

void TurnPage(int32_t step) {
    GoToPage(CurrentPage() + step);
    // Starting anew drops a pause and reads on to the last page, even if only a single page had
    // been asked for.
    if (IsReading()) ReadFromCurrentPage();
}

void SetRate(int32_t rate) {
    reading->voice.SetRate(rate);
    UpdateBar();
}

void SetVolume(int32_t volume) {
    reading->voice.SetVolume(volume);
    UpdateBar();
}

// Buttons appear in this order from left to right. The first one has three roles: it starts,
// pauses and resumes, depending on the state of the player.
ReadAloudBar::Content BarContent() {
    return {
        .buttons = {{[] { return IsReading() && !reading->player.IsPaused() ? "pause-read-aloud" : "read-aloud"; },
                     HasDocument, [] { IsReading() ? TogglePause() : ReadFromCurrentPage(); }},
                    {[] { return "stop-read-aloud"; }, IsReading, StopReading},
                    {[] { return "previous-page-read-aloud"; }, [] { return CurrentPage() > 1; }, [] { TurnPage(-1); }},
                    {[] { return "next-page-read-aloud"; }, [] { return CurrentPage() < PageCount(); },
                     [] { TurnPage(1); }}},
        .sliders = {{"speech-rate", {-SpeechVoice::kFastest, SpeechVoice::kFastest, 2}, SpeechVoice::Rate, SetRate},
                    {"volume-key-action", {0, SpeechVoice::kLoudest, 10}, SpeechVoice::Volume, SetVolume}},
        .status = StatusLine,
        .close = [] { ShowBar(false); },
    };
}

void PlaceReadAloudBar() {
    if (reading->bar) reading->bar->Show(reading->barShown);
}

void ShowBar(bool shown) {
    reading->barShown = shown;
    if (shown) {
        reading->voice.Create();
        // A voice that is lost again right after it was made counts as a new loss, so OnTimer
        // tells of it once more.
        reading->voiceWasLost = false;
        if (!reading->bar) reading->bar.emplace(BarContent());
    } else {
        // A bar that the user closes ends the reading too; one hidden for want of room does not.
        StopReading();
    }
    PlaceReadAloudBar();
}

void Init() {
    ReadAloudPlayer& player = reading.emplace().player;
    player.onPageChanged = [](int32_t page) {
        // A page that is already current is left alone, which keeps the user's scroll position.
        if (page != CurrentPage()) GoToPage(page);
    };
    player.onSentenceChanged = [] {
        // FollowSentence scrolls by the boxes that UpdateHighlight has just found, so the order
        // matters.
        UpdateHighlight();
        FollowSentence();
    };
    player.onFinished = UpdateHighlight;
}

void OnDocChanged() {
    if (reading->document.Changed()) StopReading();
    if (IsReading()) UpdateHighlight();  // after an edit
    // Between two tabs, and while a file is opened anew, there is no document for a moment.
    RunLater([] {
        // By the time this runs, onDestroy may have emptied `reading`.
        if (reading && !HasDocument()) ShowBar(false);
    });
}

// The bar says it, unless it has no room.
void TellOfLostVoice() {
    // Asked before StopReading, which makes it false. A reading implies that the bar was made, so
    // it can be used below.
    const bool wasReading = IsReading();
    StopReading();
    UpdateBar();
    if (wasReading && !reading->bar->IsShown()) Warn(StatusLine());
}

void OnTimer() {
    const bool isLost = reading->voice.IsLost();
    // True only on the tick when the loss is first seen. Later ticks go on to Poll, which does
    // nothing as the reading was stopped.
    if (!std::exchange(reading->voiceWasLost, isLost) && isLost) return TellOfLostVoice();
    reading->player.Poll();
    // The status and the page buttons depend on the current page, which the user can change by
    // scrolling without any call to this code.
    if (reading->barShown && std::exchange(reading->pageInBar, CurrentPage()) != CurrentPage()) UpdateBar();
}

}  // namespace

FeatureHooks Hooks() {
    return {
        .name = "readaloud",
        .commands = {{cmd::kReadActivate, [] { ShowBar(!reading->barShown); }, HasDocument,
                      [] { return reading->barShown; }},
                     {cmd::kReadCurrentPage, [] { StartReading(CurrentPage(), CurrentPage()); }},
                     {cmd::kReadFromCurrent, ReadFromCurrentPage},
                     {cmd::kReadStop, StopReading, IsReading},
                     {cmd::kReadPause, TogglePause, IsReading, [] { return reading->player.IsPaused(); }},
                     {cmd::kReadSpeed, SetRate, HasDocument, nullptr,
                      [](int32_t rate) { return SpeechVoice::Rate() == rate; }},
                     {cmd::kReadVolume, SetVolume, HasDocument, nullptr,
                      [](int32_t volume) { return SpeechVoice::Volume() == volume; }}},
        .init = Init,
        .onDocChanged = OnDocChanged,
        .onLayout = PlaceReadAloudBar,
        .onThemeChanged = UpdateBar,
        .onTimer = OnTimer,
        .paintOverlay = PaintHighlight,
        .onDestroy = [] { reading.reset(); },
    };
}

}  // namespace rireriredor::readaloud
