#pragma once

#include <cstdint>
#include <deque>
#include <initializer_list>
#include <random>
#include <string>
#include <vector>

#include "engine/tavro.h"
#include "platform/ui/dialog_offers.h"

namespace rireriredor::walk {

// Looks at the reader and says what to do next, as a line of a script. The same seed and the same sights give the same
// lines. In the end all tabs are checked and closed.
class RandomUser {
  public:
    // Papers: filling in, signing and putting pages together. Twins: the same in a world where nothing else happens.
    enum class Work { Anything, Papers, Twins };
    RandomUser(uint64_t seed, int64_t steps, Work work) : dice_(seed), stepsLeft_(steps), work_(work) {}

    std::string NextLine();  // it may be one that cannot be done; empty at the end

  private:
    using Offer = desktop::testing::Offer;

    std::string Line();
    std::string InWindow();
    std::string InDocument();
    std::string Command();
    std::string Tool();
    std::string OnPage();
    std::string BesidePages();
    std::string Key();
    std::string Type();
    std::string Write();
    std::string Undo();
    std::string Redo();
    std::string Open();
    std::string SwitchTab();
    std::string Save();
    std::string Sign();
    std::string Lock();
    std::string Pages();
    std::string Attachment();
    std::string OtherProgram();
    std::string Disk();
    std::string Meanwhile();
    std::string Hide();
    std::string InBetween();
    std::string Close();
    std::string Check();
    std::string CloseAll();
    std::string Closing();

    std::string InDialog(const Offer& offer);
    std::string UseControl(const desktop::testing::OfferedControl& control);
    std::string Unreadable();
    std::string OldFile(const std::vector<std::string>& extensions);
    std::string CommandAmong(const std::vector<std::string>& ids);
    tavro::Point PointOn(int32_t page);
    tavro::Point PointIn(const tavro::Rect& area);
    std::string Text();

    // A random number, not by the library's distributions, which differ from one library to the next.
    int Below(size_t limit) { return static_cast<int>(dice_() % std::max<size_t>(limit, 1)); }
    bool Chance(int percent) { return Below(100) < percent; }
    template <class Items>
    auto OneOf(const Items& items) {
        return *(std::begin(items) + Below(std::size(items)));
    }
    std::string OneOf(std::initializer_list<const char*> texts) { return OneOf<decltype(texts)>(texts); }

    std::mt19937_64 dice_;
    int64_t stepsLeft_;
    const Work work_;
    std::deque<std::string> planned_;  // for when no dialog is open
    std::deque<std::string> answers_;  // for the dialog that those lines open
    std::deque<std::string> used_;     // the last commands
    int gesturesLeft_ = 0;             // with the tool that was just chosen
    int stepsInDialogs_ = 0;
    std::string lastText_ = "1";
    int words_ = 0;           // of its own, each typed once
    std::string brokenFile_;  // by another program, which will write it again
    bool diskIsBad_ = false;
    bool isForNext_ = false;  // the last line belongs to the one that comes next
    bool closing_ = false;
};

}  // namespace rireriredor::walk
