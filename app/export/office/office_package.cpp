/*
 * Writes Office Open XML packages part by part into a file, and words the messages for the user
 * about pages and failures. Each part goes through the zip writer, whose output is passed on to
 * the file at once. The first error stays in error_, stops all further writing and comes back from
 * Commit. Types must be declared before AddRoot, which writes those gathered so far, and Commit
 * comes last.
 */
#include "app/export/office/office_package.h"

#include <algorithm>

#include "engine/api/pages.h"
#include "platform/base/numbers.h"
#include "platform/base/package_parts.h"
#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

std::u16string ReasonOf(const base::SafeFileWriter& file) {
    return base::DecodeUtf8(base::SystemErrorText(file.ErrorNumber()));
}

// CreationError and WriteError are empty while the file has no error.
std::u16string CreationError(const base::SafeFileWriter& file, const std::u16string& path) {
    return file.ErrorNumber() ? u"Cannot create " + path + u": " + ReasonOf(file) : u"";
}
std::u16string WriteError(const base::SafeFileWriter& file) {
    return file.ErrorNumber() ? u"The file could not be written: " + ReasonOf(file) : u"";
}

}  // namespace

std::optional<ExportResult> RefuseEmptyDocument(tavro::Handle document) {
    // Must come first, so that pages are only counted in a document that is there.
    if (!document) return Failure(u"No document.");
    if (tavro::pdfPageCount(document) < 1) return Failure(u"The document has no pages.");
    return std::nullopt;
}

std::u16string PagesNamed(const std::vector<int32_t>& pages, int32_t count) {
    constexpr size_t kMost = 8;
    // Tested before "All pages", so a document of one page gives "Page 1". Only the sizes are
    // compared below, so the list must hold each page once, and it needs at least one.
    if (pages.size() == 1) return u"Page " + base::IntToWide(pages[0]);
    if (pages.size() == static_cast<size_t>(count)) return u"All pages";
    std::u16string text = u"Pages ";
    for (size_t i = 0; i < std::min(pages.size(), kMost); ++i) {
        // Measured by the full list, not by the eight that are shown: with ten pages no " and "
        // comes before the last one shown, and " and others" follows.
        const bool isLast = i + 1 == pages.size();
        text += (i == 0 ? u"" : isLast ? u" and " : u", ") + base::IntToWide(pages[i]);
    }
    return pages.size() > kMost ? text + u" and others" : text;
}

std::u16string AdviceForScans(const std::vector<int32_t>& pages, int32_t count) {
    return PagesNamed(pages, count) +
           (pages.size() == 1 ? u" is a picture without text." : u" are pictures without text.") +
           u" Recognize Text finds it; then export again.";
}

std::u16string AdviceForLostLetters(const std::vector<int32_t>& pages, int32_t count) {
    if (pages.empty()) return {};
    return PagesNamed(pages, count) + (pages.size() == 1 ? u" has" : u" have") +
           u" letters that do not say which characters they are: the text here is not complete.";
}

bool WriteBytesToFile(const std::u16string& path, std::string_view bytes, std::u16string* error) {
    base::SafeFileWriter file(base::EncodeUtf8(path));
    std::u16string text = CreationError(file, path);
    // A file that could not be created is neither written nor committed. If text is still empty on
    // the next line, the failure came later, and WriteError tells it.
    if (text.empty() && file.Write(bytes.data(), bytes.size()) && file.Commit()) return true;
    if (error) *error = text.empty() ? WriteError(file) : text;
    return false;
}

XmlValue::XmlValue(int64_t value) : text(base::FormatInt(value)) {}

std::string FillXml(std::string_view pattern, std::initializer_list<XmlValue> values) {
    std::string xml;
    // Each mark is three units long, so it takes one digit, and that must be below the number of
    // values. A pattern can't hold any other "{". Values are put in as they are: braces in them
    // are not filled, and they must be escaped already.
    for (size_t mark; (mark = pattern.find('{')) != std::string_view::npos; pattern.remove_prefix(mark + 3)) {
        xml.append(pattern.substr(0, mark)).append(std::data(values)[pattern[mark + 1] - '0'].text);
    }
    return xml.append(pattern);
}

std::string PartXml(std::string_view pattern, std::initializer_list<XmlValue> values) {
    return base::kXmlDeclaration + FillXml(pattern, values);
}

std::string BuildRelationshipsXml(const std::vector<PackageRelationship>& relationships) {
    std::string elements;
    int64_t number = 0;
    for (const auto& [type, target, id] : relationships) {
        // Counts relationships with an id of their own, too: of three where only the second has
        // one, the others get "rId1" and "rId3".
        const std::string numbered = "rId" + base::FormatInt(++number);
        elements += base::RelationshipXml(id.empty() ? numbered : id, kRelationshipsNamespace + ("/" + type), target);
    }
    return base::RelationshipsXml(elements);
}

// error_ is made from file_, so file_ has to stay declared before it in the class.
OfficePackage::OfficePackage(const std::u16string& path)
    : file_(base::EncodeUtf8(path)), error_(CreationError(file_, path)) {}

void OfficePackage::Write(const std::string& bytes) {
    if (!Failed() && !file_.Write(bytes.data(), bytes.size())) error_ = WriteError(file_);
}

void OfficePackage::Add(const std::string& part, std::string_view content) {
    zip_.AddEntry(part, content);
    // The output is taken even after a failure; Write then drops it.
    Write(zip_.TakeOutput());
}

void OfficePackage::AddRelationships(const std::string& part, const std::vector<PackageRelationship>& relationships) {
    Add(base::RelationshipsPartOf(part), BuildRelationshipsXml(relationships));
}

void OfficePackage::DeclareType(const std::string& part, const std::string& type) {
    // The slash belongs to the part name here, but not in `part`: "xl/workbook.xml" with
    // "spreadsheetml.sheet.main" is declared as "/xl/workbook.xml".
    overrides_ +=
        FillXml(R"(<Override PartName="/{0}" ContentType="application/vnd.openxmlformats-officedocument.{1}+xml"/>)",
                {part, type});
}

void OfficePackage::AddRoot(const std::string& mainPart, bool hasPictures) {
    // An XML part without an override falls back to the default, "application/xml".
    Add(base::kContentTypesPart,
        base::ContentTypesXml(
            base::DefaultTypeXml("xml", "application/xml") +
            (hasPictures ? base::DefaultTypeXml("png", "image/png") + base::DefaultTypeXml("jpeg", "image/jpeg") : "") +
            overrides_));
    // The empty name stands for the package itself, whose relationship leads readers to the main
    // part.
    AddRelationships("", {{"officeDocument", mainPart}});
}

ExportResult OfficePackage::Commit(int32_t pages) {
    const std::string rest = zip_.Finish();
    // An empty end of the zip means that a limit was passed. An earlier error is kept, as it is
    // the cause.
    if (rest.empty() && !Failed()) error_ = u"The document is too large for this format (65,535 parts or 4 GB).";
    Write(rest);
    // Only a package without any error is committed to its target. The page count is returned
    // either way, so look at ok first.
    if (!Failed() && !file_.Commit()) error_ = WriteError(file_);
    return {.ok = !Failed(), .error = error_, .pages = pages};
}

}  // namespace rireriredor::exports
