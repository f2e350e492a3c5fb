#pragma once

#include <functional>
#include <utility>

// Packages do not include each other. What one does for another, or for the shell, is declared in a header of this
// folder, named after the package that does it:
//
//     inline Service<void(int32_t annotation)> ShowNote;   // services/comments.h, in namespace comments
//     ShowNote.Offer(OpenPopup);                           // in that package's init hook
//     comments::ShowNote(annotation);                      // anywhere
namespace rireriredor {

void WhenPackagesEnd(std::function<void()> withdraw);

template <class Signature>
class Service;

template <class Result, class... Arguments>
class Service<Result(Arguments...)> {
  public:
    void Offer(std::function<Result(Arguments...)> function) {
        function_ = std::move(function);
        WhenPackagesEnd([this] { function_ = nullptr; });
    }
    bool IsOffered() const { return function_ != nullptr; }

    // While nobody offers the service, nothing happens and the answer is false, 0 or empty.
    Result operator()(Arguments... arguments) const {
        return function_ ? function_(std::forward<Arguments>(arguments)...) : Result();
    }

  private:
    std::function<Result(Arguments...)> function_;
};

}  // namespace rireriredor
