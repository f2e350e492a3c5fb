/*
 * Tests the byte streams under the parser and the writer: files and memory have to give the same
 * results for the same steps, and failures have to arrive as StreamError. ByteReader is tested on
 * top of a memory stream, with its own position kept apart from that of the stream.
 */
#include "engine/cos/stream.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/base/files.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Starts from the beginning wherever the stream stands, and cuts the result to what was really
// read.
std::string ReadAll(const IPtr<IPdfStream>& stream) {
    std::string bytes(static_cast<size_t>(stream->Size()), '\0');
    stream->Seek(0, 0);
    bytes.resize(stream->Read(bytes.data(), bytes.size()));
    return bytes;
}

// The same steps on a file and in memory.
void WriteReadAndSeek(const IPtr<IPdfStream>& stream) {
    stream->Write("0123456789", 10);
    char byte[4];
    // Origin 2 counts from the end: position 8 of 10, so two of the four bytes asked for are left.
    stream->Seek(-2, 2);
    EXPECT_EQ(stream->Read(byte, 4), 2u);
    EXPECT_TRUE(stream->AtEnd());
    EXPECT_EQ(stream->Read(byte, 4), 0u);
    // Three bytes past the end. The write at 13 makes the size 16, and the gap from 10 to 12 reads
    // as zeros.
    stream->Seek(13, 0);
    stream->Write("abc", 3);
    EXPECT_EQ(stream->Size(), 16);
    EXPECT_EQ(stream->Tell(), 16);
    stream->Seek(1, 0);
    stream->Read(byte, 1);
    // Directly after a read, with no seek between: the read took position 1, so X lands on 2.
    stream->Write("X", 1);
    EXPECT_EQ(ReadAll(stream), std::string("01X3456789\0\0\0abc", 16));
}

TEST(Stream, FilesAndMemoryBehaveAlike) {
    WriteReadAndSeek(NewMemoryPdfStream());
    const base::TemporaryFolder folder;
    const std::string path = base::JoinPath(folder.Path(), "\xC3\xA4.pdf");
    // The stream is released at the end of the statement, before the file is opened again by its
    // UTF-8 name.
    WriteReadAndSeek(NewFilePdfStreamW(base::DecodeUtf8(path), kOpenToCreate));
    EXPECT_EQ(ReadAll(NewFilePdfStream(path, kOpenToRead)).size(), 16u);
    // Opening to change keeps the content, so only the first byte is replaced.
    NewFilePdfStream(path, kOpenToChange)->Write("#", 1);
    EXPECT_EQ(ReadAll(NewFilePdfStream(path, kOpenToRead)).substr(0, 3), "#1X");
}

TEST(Stream, SaysWhatItCannotOpenOrWrite) {
    try {
        NewFilePdfStream("/no/such.pdf", kOpenToRead);
        FAIL();
    } catch (const StreamError& error) {
        EXPECT_STREQ(error.what(), "FilePdfStream: cannot open /no/such.pdf");
    }
    EXPECT_THROW(NewFilePdfStream("/", kOpenToRead), StreamError);
    if (!std::filesystem::exists("/dev/full")) GTEST_SKIP();
    // Writes to /dev/full fail for lack of space, but a buffered one shows it only when the buffer
    // goes out. If a seek sends it out, Flush still has to report the error.
    for (const bool seeks : {false, true}) {
        const IPtr<IPdfStream> full = NewFilePdfStream("/dev/full", kOpenToChange);
        full->Write("x", 1);
        if (seeks) full->Seek(0, 0);
        EXPECT_THROW(full->Flush(), StreamError) << seeks;
    }
}

TEST(Stream, TheReaderKnowsItsPlace) {
    const IPtr<IPdfStream> stream = NewMemoryPdfStreamFromString(std::string(5000, 'a') + "bcdef");
    // The reader starts where the stream stands, so the first Get gives the last 'a' and the
    // second the 'b' at 5000.
    stream->Seek(4999, 0);
    ByteReader reader(stream);
    uint8_t byte = 0;
    EXPECT_TRUE(reader.Get(byte) && reader.Get(byte));
    EXPECT_EQ(byte, 'b');
    reader.Unget(byte);
    EXPECT_EQ(reader.Position(), 5000);
    char rest[8];
    EXPECT_EQ(reader.GetBytes(rest, 8), 5u);
    EXPECT_EQ(std::string(rest, 5), "bcdef");
    EXPECT_EQ(reader.Position(), 5005);
    EXPECT_FALSE(reader.Peek(byte) || reader.Get(byte));
    reader.Seek(5003);
    EXPECT_TRUE(reader.Peek(byte));
    EXPECT_EQ(byte, 'e');
}

TEST(Stream, TheReaderGoesOnRightAfterASeekInsideOfItsBuffer) {
    std::string bytes;
    // Running numbers, so that a read from a wrong place gives other text.
    for (int i = 0; bytes.size() < 20'000; ++i) bytes += std::to_string(i);
    const IPtr<IPdfStream> stream = NewMemoryPdfStreamFromString(bytes);
    ByteReader reader(stream);
    // The long read goes up to 6100, so 3000 lies behind it and 3001 just after the start of the
    // read before.
    for (const auto& [start, count] : {std::pair<size_t, size_t>(0, 9), {100, 6000}, {3000, 9}, {3001, 9}}) {
        stream->Seek(15'000, 0);  // as the parser does, to look for the end of a stream object
        reader.Seek(static_cast<int64_t>(start));
        uint8_t byte = 0;
        reader.Get(byte);
        reader.Unget(byte);
        std::string read(count, '\0');
        reader.GetBytes(read.data(), count);
        EXPECT_TRUE(read == bytes.substr(start, count)) << start;
    }
}

}  // namespace
}  // namespace tavro
