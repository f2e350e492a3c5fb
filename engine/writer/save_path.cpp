#include "engine/writer/save_path.h"

#include <functional>
#include <utility>

#include "engine/api/documents.h"
#include "engine/cos/stream.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/conformance_records.h"
#include "engine/import/opened_source.h"
#include "engine/import/page_import.h"
#include "platform/base/files.h"

namespace tavro {
namespace {

// What the writer needs of a stream: to write on, and to know where it is.
class OutputStream : public IPdfStream {
  public:
    uint64_t Read(void*, uint64_t) override { return 0; }
    int64_t Seek(int64_t, int) override { return written_; }
    int64_t Tell() override { return written_; }
    int64_t Size() override { return written_; }

  protected:
    int64_t written_ = 0;
};

class StringOutput final : public OutputStream {
  public:
    explicit StringOutput(std::string& target) : target_(target) {}
    uint64_t Write(const void* source, uint64_t count) override {
        target_.append(static_cast<const char*>(source), count);
        written_ += static_cast<int64_t>(count);
        return count;
    }

  private:
    std::string& target_;
};

class BufferedOutput final : public OutputStream {
  public:
    explicit BufferedOutput(ByteSink sink) : sink_(std::move(sink)) {}
    uint64_t Write(const void* source, uint64_t count) override {
        if (count >= kBufferSize) {
            Flush();
            sink_(source, count);
        } else {
            buffer_.append(static_cast<const char*>(source), count);
            if (buffer_.size() >= kBufferSize) Flush();
        }
        written_ += static_cast<int64_t>(count);
        return count;
    }
    void Flush() override {
        if (!buffer_.empty()) sink_(buffer_.data(), buffer_.size());
        buffer_.clear();
    }

  private:
    static constexpr size_t kBufferSize = 256 << 10;

    ByteSink sink_;
    std::string buffer_;
};

void WriteToFile(TTavroPdfDoc& doc, const std::string& path, WriteOptions options) {
    options.path = path;
    base::SafeFileWriter file(path);
    const auto write = [&](const void* data, uint64_t size) {
        if (!file.Write(data, size)) throw StreamError(file.Error());
    };
    WriteDocument(doc, NewSinkOutput(write), options);
    if (!file.Commit()) throw StreamError(file.Error());
}

void WriteToBuffer(TTavroPdfDoc& doc, const WriteOptions& options) {
    std::string bytes;
    WriteDocument(doc, IPtr<IPdfStream>(new StringOutput(bytes)), options);
    doc.output->buffer = std::move(bytes);
}

// Runs what writes the document; only when it succeeds is the document closed.
bool CloseAfter(TTavroPdfDoc& doc, const char* call, const std::function<void()>& write) {
    if (!Attempt(doc, call, write)) return false;
    doc.isOpen = false;
    doc.openPage = -1;
    return true;
}

}  // namespace

bool Attempt(TTavroPdfDoc& doc, const char* call, const std::function<void()>& write) {
    constexpr int32_t kFailureCode = 1;
    std::string problem;
    try {
        write();
        return true;
    } catch (const std::exception& error) {
        problem = error.what();
    } catch (...) {
        problem = "unknown error";
    }
    doc.messages.ReportMessage(kFailureCode, 0, std::string(call) + ": " + problem);
    return false;
}

IPtr<IPdfStream> NewSinkOutput(ByteSink sink) {
    return IPtr<IPdfStream>(new BufferedOutput(std::move(sink)));
}

// Object streams need PDF 1.5. A file that claims a standard is written without them, since some standards forbid them.
FileLayout LayoutOf(const TTavroPdfDoc& doc) {
    constexpr uint32_t kLastWithoutObjectStreams = 4;
    const bool isCompact = doc.output->compact && doc.conformance->ConformanceLevel < 0 &&
                           doc.output->compression != 0 &&
                           static_cast<uint32_t>(doc.output->versionCode) > kLastWithoutObjectStreams;
    return isCompact ? FileLayout::Compact : FileLayout::Classic;
}

bool SaveCopy(TTavroPdfDoc& doc, const std::string& path, const WriteOptions& options) {
    return Attempt(doc, "SaveCopy", [&] { WriteToFile(doc, path, options); });
}

bool SaveCopyTo(TTavroPdfDoc& doc, const ByteSink& sink, const WriteOptions& options) {
    return Attempt(doc, "SaveCopy", [&] { WriteDocument(doc, NewSinkOutput(sink), options); });
}

const std::string* SaveCopyToMemory(TTavroPdfDoc& doc, const WriteOptions& options) {
    return Attempt(doc, "SaveCopy", [&] { WriteToBuffer(doc, options); }) ? &doc.output->buffer : nullptr;
}

bool CloseFile(TTavroPdfDoc& doc, const std::optional<EncryptionSettings>& encryption) {
    const WriteOptions options{.layout = LayoutOf(doc), .encryption = encryption};
    return doc.isOpen && CloseAfter(doc, "CloseFile", [&] {
               doc.output->path.empty() ? WriteToBuffer(doc, options) : WriteToFile(doc, doc.output->path, options);
           });
}

const std::string* SaveToMemoryAndClose(TTavroPdfDoc& doc) {
    if (!doc.output->path.empty()) return nullptr;
    const bool isWritten = CloseAfter(doc, "SaveToMemory", [&] {
        WriteToBuffer(doc, {});
        if (doc.output->buffer.size() <= UINT32_MAX) return;
        std::string().swap(doc.output->buffer);
        throw StreamError("The document is too large to be saved to memory");
    });
    return isWritten ? &doc.output->buffer : nullptr;
}

int32_t DecryptPDF(TTavroPdfDoc& doc, const std::string& path, const std::string& password) {
    const OpenedSource* source = CurrentSource(doc);
    if (!source || source->path.empty()) return 0;
    const std::string sourcePath = source->path;
    CreateNewPDF(doc, path);
    doc.output->encryption = {};
    if (!OpenImportFile(doc, sourcePath, password)) return 0;
    // Everything is imported, and the pages go over untouched.
    const uint32_t flags = std::exchange(doc.flags, doc.flags | kDocLazyContent | kDocLazyAnnotations);
    const uint32_t importFlags = std::exchange(doc.import->flags, ImportRecords().flags | kImportAsPages);
    const int32_t pages = ImportPDFFile(doc);
    doc.flags = flags;
    doc.import->flags = importFlags;
    return pages > 0 && CloseFile(doc) ? pages : 0;
}

}  // namespace tavro
