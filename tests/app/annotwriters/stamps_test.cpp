/*
 * Plays stamps into a sink that records the drawing calls, so that layout, fonts and dashes can be
 * checked without a page or a device. The sink measures text by a simple rule, which makes the
 * expected positions easy to work out. Other tests cover the line with name and time and the text
 * form in which a stamp is stored.
 */
#include <gtest/gtest.h>

#include <ctime>

#include "app/annotwriters/stamps/stamp_catalogue.h"
#include "app/annotwriters/stamps/stamp_playback.h"
#include "app/annotwriters/stamps/stamp_record.h"

namespace rireriredor::tools {
namespace {

// Each letter is as wide as it is high.
struct Recorder : StampSink {
    struct Line {
        PdfPt at;
        StampFont font;
        std::u16string text;
    };
    std::vector<Line> lines;
    std::vector<StampPaint> boxes;

    void Box(const PdfRect&, double, const StampPaint& paint) override { boxes.push_back(paint); }
    void Path(const StampPath&, const StampPaint&) override {}
    void Text(PdfPt at, const std::u16string& text, const StampFont& font, int32_t) override {
        lines.push_back({at, font, text});
    }
    double MeasureText(const std::u16string& text, const StampFont& font) override {
        // Five letters at size 10 measure 50, whatever the letters are.
        return font.size * static_cast<double>(text.size());
    }
    void Image(const PdfRect&, const std::u16string&) override {}
};

TEST(Stamps, TheLinesOfACustomTextAreCentredAndOnlyTheFirstIsBold) {
    Recorder drawn;
    // The CR and LF count as one break, so two lines of text and the name below them make three.
    // The positions fit a stamp 160 wide with letters of size 10: (160 - 2 x 10) / 2 is 70 and
    // (160 - 15 x 10) / 2 is 5.
    PlayStamp(TextStampSpec(u"AB\r\n" + std::u16string(15, u'x'), true), u"who", drawn);
    ASSERT_EQ(drawn.lines.size(), 3u);
    EXPECT_EQ(drawn.lines[0].at.x, 70);
    EXPECT_NEAR(drawn.lines[0].at.y, 36.8, 1e-9);
    EXPECT_EQ(drawn.lines[1].at.x, 5);
    EXPECT_TRUE(drawn.lines[0].font.bold && !drawn.lines[1].font.bold);
    EXPECT_EQ(drawn.lines[2].font.size, 8);
}

TEST(Stamps, ALongTextIsShownWhole) {
    for (const bool isDynamic : {false, true}) {
        for (const std::u16string& text :
             {std::u16string(u"Received by the accounting department"), std::u16string(40, u'W'),
              std::u16string(u"Please have it signed by your parents and bring it back on Monday\nRoom 12")}) {
            StampSpec spec = TextStampSpec(text, isDynamic);
            spec.fontSize = 20;  // as large as it may be
            Recorder drawn;
            PlayStamp(spec, isDynamic ? u"ann , 01-02-2027, 12:05:09 AM" : u"", drawn);
            std::u16string shown;
            for (const Recorder::Line& line : drawn.lines) {
                EXPECT_GE(line.at.x, 0);
                EXPECT_LE(line.at.x + drawn.MeasureText(line.text, line.font), spec.width);
                EXPECT_GE(line.at.y, 0);
                // The position is that of the baseline, and 0.8 of the font size allows for the
                // height of the letters above it.
                EXPECT_LE(line.at.y + 0.8 * line.font.size, spec.height);
                // A blank after each line undoes the wrapping, and the text's own breaks are
                // turned into blanks below to match. The forty letters without a blank must
                // therefore stay on one line, as a split would put a blank between them.
                shown += line.text + u' ';
            }
            std::u16string words = text + u' ';
            std::ranges::replace(words, u'\n', u' ');
            // Only the start is compared, because a dynamic stamp goes on with the name and time.
            EXPECT_TRUE(shown.starts_with(words));
        }
    }
}

TEST(Stamps, OnlyTheOuterFrameIsDashedAndTextStaysReadableOnALightColour) {
    // White text would vanish, so it is darkened to 0.7: 255 x 0.7 is 178, or 0xB2. The second
    // call starts from the stamp already recoloured and must still give white on a strong colour.
    StampSpec spec = RecolorStampSpec(StandardStampAt(5), 0xFFFFFF);
    EXPECT_EQ(spec.textColor, 0xB2B2B2);
    EXPECT_EQ(RecolorStampSpec(spec, 0x0000FF).textColor, 0xFFFFFF);
    spec.dashStyle = kLineDashed;
    spec.lineWidth = 0.2f;
    Recorder drawn;
    PlayStamp(spec, {}, drawn);
    // Boxes are recorded in drawing order, the outer frame first. Its dashes stay 1.5 and 1 long
    // even for a line of 0.2.
    EXPECT_EQ(drawn.boxes.at(0).dashes, (std::vector<float>{1.5, 1}));
    EXPECT_TRUE(drawn.boxes.at(1).dashes.empty());
}

TEST(Stamps, TheTimeIsThatOfATwelveHourClock) {
    // Midnight and noon both show as 12 and differ only in AM and PM. Hour 21 becomes 9 without a
    // leading zero, while minutes and seconds keep theirs.
    for (const auto& [hour, text] : {std::pair{0, u"ann , 01-02-2027, 12:05:09 AM"},
                                     {12, u"ann , 01-02-2027, 12:05:09 PM"},
                                     {21, u"ann , 01-02-2027, 9:05:09 PM"}}) {
        std::tm time{};
        // Years count from 1900 and months from 0, so 127 and 1 are February 2027 and the date
        // reads day first. The -1 lets mktime find out about summer time, which keeps the hour as
        // given.
        std::tie(time.tm_year, time.tm_mon, time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec, time.tm_isdst) =
            std::tuple(127, 1, 1, hour, 5, 9, -1);
        EXPECT_EQ(DynamicStampText(std::mktime(&time), u"ann"), text);
    }
}

TEST(Stamps, ARecordIsReadAsItWasWrittenAndADamagedOneNotAtAll) {
    // The line break, the blank and the digit would upset a reader that took them for the end of a
    // field or for the next number.
    StampRecord record{TextStampSpec(u"two\nlines 1", true), u"ann , now"};
    record.spec.fillColor = kNoStampColor;
    record.spec.fontName = u"Times New Roman";
    record.spec.lineWidth = 0.3f;
    const std::u16string text = EncodeStampRecord(record);
    EXPECT_EQ(DecodeStampRecord(text), record);
    // The cases are an empty text, one cut after twelve characters, and three with a changed
    // start: a 9 put before it, a run of nines too large for 32 bits, and nan for the first
    // character. Each must give no record, not one that is partly filled.
    for (const std::u16string& damaged :
         {std::u16string(), text.substr(0, 12), u"9" + text, u"99999999999" + text, u"nan" + text.substr(1)})
        EXPECT_FALSE(DecodeStampRecord(damaged));
}

}  // namespace
}  // namespace rireriredor::tools
