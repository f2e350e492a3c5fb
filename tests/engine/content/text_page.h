#pragma once

#include <string>

#include "engine/content/reading/text_interpreter.h"
#include "engine/content/reading/text_layout.h"
#include "platform/base/text.h"
#include "small_pdf.h"

namespace tavro {

// A page of 600 x 800 points. Every letter of its font /F1 is half as wide as the font is high; /He is the same font
// with Hebrew letters in place of a to z, a vowel sign at "^" and the ligature "fi" at "F". Further objects start with
// number 9. Of layers, the one with that number is switched off.
class TextPage {
  public:
    explicit TextPage(const std::string& content, const std::vector<std::string>& objects = {},
                      const std::string& resources = "", const std::string& entries = "")
        : file_(NewMemoryPdfStreamFromString(File(content, objects, resources, entries)), "", 0) {
        ReadPageContent(file_, 0, page);
        OptionalContent layers;
        layers.SetVisible(page.source, 9, false);
        ops = ParseContentOps(page.content);
        text = CollectTextRuns(page, ops, cache, {.layers = &layers});
    }

    // The runs as "text x y size advance", one behind the other.
    std::string Runs() const {
        std::string result;
        for (const TextRun& run : text->runs) {
            char numbers[100];
            std::snprintf(numbers, sizeof numbers, " %g %g %g %g; ", run.X(), run.Y(), static_cast<double>(run.size),
                          run.advance);
            result += base::EncodeUtf8(run.text) + numbers;
        }
        return result;
    }
    std::string Flow() const { return base::EncodeUtf8(JoinTextRuns(*text, ReadableRuns(*text)).text); }

    PageContent page;
    std::shared_ptr<const PsrContent> ops;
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
            PdfStreamText(
                "1 beginbfrange <61> <7A> <05D0> endbfrange 2 beginbfchar <5E> <05B8> <46> <00660069> endbfchar"),
            "[" + widths + "]"};
        all.insert(all.end(), objects.begin(), objects.end());
        return SmallPdf(all);
    }
    PdfParserContext file_;
};

}  // namespace tavro
