#pragma once

#include <string>

#include "engine/content/page_text.h"
#include "engine/content/text_layout.h"
#include "platform/base/text.h"
#include "small_pdf.h"

namespace tavro {

// A page of 600 x 800 points. Every letter of its font /F1 is half as wide as the font is high; /He is the same font
// with Hebrew letters in place of a to z. Further objects start with number 9.
class TextPage {
  public:
    explicit TextPage(const std::string& content, const std::vector<std::string>& objects = {},
                      const std::string& resources = "", const std::string& entries = "")
        : file_(NewMemoryPdfStreamFromString(File(content, objects, resources, entries)), "", 0) {
        ReadPageContent(file_, 0, page);
        text = CollectTextRuns(page, ParseContentOps(page.content), {}, cache);
    }

    // The runs as "text x y size advance", one behind the other.
    std::string Runs() const {
        std::string result;
        for (const TextRun& run : text->runs) {
            char numbers[100];
            std::snprintf(numbers, sizeof numbers, " %g %g %g %g; ", run.X(), run.Y(), run.Size(), run.advance);
            result += base::EncodeUtf8(run.text) + numbers;
        }
        return result;
    }
    std::string Flow() const { return base::EncodeUtf8(FlowText(*text, ReadableRuns(*text)).text); }

    PageContent page;
    std::shared_ptr<const PageText> text;
    ObjectCache cache;

  private:
    static std::string File(const std::string& content, const std::vector<std::string>& objects,
                            const std::string& resources, const std::string& entries) {
        std::string widths;
        for (int i = 0; i < 224; ++i) widths += "500 ";
        const std::string font =
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding/FirstChar 32/Widths 8 0 R";
        std::vector<std::string> all = {
            "<</Type/Catalog/Pages 2 0 R>>",
            "<</Type/Pages/Count 1/Kids[3 0 R]>>",
            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<</F1 5 0 R/He 6 0 R>>" +
                resources + ">>" + entries + ">>",
            PdfStreamText(content),
            font + ">>",
            font + "/ToUnicode 7 0 R>>",
            PdfStreamText("1 beginbfrange <61> <7A> <05D0> endbfrange"),
            "[" + widths + "]"};
        all.insert(all.end(), objects.begin(), objects.end());
        return SmallPdf(all);
    }
    PdfParserContext file_;
};

}  // namespace tavro
