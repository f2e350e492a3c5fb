#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/base/file_version.h"

namespace rireriredor {

struct WorkingDocument;

// What the file of a document is by now. Opening makes it, and each save, revert and newer version makes it anew. The
// engine's document can't tell: it goes on after a save, and knows the file that it was opened from.
struct FileOnDisk {
    std::string path;           // UTF-8
    base::FileVersion version;  // that was read or written last; see KnownVersion
    // The file begins with the bytes that the document was opened from. Only then can an update hold what is new, such
    // as a further signature. Any other file is written anew, or else what was overwritten and deleted would come back.
    bool isOpenedFile = true;
    bool isWritten = false;           // by a save, and not read again since
    bool hasSignatureFields = false;  // signed or not
    int32_t signatures = 0;           // whether or not they hold
    // A signature that the form doesn't list counts only once the file was read to its end. See ReadToEnd.
    bool isReadToEnd = true;
    std::optional<int32_t> holding;  // of these; missing until somebody has looked: see HoldingSignatures
    bool isEncrypted = false;
    int32_t cipher = 0;  // as pdfGetImportEncryption tells it
    uint32_t deniedPermissions = 0;
    std::string password;      // that opens it, in UTF-8
    int32_t missingPages = 0;  // that it says it has and that could not be read: a save loses them
    bool isCutOff = false;     // there may have been more pages, but nothing tells how many
};

FileOnDisk& FileOf(int32_t tab = -1);  // of the active one

const base::FileVersion& KnownVersion(WorkingDocument& record);

// These have to read the file, perhaps all of it. They do so on a thread of its own, since a disk can be slow or never
// answer.

enum class Found { Same, Other, Nothing, GivenUp };
struct LookAtFile {
    explicit LookAtFile(WorkingDocument& record);

    Found found = Found::GivenUp;  // what has its name now, beside what was read or written here last
    base::FileVersion now;
    bool hasLostItsDisk = false;  // when nothing is found
    bool isReadOnly = false;
    std::string movedTo;  // the same file under another name, or in a folder close by
};
bool IsFileUnchanged(WorkingDocument& record);  // its content, since it was opened or saved

// A document is shown before its file was read to the end, and what has to know all of it waits here: a save, and
// whoever asks what becomes of its signatures. False when the user does not wait for it.
bool ReadToEnd(WorkingDocument& record);
// The active document's file has been read meanwhile: tells the panels what came to light. Waits for nothing.
void HeedEndOfReading();

// Finds out how many signatures hold, if nobody has. False when the user does not wait for it: a save then ends, too.
bool JudgeSignatures(int32_t tab = -1);  // of the active one
// How many signatures a rewrite of the file would end. One that can't be judged counts as holding, and so does each of
// a file that another program has replaced.
int32_t HoldingSignatures(WorkingDocument& record);
int32_t HoldingSignatures(int32_t tab = -1);  // of the active one
// How many signatures of any file hold. One that can't be read has none; nothing when the user does not wait for it.
std::optional<int32_t> HoldingSignaturesAt(const std::u16string& path, const std::string& password);

}  // namespace rireriredor
