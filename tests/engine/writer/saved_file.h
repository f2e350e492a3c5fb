#pragma once

#include <gtest/gtest.h>

#include <charconv>
#include <memory>
#include <string>
#include <string_view>

#include "engine/api/documents.h"
#include "engine/api/save.h"
#include "engine/cos/object_source.h"
#include "engine/cos/serialize.h"

namespace tavro {

// A file that was written, to look into.
class SavedFile {
  public:
    explicit SavedFile(const std::string& bytes, const std::string& password = "")
        : reader_(NewMemoryPdfStreamFromString(bytes), password, 1), file_(&reader_) {}
    // A document as it saves itself.
    static std::string Save(Handle document) {
        uint32_t length = 0;
        const void* bytes = pdfSaveToMemory(document, &length);
        EXPECT_NE(bytes, nullptr) << pdfLastMessage(document);
        return {static_cast<const char*>(bytes), length};
    }

    // "AcroForm/Fields/0/T": down from the catalogue, or from a page with "page 1/Annots". Null when it leads nowhere.
    IPtr<IPdfObj> At(std::string_view path) {
        if (path.starts_with("page ")) {
            const std::string page = "Pages/Kids/" + std::to_string(path[5] - '1');
            return At(page + std::string(path.substr(6)));
        }
        const bool isInTrailer = path.starts_with("trailer/");
        IPtr<IPdfObj> value = isInTrailer ? reader_.GetTrailer() : reader_.GetCatalog();
        if (isInTrailer) path.remove_prefix(8);
        while (!path.empty() && value) {
            const std::string_view key = path.substr(0, path.find('/'));
            path.remove_prefix(std::min(path.size(), key.size() + 1));
            uint32_t index = 0;
            std::from_chars(key.data(), key.data() + key.size(), index);
            const IPtr<IPdfArray> array = AsArray(value);
            const IPtr<IPdfDict> dict = AsDict(value);
            value = file_.Resolve(array ? array->Get(index) : dict ? dict->Get(std::string(key)) : IPtr<IPdfObj>());
        }
        return value;
    }
    // The value as PDF text on one line; empty when there is none.
    std::string Text(std::string_view path) {
        const IPtr<IPdfObj> value = At(path);
        if (!value) return {};
        const IPtr<IPdfStream> out = NewMemoryPdfStream();
        SerializeObject(*value, out);
        std::string text(reinterpret_cast<const char*>(MemoryStreamBytes(out)), static_cast<size_t>(out->Size()));
        for (char& c : text) c = c == '\n' ? ' ' : c;
        return text;
    }
    // Whether two paths lead to one object of the file.
    bool IsSame(std::string_view a, std::string_view b) { return At(a) && At(a) == At(b); }
    std::string Data(std::string_view path) { return file_.GetDecodedStream(At(path)); }
    std::string StoredData(std::string_view path) {
        const IPtr<IPdfStreamObj> stream = AsStream(At(path));
        return std::string(StreamBytes(stream).View());
    }
    PdfParserContext& Reader() { return reader_; }

  private:
    PdfParserContext reader_;
    ObjectSource file_;
};

}  // namespace tavro
