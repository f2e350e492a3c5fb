#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include "app/pages/common/fields.h"
#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// What this package does before and after it changes the active document.
namespace rireriredor::pages {

// Comes before the edit scope. False when the document takes no changes, which the user has been told.
bool PrepareForPageEdit(const std::u16string& caption);

PageList AllPages(tavro::Handle document);
tavro::PageGeometry GeometryOf(tavro::Handle document, int32_t page);

// Goes along with work on many pages: once that takes a moment, a window shows how far it is and lets the user stop it.
// The main window asks the document nothing meanwhile.
class PageSteps {
  public:
    PageSteps(std::u16string title, size_t count);
    ~PageSteps();
    PageSteps(const PageSteps&) = delete;
    PageSteps& operator=(const PageSteps&) = delete;

    bool Next();  // before each page; false once the user has stopped it

  private:
    struct Shown;
    const std::u16string title_;
    const size_t count_;
    size_t done_ = 0;
    std::chrono::steady_clock::time_point next_;  // when something is to be shown
    std::unique_ptr<Shown> shown_;
};

// The content of some pages as it was when the object was made, to take back drawing and edits of objects.
class KeptContent {
  public:
    explicit KeptContent(PageList pages);
    void PutBack() const;  // after a change that failed half way
    // Adds the step after a change that succeeded. `exchange` swaps what else was changed with what it was.
    void PushUndo(const std::u16string& label, uint64_t series = 0, std::function<bool()> exchange = {}) const;

  private:
    class Snapshots;
    std::shared_ptr<Snapshots> snapshots_;
};

// Opens a page, to be drawn on as it is shown, and closes it with the graphics state as it was.
class PageDrawing {
  public:
    PageDrawing(tavro::Handle document, int32_t page);
    ~PageDrawing();
    PageDrawing(const PageDrawing&) = delete;
    PageDrawing& operator=(const PageDrawing&) = delete;

    bool IsOpen() const { return isOpen_; }

  private:
    const tavro::Handle document_;
    const bool isOpen_;
};

}  // namespace rireriredor::pages
