#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace tavro {

struct EncryptionSettings {
    bool encrypt = false;  // the next write does
    int32_t strength = 0;  // 0 RC4 40, 1 and 2 RC4 128, 3 AES 128, 4 and 5 AES 256
    std::string userPassword, ownerPassword;
    int32_t permissions = 0;  // /P
    // The passwords of the file that the document was opened from, in place of the ones above.
    bool keepsUserPassword = false, keepsOwnerPassword = false;
};

struct OutputRecords {
    std::string path;    // UTF-8; empty writes into memory
    std::string buffer;  // the last document written into memory
    EncryptionSettings encryption;
    int32_t compression = 1;
    bool compact = true;       // small objects may be packed into object streams
    int32_t versionCode = -1;  // 0 to 8 for 1.0 to 1.7 and 2.0
    std::string XmpMetadata;
    bool hasOwnMetadata = false;              // set here, and not out of an opened file
    std::vector<std::string> headerComments;  // lines at the head of the file
    int32_t imageResolution = 150;            // to which photographs are reduced; 0 leaves them
    int32_t jpegQuality = 70;
};

struct PreparedUpdate;

struct SigningRecords {
    std::string timeStampServerUrl;         // asked at the next signing
    std::vector<int32_t> heldBackFields{};  // see HeldBackFields
    std::shared_ptr<PreparedUpdate> update;
};

}  // namespace tavro
