#pragma once

#include <cstddef>
#include <string>

namespace rireriredor {

constexpr size_t kLongestSearchText = 255;

// Looks for ApplicationState::find's text from the page in view on, over the end of the document and round, and shows
// the match. Says so when there is none. A search that takes more than a moment goes on in the background and ends with
// kSearchFinishedMessage.
void FindNext(bool forward);
void OnSearchFinished();
bool IsSearching();
void StopSearch();
void ForgetMatches();
void SetMatchesAside();  // the next search reads them anew, and goes on from the one that it had reached

// What the search box and the Find dialog look for next.
std::u16string SearchText();
void SetSearchText(const std::u16string& text);

void OpenFindDialog();

}  // namespace rireriredor
