#pragma once

// The active document is bound: it has a running page store and a view, and everybody who shows something of it has
// been told.
namespace rireriredor {

bool BindActive();
bool BindOrComplain();
void UnbindActive();  // it stays open, and remembers its place

void SaveActiveDocState();  // its place, for the next run
// Has the pages that its bookmarks lead to rendered ahead. It can wait until the first ones are to be seen.
void RenderBookmarkedPages();

}  // namespace rireriredor
