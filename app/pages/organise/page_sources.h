#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/pages/common/fields.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/working_document.h"
#include "engine/api/handles.h"
#include "platform/base/files.h"
#include "platform/base/unnamed_file.h"

// Pages into a document, and from file to file. A file that a tab shows counts as it is shown there, with all edits.
namespace rireriredor::pages {

FileTypes PageFileTypes();  // what FindPages can read

std::vector<std::u16string> OtherTabPaths();
int32_t TabShowing(const std::u16string& path);  // -1 for none

struct FolderFiles {
    std::vector<std::u16string> documents;  // PDF files by name, whatever its case; numbers count as numbers
    int32_t pictures = 0;                   // that have pages as well
};
// The files of a folder without the open document. Nothing, with the reason, when the folder cannot be read; without
// one when the user gave up.
std::optional<FolderFiles> FilesOfFolder(const std::u16string& folder, std::u16string& problem);
std::u16string InsertNameSuffix(const std::u16string& path, const std::u16string& suffix);  // before the extension

// The question about a password is for a file that the user has named, not for one out of a folder.
enum class Passwords { Asked, NotAsked };
constexpr char16_t kNeedsPassword[] = u"It needs a password.";  // the problem with a file when it was not asked

// A document of its own.
class OpenedFile {
  public:
    explicit OpenedFile(const std::u16string& path, Passwords passwords = Passwords::NotAsked);
    ~OpenedFile();
    OpenedFile(const OpenedFile&) = delete;
    OpenedFile& operator=(const OpenedFile&) = delete;

    tavro::Handle Document() const { return record_.document; }  // null when it cannot be opened
    WorkingDocument& Record() { return record_; }
    const WorkingDocument& Record() const { return record_; }
    const std::u16string& Problem() const { return problem_; }  // why; empty when the user gave up

  private:
    std::optional<base::TemporaryFolder> snapshot_;  // of what a tab shows
    WorkingDocument record_;
    std::u16string problem_;
};

// Pages that are to come into a document.
struct PageSource {
    std::u16string path;
    int32_t pageCount = 0;
    std::string password{};
    PageList pages{};  // none means all
    // The PDF file that they are taken from when it is not the one at `path`: a tab has changed that, it is a picture,
    // or so large that the document goes on reading it, whatever becomes of its disk.
    std::optional<std::string> bytes{};
    std::shared_ptr<base::UnnamedFile> copy{};
    // Sentences for the user, or nothing: what is missing of the pages themselves, and what the file has beside them,
    // which stays behind.
    std::u16string damage{}, remark{};
    std::u16string attachedFiles{};  // "2 attached files", which are a part of that
    bool hasTags = false;            // they stay behind as well
};
std::u16string RemarkOnPagesOf(tavro::Handle document);
std::u16string AttachedFilesOf(tavro::Handle document);
// A picture counts as a file with a page for it. Nothing, with the reason, when the file cannot be opened; without one
// when the user gave up.
std::optional<PageSource> FindPages(const std::u16string& path, Passwords passwords, std::u16string& problem);
// Comes before the edit that inserts the pages, once they are chosen.
bool TakeSnapshot(PageSource& source, std::u16string& problem);

// The following functions insert so that the first new page has the number `position`, and tell how many pages came.
int32_t ImportPagesAt(tavro::Handle document, const PageSource& source, int32_t position);
int32_t InsertBlankPageAt(tavro::Handle document, int32_t position, double width, double height);
int32_t InsertImagePageAt(tavro::Handle document, int32_t position, std::string_view imageFile, int32_t dpi);

// Writes the whole target with the pages inserted. Else the output is as it was.
Written WriteWithInsertedPages(const OpenedFile& target, const PageSource& source, int32_t position,
                               const std::u16string& output, std::u16string& error);

}  // namespace rireriredor::pages
