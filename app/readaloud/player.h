#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/speech/voice.h"

namespace rireriredor::readaloud {

// The voice with the user's speed and volume, which are kept in the settings. It is made when it is first needed.
class SpeechVoice {
  public:
    static constexpr int kFastest = 10, kLoudest = 100;

    void Create();  // anew when the last one was lost
    speech::Voice* Get() const { return voice_.get(); }
    bool IsLost() const { return voice_ && voice_->GetStatus().isLost; }

    static int Rate();
    static int Volume();
    void SetRate(int rate) const;
    void SetVolume(int volume) const;

  private:
    std::unique_ptr<speech::Voice> voice_;
};

// Speaks pages sentence by sentence. The voice never holds more than the sentence being spoken and the next one; how
// far it has come is learnt by Poll.
class ReadAloudPlayer {
  public:
    using PageTextProvider = std::function<std::u16string(int32_t page)>;

    explicit ReadAloudPlayer(const SpeechVoice& voice) : voice_(voice) {}

    std::function<void(int32_t page)> onPageChanged;
    std::function<void()> onSentenceChanged, onFinished;

    void Start(PageTextProvider provider, int32_t firstPage, int32_t lastPage);  // needs a voice
    void Poll();
    void TogglePause();
    void Stop();  // tells nobody

    bool IsActive() const { return active_; }
    bool IsPaused() const { return paused_; }
    int32_t Page() const { return page_; }
    const std::vector<std::u16string>& Sentences() const { return sentences_; }  // of that page
    size_t CurrentSentence() const { return current_; }

  private:
    void NextPage();
    void QueueSentences();

    const SpeechVoice& voice_;
    PageTextProvider provider_;
    bool active_ = false, paused_ = false;
    int32_t page_ = 0, lastPage_ = 0;
    std::vector<std::u16string> sentences_;  // none while a page with text is looked for
    std::vector<uint32_t> streams_;          // of the sentences that the voice has been handed
    size_t current_ = 0;
};

}  // namespace rireriredor::readaloud
