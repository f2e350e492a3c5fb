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

// Leads from user space to page space.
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

// Whether an annotation is hidden by a flag of its own, until somebody shows it. Replies have that flag in many files,
// so that no icon is drawn for them, and are read in their thread.
bool IsHiddenInItsFile(const tavro::TAnnotationInfo& info);
// Why an annotation has to stay as it is, for the user; null when it need not. Nothing is changed or deleted that is
// locked, or that cannot be seen.
const char16_t* WhyUntouchable(const tavro::TAnnotationInfo& info);
constexpr char16_t kLockedWarning[] = u"This annotation is locked. It can be read, but not changed or deleted.";
// /Locked holds place and look, which for a text box is its text; /LockedContents holds the text (ISO 32000-2, 12.5.3).
bool IsTextLocked(const tavro::TAnnotationInfo& info);
// Takes out those that have to stay, and says so in words for the user; nothing when all may go.
std::u16string TakeOutUntouchable(tavro::Handle document, std::vector<int32_t>& handles);
// Moves and stretches an annotation with all its points.
bool SetAnnotRect(const AnnotPage& page, int32_t handle, const PdfRect& rect);
bool MoveAnnot(const AnnotPage& page, int32_t handle, PdfPt offset);

}  // namespace rireriredor::tools
