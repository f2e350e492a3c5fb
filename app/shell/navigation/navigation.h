#pragma once

#include <cstdint>
#include <optional>

#include "app/rendering/layout_mode.h"
#include "app/shell/settings/remembered.h"
#include "engine/api/geometry.h"
#include "platform/base/geometry.h"

// Moves the view of the active document. Without one nothing happens.
namespace rireriredor {

class DocumentView;

int32_t CurrentPage();   // from 1; 0 without a document
float ViewZoom();        // pixels a point
int32_t ViewRotation();  // 0, 90, 180 or 270, on top of the page's own
int32_t ScrollY();
int32_t TypedPage();  // the digits typed over the document so far
bool IsFullScreen();
DocumentView& View();  // for those that lay pages out; the others need only view_mapping.h

void GoToPage(int32_t page);              // the nearest one there is
void GoToPlace(int32_t page, double y);   // a height in the page's user space
void FollowLink(int32_t page, double y);  // or a bookmark; a height of 0 means all of the page
void ChoosePage(int32_t page);            // one that is in view becomes the current one
// A part of a page, in its user space.
bool IsInView(int32_t page, const tavro::Rect& area);
void BringIntoView(int32_t page, const tavro::Rect& area);  // where it is not there already
void ScrollToY(int32_t y);
void ScrollToX(int32_t x);
// Where pages are shown one at a time, scrolling past the end of a page turns it.
void ScrollBy(int32_t dy);
bool ScrollWithinPage(int32_t dy);  // false at its end
void TurnPage(int32_t direction);   // by 1 or -1, as scrolling past the end does
void ScrollByScreen(bool down);
void FinishGliding();  // smooth scrolling comes to its end at once

// The place that is shown, in a form that holds for another screen and another layout, and going back to it.
DocumentPlace CurrentPlace();
// The page that was gone to, and where the view stood then and stands now.
struct ChosenPage {
    int32_t page, scroll, scrollNow;
};
ChosenPage LastChosenPage();
// Whoever comes back to where the view stood has gone to no page by that.
void ShowPlace(const DocumentPlace& place, const ChosenPage& before = LastChosenPage());

// A zoom is pixels a point. The percent that the user reads and enters counts the pixels of a screen of 96 dpi, so that
// 100 % is as large on a finer screen.
int32_t ShownZoomPercent();
float ZoomOfShownPercent(int32_t percent);
float LimitedZoom(float zoom);  // a whole percent from what is shown as 10 % to what is shown as 800 %
std::optional<float> NextZoom(int32_t direction);  // the next step; nothing when there is none
bool CanStepZoom(int32_t direction);

// `fixed` is where the reader looks when the zoom changes: this point of the view keeps its place on the page.
enum class Settle { Now, Later };
void SetZoom(float zoom, POINT fixed, Settle settle = Settle::Now);
void SetZoom(float zoom);                       // around the middle of the view
void StepZoom(int32_t direction, POINT fixed);  // to the next step; never against the direction
void StepZoom(int32_t direction);
float ZoomThatFits(int32_t page, Fit fit);
void ZoomToFit(Fit fit);  // the pages keep fitting the view, whatever its size, until another zoom is chosen
void FitAgain();          // after the view has got another size
void RotateView(int32_t degrees);
void TellOfTurnedView();  // that nothing of it is in the file; the line goes once the view is straight
void SetPageLayout(LayoutMode mode);
void ToggleFullScreen();

// Renders what is visible, for at most so many milliseconds, so that the next paint is complete.
constexpr int32_t kSettleMilliseconds = 250;
void SettleRender(int32_t milliseconds = kSettleMilliseconds);

void UpdateScrollBars();

}  // namespace rireriredor
