#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/document/document.h"
#include "engine/generate/document_fonts.h"
#include "engine/generate/line_breaking.h"

namespace tavro {

class PageFont;

// What the /DA of a field or a free text says.
struct DefaultAppearance {
    std::string font = "Helv";     // a name among the form's resources
    double size = 0;               // 0: as large as fits
    std::vector<double> color{0};  // grey, RGB or CMYK
    bool hasFont = false;          // else `font` and `size` are only the defaults

    std::string FillColor() const;  // the operation, with its line end
    std::string StrokeColor() const;
    std::string Text() const;  // as /DA has it
};
DefaultAppearance ParseDefaultAppearance(std::string_view text);

// Where the text of an appearance finds its fonts, besides those of the system.
struct TextFonts {
    // For an appearance that is kept: the document gets the fonts that it needs.
    TextFonts(TTavroPdfDoc& document);  // NOLINT: a document is meant to do for its fonts
    // For an appearance that is only looked at: nothing changes, and any thread may ask. It is the same picture.
    explicit TextFonts(const ObjectSource& from, const IPtr<IPdfDict>& fontsOfForm = {}, ObjectCache* values = nullptr)
        : source(from), ofForm(fontsOfForm), cache(values) {}

    ObjectSource source;
    IPtr<IPdfDict> ofForm;  // the fonts of its /DR
    std::string kept;       // the one among them that text goes on in: only the letters that it lacks leave it
    ObjectCache* cache;     // null: nothing is remembered
    TTavroPdfDoc* doc = nullptr;
};

// Measures, wraps and shows one text of an appearance stream, in any script:
//
//     AppearanceText text(doc, style.font, value);
//     content.text += style.FillColor();
//     for (const TextLine& line : text.Wrap(value, size, width)) text.Show(content, line.text, size, x, y -= leading,
//     0, line.levels); NewFormXObject(content.text, box, text.Resources());
//
// What is measured and shown must consist of characters of the text that it was made with.
class AppearanceText {
  public:
    // `font` is a name from /DA, or a family. The form's font of that name is used when it has all the characters, else
    // the nearest standard font when that has them, else fonts that are embedded. `ownResources` are searched before
    // those of the form.
    AppearanceText(const TextFonts& fonts, const std::string& font, std::u16string_view text,
                   const IPtr<IPdfDict>& ownResources = {});
    // Text in the font's bold or italic face. Where one has to be made up, the text is filled and stroked: set both
    // colours.
    static AppearanceText InStyle(const TextFonts& fonts, const std::string& font, std::u16string_view text, bool bold,
                                  bool italic);
    // Whether a font of the file can show most letters of a text by itself.
    static bool ServesMost(const PageFont& font, std::u16string_view text);

    double Width(std::u16string_view line, double size);
    std::vector<TextLine> Wrap(std::u16string_view text, double size, double width, size_t mostLines = SIZE_MAX);
    // Writes whole text objects in the current fill colour; the point is the left end of the baseline. A line of a
    // paragraph has its levels.
    void Show(ContentStreamWriter& content, std::u16string_view line, double size, double x, double y,
              double wordSpacing = 0, std::span<const uint8_t> levels = {});
    // What the caller's operators do to the letters that are shown: Tc, and Tz as a factor.
    void SetLetterSpacing(double charSpacing, double horizontalScale);
    // Both texts then give the fonts that either has shown.
    void ShareResources(const AppearanceText& other);
    // The characters that no installed font draws.
    std::u16string MissingFrom(std::u16string_view text);
    // A resource dictionary with the fonts of what has been shown.
    IPtr<IPdfDict> Resources() const;

  private:
    struct Code {
        std::string bytes;
        double width = 0;
    };
    using Codes = std::unordered_map<char32_t, Code>;
    static std::optional<Codes> CodesIn(const PageFont& font, std::u16string_view text);  // nothing when one is missing
    bool TryFont(const IPtr<IPdfObj>& object, const PageFont& font, std::u16string_view text);
    bool TryMost(const IPtr<IPdfObj>& object, const PageFont& font, std::u16string_view text);
    // The beginning of a line that `font_` has, or lacks, as a whole.
    std::u16string_view FirstStretch(std::u16string_view line, bool& isOwn) const;
    bool TryStandardFont(const std::string& baseFont, std::u16string_view text);
    const Code& CodeOf(char32_t character) const;
    TTavroPdfDoc& FontDocument();                   // that holds the fonts with programs
    double WidthByWords(std::u16string_view line);  // in those, for a size of 1

    const TextFonts fonts_;
    std::unique_lock<std::recursive_mutex> sharedFonts_;
    bool isFirstUse_ = true;  // of the document with the fonts
    std::string name_;        // of the one font among the resources
    // Either one font dictionary with a code for every character, or the first choice among the fonts with programs.
    IPtr<IPdfObj> font_;
    Codes codes_;
    std::unique_ptr<AppearanceText> others_;  // for the characters that `font_` lacks
    MadeUpStyle madeUp_;                      // of `font_`
    int32_t documentFont_ = -1;
    std::unordered_map<std::u16string, double> wordWidths_;
    double charSpacing_ = 0, horizontalScale_ = 1;
    bool strokesBold_ = false;  // the stroke colour is that of the text
    IPtr<IPdfDict> shownFonts_ = NewPdfDict();
};

// The dictionary of one of the standard 14 fonts. It is shared, and must not be changed.
IPtr<IPdfDict> StandardFontDictionary(const std::string& baseFont);

}  // namespace tavro
