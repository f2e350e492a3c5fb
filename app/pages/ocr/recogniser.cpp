#include "app/pages/ocr/recogniser.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <filesystem>
#include <iterator>
#include <optional>
#include <span>
#include <utility>

#include "app/pages/common/page_edits.h"
#include "app/pages/ocr/better_reading.h"
#include "app/pages/ocr/page_picture.h"
#include "app/pages/ocr/read_numbers.h"
#include "app/pages/ocr/recognised_lines.h"
#include "app/pages/ocr/ruled_lines.h"
#include "app/pages/ocr/unread_text.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/process.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

// A poster is read at a lower resolution: the recogniser takes no longer side, and needs many bytes for each pixel.
constexpr double kLongestSide = 32000, kMostPixels = 80e6;

constexpr char kFindOrientation[] = "1", kAsItLies[] = "3", kInOneColumn[] = "4";  // page segmentation modes
constexpr char kAsOneText[] = "6";
constexpr int32_t kLeastOfWord = 3;  // letters: less may be anything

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
            hasColumn |= HasDigit(other.text) && other.box.x0 < box.x1 && box.x0 < other.box.x1 &&
                         std::abs(other.box.y0 + other.box.y1 - 2 * middle) < 2 * kFar * box.Height();
        }
    }
    return hasRow && hasColumn;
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
    bool isRead = false;
    std::vector<ReadLine> lines = {};
    std::vector<OcrWord> words = {}, leftOut = {};  // of these, in points of the picture
    std::u16string error = {};
    std::string missingLanguage = {};

    void Arrange(float zoom) { words = ArrangeReading(lines, 1.0 / zoom, &leftOut); }
};

// Has the recogniser read the picture NAME.pgm.
struct PictureReader {
    const OcrOptions& options;
    const std::string& name;
    float zoom;
    const std::atomic<bool>& cancel;

    Reading Read(const char* mode) const {
        const std::string output = name + mode;
        const base::ProgramResult run =
            base::RunProgram(RecogniserCall(options, mode, name + ".pgm", output, zoom), [&] { return !cancel; });
        Reading reading{.missingLanguage = MissingLanguage(run.errors)};
        if (!reading.missingLanguage.empty()) return reading;
        const std::optional<std::string> table = run.Succeeded() ? base::ReadWholeFile(output + ".tsv") : std::nullopt;
        if (!table) {
            reading.error = FailureText(run);
            return reading;
        }
        reading.isRead = true;
        reading.lines = ReadTsvLines(*table);
        reading.Arrange(zoom);
        return reading;
    }

    // The recogniser finds out how a page lies only when it looks for columns.
    bool TurnUpright(GreyPicture& picture, Reading& reading, tavro::Matrix& toPage) const {
        const int32_t turn = TurnOfPage(reading.lines);
        if (turn == 0) return true;
        tavro::Matrix toOriginal;
        picture = TurnedBack(picture, UprightFrom(turn), toOriginal);
        toPage = toOriginal * toPage;
        const tavro::Matrix upright = toOriginal.Inverted();
        for (ReadLine& line : reading.lines) {
            for (ReadWord& word : line) word.box = upright.Apply(word.box);
        }
        reading.Arrange(zoom);
        return WritePgm(picture, name + ".pgm");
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

    // Reads a text enlarged.
    std::vector<ReadLine> ReadGathered(const GatheredText& text, double size, bool raisesContrast = false) const {
        GreyPicture seen = Enlarged(text.Picture(), size);
        if (raisesContrast) RaiseContrast(seen);
        if (!WritePgm(seen, name + ".pgm")) return {};
        const PictureReader reader{options, name, static_cast<float>(zoom * size), cancel};
        std::vector<ReadLine> lines = reader.Read(kAsOneText).lines;
        for (ReadLine& line : lines) {
            for (ReadWord& word : line) word.box = tavro::Matrix::Scale(1 / size, 1 / size).Apply(word.box);
        }
        return lines;
    }

    // What each of these texts is when it is read by itself.
    std::vector<std::u16string> ReadAlone(const GreyPicture& picture, std::span<const UnreadText> texts,
                                          double size) const {
        std::vector<std::u16string> read;
        while (read.size() < texts.size()) {
            const GatheredText part(picture, texts.subspan(read.size()));
            if (part.Count() == 0) break;
            std::ranges::move(part.Texts(ReadGathered(part, size)), std::back_inserter(read));
        }
        read.resize(texts.size());
        return read;
    }

    // Whole columns of a receipt or a table may be missing still. What it does not make out among others, the
    // recogniser may read among less, larger, and in the end with more contrast.
    void ReadTheRest(GreyPicture& picture, Reading& reading) const {
        constexpr size_t kFew = 20;
        constexpr double kLargest = 3;
        constexpr double kFine = 450;  // dots per inch, which take long and seldom tell more
        BlackenInk(picture, reading.lines);
        FitWordsToInk(picture, reading.lines);
        reading.Arrange(zoom);
        for (const double size : {1.0, 1.5, 2.0, kLargest}) {
            const std::vector<UnreadText> texts = FindUnreadText(picture, zoom, reading.lines);
            if (texts.empty() || (texts.size() > kFew && 72 * zoom * size >= kFine)) return;
            const GatheredText rest(picture, texts);
            AddMissingWords(reading.lines, rest.OnPage(ReadGathered(rest, size, size == kLargest)));
            reading.Arrange(zoom);
        }
    }

    // Each number is read once more by itself, and where the two differ a third time, larger. No later reading takes
    // the place of the first: two of them often agree on the same wrong digits.
    void ConfirmNumbers(const GreyPicture& picture, Reading& reading) const {
        std::vector<ReadWord*> numbers;
        for (ReadLine& line : reading.lines) {
            for (ReadWord& word : line) {
                if (HasDigit(word.text)) numbers.push_back(&word);
            }
        }
        std::vector<ReadWord*> open = numbers;
        for (const double size : {1.0, 1.5}) {
            std::vector<UnreadText> texts;
            for (const ReadWord* number : open) texts.push_back({number->box});
            const std::vector<std::u16string> read = ReadAlone(picture, texts, size);
            for (size_t i = 0; i < open.size(); ++i)
                open[i]->isConfirmed = WithoutSeparators(read[i]) == WithoutSeparators(open[i]->text);
            std::erase_if(open, [](const ReadWord* number) { return *number->isConfirmed; });
        }
        for (ReadWord* number : numbers) {
            if (!TakeSeparators(picture, *number)) number->isConfirmed = false;
        }
        reading.Arrange(zoom);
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

std::vector<OcrWord> ArrangeReading(const std::vector<ReadLine>& reading, double scale, std::vector<OcrWord>* leftOut) {
    std::vector<OcrLine> lines;
    std::vector<OcrWord> unclear;
    double ofPage = 0;  // confidence, of all words
    size_t countOfPage = 0;
    for (const ReadLine& read : reading) {
        double ofLine = 0;
        for (const ReadWord& word : read) ofLine += word.confidence;
        ofPage += ofLine;
        countOfPage += read.size();
        // An unclear word among clear ones is mostly right.
        const bool isClear = ofLine >= ReadWord::kSure * static_cast<double>(read.size());
        OcrLine line;
        for (const ReadWord& word : read) {
            if (!word.IsSure() && std::ranges::none_of(word.text, base::IsLetterOrDigit)) continue;
            (isClear || word.IsSure() ? line.words : unclear)
                .push_back({.box = tavro::Matrix::Scale(scale, scale).Apply(word.box),
                            .text = word.text,
                            .isUnclear = !word.isConfirmed.value_or(word.IsSure())});
        }
        if (!line.words.empty()) lines.push_back(std::move(line));
    }
    if (leftOut) leftOut->clear();
    if (ofPage < ReadWord::kSure * static_cast<double>(countOfPage)) return {};
    const auto rest = std::ranges::stable_partition(
        unclear, [&](const OcrWord& word) { return !HasDigit(word.text) || !StandsAmongNumbers(word, lines); });
    for (OcrWord& word : rest) lines.push_back({.words = {std::move(word)}});
    unclear.erase(rest.begin(), rest.end());
    if (leftOut) *leftOut = std::move(unclear);
    // They must not pass for numbers, neither to a reader nor to a sum.
    for (OcrLine& line : lines) {
        for (OcrWord& word : line.words) {
            if (word.isUnclear && HasDigit(word.text)) word.text += u'?';
        }
    }
    return ArrangeLines(std::move(lines), TurnOfPage(reading));
}

OcrPageResult RecognisePage(tavro::Handle document, int32_t page, const OcrOptions& options,
                            const std::atomic<bool>& cancel) {
    const base::TemporaryFolder folder;
    const std::string name = base::AbsolutePath(base::JoinPath(folder.Path(), "page"));
    OcrPageResult result{.page = page, .isRead = true};
    // Where there is little text the recogniser may turn the page the wrong way, and read nothing with certainty. Nor
    // does it in noise, which a finer picture smooths, and more contrast on the paper.
    constexpr int32_t kFineDpi = 300;
    const std::pair<const char*, int32_t> attempts[] = {{kFindOrientation, options.dpi},
                                                        {kAsItLies, std::max(options.dpi, kFineDpi)}};
    for (const auto& [mode, dpi] : attempts) {
        const float zoom = ZoomFor(GeometryOf(document, page), dpi);
        GreyPicture picture = PictureForOcr(document, page, zoom, cancel);
        const double skew = picture.IsEmpty() ? 0 : SkewOf(picture);
        tavro::Matrix toPage;
        if (skew != 0) picture = Straightened(picture, skew, toPage);
        if (mode != kFindOrientation) RaiseContrast(picture);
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
        if (!reading.words.empty() && reader.TurnUpright(picture, reading, toPage)) {
            reader.ReadRowsWhereBetter(picture, hasTable, reading);
            reader.ReadTheRest(picture, reading);
            reader.ConfirmNumbers(picture, reading);
        }
        if (cancel) return {.page = page};
        result.words = std::move(reading.words);
        result.leftOut = std::move(reading.leftOut);
        result.hasUnreadText = std::ranges::any_of(FindUnreadText(picture, zoom, reading.lines),
                                                   [](const UnreadText& text) { return text.letters >= kLeastOfWord; });
        result.toPage = tavro::Matrix::Scale(zoom, zoom) * toPage * tavro::Matrix::Scale(1.0 / zoom, 1.0 / zoom);
        if (!result.words.empty() || !result.hasUnreadText) break;
    }
    return result;
}

}  // namespace rireriredor::pages
