#pragma once

#include "engine/sign/writing/incremental_update.h"

namespace tavro {

// Whether the file says that it is PDF/A, whose fonts have to be embedded and whose fields have to have a look.
bool ClaimsPdfA(PdfParserContext& file);

// What a file says of itself as PDF/A. An update keeps that only while it is true.
class PdfAMark {
  public:
    explicit PdfAMark(PdfParserContext& file);

    bool IsThere() const { return part_ != 0; }
    void Judge(const IPtr<IPdfDict>& written);  // what the update has, or a part of it
    void DropIfUntrue(IncrementalUpdate& update) const;

  private:
    const int part_;  // of ISO 19005; 0 for none
    bool isTrue_ = true;
};

}  // namespace tavro
