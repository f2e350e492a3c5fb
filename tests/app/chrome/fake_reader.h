#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "app/chrome/backstage.h"
#include "app/chrome/host.h"
#include "app/chrome/ribbon.h"
#include "app/chrome/sidebar.h"
#include "app/chrome/status_bar.h"
#include "app/chrome/theme.h"
#include "platform/ui/program.h"
#include "platform/ui/testing.h"

// A reader that only remembers what the chrome asked of it.
class FakeHost : public rireriredor::ui::Host {
  public:
    // Tests may change this directly. GetState hands out a copy, so the chrome sees a change when
    // it asks again.
    rireriredor::ui::HostState state;
    std::set<int32_t> disabled, checked;
    std::vector<std::pair<int32_t, int32_t>> executed;  // command, argument
    std::vector<int32_t> pages, zooms, previews;
    std::vector<std::pair<std::u16string, bool>> searches;

    rireriredor::ui::HostState GetState() override { return state; }
    // Command 0 stands for no command and is never enabled; other numbers are enabled unless a
    // test lists them in disabled.
    bool IsEnabled(int32_t command) override { return command && !disabled.contains(command); }
    bool IsChecked(int32_t command) override { return checked.contains(command); }
    // Recorded with argument 0, so it looks the same in the list as Execute with 0.
    void Invoke(int32_t command) override { executed.push_back({command, 0}); }
    void Execute(int32_t command, int32_t argument) override { executed.push_back({command, argument}); }
    void GoToPage(int32_t page) override {
        pages.push_back(page);
        state.currentPage = page;
    }
    void SetZoomPercent(int32_t percent) override {
        zooms.push_back(percent);
        // Percent becomes a factor: 50 is stored as 0.5.
        state.zoom = static_cast<float>(percent) / 100;
    }
    // Leaves state.zoom alone, so that a preview can be told from a zoom that was set.
    void PreviewZoomPercent(int32_t percent) override { previews.push_back(percent); }
    void FindTextDirected(const std::u16string& text, bool forward) override { searches.push_back({text, forward}); }
};

class FakeDocument : public rireriredor::ui::DocHost {
  public:
    // Null unless a test sets them, so the sidebar starts without a document even though FakeHost
    // reports one with 12 pages. Nothing here releases the handles.
    tavro::Handle document = nullptr, pageCache = nullptr;
    int32_t pageCount = 0, currentPage = 1;
    std::vector<int32_t> pages;

    bool HasDocument() override { return document != nullptr; }
    tavro::Handle GetDocument() override { return document; }
    tavro::Handle GetPageCache() override { return pageCache; }
    int32_t PageCount() override { return pageCount; }
    int32_t CurrentPage() override { return currentPage; }
    void GoToPage(int32_t page) override {
        pages.push_back(page);
        currentPage = page;
    }
};

class FakeBackstageHost : public rireriredor::ui::BackstageHost {
  public:
    bool hasDocument = true, dark = false;
    std::vector<std::u16string> recent, opened;
    // Holds "open" and "close" in the order they came. Paths go into opened instead.
    std::vector<std::string> calls;
    std::map<std::string, bool> preferences;
    rireriredor::ui::DocumentProperties properties;

    bool HasDocument() override { return hasDocument; }
    std::u16string GetPath() override { return u"/home/anna/Documents/Rivers and Rainfall.pdf"; }
    std::vector<std::u16string> GetRecent() override { return recent; }
    void ClearRecent() override { recent.clear(); }
    void OpenPath(const std::u16string& path) override { opened.push_back(path); }
    void OpenDialog(const std::u16string&) override { calls.push_back("open"); }
    rireriredor::ui::DocumentProperties GetProperties() override { return properties; }
    bool IsDark() override { return dark; }
    void SetDark(bool on) override {
        dark = on;
        // Changes the theme of the whole program, which outlasts this object, so a test that turns
        // it on has to turn it off.
        rireriredor::SetDarkMode(on);
    }
    // Looking up an unknown name adds it with the value false, so preferences also gains names
    // that were only read.
    bool GetPreference(const char* name) override { return preferences[name]; }
    void SetPreference(const char* name, bool value) override { preferences[name] = value; }
    // Does not hide the view. A test that needs it hidden calls ShowFileView(false).
    void CloseBackstage() override { calls.push_back("close"); }
};

// The chrome in a main window that treats it as the reader does.
class ChromeWindow {
  public:
    explicit ChromeWindow(int width = 1280, int height = 860, int dpi = 96);
    ~ChromeWindow();
    // The window and the ribbon's file action both keep the address of this object, so a copy
    // would leave them pointing at the first one.
    ChromeWindow(const ChromeWindow&) = delete;
    ChromeWindow& operator=(const ChromeWindow&) = delete;

    void Resize(int width, int height);
    void Relayout();
    void ShowFileView(bool show);
    // Written into the folder that CHROME_PICTURES names, for a person to look at.
    void Picture(const std::string& name);

    // The parts below are given pointers to the fakes and the icons. Members are destroyed in
    // reverse order, so these have to be declared first to outlive them.
    FakeHost host;
    FakeDocument document;
    FakeBackstageHost files;
    rireriredor::IconCache icons;
    rireriredor::Ribbon ribbon;
    rireriredor::StatusBar statusBar;
    rireriredor::Sidebar sidebar;
    rireriredor::Backstage backstage;
    HWND window = nullptr;
    RECT area{};  // left for the document

  private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam);
    void Paint();

    int dpi_;
    // False until the constructor has connected the parts; Procedure passes nothing to Handle
    // before that.
    bool ready_ = false;
};
