/*
 * Translates between the recogniser's language codes and the names that people read and type, and
 * asks Tesseract which languages it has. A fixed table pairs codes with names, and both directions
 * search it. Codes for several languages are joined by "+", so the functions that take such a code
 * cut it there, handle each part alone and join the results again. Whatever the table lacks passes
 * through unchanged, so a language without a name can still be used. LanguageProposals makes the
 * list for a dialog, and FirstNotInstalled checks a code against that same list.
 */
#include "app/pages/ocr/languages.h"

#include <algorithm>
#include <string_view>

#include "app/pages/ocr/recogniser.h"
#include "platform/base/numbers.h"
#include "platform/base/process.h"
#include "platform/base/text.h"
#include "platform/base/text_fields.h"

namespace rireriredor::pages {
namespace {

// A name must not be empty, since that is how NameOf says that a code is missing, and must contain
// neither "+" nor " and ", since LanguageCode cuts typed text there.
struct Language {
    std::string_view code;
    const char16_t* name;
};
// Languages by their codes. Those that are missing here are offered by their code alone.
constexpr Language kLanguages[] = {{"afr", u"Afrikaans"},
                                   {"amh", u"Amharic"},
                                   {"ara", u"Arabic"},
                                   {"asm", u"Assamese"},
                                   {"aze", u"Azerbaijani"},
                                   {"aze_cyrl", u"Azerbaijani, Cyrillic"},
                                   {"bel", u"Belarusian"},
                                   {"ben", u"Bengali"},
                                   {"bod", u"Tibetan"},
                                   {"bos", u"Bosnian"},
                                   {"bre", u"Breton"},
                                   {"bul", u"Bulgarian"},
                                   {"cat", u"Catalan"},
                                   {"ceb", u"Cebuano"},
                                   {"ces", u"Czech"},
                                   {"chi_sim", u"Chinese, simplified"},
                                   {"chi_sim_vert", u"Chinese, simplified, in columns"},
                                   {"chi_tra", u"Chinese, traditional"},
                                   {"chi_tra_vert", u"Chinese, traditional, in columns"},
                                   {"chr", u"Cherokee"},
                                   {"cos", u"Corsican"},
                                   {"cym", u"Welsh"},
                                   {"dan", u"Danish"},
                                   {"deu", u"German"},
                                   {"deu_latf", u"German, Fraktur"},
                                   {"div", u"Dhivehi"},
                                   {"dzo", u"Dzongkha"},
                                   {"ell", u"Greek"},
                                   {"eng", u"English"},
                                   {"enm", u"English, Middle"},
                                   {"epo", u"Esperanto"},
                                   {"est", u"Estonian"},
                                   {"eus", u"Basque"},
                                   {"fao", u"Faroese"},
                                   {"fas", u"Persian"},
                                   {"fil", u"Filipino"},
                                   {"fin", u"Finnish"},
                                   {"fra", u"French"},
                                   {"frk", u"German, Fraktur"},
                                   {"frm", u"French, Middle"},
                                   {"fry", u"Frisian"},
                                   {"gla", u"Scottish Gaelic"},
                                   {"gle", u"Irish"},
                                   {"glg", u"Galician"},
                                   {"grc", u"Greek, ancient"},
                                   {"guj", u"Gujarati"},
                                   {"hat", u"Haitian"},
                                   {"heb", u"Hebrew"},
                                   {"hin", u"Hindi"},
                                   {"hrv", u"Croatian"},
                                   {"hun", u"Hungarian"},
                                   {"hye", u"Armenian"},
                                   {"iku", u"Inuktitut"},
                                   {"ind", u"Indonesian"},
                                   {"isl", u"Icelandic"},
                                   {"ita", u"Italian"},
                                   {"ita_old", u"Italian, old"},
                                   {"jav", u"Javanese"},
                                   {"jpn", u"Japanese"},
                                   {"jpn_vert", u"Japanese, in columns"},
                                   {"kan", u"Kannada"},
                                   {"kat", u"Georgian"},
                                   {"kat_old", u"Georgian, old"},
                                   {"kaz", u"Kazakh"},
                                   {"khm", u"Khmer"},
                                   {"kir", u"Kyrgyz"},
                                   {"kmr", u"Kurdish"},
                                   {"kor", u"Korean"},
                                   {"kor_vert", u"Korean, in columns"},
                                   {"lao", u"Lao"},
                                   {"lat", u"Latin"},
                                   {"lav", u"Latvian"},
                                   {"lit", u"Lithuanian"},
                                   {"ltz", u"Luxembourgish"},
                                   {"mal", u"Malayalam"},
                                   {"mar", u"Marathi"},
                                   {"mkd", u"Macedonian"},
                                   {"mlt", u"Maltese"},
                                   {"mon", u"Mongolian"},
                                   {"mri", u"Maori"},
                                   {"msa", u"Malay"},
                                   {"mya", u"Burmese"},
                                   {"nep", u"Nepali"},
                                   {"nld", u"Dutch"},
                                   {"nor", u"Norwegian"},
                                   {"oci", u"Occitan"},
                                   {"ori", u"Odia"},
                                   {"pan", u"Punjabi"},
                                   {"pol", u"Polish"},
                                   {"por", u"Portuguese"},
                                   {"pus", u"Pashto"},
                                   {"que", u"Quechua"},
                                   {"ron", u"Romanian"},
                                   {"rus", u"Russian"},
                                   {"san", u"Sanskrit"},
                                   {"sin", u"Sinhala"},
                                   {"slk", u"Slovak"},
                                   {"slv", u"Slovenian"},
                                   {"snd", u"Sindhi"},
                                   {"spa", u"Spanish"},
                                   {"spa_old", u"Spanish, old"},
                                   {"sqi", u"Albanian"},
                                   {"srp", u"Serbian"},
                                   {"srp_latn", u"Serbian, Latin"},
                                   {"sun", u"Sundanese"},
                                   {"swa", u"Swahili"},
                                   {"swe", u"Swedish"},
                                   {"syr", u"Syriac"},
                                   {"tam", u"Tamil"},
                                   {"tat", u"Tatar"},
                                   {"tel", u"Telugu"},
                                   {"tgk", u"Tajik"},
                                   {"tha", u"Thai"},
                                   {"tir", u"Tigrinya"},
                                   {"ton", u"Tongan"},
                                   {"tur", u"Turkish"},
                                   {"uig", u"Uyghur"},
                                   {"ukr", u"Ukrainian"},
                                   {"urd", u"Urdu"},
                                   {"uzb", u"Uzbek"},
                                   {"uzb_cyrl", u"Uzbek, Cyrillic"},
                                   {"vie", u"Vietnamese"},
                                   {"yid", u"Yiddish"},
                                   {"yor", u"Yoruba"}};
// Tesseract lists "osd" among its languages, but it is data for finding orientation and script and
// reads no text, so it is not offered.
constexpr std::string_view kEnglish = "eng", kOrientation = "osd";

// Starts Tesseract at each call and can wait up to five seconds for it, so a caller should keep
// the result rather than ask again. If there is no output the list is empty, which
// FirstNotInstalled takes to mean that nothing is known.
std::vector<std::string> InstalledCodes() {
    constexpr std::chrono::seconds kPatience(5);
    const base::ProgramResult run =
        base::RunProgram({.program = FindTesseract(), .arguments = {"--list-langs"}, .timeLimit = kPatience});
    std::vector<std::string> codes;
    // The first line is a heading and is skipped. Without any line break find gives npos, and npos
    // + 1 wraps to 0, so `start > 0` ends the loop before it begins.
    for (size_t start = run.output.find('\n') + 1, end = 0; start > 0 && start < run.output.size(); start = end + 1) {
        // The last line may lack its line break; it then ends with the output.
        end = std::min(run.output.find('\n', start), run.output.size());
        const std::string code = run.output.substr(start, end - start);
        // Drops what does not look like a code, such as an empty line or a message among the
        // output.
        if (IsLanguageCode(code) && code != kOrientation) codes.push_back(code);
    }
    return codes;
}

// Empty for a code that is not in the table. The comparison is exact, so "DEU" or "deu+eng" has no
// name here.
std::u16string NameOf(std::string_view code) {
    const auto* language = std::ranges::find(kLanguages, code, &Language::code);
    return language == std::end(kLanguages) ? u"" : language->name;
}

// "deu" with the name "German" is shown as "German (deu)"; without a name the code stands alone.
Proposal ProposalFor(const std::string& code, const std::u16string& name) {
    const std::u16string value = base::DecodeUtf8(code);
    return {value, name.empty() ? value : name + u" (" + value + u")"};
}

// Gives the code for a typed name, whatever the case of its ASCII letters, and otherwise the text
// itself, so that a typed code comes through as it is.
std::string CodeOf(std::string_view name) {
    // The first match wins where two codes share a name: "German, Fraktur" gives "deu_latf", not
    // "frk".
    const auto* language = std::ranges::find_if(kLanguages, [&](const Language& known) {
        return base::EqualsNoCaseAsciiCStr(base::EncodeUtf8(known.name), name);
    });
    return std::string(language == std::end(kLanguages) ? name : language->code);
}

}  // namespace

// Tells whether the table has a name for the code, not whether the language is installed.
bool IsKnownLanguage(std::string_view code) {
    return !NameOf(code).empty();
}

// "German and English" becomes "German+English" and then "deu+eng". An empty text gives an empty
// code.
std::string LanguageCode(std::u16string_view text) {
    constexpr std::string_view kAnd = " and ";
    std::string rest = base::EncodeUtf8(text), code;
    // Each replacement shortens the text, so this ends. It needs lower case and a space on both
    // sides, so an "and" within a name is not cut.
    for (size_t at = 0; (at = rest.find(kAnd)) != rest.npos;) rest.replace(at, kAnd.size(), "+");
    // `<=` lets the part after a last "+" through even when it is empty, so "deu+" stays "deu+"
    // and a later check can see it. After the last part `end` is the size, and start moves past
    // it.
    for (size_t start = 0, end = 0; start <= rest.size(); start = end + 1) {
        end = std::min(rest.find('+', start), rest.size());
        // Trimmed, so that "deu + eng" works as well as "deu+eng".
        const std::string_view part = base::TrimString(std::string_view(rest).substr(start, end - start));
        code += (start > 0 ? "+" : "") + CodeOf(part);
    }
    return code;
}

// Turning the name back into a code need not give the same code: "frk" is named "German, Fraktur",
// for which LanguageCode gives "deu_latf".
std::u16string LanguageName(std::string_view code) {
    std::u16string names;
    for (size_t start = 0, end = 0; start <= code.size(); start = end + 1) {
        end = std::min(code.find('+', start), code.size());
        const std::string_view part = code.substr(start, end - start);
        const std::u16string name = NameOf(part);
        // A part without a name is shown by its code, so "deu+xyz" gives "German and xyz".
        names += (start > 0 ? u" and " : u"") + (name.empty() ? base::DecodeUtf8(part) : name);
    }
    return names;
}

// Takes codes, not names, so typed text must go through LanguageCode first. With only German
// installed, "deu+fra" gives "fra".
std::optional<std::string> FirstNotInstalled(std::string_view code, const std::vector<Proposal>& installed) {
    for (size_t start = 0, end = 0; start <= code.size(); start = end + 1) {
        end = std::min(code.find('+', start), code.size());
        const std::string part(code.substr(start, end - start));
        // An empty list means that it is not known what is installed, so only the form of the code
        // is checked then. Otherwise each part finds its match among the single proposals, because
        // LanguageProposals adds one for every installed code beside the pairs.
        const bool isInstalled =
            installed.empty() || std::ranges::count(installed, base::DecodeUtf8(part), &Proposal::value) > 0;
        if (!IsLanguageCode(part) || !isInstalled) return part;
    }
    return {};
}

// With "deu", "eng" and "xyz" installed this gives "English (eng)", "German (deu)", "German and
// English (deu+eng)" and "xyz".
std::vector<Proposal> LanguageProposals() {
    const std::vector<std::string> codes = InstalledCodes();
    const bool hasEnglish = std::ranges::count(codes, kEnglish) > 0;
    std::vector<Proposal> proposals;
    for (const std::string& code : codes) {
        const std::u16string name = NameOf(code);
        proposals.push_back(ProposalFor(code, name));
        // Pairs are offered only if English is installed too, as the recogniser needs both. A code
        // without a name gets no pair, since there is nothing to call it by.
        if (hasEnglish && code != kEnglish && !name.empty()) {
            proposals.push_back(ProposalFor(code + "+eng", name + u" and English"));
        }
    }
    // Sorted by what the user sees, as Tesseract lists the languages by code and the pairs were
    // added in between.
    std::ranges::sort(proposals, {}, &Proposal::shown);
    return proposals;
}

}  // namespace rireriredor::pages
