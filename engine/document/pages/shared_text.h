#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

// A text that is kept beside others much like it, such as a page's content before and after each of many edits. They
// share the parts in which they are equal.
class SharedText {
  public:
    SharedText() = default;
    SharedText(std::string_view text, const SharedText& earlier);
    std::string Text() const;

    using Part = std::shared_ptr<const std::string>;
    const std::vector<Part>& Parts() const { return parts_; }

  private:
    std::vector<Part> parts_;
};

}  // namespace tavro
