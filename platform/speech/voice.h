#pragma once

#include <cstdint>
#include <memory>
#include <string>

// The desktop's voice: speech-dispatcher. It starts and speaks in its own time; no call waits for that.
namespace speech {

class Voice {
  public:
    Voice();
    ~Voice();  // falls silent
    Voice(const Voice&) = delete;
    Voice& operator=(const Voice&) = delete;

    // Plain text, spoken after all that is waiting. Its stream number, which grows from text to text.
    uint32_t Speak(const std::u16string& text);
    struct Status {
        uint32_t currentStream = 0;   // the last that was begun
        uint32_t finishedStream = 0;  // the last that came to its end, or that the service gave up
        bool isLost = false;          // there is no service, or it no longer answers: this voice will not speak again
    };
    Status GetStatus() const;

    void Purge();                // drops what is being spoken and what is waiting
    void SetRate(int rate);      // -10 to 10
    void SetVolume(int volume);  // 0 to 100

  private:
    struct Service;
    const std::shared_ptr<Service> service_;
};

}  // namespace speech
