#pragma once

#include <string>
#include <unordered_map>

namespace rireriredor::comments {

// The data of large pictures in the appearances of one list of comments (pdfGetAnnotAppearance). All stamps of a photo
// have it each; the list and its file have it once, in the first of them.
class PictureData {
  public:
    // Takes the data out of an appearance that an earlier one had. Whether there was some.
    bool Fold(std::string& appearance);
    // Puts the data back into an appearance.
    std::string Unfold(const std::string& appearance) const;
    // Keeps the data of an appearance for those that come later in a list that is read. Whether the appearance itself
    // lacks some.
    bool Learn(const std::string& appearance);

  private:
    std::unordered_map<std::string, std::string> known_;  // by names that follow from the data
};

}  // namespace rireriredor::comments
