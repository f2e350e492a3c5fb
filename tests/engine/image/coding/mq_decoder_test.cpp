/*
 * Runs one known sequence through the MQ decoder and the encoder side by side: 30 coded bytes must
 * give 32 plain ones, and encoding these must give the same 30 bytes.
 */
#include "engine/image/coding/mq_decoder.h"

#include <gtest/gtest.h>

#include "mq_encoder.h"

namespace tavro {
namespace {

TEST(MqDecoder, SequenceOfTheStandard) {
    constexpr uint8_t kCoded[] = {0x84, 0xC7, 0x3B, 0xFC, 0xE1, 0xA1, 0x43, 0x04, 0x02, 0x20,
                                  0x00, 0x00, 0x41, 0x0D, 0xBB, 0x86, 0xF4, 0x31, 0x7F, 0xFF,
                                  0x88, 0xFF, 0x37, 0x47, 0x1A, 0xDB, 0x6A, 0xDF, 0xFF, 0xAC};
    constexpr uint8_t kPlain[] = {0x00, 0x02, 0x00, 0x51, 0x00, 0x00, 0x00, 0xC0, 0x03, 0x52, 0x87,
                                  0x2A, 0xAA, 0xAA, 0xAA, 0xAA, 0x82, 0xC0, 0x20, 0x00, 0xFC, 0xD7,
                                  0x9E, 0xF6, 0xBF, 0x7F, 0xED, 0x90, 0x4F, 0x46, 0xA3, 0xBF};
    const std::string coded(std::begin(kCoded), std::end(kCoded));
    MqDecoder decoder(coded);
    MqEncoder encoder;
    // Each context adapts with the bits that pass through it, so the two directions need their
    // own, both starting at 0 and taking the bits highest first.
    MqContext reading = 0, writing = 0;
    for (const uint8_t byte : kPlain) {
        int value = 0;
        for (int bit = 7; bit >= 0; --bit) {
            value = value << 1 | static_cast<int>(decoder.Decode(reading));
            encoder.Encode(writing, byte >> bit & 1);
        }
        EXPECT_EQ(value, byte);
    }
    EXPECT_EQ(encoder.Finish(), coded);
}

}  // namespace
}  // namespace tavro
