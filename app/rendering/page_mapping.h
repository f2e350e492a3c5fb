#pragma once

#include <cstdint>

#include "engine/api/geometry.h"
#include "platform/base/geometry.h"

namespace rireriredor {

// Leads between a page's user space, in which its text, links and annotations stand, and the pixels of a view. The one
// place that knows about crop boxes, the page's own rotation and the view's.
class PageMapping {
  public:
    PageMapping(const tavro::PageGeometry& page, int32_t viewRotation, const RECT& shownAt);

    const tavro::Matrix& UserToView() const { return toView_; }
    tavro::Point ToView(tavro::Point user) const { return toView_.Apply(user); }
    tavro::Point ToUser(tavro::Point view) const { return toUser_.Apply(view); }
    RECT ToView(const tavro::Rect& user) const;  // whole pixels around it, at least one
    tavro::Rect ToUser(const RECT& view) const;

  private:
    tavro::Matrix toView_, toUser_;
};

}  // namespace rireriredor
