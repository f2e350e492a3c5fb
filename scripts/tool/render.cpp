#include <atomic>
#include <chrono>
#include <cstdio>
#include <string>
#include <thread>
#include <vector>

#include "engine/render/annotation_appearances.h"
#include "platform/base/numbers.h"
#include "verbs.h"

namespace {

void WritePpm(const tavro::Bitmap& bitmap, const char* path) {
    std::FILE* file = std::fopen(path, "wb");
    if (!file) throw ToolError("cannot write the picture");
    bool written = std::fprintf(file, "P6\n%d %d\n255\n", bitmap.box.Width(), bitmap.box.Height()) > 0;
    std::string row(static_cast<size_t>(bitmap.box.Width()) * 3, 0);
    for (int y = bitmap.box.y0; y < bitmap.box.y1; ++y) {
        const tavro::Pixel* pixel = bitmap.At(bitmap.box.x0, y);
        for (size_t i = 0; i < row.size(); i += 3, ++pixel) {
            row[i] = static_cast<char>(*pixel);
            row[i + 1] = static_cast<char>(*pixel >> 8);
            row[i + 2] = static_cast<char>(*pixel >> 16);
        }
        written &= std::fwrite(row.data(), 1, row.size(), file) == row.size();
    }
    if (std::fclose(file) != 0 || !written) throw ToolError("cannot write the picture");
}

// An opened file with what all its pages share.
class OpenFile {
  public:
    OpenFile(const char* path, const char* password)
        : file(tavro::NewFilePdfStream(path, tavro::kOpenToRead), password, 0) {
        if (!file.hasTrailer)
            throw ToolError(file.isEncrypted ? "the password does not open the file" : "not a PDF file");
        const tavro::ObjectSource source(&file);
        layers_ = tavro::OptionalContent(source, source.ResolveKeyDict(file.GetCatalog(), "OCProperties"));
    }
    // Pages count from 1. False when there is no such page.
    bool RenderPage(int64_t page, double dpi, tavro::Bitmap& bitmap) {
        tavro::PageContent content;
        if (!tavro::ReadPageContent(file, static_cast<int32_t>(page - 1), content)) return false;
        tavro::RenderOptions options = tavro::OptionsForDpi(content.geometry, dpi);
        options.layers = &layers_;
        options.above = tavro::PrepareAnnotAppearances(content, &layers_);
        return tavro::RenderContentToRgb(content, options, cache_, bitmap);
    }
    tavro::PdfParserContext file;

  private:
    tavro::OptionalContent layers_;
    tavro::RenderCache cache_;
};

double ReadDpi(const char* text) {
    const auto dpi = base::ParseReal(text);
    if (!dpi || *dpi <= 0 || *dpi > 10'000) throw ToolError("not a resolution");
    return *dpi;
}

int64_t ReadCount(const char* text) {
    const auto count = base::ParseInteger(text);
    if (!count || *count < 1) throw ToolError("numbers count from 1");
    return *count;
}

}  // namespace

void Render(Arguments arguments) {
    const int64_t page = ReadCount(arguments[1]);
    const double dpi = ReadDpi(arguments[2]);
    OpenFile file(arguments[0], arguments.size() > 4 ? arguments[4] : "");
    tavro::Bitmap bitmap;
    if (!file.RenderPage(page, dpi, bitmap)) throw ToolError("there is no such page");
    WritePpm(bitmap, arguments[3]);
}

void TimeRendering(Arguments arguments) {
    const double dpi = ReadDpi(arguments[1]);
    const int64_t threadCount = std::min<int64_t>(ReadCount(arguments[2]), 64);
    OpenFile file(arguments[0], "");
    const int64_t pages = file.file.GetPageCount();
    std::atomic<int64_t> next{1};
    const auto start = std::chrono::steady_clock::now();
    std::vector<std::thread> threads;
    for (int64_t i = 0; i < threadCount; ++i) {
        threads.emplace_back([&] {
            tavro::Bitmap bitmap;
            for (int64_t page = next++; page <= pages; page = next++) file.RenderPage(page, dpi, bitmap);
        });
    }
    for (std::thread& thread : threads) thread.join();
    const std::chrono::duration<double, std::milli> spent = std::chrono::steady_clock::now() - start;
    std::printf("%lld pages, %.1f ms each\n", static_cast<long long>(pages),
                spent.count() / static_cast<double>(pages));
}
