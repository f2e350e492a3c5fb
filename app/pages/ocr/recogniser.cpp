#include "app/pages/ocr/recogniser.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <span>
#include <utility>

#include "app/pages/common/bitmap_file.h"
#include "app/pages/common/page_edits.h"
#include "engine/api/render.h"
#include "platform/base/files.h"
#include "platform/base/median.h"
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
constexpr char kFindOrientation[] = "1", kAsItLies[] = "3";  // page segmentation modes

std::vector<std::string_view> Split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    for (size_t start = 0, end = 0; start <= text.size(); start = end + 1) {
        end = std::min(text.find(separator, start), text.size());
        parts.push_back(text.substr(start, end - start));
    }
    return parts;
}

// Whether the box of a word ends at the baseline of its line.
bool StandsOnBaseline(const OcrWord& word) {
    constexpr std::u16string_view kReachBelow = u"gjpqyJQ,;()[]{}|/\\_§µ„‚“”‘’'\"*-–—~^°·";
    return word.text.find_first_of(kReachBelow) == std::u16string::npos;
}

double MiddleOf(const OcrWord& word) {
    return (word.box.x0 + word.box.x1) / 2;
}

// How much lines sink on their way to the right, as an angle. Few words don't tell.
double SlantOf(std::span<const std::span<OcrWord>> lines) {
    constexpr double kFarEnough = 10, kMost = 0.1, kLeast = 0.001;  // the first in heights of a word
    constexpr size_t kLeastPairs = 8;
    std::vector<base::WeightedValue> slopes;
    for (const std::span<OcrWord> line : lines) {
        for (size_t i = 0; i < line.size(); ++i) {
            for (size_t j = i + 1; StandsOnBaseline(line[i]) && j < line.size(); ++j) {
                const double along = MiddleOf(line[j]) - MiddleOf(line[i]);
                if (along < kFarEnough * line[i].box.Height() || !StandsOnBaseline(line[j])) continue;
                slopes.push_back({(line[j].box.y1 - line[i].box.y1) / along, along});
            }
        }
    }
    const double slant = slopes.size() < kLeastPairs ? 0 : std::atan(base::MedianOf(std::move(slopes)));
    return std::abs(slant) < kLeast || std::abs(slant) > kMost ? 0 : slant;
}

// From the box around a slanted word to that of the same word when it is level.
void Shrink(tavro::Rect& box, double sine) {
    const double x = std::min(sine * box.Height(), box.Width() / 2) / 2,
                 y = std::min(sine * box.Width(), box.Height() / 2) / 2;
    box = {box.x0 + x, box.y0 + y, box.x1 - x, box.y1 - y};
}

// A word's box hugs its letters, so "a", "the" and "by" would differ in size and baseline, and whoever reads the text
// back would take them for several lines. Words far from the common baseline keep their boxes.
void AlignLine(std::span<OcrWord> line) {
    constexpr double kTallestLetters = 1.5, kReach = 0.5;  // of the usual word's height; of the font size
    if (line.size() < 2) return;
    std::vector<base::WeightedValue> heights, bottoms;
    for (const OcrWord& word : line) {
        heights.push_back({word.box.Height(), 1});
        bottoms.push_back({word.box.y1, StandsOnBaseline(word) ? 1000.0 : 1.0});
    }
    const double usual = base::MedianOf(std::move(heights)), baseline = base::MedianOf(std::move(bottoms));
    double size = usual;
    for (const OcrWord& word : line) {
        if (word.box.Height() <= kTallestLetters * usual) size = std::max(size, word.box.Height());
    }
    for (OcrWord& word : line) {
        if (std::abs(word.box.y1 - baseline) > kReach * size) continue;
        word.box.y1 = baseline + kOcrDescent * size;
        word.box.y0 = word.box.y1 - size;
    }
}

// The recogniser's boxes touch, or leave gaps of any width, and only a gap tells a reader of the text where a word
// ends, and a wide one where a column does. So all blanks get one width.
void PartWords(std::span<OcrWord> line) {
    constexpr double kBlank = 0.25, kWidestBlank = 0.6;  // of the font size
    constexpr char16_t kFirstUnspacedLetter = 0x0E00;    // Thai; the scripts of East Asia follow
    for (size_t i = 1; i < line.size(); ++i) {
        tavro::Rect& box = line[i - 1].box;
        const double next = line[i].box.x0, end = next - kBlank * box.Height();
        const bool isSpaced = line[i - 1].text[0] < kFirstUnspacedLetter;
        if (isSpaced && next - box.x1 < kWidestBlank * box.Height() && end > MiddleOf(line[i - 1])) box.x1 = end;
    }
}

// A line tells by its words which way it is read.
int32_t TurnOf(std::span<const OcrWord> line) {
    if (line.size() < 2) return 0;
    const tavro::Rect &first = line.front().box, &last = line.back().box;
    const double right = last.x0 + last.x1 - first.x0 - first.x1, down = last.y0 + last.y1 - first.y0 - first.y1;
    if (std::abs(right) >= std::abs(down)) return right < 0 ? 2 : 0;
    return down > 0 ? 1 : 3;
}

void Move(tavro::Rect& box, const tavro::Matrix& matrix) {
    const tavro::Point before{(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2}, after = matrix.Apply(before);
    const double x = after.x - before.x, y = after.y - before.y;
    box = {box.x0 + x, box.y0 + y, box.x1 + x, box.y1 + y};
}

// On a page that lay askew the words of a line go down or up like steps, each of them level: programs that read the
// text back cut slanted words into pieces.
void ArrangeLines(std::span<const std::span<OcrWord>> lines) {
    std::array<size_t, 4> wordsOfTurn{};
    for (const std::span<OcrWord> line : lines) {
        if (line.size() > 1) wordsOfTurn[static_cast<size_t>(TurnOf(line))] += line.size();
    }
    const auto usual = static_cast<int32_t>(std::ranges::max_element(wordsOfTurn) - wordsOfTurn.begin());
    for (const std::span<OcrWord> line : lines) {
        const int32_t turn = line.size() > 1 ? TurnOf(line) : usual;
        for (OcrWord& word : line) {
            word.turn = turn;
            word.box = UprightFrom(turn).Apply(word.box);
        }
    }
    const double slant = SlantOf(lines), cosine = std::cos(slant), sine = std::sin(slant);
    const tavro::Matrix level{cosine, -sine, sine, cosine, 0, 0}, askew = level.Inverted();
    for (const std::span<OcrWord> line : lines) {
        for (OcrWord& word : line) {
            Shrink(word.box, std::abs(sine));
            Move(word.box, level);
        }
        AlignLine(line);
        PartWords(line);
        for (OcrWord& word : line) {
            Move(word.box, askew);
            word.box = UprightFrom(word.turn).Inverted().Apply(word.box);
        }
    }
}

float ZoomFor(const tavro::PageGeometry& page, int32_t dpi) {
    return static_cast<float>(std::min({dpi / 72.0, kLongestSide / std::max(page.Width(), page.Height()),
                                        std::sqrt(kMostPixels / (page.Width() * page.Height()))}));
}

// The page upright, as a .bmp file; empty on failure.
std::string RenderPageForOcr(tavro::Handle document, int32_t page, float zoom, const std::atomic<bool>& cancel) {
    constexpr double kPointsInAMetre = 72 / 0.0254;
    const tavro::PageGeometry shown = GeometryOf(document, page);
    const int32_t width = tavro::PagePixels(shown.Width(), zoom), height = tavro::PagePixels(shown.Height(), zoom);
    if (width == 0 || height == 0) return {};
    const int32_t stride = (3 * width + 3) / 4 * 4;
    std::string bitmap = BmpFileHeader(width, height, static_cast<int32_t>(std::lround(zoom * kPointsInAMetre)));
    const size_t pixelsAt = bitmap.size();
    bitmap.resize(pixelsAt + static_cast<size_t>(stride) * static_cast<size_t>(height));

    tavro::TPageRenderInfo info{};
    info.structSize = sizeof info;
    info.zoom = zoom;
    info.bottom = static_cast<float>(shown.Height() - height / static_cast<double>(zoom));
    info.width = width;
    info.height = height;
    info.cancel = &cancel;
    tavro::Handle cache = tavro::CreatePageCache(document, tavro::kPixelsBgr, 0, 0, 0xFFFFFF);
    const bool isDrawn =
        tavro::PageCacheSetTarget(cache, bitmap.data() + pixelsAt, width, height, -stride, tavro::kPixelsBgr) &&
        tavro::pdfRenderCachedPage(cache, page, width, height, 1, 1, &info);
    tavro::DeletePageCache(&cache);
    return isDrawn ? std::move(bitmap) : std::string();
}

bool WriteBmp(std::string_view bitmap, const std::string& path) {
    if (bitmap.empty()) return false;
    std::ofstream file(path, std::ios::binary);
    return (file << bitmap).flush().good();
}

base::ProgramCall RecogniserCall(const OcrOptions& options, const char* mode, const std::string& image,
                                 const std::string& outputBase) {
    // The recogniser's threads mostly wait for each other: with one it is as quick on an idle machine, and much quicker
    // on a busy one.
    base::ProgramCall call{.program = options.recogniser,
                           .arguments = {image, outputBase, "-l", options.language, "--psm", mode},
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

std::vector<OcrWord> ReadTesseractTsv(std::string_view table, double scale) {
    std::vector<OcrWord> words;
    std::vector<size_t> lineStarts;
    std::array<std::string_view, 3> lineNumber;
    double confidence = 0;
    int32_t count = 0;
    for (std::string_view line : Split(table, '\n')) {
        if (line.ends_with('\r')) line.remove_suffix(1);
        const std::vector<std::string_view> fields = Split(line, '\t');
        if (fields.size() < kColumns || fields[kLevel] != kWordLevel) continue;
        const auto number = [&](Column column) { return base::ParseReal(fields[column]).value_or(0); };
        const tavro::Rect box{number(kLeft), number(kTop), number(kLeft) + number(kWidth),
                              number(kTop) + number(kHeight)};
        // Rules and pictures come as words that are a blank.
        if (box.IsEmpty() || number(kConfidence) < 0 || fields[kText].find_first_not_of(' ') == line.npos) continue;
        confidence += number(kConfidence);
        ++count;
        if (number(kConfidence) < kSure) continue;
        const std::array ownLine = {fields[kBlock], fields[kParagraph], fields[kLine]};
        if (std::exchange(lineNumber, ownLine) != ownLine) lineStarts.push_back(words.size());
        words.push_back({tavro::Matrix::Scale(scale, scale).Apply(box), base::DecodeUtf8(fields[kText])});
    }
    if (confidence < kSure * count) return {};

    std::vector<std::span<OcrWord>> lines;
    for (size_t i = 0; i < lineStarts.size(); ++i) {
        const size_t end = i + 1 < lineStarts.size() ? lineStarts[i + 1] : words.size();
        lines.push_back(std::span(words).subspan(lineStarts[i], end - lineStarts[i]));
    }
    ArrangeLines(lines);
    return words;
}

OcrPageResult RecognisePage(tavro::Handle document, int32_t page, const OcrOptions& options,
                            const std::atomic<bool>& cancel) {
    const base::TemporaryFolder folder;
    const std::string name = base::AbsolutePath(base::JoinPath(folder.Path(), "page"));
    const float zoom = ZoomFor(GeometryOf(document, page), options.dpi);
    const bool isRendered =
        !folder.Path().empty() && WriteBmp(RenderPageForOcr(document, page, zoom, cancel), name + ".bmp");
    if (cancel) return {.page = page};
    if (!isRendered) return {.page = page, .error = u"render failed"};
    OcrPageResult result{.page = page, .isRead = true};
    // Where there is little text the recogniser may turn the page the wrong way, and read nothing with certainty.
    for (const char* mode : {kFindOrientation, kAsItLies}) {
        const base::ProgramResult run =
            base::RunProgram(RecogniserCall(options, mode, name + ".bmp", name), [&] { return !cancel; });
        if (const std::string language = MissingLanguage(run.errors); !language.empty()) {
            return {.page = page, .missingLanguage = language};
        }
        const std::optional<std::string> table = run.Succeeded() ? base::ReadWholeFile(name + ".tsv") : std::nullopt;
        if (!table) return {.page = page, .error = FailureText(run)};
        result.words = ReadTesseractTsv(*table, 1.0 / zoom);
        if (!result.words.empty() || table->find("\n5\t") == table->npos) break;
    }
    return result;
}

}  // namespace rireriredor::pages
