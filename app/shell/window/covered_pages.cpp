#include "app/shell/window/covered_pages.h"

#include <optional>

#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/timers.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

constexpr DWORD kStandsStill = 100, kPointedLately = 10000;  // milliseconds
constexpr UINT kWaitsAtEdge = 350, kGlideMilliseconds = 15;
constexpr int kEdge = 12, kGlideStep = 24;  // at 96 dpi

struct Sighting {
    POINT at{-1, -1};
    std::optional<PagePoint> onPage;
    DWORD time = 0;
};
Sighting last, pointed;  // pointed: where it stood still
Timer edgeTimer;

void NoteWhereItStood() {
    const DWORD now = GetTickCount();
    if (last.onPage && now - last.time >= kStandsStill) pointed = {last.at, last.onPage, now};
}

// -1 and 1 at the left and the right edge of pages that go on beyond it, below a panel.
int EdgeAt(POINT at) {
    const ApplicationState& app = App();
    const RECT& area = app.window.documentArea;
    if (!app.hasDocument || app.document.stageWidth <= app.ViewWidth() || !IsInDocumentArea(at.x, at.y)) return 0;
    if (at.x >= area.right - Scaled(kEdge) && app.view.ScrollX() < app.view.ScrollXMax()) return 1;
    return at.x < area.left + Scaled(kEdge) && app.view.ScrollX() > 0 ? -1 : 0;
}

void Glide() {
    const int edge = IsTyping() ? 0 : EdgeAt(last.at);
    if (!edge) return edgeTimer.Stop();
    ScrollToX(App().view.ScrollX() + edge * Scaled(kGlideStep));
}

}  // namespace

void FollowPointer(POINT at) {
    NoteWhereItStood();
    const int before = EdgeAt(last.at), edge = EdgeAt(at);
    last = {at, PagePointAt(at.x, at.y), GetTickCount()};
    if (!edge) {
        edgeTimer.Stop();
    } else if (edge != before) {
        edgeTimer.Start(kWaitsAtEdge, [] { edgeTimer.Start(kGlideMilliseconds, Glide); });
    }
}

void OnPointerGone() {
    NoteWhereItStood();
    edgeTimer.Stop();
    last = {};
}

void UncoverPointedPlace() {
    const bool isRecent = GetTickCount() - pointed.time <= kPointedLately;
    const std::optional<PagePoint> place = last.onPage ? last.onPage : isRecent ? pointed.onPage : std::nullopt;
    const auto mapping = place ? ClientMapping(place->page) : std::nullopt;
    if (!mapping) return;
    const tavro::Point now = mapping->ToView(tavro::Point{place->x, place->y});
    const RECT area = DocumentArea();
    const bool isInRows = now.y >= area.top && now.y < area.bottom;
    if (isInRows && now.x >= area.right) ScrollToX(App().view.ScrollXMax());
}

}  // namespace rireriredor
