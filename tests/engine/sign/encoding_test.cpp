/*
 * Checks the byte forms that signatures rest on: DER elements, the CMS message with its time stamp
 * tokens, the time stamp request, and PDF dates. Expected bytes are written out, built with the
 * same DER helpers, or taken from the openssl program.
 */
#include <gtest/gtest.h>

#include "engine/sign/encoding/cms.h"
#include "engine/sign/encoding/der.h"
#include "engine/sign/encoding/time_stamp.h"
#include "engine/sign/signature_dates.h"
#include "stand_in_programs.h"
#include "test_certificates.h"

namespace tavro {
namespace {

using namespace std::string_literals;

TEST(Der, LengthsAndNumbersHaveTheirOneForm) {
    // Up to 127 the length is its own octet. Beyond that the first octet is 0x80 plus the number
    // of octets that follow.
    const std::pair<size_t, std::string> lengths[] = {
        {127, "\x7F"}, {128, "\x81\x80"}, {256, "\x82\x01\x00"s}, {65536, "\x83\x01\x00\x00"s}};
    for (const auto& [length, octets] : lengths) EXPECT_EQ(EncodeDerLength(length), octets);
    EXPECT_EQ(EncodeDerInteger(""), "\x02\x01\x00"s);
    // The leading zero keeps 0x80 from reading as a negative number.
    EXPECT_EQ(EncodeDerInteger("\x80"), "\x02\x02\x00\x80"s);
    EXPECT_EQ(EncodeDerOid("1.2.840.113549.1.9.16.2.14"), "\x06\x0B\x2A\x86\x48\x86\xF7\x0D\x01\x09\x10\x02\x0E");
}

TEST(Der, AnElementHasToLieInsideItsBuffer) {
    // Among them: no length, the indefinite form, a length in five octets, and lengths that
    // promise more than is there.
    for (const std::string& broken : {""s, "\x30"s, "\x30\x80\x00\x00"s, "\x30\x85\0\0\0\0\1x"s, "\x30\x02x"s,
                                      "\x30\x82\x01"s, "\x30\x84\x7F\xFF\xFF\xFFx"s, "\x30\x84\xFF\xFF\xFF\xFFx"s}) {
        EXPECT_FALSE(ReadDerHeader(broken));
    }
    EXPECT_EQ(ReadDerHeader("\x30\x81\x01xtail").value().content, "x");
}

TEST(Cms, TokensGoBehindEachOtherAndEveryLengthFollows) {
    const auto message = [](const std::string& unsignedAttributes) {
        const std::string signer =
            EncodeDerTlv(kDerSequence, EncodeDerTlv(kDerOctetString, "value") + unsignedAttributes);
        const std::string data = EncodeDerTlv(kDerSequence, EncodeDerTlv(kDerSet, "") + EncodeDerTlv(kDerSet, signer));
        return EncodeDerTlv(kDerSequence, EncodeDerOid("1.2.3") + EncodeDerTlv(kDerContext0, data));
    };
    const auto attribute = [](const std::string& token) {
        return EncodeDerTlv(kDerSequence, EncodeDerOid("1.2.840.113549.1.9.16.2.14") + EncodeDerTlv(kDerSet, token));
    };
    // A token of 300 bytes pushes the lengths around it into longer forms. The two zero bytes
    // behind the message must vanish, while a message that is cut short gives an empty string.
    const std::string large(300, 'x'), twice = AddTimeStampToken(AddTimeStampToken(message("") + "\0\0"s, "a"), large);
    EXPECT_EQ(twice, message(EncodeDerTlv(kDerContext1, attribute("a") + attribute(large))));
    EXPECT_EQ(ExtractSignatureValue(twice), "value");
    EXPECT_EQ(AddTimeStampToken(twice.substr(0, twice.size() - 1), "a"), "");
}

TEST(TimeStamps, TheRequestIsTheOneThatOthersMake) {
    const std::string theirs =
        TestCertificates().Shell("openssl ts -query -cert -no_nonce -sha256 -digest " + std::string(64, '4'));
    // 0x44 repeated 32 times is the digest that the 64 fours spell in hex.
    EXPECT_EQ(BuildTimeStampRequest(std::string(32, '\x44'), ""), theirs);
}

TEST(SignatureDates, GoBothWays) {
    EXPECT_EQ(FormatPdfUtcDate(-1), "D:19691231235959Z");
    EXPECT_EQ(FormatPdfUtcDate(951782400), "D:20000229000000Z");
    // The first second of the year 10000, which four digits can't hold.
    EXPECT_EQ(FormatPdfUtcDate(253402300800), "");
    EXPECT_EQ(PdfDateToSeconds(u"D:20000229013000+01'30'"), 951782400);
    EXPECT_FALSE(PdfDateToSeconds(u"D:20000229"));
}

TEST(SignatureDates, AreShownInTheReadersZoneWhereTheyNameTheirs) {
    // In TZ the sign is reversed: UTC-9 lies nine hours ahead of UTC. So 12:00 at +01:00 is 11:00
    // UTC, shown as 20:00. A date without a zone keeps its hours.
    const ScopedVariable zone("TZ", "UTC-9");
    tzset();
    EXPECT_EQ(FormatPdfDateForDisplay(u"D:20240131120000+01'00'"), u"2024-01-31 20:00:00");
    EXPECT_EQ(FormatPdfDateForDisplay(u"D:20240131120000Z"), FormatLocalTime(1706702400));
    EXPECT_EQ(FormatPdfDateForDisplay(u"D:20240131120000"), u"2024-01-31 12:00:00");
    EXPECT_EQ(FormatPdfDateForDisplay(u"D:2024"), u"D:2024");
}

}  // namespace
}  // namespace tavro
