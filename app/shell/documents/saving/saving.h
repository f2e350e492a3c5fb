#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/handles.h"
#include "engine/api/save.h"
#include "engine/api/signatures.h"
#include "platform/base/file_version.h"

// After a save that succeeds the tab goes on with the document that it has, without its undo history; only one that has
// put in a signature, a time stamp or a password opens the written file. One that fails says so, and leaves the file as
// it was and the document as it is, with its history.
namespace rireriredor {

class Progress;

bool SaveDocument();  // true too when there is nothing to save
bool SaveDocumentAs(const std::u16string& path);
bool SaveAsDialog();
bool RevertDocument();

bool IsActiveFileUnchanged();  // by other programs, since the tab has opened it
// Whether a save of the active document leaves its signed file as it is and writes the changes behind it. So it saves
// comments and values of fields, as far as the signatures allow that, and these stay valid.
tavro::UpdateAnswer CanSaveAsUpdate(bool isToBeSigned = false);

// Has to be called when something was changed that lies outside the engine's document until it is saved: a password, a
// signature. While protect::IsProtectionPending says so, the document counts as changed.
void UpdateDirty();
// Marks a document that the program has just made and opened. It has no file of the user's: closing asks about it, and
// saving asks where to.
void CountAsUnsaved();

// A tab's document for who writes it in a way of their own: the live one, with all that was typed and all of its file.
// Null with the reason, a sentence for the user, when there is none or what is being typed was refused.
tavro::Handle CompleteDocument(int32_t tab, std::u16string* error = nullptr);
// The present state of any tab, which keeps its edits and its history. `error` is a sentence for the user. With `pages`
// the copy has only those, and nothing of the others.
std::optional<std::string> TabBytes(int32_t tab, std::u16string* error = nullptr,
                                    std::span<const int32_t> pages = {});  // without a password
// Copies a tab in pieces, when it is too large for memory.
bool CopyTab(int32_t tab, const std::function<bool(std::string_view piece)>& write, std::u16string* error = nullptr,
             std::span<const int32_t> pages = {});
// Writes a copy of a tab, with the passwords that a save would give it. Its signatures hold there if they would in a
// saved file.
enum class Layers { AsSaved, AsShown };  // those that the user has switched to see better
bool WriteTabCopy(int32_t tab, const std::u16string& target, std::u16string* error = nullptr,
                  Layers layers = Layers::AsSaved);
// Whether the tab's file can go out in place of a copy: nobody else has changed it, and its layers are those on the
// screen, or signatures keep them as they are.
bool IsFileAsShown(int32_t tab);
// The following functions write a complete document. Both work on a thread of their own and show how far they are where
// it takes long, so that a slow disk holds up no window. The old file stays until the new one is whole.
enum class Written { No, Yes, Cancelled };
Written WriteCopy(tavro::Handle document, const std::u16string& target, const tavro::TSaveOptions& options,
                  std::u16string* error);
struct PagesFile {
    std::u16string path;
    std::vector<int32_t> pages;
};
Written WriteTabPages(int32_t tab, const std::vector<PagesFile>& files, std::u16string* error);
Written SaveInBackground(const std::u16string& target, const std::function<bool(Progress& progress)>& write);
// Writes an export that is no document. `agreed` is what the user has agreed to replace: what another program has
// written there since then stays, and `reason` says so; any other failure leaves it empty.
Written WriteExport(const std::u16string& target, const base::FileVersion& agreed, std::string_view bytes,
                    std::u16string& reason);
// Saves a tab with changes that is not the active one. Not when that would cost a password or a signature.
bool SaveTabCopyTo(int32_t tab, const std::u16string& target);

}  // namespace rireriredor
