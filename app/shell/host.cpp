/*
 * Three small adapters through which the window chrome reads the shell and acts on it: one for the
 * ribbon and status bar state with its commands, one for the open document, one for the backstage.
 * They hold no state of their own; each call goes to App(), to a command row, or to a shell
 * function, so an answer is as fresh as the moment of the call. With no document open, the getters
 * give null, zero or an empty string instead of reading the document record.
 */
#include "app/shell/host.h"

#include <algorithm>
#include <cerrno>

#include "app/chrome/command_names.h"
#include "app/shell/documents/tabs/document_properties.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/find.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/paths.h"
#include "app/shell/running_reader.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/settings/settings.h"
#include "app/shell/shown_names.h"
#include "app/shell/state.h"
#include "app/shell/window/appearance.h"
#include "app/shell/window/window_chrome.h"
#include "engine/api/handles.h"
#include "platform/base/disk_answer.h"
#include "platform/base/text.h"

namespace rireriredor {
namespace shell {

// Commands go through one table: FindCommand supplies the row whose callbacks answer for enabled
// and checked, and RunCommand does the work. A new command therefore needs no change here.
class ReaderHost final : public ui::Host {
  public:
    ui::HostState GetState() override {
        const ApplicationState& app = App();
        ui::HostState state;
        state.hasDocument = app.hasDocument;
        state.currentPage = app.CurrentPage();
        state.typedPage = app.pointer.typedPage;
        state.pageCount = app.hasDocument ? app.document.working.pageCount : 0;
        state.zoom = ZoomFromPercent(ShownZoomPercent());
        state.hasSelection = app.selection.shown;
        state.handTool = app.pointer.handMode;
        state.singlePageLayout = IsChecked(cmd::kSinglePage);
        state.statusBarVisible = chrome::IsStatusBarShown();
        state.darkMode = chrome::IsDark();
        // The star marks unsaved changes, so a dirty document shown as "a.pdf" arrives as
        // "a.pdf*". Without a document the name keeps its default.
        if (app.hasDocument) state.fileName = ShownName(app.document.path) + (app.document.dirty ? u"*" : u"");
        return state;
    }

    // A command without a row counts as disabled. The enabled callback is called without a null
    // test, so a row must have one, while checked and checkedFor may be left out.
    bool IsEnabled(int32_t command) override {
        const PackageCommand* row = features::FindCommand(command);
        return row && row->enabled();
    }

    bool IsChecked(int32_t command) override {
        const PackageCommand* row = features::FindCommand(command);
        return row && row->checked && row->checked();
    }

    // Commands that stand for several values, told apart by the argument, answer through
    // checkedFor; a row without it falls back to the plain check mark and the value is ignored.
    bool IsCheckedFor(int32_t command, int32_t value) override {
        const PackageCommand* row = features::FindCommand(command);
        return row && row->checkedFor ? row->checkedFor(value) : IsChecked(command);
    }

    void Invoke(int32_t command) override { RunCommand(command); }
    void Execute(int32_t command, int32_t argument) override { RunCommand(command, argument); }

    // The qualified name reaches the shell's function; a bare GoToPage would find this member and
    // call itself without end.
    void GoToPage(int32_t page) override { rireriredor::GoToPage(page); }
    // Sets the zoom as the preview does, then settles the rendering at once. A caller that
    // previews in many small steps has to see to the settling itself.
    void SetZoomPercent(int32_t percent) override {
        PreviewZoomPercent(percent);
        SettleRender();
    }
    // The zoom is anchored at the middle of the view: for a view of 800 by 600 the fixed point is
    // 400, 300. Settle::Later puts off the settling.
    void PreviewZoomPercent(int32_t percent) override {
        SetZoom(ZoomOfShownPercent(percent), {App().ViewWidth() / 2, App().ViewHeight() / 2}, Settle::Later);
    }

    void FindText(const std::u16string& text) override { FindTextDirected(text, true); }
    void FindTextDirected(const std::u16string& text, bool forward) override {
        // Text beyond kLongestSearchText is cut off. Match case is reset as well, so a setting
        // left by an earlier search doesn't reach this one.
        App().find.text = text.substr(0, kLongestSearchText);
        App().find.matchCase = false;
        FindNext(forward);
    }
};

class ReaderDocHost final : public ui::DocHost {
  public:
    bool HasDocument() override { return App().hasDocument; }
    tavro::Handle GetDocument() override { return HasDocument() ? App().document.working.document : nullptr; }
    uint64_t TabSerial() override { return rireriredor::TabSerial(); }
    tavro::Handle GetPageCache() override { return HasDocument() ? App().document.working.hostCache : nullptr; }
    int32_t PageCount() override { return HasDocument() ? App().document.working.pageCount : 0; }
    int32_t CurrentPage() override { return App().CurrentPage(); }
    void GoToPage(int32_t page) override { rireriredor::GoToPage(page); }
    void ChoosePage(int32_t page) override {
        features::DropSelection();  // or the next key would meet something on another page
        GoToPage(page);
    }
    void FollowBookmark(int32_t page, double y) override { FollowLink(page, y); }
};

class ReaderBackstageHost final : public ui::BackstageHost {
  public:
    bool HasDocument() override { return App().hasDocument; }
    std::u16string GetPath() override { return HasDocument() ? App().document.path : std::u16string(); }
    // FinishOpening comes before the list is read, and likewise before ClearRecent forgets it;
    // keep that order.
    std::vector<std::u16string> GetRecent() override {
        FinishOpening();
        return ReadRecentFiles();
    }
    void ClearRecent() override {
        FinishOpening();
        ForgetFiles();
    }
    void OpenPath(const std::u16string& path) override {
        // A password may be at hand later, or the disk.
        if (OpenForUser(path) || base::AskDisk(base::EncodeUtf8(path)).error != ENOENT) return;
        // Only a path that failed to open and whose disk answer is ENOENT gets here, and its entry
        // leaves the recent list. The list is written back only if the path was in it.
        std::vector<std::u16string> files = ReadRecentFiles();
        const auto missing = std::ranges::find(files, path);
        if (missing == files.end()) return;
        files.erase(missing);
        WriteRecentFiles(files);
    }
    void OpenDialog(const std::u16string& folder) override { PromptOpenDocument(folder); }
    ui::DocumentProperties GetProperties() override { return ReadDocumentProperties(); }
    bool IsDark() override { return chrome::IsDark(); }
    void SetDark(bool dark) override { SetNightMode(dark); }
    bool GetPreference(const char* name) override { return ReadPreference(name); }
    void SetPreference(const char* name, bool value) override { WritePreference(name, value); }
    void CloseBackstage() override { chrome::ShowBackstage(false); }
};

}  // namespace shell

ui::Host* AppHost() {
    // Built at the first call and kept until the program ends, so callers get the same pointer
    // each time and must not delete it. The two functions below work alike.
    static shell::ReaderHost host;
    return &host;
}

ui::DocHost* AppDocHost() {
    static shell::ReaderDocHost host;
    return &host;
}

ui::BackstageHost* AppBackstageHost() {
    static shell::ReaderBackstageHost host;
    return &host;
}

}  // namespace rireriredor
