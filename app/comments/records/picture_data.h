#pragma once

#include <string>
#include <unordered_map>

namespace rireriredor::comments {

// The data of large pictures in the appearances of one list of comments (pdfGetAnnotAppearance). All stamps of a photo
// have it each; the list and its file have it once, in the first of them.
class PictureData {
  public:
    // Takes the data out that an earlier appearance had. Whether there was some.
    bool Fold(std::string& appearance);
    // Puts it back.
    std::string Unfold(const std::string& appearance) const;
    // For who reads such a list: keeps the data for those that come later. Whether the appearance itself lacks some.
    bool Learn(const std::string& appearance);

  private:
    std::unordered_map<std::string, std::string> known_;  // by names that follow from the data
};

}  // namespace rireriredor::comments
