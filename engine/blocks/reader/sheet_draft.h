#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/blocks/formulas/formula_signs.h"
#include "engine/blocks/formulas/fractions_in_lines.h"
#include "engine/blocks/reader/sheet_reader.h"
#include "engine/blocks/sheet/page_sheet.h"
#include "engine/content/reading/page_ink.h"
#include "engine/content/reading/text_layout.h"
#include "engine/fonts/font_family.h"

namespace tavro {

double RoundedSize(double size);

// Each look stands in a sheet once.
class LookFinder {
  public:
    explicit LookFinder(std::vector<BlockLook>& looks) : looks_(looks) {}

    std::unordered_set<const TextRun*> shadowed;  // that have a shadow
    // Some programs stretch each word a little, so that it fills its place.
    bool knowsStretch = true;
    double scale = 1;  // from the page's user space to the sheet
    static double StretchOf(const TextRun& run);
    double SizeOf(const TextRun& run) const { return scale * run.size; }

    uint32_t Of(const TextRun& run);
    uint32_t Index(const BlockLook& look);

  private:
    std::vector<BlockLook>& looks_;
    std::unordered_multimap<uint64_t, size_t> known_;  // their places
    std::unordered_map<const RunFont*, FontFamilyLook> families_;
    uint32_t last_ = 0;
};

// A sheet while it is read from its page.
struct SheetDraft {
    SheetDraft(const PageText& textOfPage, const TextFlow& textFlow, const PageInk& inkOfPage, bool isWithoutInk,
               const std::function<VisibleContent()>& visible)
        : page(textOfPage), flow(textFlow), ink(inkOfPage), isTextAlone(isWithoutInk), readVisible(visible) {}
    SheetDraft(const SheetDraft&) = delete;
    SheetDraft& operator=(const SheetDraft&) = delete;

    const PageText& page;
    const TextFlow& flow;
    const PageInk& ink;
    const bool isTextAlone;
    const std::function<VisibleContent()>& readVisible;
    PageSheet sheet;
    LookFinder finder{sheet.looks};
    std::vector<uint32_t> looks;            // of each unit of its text
    std::vector<FormulaFont> formulaFonts;  // of each word
    Matrix toSheet;                         // from the page's user space
    // Stamps and slanted labels, which belong to pictures.
    struct DrawnWord {
        Rect box;
        std::u16string_view text;
        bool isLevel, isOfComment;
        SheetGround mark;  // as which it stays where no picture has it
    };
    std::vector<DrawnWord> drawnWords;
    bool isSteep = false;        // all lines run aslant
    std::vector<Rect> sideways;  // where text runs up or down
};

// What each part of the reader has at hand.
class DraftReader {
  protected:
    explicit DraftReader(SheetDraft& draft) : draft_(draft) {}

    static bool IsLight(uint32_t color) {
        constexpr uint32_t kLight = 0xC8;
        return (color & 0xFF) >= kLight && (color >> 8 & 0xFF) >= kLight && (color >> 16 & 0xFF) >= kLight;
    }
    const BlockLook& LookAt(uint32_t unit) const { return sheet_.looks[looks_[unit]]; }
    template <class Change>
    void ChangeLook(uint32_t unit, const Change& change) {
        BlockLook look = LookAt(unit);
        change(look);
        looks_[unit] = finder_.Index(look);
    }
    template <class Change>
    void ChangeLook(const SheetWord& word, const Change& change) {
        for (uint32_t unit = word.start; unit < word.end; ++unit) ChangeLook(unit, change);
    }

    SheetDraft& draft_;
    const PageText& page_ = draft_.page;
    const TextFlow& flow_ = draft_.flow;
    const PageInk& ink_ = draft_.ink;
    const bool isTextAlone_ = draft_.isTextAlone;
    PageSheet& sheet_ = draft_.sheet;
    LookFinder& finder_ = draft_.finder;
    Matrix& toSheet_ = draft_.toSheet;
    std::vector<uint32_t>& looks_ = draft_.looks;
    std::vector<FormulaFont>& formulaFonts_ = draft_.formulaFonts;
};

// ---- The steps that fill a sheet, in this order

// Reads the page's words, in their looks and in the order in which they are read.
void ReadWords(SheetDraft& draft, const PageGeometry& geometry, std::span<const TextMark> marks);
// Reads what is drawn beside the words: pictures, signs, and what underlines or marks them.
void ReadInk(SheetDraft& draft, const std::vector<Fraction>& fractions);
// Makes one word again of each number that was too long for its cell: its last digits have a line of their own, where
// they look like another one.
void MendBrokenNumbers(SheetDraft& draft);

}  // namespace tavro
