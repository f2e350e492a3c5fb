/*
 * Remembers where the pointer rested on the pages, so that a panel laid over their right side can
 * bring that place back into view. Moves of the pointer and its departure feed two sightings, the
 * latest one and the last at which it stood still. UncoverPointedPlace picks one of them, maps it
 * to the view and lets Uncover scroll sideways.
 */
#include "app/shell/window/covered_pages.h"

#include <algorithm>
#include <optional>

#include "app/shell/documents/tabs/active.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

constexpr DWORD kStandsStill = 100, kPointedLately = 10000;  // milliseconds
constexpr int kRoomBeside = 60;                              // at 96 dpi

struct Sighting {
    std::optional<PagePoint> onPage;
    DWORD time = 0;
    uint64_t tab = 0;
};
Sighting last, pointed;  // pointed: where it stood still

void NoteWhereItStood() {
    const DWORD now = GetTickCount();
    if (last.onPage && now - last.time >= kStandsStill) pointed = {last.onPage, now, last.tab};
}

}  // namespace

void FollowPointer(POINT at) {
    NoteWhereItStood();
    last = {PagePointAt(at.x, at.y), GetTickCount(), TabSerial()};
}

void OnPointerGone() {
    NoteWhereItStood();
    last = {};
}

int Uncover(int x, int covered) {
    const RECT area = DocumentArea();
    if (covered <= 0 || x < area.right || x >= area.right + covered) return 0;
    const int before = App().view.ScrollX();
    // The second bound keeps the place from sliding out at the left. With an area from 0 to 200,
    // 300 pixels covered, x at 250 and 96 dpi, the pages move by min(300, 190) = 190, and x lands
    // at 60.
    ScrollToX(before + std::min<int>(covered, x - area.left - Scaled(kRoomBeside)));
    return App().view.ScrollX() - before;
}

void UncoverPointedPlace(int covered) {
    const bool isRecent = GetTickCount() - pointed.time <= kPointedLately;
    const Sighting& seen = last.onPage || !isRecent ? last : pointed;
    const auto mapping = seen.onPage && seen.tab == TabSerial() ? ClientMapping(seen.onPage->page) : std::nullopt;
    if (!mapping) return;
    const tavro::Point now = mapping->ToView(tavro::Point{seen.onPage->x, seen.onPage->y});
    const RECT area = DocumentArea();
    if (now.y >= area.top && now.y < area.bottom) Uncover(static_cast<int>(now.x), covered);
}

}  // namespace rireriredor
