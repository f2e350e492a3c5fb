/*
 * Checks the text of a cross-reference section and how object numbers are given out.
 */
#include "engine/cos/xref_writer.h"

#include <gtest/gtest.h>

#include "string_stream.h"

namespace tavro {
namespace {

TEST(XrefWriter, WritesOneSectionOfTwentyByteEntries) {
    const IPtr<StringStream> out(new StringStream);
    out->text = "body\n";
    XrefSlotTable table;
    EXPECT_EQ(table.Allocate(), 1u);
    EXPECT_EQ(table.Allocate(), 2u);
    table.SetOffset(1, 15);
    table.SetOffset(4, 1234567890);
    // The section starts after the 5 bytes of "body\n". Number 2 was allocated without an offset
    // and counts as used; 3 was skipped, so it is free and handed out next.
    EXPECT_EQ(table.WriteXrefSection(out), 5);
    EXPECT_EQ(out->text,
              "body\nxref\n0 5\n"
              "0000000000 65535 f\r\n"
              "0000000015 00000 n\r\n"
              "0000000000 00000 n\r\n"
              "0000000000 00000 f\r\n"
              "1234567890 00000 n\r\n");
    EXPECT_EQ(table.Allocate(), 3u);
    EXPECT_EQ(table.Size(), 5u);
}

TEST(XrefWriter, RefusesOffsetsThatDoNotFit) {
    XrefSlotTable table;
    // Eleven digits, where an entry has room for ten.
    table.SetOffset(1, 10'000'000'000);
    EXPECT_THROW(table.WriteXrefSection(IPtr<IPdfStream>(new StringStream)), StreamError);
}

}  // namespace
}  // namespace tavro
