#pragma once

#include <memory>

namespace tavro {

// A part of an object whose declaration only those include that use it. What a constant one holds is constant too.
template <class Part>
class Held {
  public:
    Held() : part_(std::make_unique<Part>()) {}

    Part& operator*() { return *part_; }
    const Part& operator*() const { return *part_; }
    Part* operator->() { return part_.get(); }
    const Part* operator->() const { return part_.get(); }

  private:
    std::unique_ptr<Part> part_;
};

}  // namespace tavro
