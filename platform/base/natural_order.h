#pragma once

#include <string>
#include <string_view>
#include <vector>

// Names of files as people order them: whatever their case, and with numbers by their value, so that "Scan.pdf" comes
// before "Scan 2.pdf", and that before "Scan 10.pdf".
namespace base {

bool ComesBefore(std::u16string_view a, std::u16string_view b);

// What a dialog for files gives. One that sorts letter by letter gives "Scan 10" before "Scan 2" when all of a list are
// taken; whoever clicks them one by one has an order in mind, which stays.
void OrderChosenFiles(std::vector<std::u16string>& paths);

}  // namespace base
