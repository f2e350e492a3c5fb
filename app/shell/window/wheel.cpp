/*
 * Turns wheel deltas into whole notches, pixels or page turns, carrying what is left of a notch or
 * a pixel to the next call.
 */
#include "app/shell/window/wheel.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <utility>

#include "app/shell/window/input.h"

namespace rireriredor {

int Wheel::Notches(int delta) {
    if ((turned_ < 0) != (delta > 0)) turned_ = 0;  // the other way now
    turned_ -= delta;
    const int notches = turned_ / kWheelNotch;
    // Were a notch 120, two deltas of -80 would give 0, then 1 with 40 kept.
    turned_ %= kWheelNotch;
    return notches;
}

int Wheel::Pixels(int delta, int notchPixels) {
    // Widened to 64 bits before multiplying; the rest is counted in parts of a pixel.
    const int64_t parts = restOfPixel_ - int64_t{notchPixels} * delta;
    restOfPixel_ = static_cast<int>(parts % kWheelNotch);
    return static_cast<int>(parts / kWheelNotch);
}

void Wheel::Scroll(int delta, int notchPixels, const std::function<bool(int)>& scroll,
                   const std::function<void(int)>& turn) {
    const int direction = delta > 0 ? -1 : 1;
    if (turned_ * direction < 0) turned_ = 0, notch_ = Notch::Begins;
    for (int left = std::abs(delta); left > 0;) {
        // Stops at the end of a notch, so each notch decides anew whether it scrolls or turns.
        const int part = std::min(left, kWheelNotch - std::abs(turned_));
        left -= part;
        turned_ += direction * part;
        const int pixels = notch_ == Notch::Turns ? 0 : Pixels(-direction * part, notchPixels);
        if (pixels && !scroll(pixels) && notch_ == Notch::Begins) notch_ = Notch::Turns;
        if (pixels && notch_ == Notch::Begins) notch_ = Notch::Scrolls;
        if (std::abs(turned_) < kWheelNotch) continue;
        turned_ = 0;
        if (std::exchange(notch_, Notch::Begins) == Notch::Turns) turn(direction);
    }
}

}  // namespace rireriredor
