#pragma once

namespace rireriredor::pages {

void LookForRecogniser();
bool HasRecogniser();

void QuickRecognitionCommand();

// For Find: whether a sample of the active document's pages has text, and recognising all of them.
bool ProbeForText();
bool ProbeForImages();
bool MakeDocumentSearchable();  // whether a word was added

}  // namespace rireriredor::pages
