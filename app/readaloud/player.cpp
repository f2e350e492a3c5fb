/*
 * Turns pages into sentences and feeds them to the voice, at most two ahead of what is finished.
 * Start and the end of a page lead to NextPage, which finds the next page with text; Poll, called
 * regularly, compares the voice's stream numbers with those in streams_ to move current_ on. The
 * three callbacks are called untested, so they must be set before Start.
 */
#include "app/readaloud/player.h"

#include <algorithm>
#include <utility>

#include "app/readaloud/sentences.h"
#include "app/shell/settings/settings.h"

namespace rireriredor::readaloud {
namespace {

constexpr char16_t kRateSetting[] = u"ReadRate", kVolumeSetting[] = u"ReadVolume";
constexpr int kMostPagesAtOnce = 50;  // without text, as in a scan: the window must not wait for all of them

}  // namespace

void SpeechVoice::Create() {
    if (voice_ && !IsLost()) return;
    // The lost voice is gone before its successor is made.
    voice_.reset();
    voice_ = std::make_unique<speech::Voice>();
    voice_->SetRate(Rate());
    voice_->SetVolume(Volume());
}

int SpeechVoice::Rate() {
    return std::clamp(ReadSettingDword(kRateSetting, 0), -kFastest, kFastest);
}

int SpeechVoice::Volume() {
    return std::clamp(ReadSettingDword(kVolumeSetting, kLoudest), 0, kLoudest);
}

void SpeechVoice::SetRate(int rate) const {
    rate = std::clamp(rate, -kFastest, kFastest);
    WriteSettingDword(kRateSetting, rate);
    if (voice_) voice_->SetRate(rate);
}

void SpeechVoice::SetVolume(int volume) const {
    volume = std::clamp(volume, 0, kLoudest);
    WriteSettingDword(kVolumeSetting, volume);
    if (voice_) voice_->SetVolume(volume);
}

void ReadAloudPlayer::Start(PageTextProvider provider, int32_t firstPage, int32_t lastPage) {
    Stop();
    provider_ = std::move(provider);
    // One short, because NextPage steps on before it reads.
    page_ = firstPage - 1;
    lastPage_ = std::max(firstPage, lastPage);
    active_ = true;
    NextPage();
}

void ReadAloudPlayer::NextPage() {
    sentences_.clear();
    streams_.clear();
    current_ = 0;
    for (int pages = 0; sentences_.empty(); ++pages) {
        // Still active with no sentences, so the next Poll comes back here and goes on with the
        // following page.
        if (pages == kMostPagesAtOnce) return;
        if (page_ >= lastPage_) {
            // Cleared before the callback, which asks IsActive.
            active_ = false;
            return onFinished();
        }
        sentences_ = SplitSentences(provider_(++page_));
    }
    onPageChanged(page_);
    QueueSentences();
    onSentenceChanged();
}

void ReadAloudPlayer::QueueSentences() {
    while (streams_.size() < std::min(sentences_.size(), current_ + 2))
        streams_.push_back(voice_.Get()->Speak(sentences_[streams_.size()]));
}

void ReadAloudPlayer::Poll() {
    if (!active_ || paused_) return;
    const speech::Voice::Status status = voice_.Get()->GetStatus();
    if (streams_.size() == sentences_.size() && (streams_.empty() || status.finishedStream >= streams_.back()))
        return NextPage();
    const uint32_t reached = std::max(status.currentStream, status.finishedStream);
    // Relies on stream numbers that rise. With streams 7, 8 and 9 and 8 reached, two have begun,
    // so current_ becomes 1.
    const auto begun = static_cast<size_t>(std::ranges::upper_bound(streams_, reached) - streams_.begin());
    if (begun > current_ + 1) {
        current_ = begun - 1;
        onSentenceChanged();
    }
    QueueSentences();
}

// After a pause the sentence begins anew. The service's own pause waits for a mark in the text, which some synthesisers
// never report.
void ReadAloudPlayer::TogglePause() {
    if (!active_) return;
    paused_ = !paused_;
    if (!paused_) return QueueSentences();
    voice_.Get()->Purge();
    // Forgets the interrupted sentence and the one behind it. With current_ at 4 and six streams,
    // four remain, and resuming speaks sentences 4 and 5 again.
    streams_.resize(std::min(streams_.size(), current_));
}

void ReadAloudPlayer::Stop() {
    if (active_) voice_.Get()->Purge();
    active_ = paused_ = false;
    sentences_.clear();
    streams_.clear();
    current_ = 0;
}

}  // namespace rireriredor::readaloud
