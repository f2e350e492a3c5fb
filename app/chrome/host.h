#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/handles.h"

namespace rireriredor::ui {

// What the ribbon and the status bar show, taken in one go.
struct HostState {
    bool hasDocument = false;
    int32_t currentPage = 0;  // from 1
    int32_t typedPage = 0;    // the digits typed over the document so far
    int32_t pageCount = 0;
    float zoom = 1.0f;
    bool hasSelection = false;
    bool handTool = true;
    bool singlePageLayout = false;
    bool statusBarVisible = true;
    bool darkMode = false;
    std::u16string fileName;
};

// How the window chrome reaches the reader: by command numbers and these few calls, and in no other way.
class Host {
  public:
    virtual ~Host() = default;
    virtual HostState GetState() = 0;
    virtual bool IsEnabled(int32_t command) = 0;
    virtual bool IsChecked(int32_t) { return false; }
    virtual bool IsCheckedFor(int32_t command, int32_t) { return IsChecked(command); }
    virtual void Invoke(int32_t command) = 0;
    virtual void Execute(int32_t command, int32_t) { Invoke(command); }
    virtual void GoToPage(int32_t page) = 0;
    virtual void SetZoomPercent(int32_t percent) = 0;
    virtual void PreviewZoomPercent(int32_t percent) { SetZoomPercent(percent); }
    virtual void FindText(const std::u16string&) {}
    virtual void FindTextDirected(const std::u16string& text, bool) { FindText(text); }
};

// The active document, for the sidebar.
class DocHost {
  public:
    virtual ~DocHost() = default;
    virtual bool HasDocument() = 0;
    virtual tavro::Handle GetDocument() = 0;
    virtual uint64_t TabSerial() { return reinterpret_cast<uintptr_t>(GetDocument()); }  // the same after a save
    virtual tavro::Handle GetPageCache() = 0;
    virtual int32_t PageCount() = 0;
    virtual int32_t CurrentPage() = 0;
    virtual void GoToPage(int32_t page) = 0;
    virtual void ChoosePage(int32_t page) { GoToPage(page); }  // by a click on its picture
    // Goes to a height on the page, in the page's own coordinates (y up); 0 for all of the page.
    virtual void FollowBookmark(int32_t page, double) { GoToPage(page); }
};

// Facts about the active document, as texts for the File view.
struct PropertyRow {
    std::u16string label, value;
};
struct DocumentProperties {
    std::vector<PropertyRow> description, dates, security;
    std::vector<std::u16string> fonts;
    std::vector<PropertyRow> advanced;
};

// What the File view needs beside the commands.
class BackstageHost {
  public:
    virtual ~BackstageHost() = default;
    virtual bool HasDocument() = 0;
    virtual std::u16string GetPath() = 0;
    virtual std::vector<std::u16string> GetRecent() = 0;
    virtual void ClearRecent() = 0;
    virtual void OpenPath(const std::u16string& path) = 0;
    virtual void OpenDialog(const std::u16string& folder) = 0;
    virtual DocumentProperties GetProperties() = 0;
    virtual bool IsDark() = 0;
    virtual void SetDark(bool dark) = 0;
    virtual bool GetPreference(const char* name) = 0;
    virtual void SetPreference(const char* name, bool value) = 0;
    virtual void CloseBackstage() = 0;
};

}  // namespace rireriredor::ui
