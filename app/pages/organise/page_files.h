#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/pages/common/fields.h"
#include "app/shell/documents/working_document.h"
#include "engine/api/handles.h"

// Pages into a document, and from file to file. Nothing here shows anything. A file that is open in a tab is read with
// the password that opened it there; other files that need one cannot be opened.
namespace rireriredor::pages {

std::vector<std::u16string> OtherTabPaths();
std::vector<std::u16string> ListPdfFiles(const std::u16string& folder);  // by name, whatever its case
std::u16string InsertNameSuffix(const std::u16string& path, const std::u16string& suffix);  // before the extension
std::u16string WithoutExtension(const std::u16string& path);

int32_t CountFilePages(const std::u16string& path);  // 0 when it cannot be opened

// A file as it is on disk, in a document of its own.
class OpenedFile {
  public:
    explicit OpenedFile(const std::u16string& path);
    ~OpenedFile();
    OpenedFile(const OpenedFile&) = delete;
    OpenedFile& operator=(const OpenedFile&) = delete;

    tavro::Handle Document() const { return record_.document; }  // null when it cannot be opened

  private:
    WorkingDocument record_;
};

// These insert so that the first new page has the number `position`, and tell how many pages came.
// An empty list is every page of the file.
int32_t ImportPagesAt(tavro::Handle document, const std::u16string& path, const PageList& pages, int32_t position,
                      std::u16string& error);
int32_t InsertBlankPageAt(tavro::Handle document, int32_t position, double width, double height);
int32_t InsertImagePageAt(tavro::Handle document, int32_t position, std::string_view imageFile, int32_t dpi);

// Writes the whole target file with pages of the source inserted. After a failure the output is as it was.
bool BuildFileWithInsertedPages(const std::u16string& source, const PageList& pages, const std::u16string& target,
                                int32_t position, const std::u16string& output, std::u16string& error);

// The new files have the passwords of the source. Pages that it does not have are left out.
bool ExtractPagesToFiles(const std::u16string& source, PageList pages, const std::u16string& output, bool onePerPage,
                         std::vector<std::u16string>& written, std::u16string& error);

}  // namespace rireriredor::pages
