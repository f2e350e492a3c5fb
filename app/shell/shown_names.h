#pragma once

#include <string>

// What files are called in questions, lists and titles, whatever signs their names have: see base::OneLine.
namespace rireriredor {

std::u16string ShownName(const std::u16string& path);  // without its folder
std::u16string ShownPath(const std::u16string& path);

}  // namespace rireriredor
