#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "app/annotwriters/records/shape.h"
#include "engine/api/annotations.h"

namespace rireriredor::tools {

// A page of a document, and the way between its page space, in which shapes stand, and the engine's user space.
struct AnnotPage {
    AnnotPage(tavro::Handle ofDocument, int32_t pageNumber);

    tavro::Handle document;
    int32_t number;
    int32_t rotation = 0;  // the page's /Rotate, clockwise
    double userUnit = 1;   // points in a unit of the page
    PdfRect bounds;        // in page space
    tavro::Matrix toUser, fromUser;

    std::vector<float> ToUser(std::span<const PdfPt> points) const;  // x and y of each
    std::vector<PdfPt> FromUser(std::span<const float> coordinates) const;
};

// From user space to page space.
tavro::Matrix UserToPageSpace(const tavro::PageGeometry& geometry);

// Keeps a page open for new annotations.
class PageEditGuard {
  public:
    explicit PageEditGuard(const AnnotPage& page);
    ~PageEditGuard();
    PageEditGuard(const PageEditGuard&) = delete;
    PageEditGuard& operator=(const PageEditGuard&) = delete;
    bool IsOpen() const { return open_; }

  private:
    tavro::Handle document_;
    bool open_ = false;
};

// The annotations of a type that are to be seen and whose rectangle holds the point, from the bottom to the top.
std::vector<int32_t> AnnotsAtPoint(const AnnotPage& page, PdfPt point, tavro::TAnnotType type);
bool IsHiddenAnnot(const tavro::TAnnotationInfo& info);
// It can be selected and read, but neither moved nor changed nor deleted.
bool IsLockedAnnot(tavro::Handle document, int32_t handle);
constexpr char16_t kLockedWarning[] = u"This annotation is locked. It can be read, but not changed or deleted.";
// Moves and stretches an annotation with all its points.
bool SetAnnotRect(const AnnotPage& page, int32_t handle, const PdfRect& rect);
bool MoveAnnot(const AnnotPage& page, int32_t handle, PdfPt offset);

}  // namespace rireriredor::tools
