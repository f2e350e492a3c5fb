#pragma once

#include <string>

namespace rireriredor::pages {

void LookForRecogniser();
bool HasRecogniser();

void QuickRecognitionCommand();

// What Find needs: whether the active document has pages without text that are pictures, as far as one sees in a
// moment, and recognising them.
bool ProbeForUnreadPages();
std::u16string LanguageOfRecognition();  // its name
bool MakeDocumentSearchable();           // whether a word was added

}  // namespace rireriredor::pages
