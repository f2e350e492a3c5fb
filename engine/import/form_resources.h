#pragma once

#include "engine/import/opened_source.h"

namespace tavro {

// What a file says about its form besides the fields: fonts and defaults. The document keeps those of the file that it
// was opened from; fields out of other files have to do with those, and yet look as they did.

IPtr<IPdfDict> AcroForm(OpenedSource& source);
// Once for each file. A font whose name another one has gets a new name.
void ImportFormFonts(TTavroPdfDoc& doc, OpenedSource& source);

// Brings the fonts that the /DA of a copied field or annotation may name, and follows one that had to be renamed.
void CopyDefaultAppearanceFont(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& copy);
// Gives a copied field at the top of its form what it inherited from a form that is not the document's.
void InheritFormDefaults(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& copy);
// The form of the document's own file.
void ImportFormSettings(TTavroPdfDoc& doc, OpenedSource& source);

}  // namespace tavro
