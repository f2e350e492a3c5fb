#include "app/comments/records/page_sum.h"

#include <algorithm>
#include <array>

#include "platform/base/hash.h"
#include "platform/base/text.h"

namespace rireriredor::comments {
namespace {

constexpr size_t kSamples = 8, kWhole = 16, kDigits = 4;  // of all the text, and of each sample
constexpr std::string_view kNone = "none";                // behind all digits

}  // namespace

// The hash of all letters, and behind it those of eight places in the text. Which these are depends on nothing but the
// letters there, so that a word that has changed leaves most of them alone.
std::string PageSumOf(std::u16string_view text) {
    constexpr size_t kLetters = 12;
    std::string letters = base::EncodeUtf8(text);
    std::erase_if(letters, [](char c) { return static_cast<unsigned char>(c) <= ' '; });
    if (letters.empty()) return {};
    std::array<std::string, kSamples> samples;
    samples.fill(std::string(kNone));
    for (size_t i = 0; i == 0 || i + kLetters <= letters.size(); ++i) {
        const std::string hash = base::HashText(std::string_view(letters).substr(i, kLetters));
        std::string& least = samples[static_cast<size_t>(hash[0]) % kSamples];
        least = std::min(least, hash.substr(1, kDigits));
    }
    std::string sum = base::HashText(letters);
    for (const std::string& sample : samples) sum += sample;
    return sum;
}

bool AreAlike(std::string_view sum, std::string_view other) {
    constexpr double kMost = 0.6;
    if (sum.size() != kWhole + kSamples * kDigits || sum.size() != other.size()) return false;
    int same = 0, all = 0;
    for (size_t i = kWhole; i < sum.size(); i += kDigits) {
        const std::string_view one = sum.substr(i, kDigits), two = other.substr(i, kDigits);
        all += one != kNone || two != kNone;
        same += one == two && one != kNone;
    }
    return same >= kMost * all;
}

}  // namespace rireriredor::comments
