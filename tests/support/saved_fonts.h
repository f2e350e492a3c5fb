#pragma once

#include "engine/generate/font_objects.h"

// While a SavedFonts lives, a document's own fonts are what a saved file would hold of them.
class SavedFonts {
  public:
    explicit SavedFonts(tavro::TTavroPdfDoc& doc) : table_(doc.objects) {
        SubsetFonts(doc, others_);
        Swap();
    }
    ~SavedFonts() { Swap(); }

  private:
    void Swap() {
        for (auto& [number, object] : others_) {
            const auto inTable = table_.Get(static_cast<uint32_t>(number));
            table_.Store(static_cast<uint32_t>(number), object);
            object = inTable;
        }
    }

    tavro::ObjectTable& table_;
    tavro::ObjectChanges others_;
};
