#pragma once

// The fixture for tests of the application: the whole reader with all its packages, settings and a folder of its own.
//
//     using Rotating = ReaderTest;
//     TEST_F(Rotating, IsSaved) {
//         Open(ThreePages());
//         Run({"command rotate-pages", "set Pages = 2", "press OK", "command save-as", "file " + Path("out.pdf")});
//         EXPECT_TRUE(IsSoundPdf(Path("out.pdf")));
//     }
//
// The steps are those of scripts/readertool. One Run answers all dialogs that it opens; code between its steps sees the
// reader as it is then: Run({"command open", [&] { ... }, "press Cancel"}).

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/tavro.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/testing.h"
#include "reader/sample_documents.h"
#include "scripts/driver/script.h"

namespace rireriredor {

namespace ui_test = desktop::testing;
struct ApplicationState;

// A step that cannot be done, a dialog that does not come and one that stays open fail the test.
bool RunSteps(const std::vector<driver::Step>& steps);
std::string FailureOf(const std::vector<driver::Step>& steps, int patience = 200);  // for steps that are to fail

// Files that live as long as the test.
class TestFiles {
  public:
    std::string Path(const std::string& name) const { return base::JoinPath(folder_.Path(), name); }
    std::u16string Write(const std::string& name, const std::string& data) const;
    std::string Read(const std::string& name) const { return base::ReadWholeFile(Path(name)).value_or(""); }

  private:
    base::TemporaryFolder folder_;
};

// The reader from its start to its end, with its real window.
class Reader {
  public:
    enum class Packages { All, AsSet };
    explicit Reader(Packages packages = Packages::All);
    ~Reader();  // saves nothing
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    void WaitForFocus() const;  // the desktop gives it back after a dialog, in its own time
    void Close();
    static POINT Point(int32_t page, float x, float y);  // in the window's client area, as the view stands
    static void WaitForSearch();

  private:
    const std::shared_ptr<ApplicationState> state_;

  public:
    const HWND main;
};

class ReaderTest : public testing::Test, protected TestFiles {
  protected:
    void SetUp() override { reader.emplace(); }

    static bool Run(const std::vector<driver::Step>& steps) { return RunSteps(steps); }
    // Writes the file and opens it; `answers` are for the questions that this brings up. Gives its path.
    std::string Open(const std::string& pdf, const std::string& name = "document.pdf",
                     const std::vector<driver::Step>& answers = {});
    static void SwapPages();              // an unsaved change with a step of history: the second page comes first
    void Restart() { reader.emplace(); }  // the settings stay

    static bool IsEnabled(const char* commandId);
    HWND Window() const { return reader->main; }
    // What the window shows at a point or in a part of a page, which is brought into view.
    static COLORREF PixelAt(int32_t page, float x, float y);
    static ui_test::Pixels PixelsOf(int32_t page, const tavro::Rect& area);

    std::optional<Reader> reader;
};

// What an outside program (qpdf, pdftotext, mutool ...) prints. One that is missing or fails, fails the test.
std::string Judge(const std::vector<std::string>& programAndArguments);
testing::AssertionResult IsSoundPdf(const std::string& path);
std::string TextOfPdf(const std::string& path);  // pages end with "\f"

// Gives up the work whose progress window opens next, as its Cancel does.
void CancelWork(std::function<void()> whenCancelled = {});

std::u16string ClipboardText();

}  // namespace rireriredor
