#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "opened_pdf.h"
#include "platform/base/files.h"
#include "platform/base/package_parts.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"
#include "reader/reader_test.h"
#include "stand_in_programs.h"
#include "zip_reader.h"

// Beside /F, /H shows "a", "b" and "c" as the first three Hebrew letters and "d" as a no-break space, and /P "a" as a
// sign of the private use area and "b" as the bullet of word processors. /S is a subset that does not say what its
// codes mean.
inline std::string SamplePdf(const std::vector<rireriredor::TestPage>& pages) {
    const auto font = [](const std::string& differences) {
        return "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[97" + differences + "]>>>>";
    };
    return PagesPdf(pages, "/H" + font("/uni05D0/uni05D1/uni05D2/uni00A0") + "/P" + font("/uniE000/uniF0B7") +
                               "/S<</Type/Font/Subtype/TrueType/BaseFont/ABCDEF+Own/FirstChar 1/LastChar 1/Widths[500]"
                               "/FontDescriptor<</Type/FontDescriptor/FontName/ABCDEF+Own/Flags 4>>>>");
}

inline std::string TextAt(int x, int y, const std::string& text, const std::string& font = "F") {
    return "BT/" + font + " 10 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td(" + text + ")Tj ET\n";
}

// The same set to the right, as amounts are.
inline std::string TextUpTo(double right, double y, const std::string& text, double size = 10) {
    double width = 0;  // of Helvetica
    for (const char c : text) {
        width += std::string_view(" .,").find(c) != std::string::npos   ? 0.278
                 : std::string_view("-()").find(c) != std::string::npos ? 0.333
                 : c == '\''                                            ? 0.191
                 : c == '%'                                             ? 0.889
                 : c >= 'A'                                             ? 0.68
                                                                        : 0.556;
    }
    char text_[100];
    std::snprintf(text_, sizeof text_, "BT/F %g Tf %.2f %.2f Td(", size, right - width * size, y);
    std::string escaped;
    for (const char c : text) escaped += c == '(' || c == ')' ? std::string{'\\', c} : std::string{c};
    return text_ + escaped + ")Tj ET\n";
}

inline bool Contains(const std::string& text, const std::string& piece) {
    return text.find(piece) != std::string::npos;
}

// A written package. Reading it checks what makes an office program ask for a repair: every XML part is well-formed,
// every part has a type, every type and every relationship has its part, and every id that is used has a relationship.
class ReadPackage {
  public:
    explicit ReadPackage(const std::u16string& path) : ReadPackage(base::EncodeUtf8(path)) {}
    explicit ReadPackage(const std::string& path) : entries_(ReadZip(base::ReadWholeFile(path).value())) {
        std::set<std::string> typed;
        for (const base::XmlElement& type : Xml(base::kContentTypesPart).children) {
            const std::string& name = type.attributes.at(0).second;
            typed.insert(name);
            if (type.name == "Override") Part(name.substr(1));
        }
        for (const std::string& name : Names()) {
            const std::string extension = name.substr(name.rfind('.') + 1);
            EXPECT_TRUE(name == base::kContentTypesPart || typed.contains(extension == "xml" ? "/" + name : extension))
                << name;
            if (extension == "rels") CheckTargets(name);
            if (extension != "png" && extension != "jpeg") CheckIds(name, Xml(name));
        }
    }

    std::vector<std::string> Names() const {
        std::vector<std::string> names;
        for (const UnpackedEntry& entry : entries_) names.push_back(entry.name);
        return names;
    }
    const std::string& Part(const std::string& name) const {
        const auto entry = std::ranges::find(entries_, name, &UnpackedEntry::name);
        return entry != entries_.end() ? entry->data : throw std::runtime_error("no part " + name);
    }

  private:
    base::XmlElement Xml(const std::string& name) const { return base::ParseXml(Part(name)).value(); }

    void CheckTargets(const std::string& name) const {
        const auto folder = ("/" / std::filesystem::path(name)).parent_path().parent_path();
        for (const base::XmlElement& relationship : Xml(name).children) {
            if (base::FindXmlAttribute(relationship, "TargetMode")) continue;  // on the web
            Part((folder / *base::FindXmlAttribute(relationship, "Target")).lexically_normal().string().substr(1));
        }
    }
    void CheckIds(const std::string& name, const base::XmlElement& element) const {
        for (const auto& [attribute, value] : element.attributes) {
            if (attribute == "Id" || !value.starts_with("rId")) continue;
            EXPECT_TRUE(Contains(Part(base::RelationshipsPartOf(name)), "Id=\"" + value + "\"")) << name;
        }
        for (const base::XmlElement& child : element.children) CheckIds(name, child);
    }

    std::vector<UnpackedEntry> entries_;
};

// Stands for LibreOffice: it writes a document as it has got it.
inline void AddOffice(const StandInPrograms& programs) {
    programs.AddRecorder("soffice", R"(
for file; do :; done
while [ "$1" != --convert-to ]; do shift; done
cp "$file" "$4/document.$2")");
}

// For code that takes its paths as UTF-16.
struct WithFolder : testing::Test, rireriredor::TestFiles {
    std::u16string WidePath(const std::string& name) const { return base::DecodeUtf8(Path(name)); }
    std::string Read(const std::u16string& path) const {
        return base::ReadWholeFile(base::EncodeUtf8(path)).value_or("");
    }
};
