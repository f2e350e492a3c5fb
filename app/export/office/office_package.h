#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/handles.h"
#include "platform/base/files.h"
#include "platform/base/zip.h"

// What the writers of Office Open XML packages (ECMA-376) share.
namespace rireriredor::exports {

struct ExportResult {
    bool ok = false;
    bool cancelled = false;      // by the user, who needs no message
    std::u16string error = {};   // words for the user, after a failure
    int32_t pages = 0;           // written; 0 when the writer does not know
    int32_t missingPages = 0;    // that could not be drawn and are not in the file
    std::u16string status = {};  // what was done, where the result is no file
    std::u16string flaw = {};    // words for the user, about what is missing in the file
    std::u16string advice = {};  // about one that could be better
};
inline ExportResult Failure(std::u16string error) {
    return {.error = std::move(error)};
}
// The failure for a document that is not there or has no pages.
std::optional<ExportResult> RefuseEmptyDocument(tavro::Handle document);

// "Page 3", "Pages 2, 4 and 7", "All pages".
std::u16string PagesNamed(const std::vector<int32_t>& pages, int32_t count);
// Tells that these pages have no text yet, and what finds it.
std::u16string AdviceForScans(const std::vector<int32_t>& pages, int32_t count);
// Tells that many letters of these pages don't say which characters they are. Empty without pages.
std::u16string AdviceForLostLetters(const std::vector<int32_t>& pages, int32_t count);

// Whatever fails, a file that was there stays as it was.
bool WriteBytesToFile(const std::u16string& path, std::string_view bytes, std::u16string* error = nullptr);

constexpr double kEmuPerPoint = 12700;

inline constexpr char kRelationshipsNamespace[] = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
inline constexpr char kDrawingNamespace[] = "http://schemas.openxmlformats.org/drawingml/2006/main";
inline constexpr char kSpreadsheetNamespace[] = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";

// A text that is XML already, or a whole number.
struct XmlValue {
    XmlValue(std::string value) : text(std::move(value)) {}
    XmlValue(const char* value) : text(value) {}
    XmlValue(int64_t value);
    std::string text;
};
// The pattern with its first value in place of every "{0}", and so on up to "{9}".
std::string FillXml(std::string_view pattern, std::initializer_list<XmlValue> values);
// A part of a package: the filled pattern behind the XML declaration.
std::string PartXml(std::string_view pattern, std::initializer_list<XmlValue> values = {});

struct PackageRelationship {
    std::string type;  // the last segment of the type's URI: "image", "slide"
    std::string target;
    std::string id = {};  // "rId1" for the first of a list, and so on, when it is empty
};
std::string BuildRelationshipsXml(const std::vector<PackageRelationship>& relationships);

// A package on its way into a file: parts are written as they come, and the file takes the target's place at Commit.
class OfficePackage {
  public:
    explicit OfficePackage(const std::u16string& path);

    void Add(const std::string& part, std::string_view content);
    void AddRelationships(const std::string& part, const std::vector<PackageRelationship>& relationships);
    // `type` is what stands between "application/vnd.openxmlformats-officedocument." and "+xml".
    void DeclareType(const std::string& part, const std::string& type);
    // The content types, once all are declared, and the package's own relationships.
    void AddRoot(const std::string& mainPart, bool hasPictures = true);

    bool Failed() const { return !error_.empty(); }  // then nothing more is written
    ExportResult Commit(int32_t pages);

  private:
    void Write(const std::string& bytes);

    base::SafeFileWriter file_;
    base::ZipWriter zip_;
    std::string overrides_;
    std::u16string error_;
};

}  // namespace rireriredor::exports
