#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "engine/document/document.h"
#include "engine/document/pages/page_choice.h"
#include "engine/document/records/authoring_records.h"
#include "platform/base/system.h"

namespace tavro {

// The page that is stamped: its size, and its number among how many.
struct StampedPage {
    double width, height;
    int32_t number, count;
};

// Stamps and numbers are drawn into the open page, whose origin has to be the lower left one.
void StampBatesNumbers(TTavroPdfDoc& doc, const StampedPage& page, const PageStampSettings& settings);
void StampHeaderFooter(TTavroPdfDoc& doc, const StampedPage& page, double baseline,
                       const RunningTextSettings& settings);

// Fills in "[page]" and "[pages]", in any case, and dates such as "[d.m.yy]". Other brackets stay.
std::u16string FillPlaceholders(std::u16string_view text, const StampedPage& page, const base::LocalTime& now);

// While a PageStamps lives, the chosen pages carry the document's stamp, header and footer, upright as they are shown.
// A saved file gets them each time with the numbers of that moment, and the document's own pages never do.
class PageStamps {
  public:
    PageStamps(TTavroPdfDoc& doc, const PageChoice& pages);
    ~PageStamps();

  private:
    struct Before;
    std::unique_ptr<Before> before_;
};

}  // namespace tavro
