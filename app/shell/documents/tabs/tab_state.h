#pragma once

#include <cstdint>
#include <memory>

// What a package keeps for each tab. It is made when it is first asked for and destroyed with its tab.
//
//     PerTab<std::vector<Guide>> guides;     // at file scope
//     guides->push_back(...);                // those of the active tab
namespace rireriredor {

enum class Lifetime {
    Tab,       // also over a save and a revert: guides, the history of views
    Document,  // goes when the tab's file is opened anew, as engine handles do: see DocumentSerial
};

// Where the state of `owner` is kept in a tab; -1 is the active one.
std::shared_ptr<void>& TabSlot(const void* owner, Lifetime lifetime, int32_t tab);

template <class State, Lifetime kLifetime>
class TabState {
  public:
    // Without a document the state belongs to no tab, so that callers need no check.
    State& operator*() { return At(-1); }
    State* operator->() { return &At(-1); }

    State& At(int32_t tab) {
        std::shared_ptr<void>& slot = TabSlot(this, kLifetime, tab);
        if (!slot) slot = std::make_shared<State>();
        return *static_cast<State*>(slot.get());
    }
};

template <class State>
using PerTab = TabState<State, Lifetime::Tab>;
template <class State>
using PerDocument = TabState<State, Lifetime::Document>;

}  // namespace rireriredor
