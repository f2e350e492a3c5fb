/*
 * Gives the engine one interface for bytes in a file and bytes in memory, and a buffered reader on
 * top of either. The file stream wraps a C FILE and turns failed writes into StreamError, while
 * the memory stream grows a string as needed. ByteReader serves single bytes from its buffer and
 * passes large reads on to the stream. Its position, the buffer and the place where the stream
 * stands depend on each other, so its methods change them together.
 */
#include "engine/cos/stream.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <system_error>

#include "platform/base/memory.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

class FilePdfStream final : public IPdfStream {
  public:
    FilePdfStream(const std::string& path, uint16_t mode)
        : path_(path), file_(std::fopen(path.c_str(), OpenMode(mode))) {
        // A folder opens for reading too, with a size of 2^63 - 1.
        std::error_code unknown;
        // The pointer is set to null as the file is closed, so the next line reports a folder like
        // any other failure to open.
        if (file_ && std::filesystem::is_directory(path, unknown)) std::fclose(std::exchange(file_, nullptr));
        if (!file_) throw StreamError("FilePdfStream: cannot open " + path);
    }
    // Closing cannot report an error, so a writer that must know whether its last bytes arrived
    // calls Flush before.
    ~FilePdfStream() override { std::fclose(file_); }

    uint64_t Read(void* target, uint64_t count) override {
        if (!target || count == 0) return 0;
        TurnTo(Use::Reading);
        const uint64_t read = std::fread(target, 1, count, file_);
        // A short read at the real end is no failure. With a known size of 1000 and the file since
        // cut to 600, reading 500 bytes at 400 gives 200 and stops at 600, below 1000, which sets
        // the flag. While size_ is -1, just the error state of the file counts. Once set, the flag
        // stays.
        hasReadFailed_ |= read < count && (std::ferror(file_) || Tell() < size_);
        return read;
    }

    uint64_t Write(const void* source, uint64_t count) override {
        if (!source || count == 0) return 0;
        TurnTo(Use::Writing);
        // The file may have grown, so Size must measure it again.
        size_ = -1;
        if (std::fwrite(source, 1, count, file_) != count) Fail("cannot write ");
        return count;
    }

    int64_t Seek(int64_t offset, int origin) override {
        fseeko(file_, offset, origin == 0 ? SEEK_SET : origin == 1 ? SEEK_CUR : SEEK_END);
        // After a seek the C library allows reading and writing alike, so TurnTo need not
        // reposition.
        use_ = Use::None;
        return Tell();
    }

    int64_t Tell() override { return ftello(file_); }

    // Measures by going to the end and back, then remembers the result until the next write.
    int64_t Size() override {
        if (size_ < 0) {
            const int64_t position = Tell();
            size_ = Seek(0, 2);
            Seek(position, 0);
        }
        return size_;
    }

    void Flush() override {
        // A seek writes the buffer out too, and has no way to tell of a failure.
        if (std::fflush(file_) != 0 || std::ferror(file_)) Fail("cannot write ");
    }

    bool HasReadFailed() const override { return hasReadFailed_; }

  private:
    enum class Use { None, Reading, Writing };

    static const char* OpenMode(uint16_t mode) {
        // Creating empties a file that already exists; the other two modes need one that is there.
        if (mode >= kOpenToCreate) return "w+be";
        return mode & 0xF ? "r+be" : "rbe";
    }

    // A file opened for both must be repositioned between reading and writing.
    void TurnTo(Use use) {
        if (use_ != use && use_ != Use::None) fseeko(file_, 0, SEEK_CUR);
        use_ = use;
    }

    [[noreturn]] void Fail(const char* what) const {
        // Taken before the message is built, since the allocations for it may change errno.
        const int error = errno;
        throw StreamError(std::string("FilePdfStream: ") + what + path_ + ": " +
                          std::generic_category().message(error));
    }

    const std::string path_;
    FILE* file_;
    int64_t size_ = -1;  // unknown
    Use use_ = Use::None;
    bool hasReadFailed_ = false;
};

class MemoryPdfStream final : public IPdfStream {
  public:
    explicit MemoryPdfStream(std::string bytes) : bytes_(std::move(bytes)) {}

    uint64_t Read(void* target, uint64_t count) override {
        if (!target || position_ < 0 || position_ >= Size()) return 0;
        count = std::min(count, static_cast<uint64_t>(Size() - position_));
        std::memcpy(target, bytes_.data() + position_, count);
        position_ += static_cast<int64_t>(count);
        return count;
    }

    uint64_t Write(const void* source, uint64_t count) override {
        if (!source || count == 0 || position_ < 0) return 0;
        const uint64_t end = static_cast<uint64_t>(position_) + count;
        // Writing beyond the end fills the gap with zeros: with 10 bytes and the position at 16,
        // writing 4 gives 20 bytes, of which 10 to 15 are zero.
        if (end > bytes_.size()) bytes_.resize(end);
        std::memcpy(bytes_.data() + position_, source, count);
        position_ = static_cast<int64_t>(end);
        return count;
    }

    // Any position is accepted, even a negative one. Read and Write then check it themselves.
    int64_t Seek(int64_t offset, int origin) override {
        if (origin == 0) position_ = offset;
        if (origin == 1) position_ += offset;
        if (origin == 2) position_ = Size() + offset;
        return position_;
    }

    int64_t Tell() override { return position_; }
    int64_t Size() override { return static_cast<int64_t>(bytes_.size()); }
    const uint8_t* Bytes() const { return reinterpret_cast<const uint8_t*>(bytes_.data()); }

  private:
    std::string bytes_;
    int64_t position_ = 0;  // may lie outside
};

}  // namespace

IPtr<IPdfStream> NewFilePdfStream(const std::string& path, uint16_t mode) {
    return IPtr<IPdfStream>(new FilePdfStream(path, mode));
}

IPtr<IPdfStream> NewFilePdfStreamW(const std::u16string& path, uint16_t mode) {
    return NewFilePdfStream(base::EncodeUtf8(path), mode);
}

IPtr<IPdfStream> NewMemoryPdfStream() {
    return NewMemoryPdfStreamFromString({});
}

IPtr<IPdfStream> NewMemoryPdfStreamFromBytes(const void* data, uint64_t size) {
    return NewMemoryPdfStreamFromString(data ? std::string(static_cast<const char*>(data), size) : std::string());
}

IPtr<IPdfStream> NewMemoryPdfStreamFromString(std::string bytes) {
    return IPtr<IPdfStream>(new MemoryPdfStream(std::move(bytes)));
}

const uint8_t* MemoryStreamBytes(const IPtr<IPdfStream>& stream) {
    const auto* memory = dynamic_cast<const MemoryPdfStream*>(stream.get());
    return memory ? memory->Bytes() : nullptr;
}

IPtr<IPdfStream> ReadStreamIntoMemory(const IPtr<IPdfStream>& stream, int64_t limit) {
    // A memory stream is handed back as it is, whatever the limit and wherever it stands.
    if (!stream || MemoryStreamBytes(stream)) return stream;
    const int64_t size = stream->Size();
    // An empty stream that is not in memory gives null as well.
    if (size <= 0 || size > limit) return {};
    std::string bytes;
    base::ReserveBlock(bytes, static_cast<size_t>(size));
    bytes.resize(static_cast<size_t>(size));
    stream->Seek(0, 0);
    if (stream->Read(bytes.data(), bytes.size()) != bytes.size()) return {};
    return NewMemoryPdfStreamFromString(std::move(bytes));
}

// stream_ is declared before position_ and so is initialized first; the moved-from parameter is
// not used again.
ByteReader::ByteReader(IPtr<IPdfStream> stream) : stream_(std::move(stream)), position_(stream_->Tell()) {}

bool ByteReader::Refill() {
    next_ = 0;
    filled_ = static_cast<uint32_t>(stream_->Read(buffer_, sizeof buffer_));
    return filled_ > 0;
}

// Takes the pushed-back byte first, then what the buffer still holds, then the rest straight from
// the stream. With 6 bytes buffered, a request for 20 reads 14 directly.
uint64_t ByteReader::GetBytes(void* target, uint64_t count) {
    auto* out = static_cast<uint8_t*>(target);
    uint64_t done = 0;
    if (hasPushed_ && count > 0) {
        out[done++] = pushed_;
        hasPushed_ = false;
    }
    const uint64_t buffered = std::min<uint64_t>(count - done, filled_ - next_);
    std::memcpy(out + done, buffer_ + next_, buffered);
    next_ += static_cast<uint32_t>(buffered);
    done += buffered;
    if (done < count) {
        done += stream_->Read(out + done, count - done);
        // The stream has moved on past the buffered bytes, so they no longer end where it stands.
        // Seek relies on that and must not find them.
        filled_ = next_ = 0;
    }
    position_ += static_cast<int64_t>(done);
    return done;
}

void ByteReader::Seek(int64_t position) {
    // The objects of an object stream lie close together, and are read one by one.
    const int64_t bufferStart = position_ + hasPushed_ - next_;
    // The start of the buffer follows from the position: after 10 bytes of a buffer filled at 1000
    // it is 1010 - 10. A pushed-back byte has lowered the position to 1009 without changing next_,
    // which hasPushed_ makes up for.
    if (position >= bufferStart && position < bufferStart + filled_) {
        // Refill reads on from wherever the stream stands, which must be right behind the buffered
        // bytes.
        stream_->Seek(bufferStart + filled_, 0);
        next_ = static_cast<uint32_t>(position - bufferStart);
    } else {
        stream_->Seek(position, 0);
        filled_ = next_ = 0;
    }
    position_ = position;
    hasPushed_ = false;
}

}  // namespace tavro
