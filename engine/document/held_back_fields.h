#pragma once

#include <cstdint>
#include <vector>

#include "engine/document/document.h"

namespace tavro {

// A box that shows a signature before it is made belongs on the screen alone. While one of these stands, the document
// is without such fields, but for those that are signed now. Whoever writes or prints it makes one, and holds its lock.
class HeldBackFields {
  public:
    explicit HeldBackFields(TTavroPdfDoc& doc, const std::vector<int32_t>& signedNow = {});
    ~HeldBackFields();
    HeldBackFields(const HeldBackFields&) = delete;
    HeldBackFields& operator=(const HeldBackFields&) = delete;

  private:
    TTavroPdfDoc& doc_;
    const std::vector<int32_t> all_;
    std::vector<int32_t> absent_;
};

// The annotations of the same fields, for a picture of a page that leaves the program.
std::vector<int32_t> HeldBackWidgets(const TTavroPdfDoc& doc);

}  // namespace tavro
