#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>

#include "engine/cos/object.h"

namespace tavro {

class StreamError : public std::runtime_error {
  public:
    using std::runtime_error::runtime_error;
};

// All bytes that the engine reads or writes pass through this. One thread at a time uses a stream.
class IPdfStream : public RefCounted {
  public:
    virtual uint64_t Read(void* target, uint64_t count) = 0;
    // A file stream throws StreamError when not everything could be written.
    virtual uint64_t Write(const void* source, uint64_t count) = 0;
    virtual int64_t Seek(int64_t offset, int origin) = 0;  // 0 from the start, 1 from here, 2 from the end
    virtual int64_t Tell() = 0;
    virtual int64_t Size() = 0;
    // Hands everything written to the system; throws StreamError when that fails.
    virtual void Flush() {}
    // Whether a read has ever given less than the file had when it was opened: its disk failed, or it was cut.
    virtual bool HasReadFailed() const { return false; }
    bool AtEnd() { return Tell() >= Size(); }
};

constexpr uint16_t kOpenToRead = 0;
constexpr uint16_t kOpenToChange = 1;
constexpr uint16_t kOpenToCreate = 0xFF00;

// Throw StreamError when the file cannot be opened.
IPtr<IPdfStream> NewFilePdfStream(const std::string& path, uint16_t mode);
IPtr<IPdfStream> NewFilePdfStreamW(const std::u16string& path, uint16_t mode);
IPtr<IPdfStream> NewMemoryPdfStream();
IPtr<IPdfStream> NewMemoryPdfStreamFromBytes(const void* data, uint64_t size);  // copies
IPtr<IPdfStream> NewMemoryPdfStreamFromString(std::string bytes);

// The whole stream in memory: itself when it is a memory stream. Null when it is larger than the limit or cannot be
// read whole.
IPtr<IPdfStream> ReadStreamIntoMemory(const IPtr<IPdfStream>& stream, int64_t limit);

// The bytes of a memory stream without a copy; null for any other stream. Valid until the next write.
const uint8_t* MemoryStreamBytes(const IPtr<IPdfStream>& stream);

// A buffer of 4096 bytes with one byte of push-back in front of a stream. Nothing else may move the stream meanwhile.
class ByteReader {
  public:
    explicit ByteReader(IPtr<IPdfStream> stream);
    bool Get(uint8_t& byte) {
        if (hasPushed_) {
            hasPushed_ = false;
            byte = pushed_;
        } else if (next_ < filled_ || Refill()) {
            byte = buffer_[next_++];
        } else {
            return false;
        }
        ++position_;
        return true;
    }
    bool Peek(uint8_t& byte) {
        if (hasPushed_) {
            byte = pushed_;
            return true;
        }
        if (next_ >= filled_ && !Refill()) return false;
        byte = buffer_[next_];
        return true;
    }
    void Unget(uint8_t byte) {
        pushed_ = byte;
        hasPushed_ = true;
        --position_;
    }
    // Appends the bytes that follow to a text, as long as they pass a test.
    template <class Test>
    void TakeWhile(Test passes, std::string& text) {
        for (uint8_t byte; Peek(byte) && passes(byte) && Get(byte);) text.push_back(static_cast<char>(byte));
    }
    // Reads many bytes at once; returns how many there were.
    uint64_t GetBytes(void* target, uint64_t count);
    int64_t Position() const { return position_; }
    // Moves to an offset of the stream; what was buffered or pushed back is dropped.
    void Seek(int64_t position);
    const IPtr<IPdfStream>& Stream() const { return stream_; }

  private:
    bool Refill();

    IPtr<IPdfStream> stream_;
    int64_t position_;
    uint32_t filled_ = 0;
    uint32_t next_ = 0;
    uint8_t pushed_ = 0;
    bool hasPushed_ = false;
    uint8_t buffer_[4096];
};

}  // namespace tavro
