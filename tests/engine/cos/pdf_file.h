/*
 * Builds the text of a PDF file in memory and opens it through the parser. Calls are chained:
 * objects append their text and note where it starts, then a table lists the noted offsets and
 * forgets them, so that further objects and another table form an update linked by /Prev. `bytes`
 * holds the result, which OpenedFile hands to PdfParserContext as a memory stream.
 */
#pragma once

#include <cstdio>
#include <map>
#include <string>

#include "engine/cos/object_source.h"

namespace tavro {

// Writes small PDF files by hand, section after section as a file grows by updates.
class PdfFile {
  public:
    PdfFile& Object(int objNum, const std::string& body) {
        // Taken before the text is appended. The header fills the first 9 bytes, so no object
        // starts at 0, and Free() can use 0 as its mark.
        offsets_[objNum] = bytes.size();
        return Raw(std::to_string(objNum) + " 0 obj\n" + body + "\nendobj\n");
    }
    // Adds no /Length, so `dict` has to bring one where it matters.
    PdfFile& Stream(int objNum, const std::string& dict, const std::string& data) {
        return Object(objNum, "<<" + dict + ">>\nstream\n" + data + "\nendstream");
    }
    PdfFile& Raw(const std::string& text) {
        bytes += text;
        return *this;
    }
    // A table of the objects since the last one. /Root is 1 0 R unless `trailer` names another.
    PdfFile& Table(const std::string& trailer = "") {
        const size_t start = bytes.size();
        Raw("xref\n");
        for (const auto& [objNum, offset] : offsets_) {
            char row[64];
            std::snprintf(row, sizeof row, "%d 1\n%010zu 00000 %c \n", objNum, offset, offset ? 'n' : 'f');
            Raw(row);
        }
        Raw("trailer\n<<" + trailer);
        if (trailer.find("/Root") == std::string::npos) Raw("/Root 1 0 R");
        // 0 means that no table came before.
        if (lastTable_ && trailer.find("/Prev") == std::string::npos) Raw("/Prev " + std::to_string(lastTable_));
        Raw(">>\nstartxref\n" + std::to_string(start) + "\n%%EOF\n");
        lastTable_ = start;
        offsets_.clear();
        return *this;
    }
    PdfFile& Free(int objNum) {
        offsets_[objNum] = 0;
        return *this;
    }

    std::string bytes = "%PDF-1.5\n";

  private:
    std::map<int, size_t> offsets_;
    size_t lastTable_ = 0;
};

// An opened file made of bytes.
class OpenedFile : public PdfParserContext {
  public:
    explicit OpenedFile(const std::string& bytes, const std::string& password = "")
        : PdfParserContext(NewMemoryPdfStreamFromString(bytes), password, 0) {}
    explicit OpenedFile(const PdfFile& file) : OpenedFile(file.bytes) {}

    int64_t Int(int32_t objNum) { return GetIntOr(GetObject(objNum), -1); }
    int64_t Int(const IPtr<IPdfDict>& dict, const char* key) { return GetIntOr(Objects().ResolveKey(dict, key), -1); }
    ObjectSource Objects() { return ObjectSource(this); }
};

// Has no table yet: more objects can follow before the caller adds one with Table().
inline PdfFile OnePage() {
    return PdfFile()
        .Object(1, "<</Type/Catalog/Pages 2 0 R>>")
        .Object(2, "<</Type/Pages/Count 1/Kids[3 0 R]>>")
        .Object(3, "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]>>");
}

}  // namespace tavro
