#pragma once

#include "app/annotwriters/document/read_shape.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "reader/reader_test.h"
#include "small_pdf.h"

namespace rireriredor::tools {

// Pages of 400 by 300 points, so that all of one is in view, with two lines of text of 120 points from x = 40 on the
// baselines 260 and 230.
inline std::string PagesToAnnotate(const std::string& entries = "") {
    const std::string page =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Contents 5 0 R"
        "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>";
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
                     page + entries + ">>", page + ">>",
                     PdfStreamText("BT /F 20 Tf 40 260 Td (first line) Tj 0 -30 Td (other line) Tj ET")});
}

class Annotating : public ReaderTest {
  protected:
    static constexpr COLORREF kPaper = RGB(255, 255, 255), kStroke = 0x2E20E5;

    void SetUp() override {
        ReaderTest::SetUp();
        Run({"size 1280 800"});  // for the format panel beside the page
    }

    static std::vector<Created> Shapes(int32_t page = 1) { return ReadPageShapes({ActiveDocument(), page}); }
    static Created OnlyShape() {
        const std::vector<Created> shapes = Shapes();
        EXPECT_EQ(shapes.size(), 1u);
        return shapes.empty() ? Created() : shapes.front();
    }
    static tavro::TAnnotationInfo InfoOf(const Created& shape) {
        tavro::TAnnotationInfo info;
        tavro::pdfGetAnnotInfo(ActiveDocument(), shape.Handle(), &info);
        return info;
    }
    // Within what a click can hit.
    static testing::AssertionResult IsAbout(const PdfRect& a, const PdfRect& b, double tolerance = 1.5) {
        if (std::max({std::abs(a.x0 - b.x0), std::abs(a.y0 - b.y0), std::abs(a.x1 - b.x1), std::abs(a.y1 - b.y1)}) <=
            tolerance)
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << "it is " << a.x0 << " " << a.y0 << " " << a.x1 << " " << a.y1;
    }

    // For what is to be seen while the button is down.
    void Press(float x, float y) const { Mouse(ui_test::PressMouse, x, y); }
    void Release(float x, float y) const { Mouse(ui_test::ReleaseMouse, x, y); }
    void MoveTo(float x, float y) const {
        ui_test::MoveMouse(Window(), Reader::Point(1, x, y).x, Reader::Point(1, x, y).y);
    }

  private:
    void Mouse(void (*act)(HWND, int, int, ui_test::Button, unsigned), float x, float y) const {
        const POINT at = Reader::Point(1, x, y);
        act(Window(), at.x, at.y, ui_test::Button::Left, ui_test::kNone);
    }
};

}  // namespace rireriredor::tools
