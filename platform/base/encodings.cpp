/*
 * Converts between UTF-16 in memory and the encodings that iconv knows. Decoding and encoding both
 * go through one strict conversion, which gives the whole result or nothing. Names found in files
 * are first looked up in a table of code pages and then tried as they stand. Apart from that, the
 * locale variables of the environment are matched against a table of languages to find the
 * desktop's code page.
 */
#include "platform/base/encodings.h"

#include <iconv.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <utility>

namespace base {
namespace {

// With the byte order in the name, iconv puts no byte order mark before the text and takes none
// away.
constexpr const char* kOwn = std::endian::native == std::endian::little ? "UTF-16LE" : "UTF-16BE";

// `most`: how long the result may get. Nothing when not all can be converted.
std::optional<std::string> Convert(std::string_view bytes, const char* from, const char* to, size_t most) {
    const iconv_t converter = iconv_open(to, from);
    if (converter == reinterpret_cast<iconv_t>(intptr_t{-1})) return {};
    std::string result(most, '\0');
    char *in = const_cast<char*>(bytes.data()), *out = result.data();
    size_t inLeft = bytes.size(), outLeft = most;
    // iconv returns the number of characters it could only convert with a loss, or -1 as a size_t
    // after an error. Only 0 is a full conversion, so a bad byte, a cut-off character and too
    // little room all end in no result.
    const auto isConverted = [](size_t irreversible) { return irreversible == 0; };
    // The second call, without input, writes the bytes that end a shifted state, as ISO-2022-JP
    // needs them. It has to come before the size of the result is taken.
    const bool isDone = isConverted(iconv(converter, &in, &inLeft, &out, &outLeft)) && inLeft == 0 &&
                        isConverted(iconv(converter, nullptr, nullptr, &out, &outLeft));  // back to its first state
    iconv_close(converter);
    if (!isDone) return {};
    // `outLeft` is the room not used: of 12 bytes with 8 left, the result keeps 4.
    result.resize(most - outLeft);
    return result;
}

// Encodings by their names in lower case, with "-" for "_". What calls itself by one of these is often the code page
// that grew out of it.
constexpr std::pair<std::string_view, const char*> kNames[] = {{"us-ascii", "CP1252"},
                                                               {"ascii", "CP1252"},
                                                               {"iso-8859-1", "CP1252"},
                                                               {"latin1", "CP1252"},
                                                               {"iso-8859-9", "CP1254"},
                                                               {"shift-jis", "CP932"},
                                                               {"sjis", "CP932"},
                                                               {"x-sjis", "CP932"},
                                                               {"gb2312", "GB18030"},
                                                               {"gbk", "GB18030"},
                                                               {"euc-kr", "CP949"},
                                                               {"uhc", "CP949"},
                                                               {"big5", "CP950"},
                                                               {"bigfive", "CP950"},
                                                               {"utf-8", "UTF-8"},
                                                               {"utf-16", "UTF-16BE"},
                                                               {"x-mac-roman", "MACINTOSH"},
                                                               {"ks-c-5601-1987", "CP949"},
                                                               {"iso-8859-8-i", "ISO-8859-8"}};

// The first row that matches wins. Every language needs its blank in front, because the search
// includes that blank so as not to hit the middle of another entry.
constexpr struct {
    const char* codePage;
    std::string_view languages;  // ISO 639, each behind a blank
} kCodePages[] = {
    {"CP950", " zh_TW zh_HK zh_MO"},
    {"CP936", " zh"},
    {"CP932", " ja"},
    {"CP949", " ko"},
    {"CP874", " th"},
    {"CP1250", " pl cs sk hu sl hr bs ro sq"},
    {"CP1251", " ru uk bg be mk sr kk ky mn tg tt"},
    {"CP1253", " el"},
    {"CP1254", " tr az uz"},
    {"CP1255", " he iw yi"},
    {"CP1256", " ar fa ur"},
    {"CP1257", " lt lv et"},
    {"CP1258", " vi"},
    {"CP1252", " de en fr es it pt nl da sv nb nn no fi is fo ga gd ca gl eu oc br lb af id ms sw fy rm wa"}};

}  // namespace

std::optional<std::u16string> DecodeText(std::string_view bytes, const char* encoding) {
    // No character of any encoding takes more.
    const std::optional<std::string> converted = Convert(bytes, encoding, kOwn, 2 * bytes.size() * sizeof(char16_t));
    if (!converted) return {};
    std::u16string text(converted->size() / sizeof(char16_t), u'\0');
    std::ranges::copy(*converted, reinterpret_cast<char*>(text.data()));
    return text;
}

std::optional<std::u16string> DecodeNamedText(std::string_view bytes, std::string_view name) {
    std::string known(name);
    // Changes ASCII letters only, whatever the locale: "Shift_JIS" becomes "shift-jis" and finds
    // CP932.
    for (char& c : known) c = c == '_' ? '-' : c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
    const auto found = std::ranges::find(kNames, known, &std::pair<std::string_view, const char*>::first);
    if (found != std::end(kNames)) {
        // When the code page does not fit the bytes, the name itself gets its turn below. Byte
        // 0x81 has no meaning in CP1252, but it decodes as ISO-8859-1.
        if (auto text = DecodeText(bytes, found->second)) return text;
    }
    // Behind "//" the C library takes leave to leave letters out.
    return name.find('/') == name.npos ? DecodeText(bytes, std::string(name).c_str()) : std::nullopt;
}

std::optional<std::string> EncodeText(std::u16string_view text, const char* encoding) {
    // The room has to suffice at the first try, since Convert does not grow it: three units get 8
    // * 3 + 16 = 40 bytes.
    constexpr size_t kMostForMarks = 16, kMostForUnit = 8;
    const std::string_view bytes(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t));
    return Convert(bytes, kOwn, encoding, kMostForUnit * text.size() + kMostForMarks);
}

const char* CodePageOfDesktop() {
    for (const char* variable : {"LC_ALL", "LC_CTYPE", "LANG"}) {
        const char* value = std::getenv(variable);
        const std::string locale = value ? value : "";  // as in "pl_PL.UTF-8"
        // Language with country goes first, then the language alone. "zh_TW.UTF-8" finds " zh_TW"
        // and gives CP950; "pl_PL.UTF-8" does not find " pl_PL", but then " pl" gives CP1250.
        for (const size_t length : {size_t{5}, locale.find_first_of("_.@")}) {
            const std::string language = ' ' + locale.substr(0, length);
            // Leaves out an empty locale and "C", so that the next variable is asked.
            if (language.size() < 3) continue;
            for (const auto& [codePage, languages] : kCodePages) {
                const size_t place = languages.find(language);
                if (place == languages.npos) continue;
                // The match has to end where the entry ends. " zh" also begins " zh_TW" in the
                // first row, but a '_' follows there, so the search goes on to CP936.
                const size_t end = place + language.size();
                if (end == languages.size() || languages[end] == ' ') return codePage;
            }
        }
    }
    return nullptr;
}

}  // namespace base
