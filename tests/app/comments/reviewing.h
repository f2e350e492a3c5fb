#pragma once

#include "app/comments/records/annot_info.h"
#include "app/comments/state.h"
#include "app/shell/package.h"
#include "platform/ui/window.h"
#include "platform/ui/window_class.h"
#include "reader/reader_test.h"

namespace rireriredor::comments {

struct ReviewPage {
    std::vector<std::string> annotations = {};  // the entries of each; they are the objects from 4 on
    std::string entries = {};
};

// Pages of 400 by 300 points. Each has "first line" and "other line" from x = 40 on the baselines 260 and 230, in
// letters that are 12 points wide.
inline std::string ReviewedPdf(const std::vector<ReviewPage>& pages) {
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R>>", "",
        PdfStreamText("BT /F 20 Tf 40 260 Td (first line) Tj 0 -30 Td (other line) Tj ET")};
    const auto add = [&](const std::string& entries) {
        objects.push_back("<<" + entries + ">>");
        return std::to_string(objects.size()) + " 0 R ";
    };
    std::vector<std::string> lists(pages.size());
    for (size_t i = 0; i < pages.size(); ++i) {
        for (const std::string& annotation : pages[i].annotations) lists[i] += add(annotation);
    }
    std::string kids;
    for (size_t i = 0; i < pages.size(); ++i) {
        kids +=
            add("/Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Contents 3 0 R"
                "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>/Annots[" +
                lists[i] + "]" + pages[i].entries);
    }
    objects[1] = "<</Type/Pages/Count " + std::to_string(pages.size()) + "/Kids[" + kids + "]>>";
    return SmallPdf(objects);
}

inline const std::string kNote = "/Subtype/Text/Rect[40 160 60 180]/T(Ann)/Contents(one\\rtwo)/C[1 1 0]/F 4",
                         kRedBox = "/Subtype/Square/Rect[30 30 130 100]/C[0 0 0]/IC[1 0 0]/T(bob)/F 4";

class Reviewing : public ReaderTest {
  protected:
    static constexpr COLORREF kPaper = RGB(255, 255, 255), kRed = RGB(255, 0, 0);

    // As the engine has them, whatever the package believes.
    static std::vector<AnnotInfo> OnPage(int32_t page) { return ReadPageComments(ActiveDocument(), page); }
    static AnnotInfo First(int32_t page = 1) { return OnPage(page).at(0); }

    static bool IsOfClass(HWND window, std::u16string_view wanted) {
        char16_t name[64] = {};
        GetClassNameW(window, name, 64);
        return wanted == name;
    }
    // The one that is being typed in, or null.
    static HWND Popup() {
        return IsOfClass(GetParent(GetFocus()), u"TavroNotePopup") ? GetParent(GetFocus()) : nullptr;
    }
    RECT PlaceOf(HWND window) const {
        RECT place;
        GetWindowRect(window, &place);
        MapWindowPoints(nullptr, Window(), &place);
        return place;
    }
    static std::string Click(int x, int y, const std::string& how = "") {
        return "click " + std::to_string(x) + " " + std::to_string(y) + how;
    }
};

}  // namespace rireriredor::comments
