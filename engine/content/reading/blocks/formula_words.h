#pragma once

#include <optional>
#include <vector>

#include "engine/api/page_blocks.h"
#include "engine/content/reading/blocks/formula_tree.h"
#include "engine/content/reading/blocks/formulas.h"
#include "engine/content/reading/blocks/fractions.h"
#include "engine/content/reading/page_text.h"
#include "engine/content/reading/text_layout.h"

namespace tavro {

// Finds the formulas among the words of a sheet that are more than a line of text.
class FormulaWords {
  public:
    // `looks` are those of the units of the sheet's text, and `fonts` those of its words.
    FormulaWords(const PageText& page, const TextFlow& flow, const Matrix& toSheet, const PageSheet& sheet,
                 const std::vector<uint32_t>& looks, const std::vector<FormulaFont>& fonts)
        : page_(page), flow_(flow), toSheet_(toSheet), sheet_(sheet), looks_(looks), fonts_(fonts) {}

    // The places of their letters are those in the text. `known` are the boxes of formulas; those stay there that can't
    // be explained. Nor can one that has a drawing in it: `shapes` are the boxes of these.
    std::vector<FoundFormula> Find(const std::vector<Fraction>& fractions, std::vector<Rect>& known,
                                   const std::vector<Rect>& shapes) const;

  private:
    using Units = std::vector<uint32_t>;  // of the sheet's text

    std::vector<Units> ClippedTexts() const;
    std::vector<Units> ClustersOf(const std::vector<Fraction>& fractions) const;
    Rect BoxOfWord(uint32_t word) const;
    bool IsOfFormula(uint32_t word) const;
    std::optional<std::vector<FoundFormula>> Explain(const Units& units, const Rect& limits,
                                                     const std::vector<Rect>& shapes) const;
    bool AddLetter(uint32_t unit, std::vector<FormulaLetter>& letters) const;
    Rect InkOf(const TextRun& run, size_t glyph) const;

    const PageText& page_;
    const TextFlow& flow_;
    const Matrix& toSheet_;
    const PageSheet& sheet_;
    const std::vector<uint32_t>& looks_;
    const std::vector<FormulaFont>& fonts_;
};

}  // namespace tavro
