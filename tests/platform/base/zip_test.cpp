/*
 * Writes archives with ZipWriter and reads them back with ReadZip to compare names, contents and
 * whether each entry was deflated.
 */
#include "platform/base/zip.h"

#include <gtest/gtest.h>

#include "platform/base/system.h"
#include "zip_reader.h"

TEST(Zip, EntriesAreDeflatedWhereItPaysAndComeBack) {
    // Random bytes do not shrink, so this entry has to be stored. Of the repeated letters, 63 are
    // stored and 64 deflated, which marks the threshold.
    std::string noise(5000, '\0');
    ASSERT_TRUE(base::RandomBytes(noise.data(), noise.size()));
    const std::vector<UnpackedEntry> entries = {{"empty", "", false},
                                                {"a/63", std::string(63, 'x'), false},
                                                {"a/64", std::string(64, 'x'), true},
                                                {"Grüße.bin", noise, false}};
    base::ZipWriter zip;
    // The first round collects output after each entry, the second leaves it all to Finish. Both
    // use one writer, so Finish has to leave it ready for a new archive.
    for (const bool whileItGrows : {true, false}) {
        std::string archive;
        for (const UnpackedEntry& entry : entries) {
            zip.AddEntry(entry.name, entry.data);
            if (whileItGrows) archive += zip.TakeOutput();
        }
        const std::vector<UnpackedEntry> read = ReadZip(archive + zip.Finish());
        ASSERT_EQ(read.size(), entries.size());
        for (size_t i = 0; i < read.size(); ++i) {
            EXPECT_EQ(read[i].name, entries[i].name);
            EXPECT_TRUE(read[i].data == entries[i].data) << read[i].name;
            EXPECT_EQ(read[i].deflated, entries[i].deflated) << read[i].name;
        }
    }
}

TEST(Zip, OneEntryTooManyGivesNoArchive) {
    base::ZipWriter zip;
    // The entry count of a classic zip archive has 16 bits, so 65535 is the most it can hold.
    for (int i = 0; i < 65535; ++i) zip.AddEntry("a", "");
    base::ZipWriter overfull = zip;
    overfull.AddEntry("a", "");
    EXPECT_EQ(ReadZip(zip.Finish()).size(), 65535u);
    // An overfull archive gives an empty string, not a truncated one.
    EXPECT_EQ(overfull.Finish(), "");
}
