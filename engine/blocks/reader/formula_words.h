#pragma once

#include <map>
#include <optional>
#include <vector>

#include "engine/blocks/formulas/formula_builder.h"
#include "engine/blocks/formulas/fractions_in_lines.h"
#include "engine/blocks/reader/sheet_draft.h"
#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// Finds the formulas among the words of a sheet that are more than a line of text, and makes each a word of its own.
class FormulaWords : DraftReader {
  public:
    explicit FormulaWords(SheetDraft& draft) : DraftReader(draft) {}

    // `shapes` are the boxes of drawings, which no formula has in it.
    void Read(const std::vector<Fraction>& fractions, const std::vector<Rect>& shapes);
    // Formulas count as pictures of the sheet, which has to have all others by then.
    void AddPictures();
    std::vector<Rect> Boxes() const;
    // What a level brace holds together can only be shown as it is drawn.
    std::vector<Rect> BracedParts() const;

  private:
    using Units = std::vector<uint32_t>;  // of the sheet's text

    std::vector<FoundFormula> Find(const std::vector<Fraction>& fractions, const std::vector<Rect>& shapes) const;
    std::vector<Units> ClippedTexts() const;
    std::vector<Units> ClustersOf(const std::vector<Fraction>& fractions) const;
    Rect BoxOfWord(uint32_t word) const;
    bool IsOfFormula(uint32_t word) const;
    bool HasLetterOfFormula(const Units& units) const;
    std::optional<std::vector<FoundFormula>> Explain(const Units& units, const Rect& limits,
                                                     const std::vector<Rect>& shapes) const;
    bool AddLetter(uint32_t unit, std::vector<FormulaLetter>& letters) const;
    Rect InkOf(uint32_t unit) const;

    SheetWord WordOf(const FoundFormula& formula, const SheetWord& first);
    SheetWord PartOf(const SheetWord& word, uint32_t start, uint32_t end) const;
    void SetBlanks();

    std::map<uint32_t, SheetPicture> formulas_;  // by where their words begin in the text
};

}  // namespace tavro
