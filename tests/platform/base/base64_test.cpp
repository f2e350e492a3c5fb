/*
 * Checks that bytes and Base64 text turn into each other, and what decoding makes of untidy text.
 */
#include "platform/base/base64.h"

#include <gtest/gtest.h>

namespace base {
namespace {

TEST(Base64, GoesThereAndBack) {
    const std::pair<std::string, std::string> rows[] = {
        {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foobar", "Zm9vYmFy"}, {{"\xFF\xFE\0", 3}, "//4A"}};
    for (const auto& [bytes, text] : rows) {
        EXPECT_EQ(EncodeBase64(bytes), text);
        EXPECT_EQ(DecodeBase64(text), bytes);
    }
    // Line breaks and the "!" are skipped, and the first "=" ends the data, so the last "Zm9v"
    // adds nothing.
    EXPECT_EQ(DecodeBase64("Zm\r\n9v!Yg=Zm9v"), "foob");
}

}  // namespace
}  // namespace base
