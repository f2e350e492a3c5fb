#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/cos/object_source.h"

namespace tavro {

// What the signatures of a file leave to those who get it next (ISO 32000-2, 12.8.2.2 and 12.8.2.4). A signature that
// says nothing leaves them the fields and the comments.
class ChangeRights {
  public:
    explicit ChangeRights(PdfParserContext& file);

    bool MayFillIn() const { return level_ >= kFillIn; }  // and sign
    bool MayFillIn(const std::u16string& field) const;    // by its full name; a signature field may be signed
    bool MayComment() const { return level_ >= kComment; }

  private:
    enum Level : int64_t { kNothing = 1, kFillIn = 2, kComment = 3 };  // of /P
    struct Lock {
        std::string action;
        std::vector<std::u16string> fields;
    };
    void Add(const ObjectSource& file, const IPtr<IPdfDict>& terms);

    int64_t level_ = kComment;
    std::vector<Lock> locks_;
};

}  // namespace tavro
