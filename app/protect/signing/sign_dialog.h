#pragma once

#include "app/protect/pending_protection.h"
#include "app/protect/signing/placed_fields.h"

namespace rireriredor::protect {

enum class SignAnswer { Cancel = 0, SignOnSave = 1, SaveCopy = 234 };  // the buttons' ids

// Asks how to sign. With a placement it also asks how that is to look; without one the signature's field is offered
// first.
SignAnswer RunSignDialog(SignatureSettings& signature, SignaturePlacement* placement);

}  // namespace rireriredor::protect
