#pragma once

#include <map>
#include <string>

#include "engine/cos/object.h"
#include "engine/document/values/pdf_text.h"

namespace tavro {

// Readers find a name by bisection, so a name tree has to be in order and to hold each name once.
class NameTree {
  public:
    void Add(const std::string& name, const IPtr<IPdfObj>& value) { pairs_.try_emplace(name, value); }
    // For what must not get lost when its name is taken.
    void AddUnderFreeName(const std::string& name, const IPtr<IPdfObj>& value) {
        std::string free = name;
        for (size_t n = pairs_.size(); pairs_.count(free); ++n) {
            free = EncodePdfText(PdfTextToWide(name) + BytesToWide("_" + std::to_string(n)));
        }
        Add(free, value);
    }
    void SetInto(const IPtr<IPdfDict>& names, const char* key) const {
        if (pairs_.empty()) return;
        const IPtr<IPdfArray> array = NewPdfArray();
        for (const auto& [name, value] : pairs_) {
            array->Append(NewPdfLitStr(name));
            array->Append(value);
        }
        const IPtr<IPdfDict> tree = NewPdfDict();
        tree->Set("Names", array);
        names->Set(key, tree);
    }

  private:
    std::map<std::string, IPtr<IPdfObj>> pairs_;
};

}  // namespace tavro
