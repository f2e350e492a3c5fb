#pragma once

#include <string>

#include "app/protect/pending_protection.h"
#include "app/shell/documents/saving/saving.h"
#include "engine/api/handles.h"

namespace rireriredor::protect {

// What one file is written with. Without new encryption it is protected as the file was that its document came from.
struct Protection {
    const EncryptionSettings* encryption = nullptr;
    bool isTakenOff = false;  // the file's own
    const SignatureSettings* signature = nullptr;
    int32_t signatureField = 0;
    std::u16string timeStampServer{};  // with a signature, the signature is what gets stamped
    bool isCopy = false;               // which has the layers as they are shown; so has what is signed
};

// The document stays as it is, and after a failure so does the target.
Written WriteWithProtection(tavro::Handle document, const std::u16string& path, const Protection& protection,
                            std::u16string& error);

// What a file that is written like this costs the signatures of the document's file, and how to keep them; empty when
// they stay valid.
std::u16string LossOfSignatures(tavro::Handle document, const Protection& protection);
// Whether they are still to be had from the active document's file, in a sentence.
std::u16string WhoKeepsSignatures();

// What the shell asks for when it saves the active document (services/protect.h).
bool DeclinesSave(tavro::Handle document, const std::u16string& path);
Written SaveWithPendingProtection(tavro::Handle document, const std::u16string& path, std::u16string& error,
                                  std::string& password);

}  // namespace rireriredor::protect
