#pragma once

#include <functional>

namespace rireriredor {

// A wheel that is being turned. Touchpads and fine wheels send a notch in many parts: together they scroll as far as it
// does, and what a notch steps, such as a page or a factor, waits until it is whole. Downwards is positive here.
class Wheel {
  public:
    int Notches(int delta);                  // `delta` is that of a MouseInput
    int Pixels(int delta, int notchPixels);  // the rest waits for the next part
    // `scroll` answers whether it could go that way. A notch that begins where it can't calls `turn` with 1 or -1.
    void Scroll(int delta, int notchPixels, const std::function<bool(int pixels)>& scroll,
                const std::function<void(int direction)>& turn);

  private:
    enum class Notch { Begins, Scrolls, Turns };
    int turned_ = 0, restOfPixel_ = 0;
    Notch notch_ = Notch::Begins;
};

}  // namespace rireriredor
