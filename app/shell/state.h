#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "app/chrome/backstage.h"
#include "app/chrome/hover_tip.h"
#include "app/chrome/ribbon.h"
#include "app/chrome/sidebar.h"
#include "app/chrome/status_bar.h"
#include "app/rendering/document_view.h"
#include "app/rendering/page_store.h"
#include "app/rendering/spoken_text.h"
#include "app/rendering/text_search.h"
#include "app/shell/documents/editing/undo.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/wheel.h"
#include "platform/ui/types.h"
#include "platform/ui/window.h"

// Everything that the user-interface thread knows. Only what says so is touched by other threads.
namespace rireriredor {

using PackageState = std::map<const void*, std::shared_ptr<void>>;

// Changes that no step of the history takes back. As long as there are any, undoing all steps is not enough to bring
// back what the file has.
struct UnclaimedChanges {
    int32_t sinceStep = 0, forGood = 0;
    // What the outermost edit scope does, while it is open: whether it leaves something to save, and a step was pushed
    // in it.
    bool isScopeChange = false, isScopeClaimed = false;

    void EndScope() {
        sinceStep += isScopeChange && !isScopeClaimed;
        isScopeChange = isScopeClaimed = false;
    }
};

// A document with its view and its history. The active one is ApplicationState::document; the others wait in their
// tabs.
struct TabRecord {
    uint64_t serial = 0;
    WorkingDocument working;
    std::u16string path;
    int32_t scroll = 0;  // pixels from the top
    // Where the view is put when the document is bound next. Screen and layout may be others by then.
    std::optional<DocumentPlace> place;
    std::optional<Fit> fit;  // see ZoomToFit
    // The width of the view when the pages were laid out, and with the panel that comes for a tool: see
    // DocumentView::SetStage.
    int32_t stageWidth = 0, wholeWidth = 0;
    LayoutMode layout = LayoutMode::Continuous;  // while the document is not bound
    bool reverse = false;
    // The page that was gone to, and where the view came to stand. Until it moves on, this is the current page, also
    // where the view can't begin with it.
    int32_t chosenPage = 0, chosenScroll = 0;
    float zoom = 1;        // pixels a point; ShownZoomPercent is what the user reads
    int32_t rotation = 0;  // 0, 90, 180 or 270
    bool dirty = false;
    bool edited = false;                // also dirty: the engine's document has changes that its file lacks
    std::vector<UndoEntry> undo, redo;  // oldest first
    UnclaimedChanges unclaimed;
    PackageState tabState, documentState;         // see Lifetime
    bool isHalfTyped = false;                     // something in heldWork has yet to be corrected
    std::vector<std::function<void()>> heldWork;  // for the next time that the document is bound: see HeldWork
};

struct ReservedBand {
    std::string name;
    Side side = Side::Left;
    int thickness = 0;
    RECT rect;
};

struct WindowState {
    HWND main = nullptr;
    HWND verticalBar = nullptr, horizontalBar = nullptr;
    bool horizontalBarShown = false;
    int32_t dpi = 96;
    bool customFrame = true;  // the window draws its own caption
    bool uiReady = false;     // the window chrome can be called
    RECT documentArea;        // where the pages are, in client coordinates
    RECT pagesAndRulers;
    RECT belowTabs;                   // all between tab strip, sidebar and status bar
    std::vector<ReservedBand> bands;  // from the outside in
    bool panelsCreated = false;
    bool hasTicked = false;
    bool fullScreen = false;
    WINDOWPLACEMENT placementBefore;  // full screen
    LONG_PTR styleBefore = 0;
};

// The window chrome. Its windows are made by chrome::Create.
struct ChromeState {
    IconCache icons;
    Ribbon ribbon;
    Backstage backstage;
    StatusBar statusBar;
    Sidebar sidebar;
};

struct TabsState {
    std::vector<TabRecord> records;  // the active one's is empty
    int32_t active = -1;
    int32_t stripHeight = 0;  // 0 with fewer than two tabs
    int32_t hovered = -1;
    int32_t first = 0;  // the leftmost one that is shown
    HoverTip tip;
};

struct PointerState {
    bool handMode = true;  // dragging moves the pages instead of selecting text
    bool panning = false;
    POINT panStart;
    int32_t panStartScroll = 0, panStartScrollX = 0;
    Wheel wheel, zoomWheel, horizontalWheel;
    int32_t typedPage = 0;  // digits typed over the document
};

struct LinkSpot {
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0;  // in the page's user space
    int32_t target = 0;                     // page
    double top = 0;                         // height on it; 0: the page as a whole
};
struct LinkState {
    int32_t page = -1;  // whose links are known
    std::vector<LinkSpot> spots;
};

struct SelectionState {
    bool selecting = false;  // the button is down
    bool shown = false;
    POINT pressed;  // where the drag began, in client coordinates
    PagePoint start, end;
    std::vector<SelectionRect> lines;  // what is selected, in reading order
};

struct FindState {
    std::u16string text;  // what to look for
    bool matchCase = false;
    HWND dialog = nullptr;
    std::u16string lastText;  // what the matches are for
    bool lastMatchCase = false;
    int32_t page = -1;     // whose matches are known
    int32_t current = -1;  // among them
    std::vector<TextPiece> matches;
    struct Reached {
        int32_t page, current, count;  // of the matches that its page had
    };
    std::optional<Reached> reached;      // before an edit: the matches are read anew with the next search
    std::unique_ptr<TextSearch> search;  // while one is under way
};

// What screen readers know of the pages.
struct SpokenState {
    uint64_t document = 0;        // by its serial
    int32_t page = 0;             // 0: none
    int id = 0;                   // of what they hear as one page
    int32_t first = 0, next = 0;  // the text begins with the one, and goes on with the other as soon as that is read
    std::u16string name;          // without what is said of its text
    SpokenText text;
    struct Marks {
        size_t lines = 0;  // that are selected
        PagePoint start, end;
        int32_t match = -1;
        std::u16string searched;
        friend bool operator==(const Marks&, const Marks&) = default;
    } marks;
    std::pair<size_t, size_t> marked;  // from and to, in the text
    bool isOutOfDate = false, isTextMissing = false;
    uint64_t readingSince = 0, stayingSince = 0;  // in milliseconds; 0: no page is being read
};

struct DiagnosticsState {
    uint32_t ribbonPaints = 0, compositions = 0;
    ComposedFrame lastFrame;
    std::string fit;  // how the last new document was fitted
};

// The session as the next run will find it.
struct SessionState {
    std::vector<std::u16string> tabs;
    int32_t active = 0;
    std::optional<DocumentPlace> place;  // in the active one
    RECT window;
    bool isMaximized = false;
    friend bool operator==(const SessionState& a, const SessionState& b) {
        return a.tabs == b.tabs && a.active == b.active && a.place == b.place && EqualRect(&a.window, &b.window) &&
               a.isMaximized == b.isMaximized;
    }
};

struct RenderedPages {
    std::mutex lock;  // guards the pages, which the page store's threads add to
    std::vector<int32_t> pages;
    std::atomic<bool> messagePosted = false;
};

struct ApplicationState {
    ApplicationState();
    ~ApplicationState();
    ApplicationState(const ApplicationState&) = delete;
    ApplicationState& operator=(const ApplicationState&) = delete;

    WindowState window;
    ChromeState chrome;
    TabRecord document;
    std::unique_ptr<PageStore> store;  // renders the active document
    DocumentView view;
    bool hasDocument = false;       // the document is bound to the store and the view
    bool fitPending = false;        // a document without a remembered place is fitted to the width when it is bound
    bool bookmarksPending = false;  // their pages are to be rendered ahead
    int32_t openEditScopes = 0;
    int32_t busyDocuments = 0;          // see DocumentIsBusy
    std::optional<EditedPages> edited;  // by the scopes that have closed within the outermost
    int32_t waitAtNextPaint = 0;        // milliseconds, for the pages that an edit has changed
    PackageState stateWithoutTab;
    bool closing = false;  // the program ends: no more questions
    TabsState tabs;
    PointerState pointer;
    LinkState links;
    SelectionState selection;
    FindState find;
    SpokenState spoken;
    DiagnosticsState diagnostics;
    SessionState seenSession, writtenSession;
    RenderedPages rendered;

    int32_t ViewWidth() const { return window.documentArea.right - window.documentArea.left; }
    int32_t ViewHeight() const { return window.documentArea.bottom - window.documentArea.top; }
    int32_t CurrentPage() const;  // the one that takes most of the view; 0 without a document

  private:
    int64_t SeenArea(int32_t page) const;
};

// The one ApplicationState, which main() makes.
ApplicationState& App();
TabRecord& TabAt(int32_t index);

}  // namespace rireriredor
