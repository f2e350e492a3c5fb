// Takes any bytes through what the reader does with a file: opens it, shows and searches pages, saves it.

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <random>
#include <string_view>
#include <vector>

#include "engine/api/page_objects.h"
#include "engine/tavro.h"
#include "opened_pdf.h"

using namespace tavro;

// libFuzzer brings this function along. The mutator at the end of the file hands it the changes
// that are not about numbers.
extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t mostSize);

namespace {

constexpr int32_t kPagesLookedAt = 2, kPictureSize = 96;

void Draw(Handle document, int32_t page) {
    // The cache draws into this buffer, so the buffer has to live until the cache is deleted. A
    // row takes 96 * 4 = 384 bytes.
    std::vector<uint32_t> pixels(kPictureSize * kPictureSize);
    Handle cache = CreatePageCache(document, kPixelsBgra, 0, 0, 0xFFFFFF);
    PageCacheSetTarget(cache, pixels.data(), kPictureSize, kPictureSize, kPictureSize * 4, kPixelsBgra);
    TPageRenderInfo info{};
    info.structSize = sizeof info;
    pdfRenderCachedPage(cache, page, kPictureSize, kPictureSize, 1, 1, &info);
    DeletePageCache(&cache);
}

void Read(Handle document, int32_t page) {
    const char16_t* text = nullptr;
    uint32_t length = 0;
    ExtractPageTextArea(document, page, 0, nullptr, &text, &length);
    TPageLink links[8];
    pdfGetImportLinks(document, page, links, std::size(links));

    Handle context = pdfCreatePSRContext(document, 0, 0);
    PsrCommandList objects;
    PsrFindResult match{};
    match.recordSize = sizeof match;
    TTextQuad quad;
    // The search needs a loaded page, and the quad needs a match, so each step runs only if the
    // one before it succeeded. The context is deleted after the last use of the match.
    if (pdfPSRLoadPage(document, context, 0, nullptr, page, 0, 0, &objects) &&
        pdfPSRFindText(document, context, 0, kFindIgnoreCase, nullptr, u"e", 1, &match)) {
        pdfPSRSelectionQuad(document, &match, &quad);
    }
    pdfDeletePSRContext(&context);
}

// What is saved has to open again, without a repair and with all its pages.
void Save(Handle document) {
    pdfImportDocInfo(document);
    pdfImportCatalog(document);
    // Counted before saving, to be compared with the count of the reopened file.
    const int32_t pages = pdfPageCount(document);
    uint32_t length = 0;
    const void* bytes = pdfSaveToMemory(document, &length);
    // A save that gives nothing, or a document without pages, leaves nothing to compare and does
    // not count as a failure.
    if (!bytes || pages == 0) return;
    const OpenedPdf saved(std::string(static_cast<const char*>(bytes), length));
    if (pdfPageCount(saved.document) != pages || pdfGetRepairMode(saved.document)) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const OpenedPdf file(std::string(reinterpret_cast<const char*>(data), size));
    if (!file.isOpen) return 0;
    pdfImportBookmarks(file.document);
    // Bookmarks are numbered from 1. Of 50 bookmarks, this asks for 20 down to 1, which bounds the
    // time for one input.
    for (int32_t i = std::min(pdfBookmarkCount(file.document), 20); i > 0; --i) pdfBookmarkPage(file.document, i);
    for (int32_t page = 1; page <= std::min(pdfPageCount(file.document), kPagesLookedAt); ++page) {
        Draw(file.document, page);
        Read(file.document, page);
    }
    Save(file.document);
    return 0;
}

// Changed bytes seldom make a number extreme or lead a reference in a circle, so every other change is to numbers.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t mostSize, unsigned seed) {
    // Seeded from the argument alone, so the same seed repeats the same changes.
    std::minstd_rand random(seed);
    // An empty input has to leave here, since the remainder by text.size() below would divide by
    // zero.
    if (size == 0 || random() % 2) return LLVMFuzzerMutate(data, size, mostSize);
    constexpr std::string_view kExtremes[] = {"0",          "-1",          "255",         "256",
                                              "65535",      "65536",       "30000",       "2147483647",
                                              "4294967296", "-2147483648", "0.000000001", "9223372036854775807",
                                              "1e38",       "-1e308",      "1e999",       "1e-320"};
    std::string text(reinterpret_cast<const char*>(data), size);
    for (auto changes = 1 + random() % 4; changes > 0; --changes) {
        size_t start = random() % text.size();
        // The step comes before the look, so text[start - 1] exists. A number begins with a digit
        // behind a space, a bracket or a line break: in "/Count 12", a start at 3 moves on to 7.
        // The digits of "-5" are passed over, as a minus sign stands before them.
        while (++start < text.size() &&
               !(text[start] >= '0' && text[start] <= '9' && std::strchr(" [\n", text[start - 1]))) {
        }
        // No number follows up to the end. This change is dropped, without a second search from
        // the front.
        if (start >= text.size()) continue;
        // For a number that ends the text the search gives npos. The length is then far too large,
        // and replace cuts it at the end of the text.
        const size_t length = text.find_first_not_of("0123456789.", start) - start;
        // Two of three changes put in an extreme. The others take 0 to 31, small enough to name
        // another object of the file: "3 0 R" may become "7 0 R".
        text.replace(
            start, length,
            random() % 3 ? std::string(kExtremes[random() % std::size(kExtremes)]) : std::to_string(random() % 32));
    }
    // The text may have grown. copy writes at most mostSize bytes, adds no terminator and returns
    // the number written.
    return text.copy(reinterpret_cast<char*>(data), mostSize);
}
