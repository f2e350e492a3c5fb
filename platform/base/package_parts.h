#pragma once

#include <string>
#include <string_view>

// What all packages after the Open Packaging Conventions (ECMA-376, second part) have: Office documents and XPS.
namespace base {

inline constexpr char kXmlDeclaration[] = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n";
inline constexpr char kContentTypesPart[] = "[Content_Types].xml";

// The content types part around further Default and Override elements.
inline std::string ContentTypesXml(std::string_view elements) {
    return std::string(kXmlDeclaration)
        .append("<Types xmlns=\"http://schemas.openxmlformats.org/package/2006/content-types\">")
        .append(R"(<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>)")
        .append(elements)
        .append("</Types>");
}

inline std::string DefaultTypeXml(const std::string& extension, const std::string& type) {
    return "<Default Extension=\"" + extension + "\" ContentType=\"" + type + "\"/>";
}

inline std::string RelationshipXml(const std::string& id, const std::string& type, const std::string& target) {
    return "<Relationship Id=\"" + id + "\" Type=\"" + type + "\" Target=\"" + target + "\"/>";
}

// A relationships part around its Relationship elements.
inline std::string RelationshipsXml(std::string_view elements) {
    return std::string(kXmlDeclaration)
        .append("<Relationships xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\">")
        .append(elements)
        .append("</Relationships>");
}

// "a/b.xml" has its relationships in "a/_rels/b.xml.rels"; the package itself, "", in "_rels/.rels".
inline std::string RelationshipsPartOf(const std::string& part) {
    const size_t name = part.rfind('/') + 1;
    return part.substr(0, name) + "_rels/" + part.substr(name) + ".rels";
}

}  // namespace base
