#pragma once

// What goes wrong round the reader while its user works: a disk that takes no file, and keys that come while the window
// of long work stands. The watch, which writes files of its own, works in peace.

#include <atomic>
#include <semaphore>
#include <string>
#include <thread>

namespace rireriredor::walk {

class Trouble {
  public:
    Trouble();
    ~Trouble();

    // "fine"; "locked": no file can be made in the folder; "full N": none grows beyond N bytes; "broken": a save fails
    // when its file is about to take its place.
    void SetDisk(const std::string& state);
    // "N STEP": the next work behind a progress window stops at its Nth report until the step was done there. So that
    // comes at the same moment each time.
    void DoMeanwhile(const std::string& order);

    void Begin();
    void End();

  private:
    void OnReport();  // on any thread
    void WaitForWork();

    const std::thread::id windowThread_ = std::this_thread::get_id();
    std::string disk_ = "fine", step_;
    std::atomic<int> reportsLeft_ = -1;
    std::atomic<bool> isAtWork_ = false, isHeld_ = false;
    bool hasCome_ = false;
    std::binary_semaphore goesOn_{0};
};

}  // namespace rireriredor::walk
