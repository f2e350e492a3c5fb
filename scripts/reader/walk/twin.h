#pragma once

// After a save the tab goes on with its document. All the same steps are therefore taken a second time, by a reader
// that opens each saved file anew. Files, questions and messages have to be the same in both.

#include <fstream>
#include <string>
#include <vector>

namespace rireriredor::walk {

inline constexpr const char* kOwnWord = "wren";  // wren7x: a word that is typed once in a walk

// Faults when a revision of the file has words that its document has no more, and that nobody has signed.
void ExpectNothingLeftOver(const std::string& path, const std::string& qpdf);

class Twin {
  public:
    // In the folder that has those of the reader: "first", "second", or "" for a walk without a twin.
    Twin(std::string home, std::string which);

    bool Exists() const { return !which_.empty(); }
    void Tell(const std::string& line);  // that was taken; the second one takes those of the first
    // The second reader ends at the first step that comes to something else.
    void Hear(const std::string& texts);  // of a dialog
    void LookAtWindow();
    void OpenAnew() const;  // the active document, in the second reader
    // The first starts the second with these arguments, and that one compares the files.
    void End(const std::vector<std::string>& arguments);

  private:
    const std::string home_, which_;
    std::string last_ = "the start";
    std::ifstream first_;  // what the first reader heard and saw
};

}  // namespace rireriredor::walk
