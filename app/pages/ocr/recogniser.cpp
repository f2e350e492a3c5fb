#include "app/pages/ocr/recogniser.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cmath>
#include <filesystem>
#include <utility>

#include "app/pages/common/page_edits.h"
#include "app/pages/ocr/better_reading.h"
#include "app/pages/ocr/page_picture.h"
#include "app/pages/ocr/recognised_lines.h"
#include "app/pages/ocr/ruled_lines.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/process.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

// A poster is read at a lower resolution: the recogniser takes no longer side, and needs many bytes for each pixel.
constexpr double kLongestSide = 32000, kMostPixels = 80e6;

// Per cent. What is read out of a picture, or of a page that stands on its head, is mostly below.
constexpr double kSure = 60;

enum Column : size_t {
    kLevel = 0,
    kBlock = 2,
    kParagraph,
    kLine,
    kLeft = 6,
    kTop,
    kWidth,
    kHeight,
    kConfidence,
    kText,
    kColumns
};
constexpr std::string_view kWordLevel = "5";
constexpr char kFindOrientation[] = "1", kAsItLies[] = "3", kInOneColumn[] = "4";  // page segmentation modes

bool HasDigit(const OcrWord& word) {
    return word.text.find_first_of(u"0123456789") != word.text.npos;
}

// Whether a word stands in a column of numbers, with something that was read in its row: a table would have a gap
// there.
bool StandsAmongNumbers(const OcrWord& word, const std::vector<OcrLine>& lines) {
    constexpr double kFar = 4;  // of its height: three rows
    const tavro::Rect& box = word.box;
    const double middle = (box.y0 + box.y1) / 2;
    bool hasRow = false, hasColumn = false;
    for (const OcrLine& line : lines) {
        for (const OcrWord& other : line.words) {
            if (box.Height() > 2 * other.box.Height()) continue;
            hasRow |= other.box.y0 < middle && middle < other.box.y1;
            hasColumn |= HasDigit(other) && other.box.x0 < box.x1 && box.x0 < other.box.x1 &&
                         std::abs(other.box.y0 + other.box.y1 - 2 * middle) < 2 * kFar * box.Height();
        }
    }
    return hasRow && hasColumn;
}

std::vector<std::string_view> Split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    for (size_t start = 0, end = 0; start <= text.size(); start = end + 1) {
        end = std::min(text.find(separator, start), text.size());
        parts.push_back(text.substr(start, end - start));
    }
    return parts;
}

float ZoomFor(const tavro::PageGeometry& page, int32_t dpi) {
    return static_cast<float>(std::min({dpi / 72.0, kLongestSide / std::max(page.Width(), page.Height()),
                                        std::sqrt(kMostPixels / (page.Width() * page.Height()))}));
}

base::ProgramCall RecogniserCall(const OcrOptions& options, const char* mode, const std::string& image,
                                 const std::string& outputBase, float zoom) {
    // The recogniser's threads mostly wait for each other: with one it is as quick on an idle machine, and much quicker
    // on a busy one.
    base::ProgramCall call{.program = options.recogniser,
                           .arguments = {image, outputBase, "-l", options.language, "--psm", mode, "--dpi",
                                         base::FormatInt(std::lround(72 * zoom))},
                           .environment = {"OMP_THREAD_LIMIT=1"},
                           .timeLimit = options.timeLimit};
    const std::string data = base::JoinPath(base::Directory(options.recogniser), "tessdata");
    if (std::error_code unknown; std::filesystem::exists(data, unknown))
        call.arguments.insert(call.arguments.end(), {"--tessdata-dir", data});
    call.arguments.emplace_back("tsv");
    return call;
}

// The recogniser goes on without a language when it has another one.
std::string MissingLanguage(std::string_view messages) {
    constexpr std::string_view kStart = "Failed loading language '", kOrientation = "osd";
    for (size_t at = 0; (at = messages.find(kStart, at)) != messages.npos;) {
        at += kStart.size();
        const std::string_view code = messages.substr(at, messages.find('\'', at) - at);
        if (code != kOrientation) return std::string(code);
    }
    return {};
}

std::u16string FailureText(const base::ProgramResult& run) {
    using enum base::ProgramResult::End;
    if (run.end == Cancelled) return {};
    if (run.end == TimedOut) return u"tesseract did not finish within 5 minutes and was stopped";
    constexpr int kSignalBase = 128;  // as a shell tells it
    return u"tesseract exit code " + base::IntToWide(run.end == Exited    ? run.code
                                                     : run.end == Crashed ? kSignalBase + run.code
                                                                          : -1);
}

struct Reading {
    bool isRead = false, hasWords = false;          // also unclear ones
    std::vector<OcrWord> words = {}, leftOut = {};  // in points of the picture
    std::u16string error = {};
    std::string missingLanguage = {};
};

// Has the recogniser read the picture NAME.pgm.
struct PictureReader {
    const OcrOptions& options;
    const std::string& name;
    float zoom;
    const std::atomic<bool>& cancel;

    Reading Read(const char* mode) const {
        const base::ProgramResult run =
            base::RunProgram(RecogniserCall(options, mode, name + ".pgm", name, zoom), [&] { return !cancel; });
        Reading reading{.missingLanguage = MissingLanguage(run.errors)};
        if (!reading.missingLanguage.empty()) return reading;
        const std::optional<std::string> table = run.Succeeded() ? base::ReadWholeFile(name + ".tsv") : std::nullopt;
        if (!table) {
            reading.error = FailureText(run);
            return reading;
        }
        reading.isRead = true;
        reading.hasWords = table->find("\n5\t") != table->npos;
        reading.words = ReadTesseractTsv(*table, 1.0 / zoom, &reading.leftOut);
        return reading;
    }

    // Looking for columns of text, the recogniser drops columns of single digits and takes ruled rows apart. So where
    // there are rules, or much was not read with certainty, it reads the page once more from one side to the other.
    void ReadRowsWhereBetter(const GreyPicture& picture, bool hasTable, Reading& reading) const {
        constexpr double kWhole = 0.99, kDifference = 0.005;
        const double share = ReadShareOf(picture, zoom, reading.words);
        if (share > kWhole && !hasTable) return;
        Reading rows = Read(kInOneColumn);
        const double least = share + (hasTable ? -kDifference : kDifference);
        if (ReadShareOf(picture, zoom, rows.words) < least || MixesColumns(reading.words, rows.words)) return;
        reading = std::move(rows);
    }
};

}  // namespace

std::string FindTesseract() {
    return base::FindProgram("tesseract");
}

bool IsLanguageCode(std::string_view text) {
    return !text.empty() && text[0] != '-' && std::ranges::all_of(text, [](char c) {
        const char lower = base::ToLowerAscii(c);
        return (lower >= 'a' && lower <= 'z') || (c >= '0' && c <= '9') || c == '_' || c == '+' || c == '-' || c == '/';
    });
}

tavro::Matrix UprightFrom(int32_t turn) {
    constexpr tavro::Matrix kTurns[] = {
        {1, 0, 0, 1, 0, 0}, {0, -1, 1, 0, 0, 0}, {-1, 0, 0, -1, 0, 0}, {0, 1, -1, 0, 0, 0}};
    return kTurns[turn];
}

std::vector<OcrWord> ReadTesseractTsv(std::string_view table, double scale, std::vector<OcrWord>* leftOut) {
    std::vector<OcrLine> lines;
    std::vector<OcrWord> unclear;
    std::array<std::string_view, 3> lineNumber;
    double ofLine = 0, ofPage = 0;  // confidence, of all words
    size_t countOfLine = 0, countOfPage = 0;
    const auto endLine = [&] {
        // An unclear word among clear ones is mostly right.
        if (!lines.empty() && ofLine < kSure * static_cast<double>(countOfLine)) {
            std::vector<OcrWord>& words = lines.back().words;
            const auto clear = std::ranges::stable_partition(words, &OcrWord::isUnclear);
            unclear.insert(unclear.end(), words.begin(), clear.begin());
            words.erase(words.begin(), clear.begin());
        }
        if (!lines.empty() && lines.back().words.empty()) lines.pop_back();
        ofPage += std::exchange(ofLine, 0);
        countOfPage += std::exchange(countOfLine, 0);
    };
    for (std::string_view line : Split(table, '\n')) {
        if (line.ends_with('\r')) line.remove_suffix(1);
        const std::vector<std::string_view> fields = Split(line, '\t');
        if (fields.size() < kColumns || fields[kLevel] != kWordLevel) continue;
        const auto number = [&](Column column) { return base::ParseReal(fields[column]).value_or(0); };
        const tavro::Rect box{number(kLeft), number(kTop), number(kLeft) + number(kWidth),
                              number(kTop) + number(kHeight)};
        // Rules and pictures come as words that are a blank.
        if (box.IsEmpty() || number(kConfidence) < 0 || fields[kText].find_first_not_of(' ') == line.npos) continue;
        const std::array ownLine = {fields[kBlock], fields[kParagraph], fields[kLine]};
        if (lineNumber != ownLine) {
            endLine();
            lineNumber = ownLine;
            lines.push_back({.block = fields[kBlock]});
        }
        ofLine += number(kConfidence);
        ++countOfLine;
        OcrWord word{tavro::Matrix::Scale(scale, scale).Apply(box), base::DecodeUtf8(fields[kText])};
        word.isUnclear = number(kConfidence) < kSure;
        if (!word.isUnclear || std::ranges::any_of(word.text, base::IsLetterOrDigit)) {
            lines.back().words.push_back(std::move(word));
        }
    }
    endLine();
    if (ofPage < kSure * static_cast<double>(countOfPage)) return {};
    const auto rest = std::ranges::stable_partition(
        unclear, [&](const OcrWord& word) { return !HasDigit(word) || !StandsAmongNumbers(word, lines); });
    for (OcrWord& word : rest) lines.push_back({.words = {std::move(word)}});
    unclear.erase(rest.begin(), rest.end());
    if (leftOut) *leftOut = std::move(unclear);
    // Half of them are wrong. So they must not pass for numbers, neither to a reader nor to a sum.
    for (OcrLine& line : lines) {
        for (OcrWord& word : line.words) {
            if (word.isUnclear && HasDigit(word)) word.text += u'?';
        }
    }
    return ArrangeLines(std::move(lines));
}

OcrPageResult RecognisePage(tavro::Handle document, int32_t page, const OcrOptions& options,
                            const std::atomic<bool>& cancel) {
    const base::TemporaryFolder folder;
    const std::string name = base::AbsolutePath(base::JoinPath(folder.Path(), "page"));
    OcrPageResult result{.page = page, .isRead = true};
    // Where there is little text the recogniser may turn the page the wrong way, and read nothing with certainty. Nor
    // does it in noise, which a finer picture smooths.
    constexpr int32_t kFineDpi = 300;
    const std::pair<const char*, int32_t> attempts[] = {{kFindOrientation, options.dpi},
                                                        {kAsItLies, std::max(options.dpi, kFineDpi)}};
    for (const auto& [mode, dpi] : attempts) {
        const float zoom = ZoomFor(GeometryOf(document, page), dpi);
        GreyPicture picture = PictureForOcr(document, page, zoom, cancel);
        const double skew = picture.IsEmpty() ? 0 : SkewOf(picture);
        tavro::Matrix toPage;
        if (skew != 0) picture = Straightened(picture, skew, toPage);
        if (cancel) return {.page = page};
        if (picture.IsEmpty()) return {.page = page, .error = u"A page could not be drawn."};
        if (folder.Path().empty()) return {.page = page, .error = u"There is no temporary folder."};
        const bool hasTable = EraseRules(picture, zoom);
        if (!WritePgm(picture, name + ".pgm")) {
            const std::string reason = base::SystemErrorText(errno);
            return {.page = page,
                    .error = base::DecodeUtf8("The temporary folder " + base::Directory(folder.Path()) +
                                              " can't take the picture of a page: " + reason + ".")};
        }
        const PictureReader reader{options, name, zoom, cancel};
        Reading reading = reader.Read(mode);
        if (!reading.isRead) {
            return {.page = page, .error = reading.error, .missingLanguage = reading.missingLanguage};
        }
        if (!reading.words.empty()) reader.ReadRowsWhereBetter(picture, hasTable, reading);
        if (cancel) return {.page = page};
        result.words = std::move(reading.words);
        result.leftOut = std::move(reading.leftOut);
        toPage = tavro::Matrix::Scale(zoom, zoom) * toPage * tavro::Matrix::Scale(1.0 / zoom, 1.0 / zoom);
        for (std::vector<OcrWord>* const words : {&result.words, &result.leftOut}) {
            for (OcrWord& word : *words) word.box = MovedBy(word.box, toPage);
        }
        if (!result.words.empty() || !reading.hasWords) break;
    }
    return result;
}

}  // namespace rireriredor::pages
